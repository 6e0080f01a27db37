/*
 * Declares the common base of objects in space, which can be moved, scaled, mapped, stored and
 * perhaps painted. Moving them is left to the derived classes, while storing and painting have
 * defaults.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

class egr_Graphics;

// What can be moved about in space.
class ege_Object3D : public ebs_Object {
 public:
  FACE_CLASS_ID(ege_Object3D)
  using Vec = ets_Float3DVec;
  using VectorMap = ets_VectorMap3D;

  // Takes any object, so whether the classes fit shows only at run time.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // A derived class that stores data of its own has to keep write and read in step.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  virtual ets_Float3DVec center() const = 0;

  virtual void translate(const ets_Float3DVec& offsetA) = 0;
  virtual void scale(float factorA, const ets_Float3DVec& centerA) = 0;
  virtual void map(const ets_VectorMap3D& mapA) = 0;

  // As seen along the z axis, moved by the given offset. What cannot be seen
  // raises ert_NotImplementedError.
  virtual void paint(const egr_Graphics& graphicsA, int32 dxA, int32 dyA) const;
  // Ends in the virtual paint above. A class that overrides that one hides this overload unless it
  // names it in a using declaration.
  void paint(const egr_Graphics& graphicsA, const ets_Int2DVec& offsetA) const {
    paint(graphicsA, offsetA.x, offsetA.y);
  }

 protected:
  ege_Object3D() = default;
  ege_Object3D(const ege_Object3D&) = default;
  ege_Object3D& operator=(const ege_Object3D&) = default;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_OBJECT3D_H_
