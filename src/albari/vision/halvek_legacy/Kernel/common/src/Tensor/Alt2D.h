#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat2D.h"

FACE_NAMESPACE_BEGIN

class ets_Float3DAlt;

// An affine map of the plane: mat * v + vec. A new one takes everything to the
// origin.
//
//   ets_Float2DAlt upright;
//   upright.setRotation(-roll, centre);
//   const ets_Float2DVec nose = upright.mapVec(seenNose);
//
// The inverse of a singular map is zero. Maps are equal when their matrices
// are, and their translations up to one part in ten thousand.
class ets_Float2DAlt : public ets_VectorMap2D {
 public:
  FACE_CLASS_ID(ets_Float2DAlt)

  ets_Float2DAlt() = default;
  ets_Float2DAlt(const ets_Float2DVec& vecA, const ets_Float2DMat& matA)
      : mat(matA), vec(vecA) {}
  // Without the third row, column and coordinate.
  explicit ets_Float2DAlt(const ets_Float3DAlt& altA);
  ets_Float2DAlt(const ets_Float2DAlt&) = default;

  ets_Float2DAlt& operator=(const ets_Float2DAlt&) = default;
  // Takes a map of space, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap2D::map;
  ets_Float2DVec mapVec(const ets_Float2DVec& vecA) const override {
    return {vec.x + mat.m[0][0] * vecA.x + mat.m[0][1] * vecA.y,
            vec.y + mat.m[1][0] * vecA.x + mat.m[1][1] * vecA.y};
  }
  const ets_VectorMap2D& map(const ets_Float2DVec& inA,
                             ets_Float2DVec& outA) const override;

  ets_Float2DAlt& setIdentity();
  // About a centre, by an angle in radians or a factor.
  ets_Float2DAlt& setRotation(float angleA, const ets_Float2DVec& centerA);
  ets_Float2DAlt& setScale(float scaleA, const ets_Float2DVec& centerA);

  ets_Float2DAlt& invert();
  ets_Float2DAlt inverse() const { return ets_Float2DAlt(*this).invert(); }
  // This map after the other.
  ets_Float2DAlt operator*(const ets_Float2DAlt& altA) const {
    return {mat.mapVec(altA.vec) + vec, mat * altA.mat};
  }

  ets_Float2DMat mat;
  ets_Float2DVec vec;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_ALT2D_H_
