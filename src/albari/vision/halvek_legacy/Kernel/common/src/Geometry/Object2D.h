#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

class egr_Graphics;

// What can be moved about in the plane. Angles are in radians, from x towards
// y.
class ege_Object2D : public ebs_Object {
 public:
  FACE_CLASS_ID(ege_Object2D)
  using Vec = ets_Float2DVec;
  using VectorMap = ets_VectorMap2D;

  ebs_Object& operator=(const ebs_Object& objectA) override;

  virtual ets_Float2DVec center() const = 0;

  virtual void translate(const ets_Float2DVec& offsetA) = 0;
  virtual void scale(float factorA, const ets_Float2DVec& centerA) = 0;
  virtual void rotate(float angleA, const ets_Float2DVec& centerA) = 0;
  virtual void map(const ets_VectorMap2D& mapA) = 0;
  // Becomes another object in the pixels of an image of the given size that
  // shows the section, and the other way round.
  virtual void rescale(const ege_Object2D& objectA,
                       const ets_FloatRect& sectionA, float widthA,
                       float heightA) = 0;
  virtual void invRescale(const ege_Object2D& objectA,
                          const ets_FloatRect& sectionA, float widthA,
                          float heightA) = 0;

  // Moved by the given offset. What cannot be seen raises
  // ert_NotImplementedError.
  virtual void paint(const egr_Graphics& graphicsA, int32 dxA, int32 dyA) const;
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const {
    paint(graphicsA, offsetA.x, offsetA.y);
  }

 protected:
  ege_Object2D() = default;
  ege_Object2D(const ege_Object2D&) = default;
  ege_Object2D& operator=(const ege_Object2D&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT2D_H_
