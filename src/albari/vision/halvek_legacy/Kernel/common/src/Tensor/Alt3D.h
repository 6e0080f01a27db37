#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

FACE_NAMESPACE_BEGIN

// An affine map of space: mat * v + vec. A new one takes everything to the
// origin, the inverse of a singular one, too. Equal up to one part in ten
// thousand.
class ets_Float3DAlt : public ets_VectorMap3D {
 public:
  FACE_CLASS_ID(ets_Float3DAlt)

  ets_Float3DAlt() = default;
  ets_Float3DAlt(const ets_Float3DVec& vecA, const ets_Float3DMat& matA)
      : mat(matA), vec(vecA) {}
  // Leaves z as it is.
  explicit ets_Float3DAlt(const ets_Float2DAlt& altA);
  ets_Float3DAlt(const ets_Float3DAlt&) = default;

  ets_Float3DAlt& operator=(const ets_Float3DAlt&) = default;
  // Takes a map of the plane, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap3D::map;
  ets_Float3DVec mapVec(const ets_Float3DVec& vecA) const override;
  const ets_VectorMap3D& map(const ets_Float3DVec& inA,
                             ets_Float3DVec& outA) const override;

  ets_Float3DAlt& setIdentity();
  ets_Float3DAlt& setScale(float scaleA, const ets_Float3DVec& centerA);

  ets_Float3DAlt& invert();
  ets_Float3DAlt inverse() const { return ets_Float3DAlt(*this).invert(); }
  // This map after the other.
  ets_Float3DAlt operator*(const ets_Float3DAlt& altA) const {
    return {mat.mapVec(altA.vec) + vec, mat * altA.mat};
  }

  ets_Float3DMat mat;
  ets_Float3DVec vec;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT3D_H_
