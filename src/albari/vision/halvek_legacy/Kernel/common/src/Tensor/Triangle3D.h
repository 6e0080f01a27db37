#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGLE3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGLE3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"

FACE_NAMESPACE_BEGIN

// A triangle in space, for example of a face mesh. Many of its operations look
// at its shadow in the plane only and ignore z.
class ets_Triangle3D : public ebs_TmplRecord<ets_Triangle3D> {
 public:
  FACE_CLASS_ID(ets_Triangle3D)
  static constexpr ebs_RecordTraits kRecord{100,
                                            ebs_REC_BRACES | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("p1 = ", selfA.p1);
    visitA("p2 = ", selfA.p2);
    visitA("p3 = ", selfA.p3);
  }

  // Takes the points at three indices. An index outside raises.
  void set(const ets_Int3DVec& indicesA, const ets_Float3DVecArr& pointsA);
  void set(const ets_Int3DVec& indicesA, const ets_Float2DVecArr& pointsA);

  // At right angles to the triangle, as long as twice its area.
  ets_Float3DVec normal() const { return (p2 - p1).cross(p3 - p2); }
  ets_FloatRect boundingRect() const;
  // Points on the edges are inside or outside.
  bool containsXY(const ets_Float2DVec& pA) const;

  // The map of the plane that takes the corners of one triangle to those of
  // another. If the first has no area, it takes all points to one.
  static ets_Float2DAlt alt(const ets_Triangle3D& srcA,
                            const ets_Triangle3D& dstA);

  ets_Float3DVec p1;
  ets_Float3DVec p2;
  ets_Float3DVec p3;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_TRIANGLE3D_H_
