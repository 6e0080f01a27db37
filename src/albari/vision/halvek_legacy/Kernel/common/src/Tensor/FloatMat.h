#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATMAT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATMAT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVecArr.h"

FACE_NAMESPACE_BEGIN

// A matrix of any size, held as an array of rows:
//
//   ets_FloatMat mat(3, 2);  // Three columns, two rows, not yet set.
//   mat[1][2] = 0.5f;        // Row, column.
//   const ets_FloatVec image = mat * vec;
//
// A size is always the width first, then the height. Singular matrices are no
// errors: who wants to know passes a flag.
class ets_FloatMat : public ets_FloatVecArr {
 public:
  FACE_CLASS_ID(ets_FloatMat)

  ets_FloatMat() = default;
  ets_FloatMat(int32 widthA, int32 heightA) { size(widthA, heightA); }
  // The vectors become the columns.
  explicit ets_FloatMat(const ets_FloatVecArr& columnsA);
  ets_FloatMat(const ets_FloatMat&) = default;

  ets_FloatMat& operator=(const ets_FloatMat&) = default;
  // Takes sparse, compact and double matrices, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // The header and the version may be missing.
  esm_InStream& read(esm_InStream& inA) override;

  int32 width() const { return height() == 0 ? 0 : data[0].size(); }
  int32 height() const { return ets_FloatVecArr::size(); }
  // The elements are lost.
  void size(int32 widthA, int32 heightA);
  void fill(float valueA);
  ets_FloatMat& setIdentity(int32 sizeA);

  void row(int32 indexA, const ebs_FloatArr& rowA);
  ets_FloatVec column(int32 indexA) const;
  void column(int32 indexA, const ebs_FloatArr& colA);
  ets_FloatMat transposed() const;

  ets_FloatMat operator+(const ets_FloatMat& floatMatA) const;
  ets_FloatMat operator-(const ets_FloatMat& floatMatA) const;
  ets_FloatMat operator*(float factorA) const;
  ets_FloatVec operator*(const ets_FloatVec& vecA) const;
  ets_FloatMat operator*(const ets_FloatMat& floatMatA) const;
  using ets_FloatVecArr::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  // Of a singular matrix something unfinished, and false in the flag.
  ets_FloatMat inverse(bool* successPtrA) const;
  // Leaves a singular matrix as it is.
  ets_FloatMat& invert(bool* successPtrA);
  // The x for which *this * x is the vector.
  ets_FloatVec solve(const ets_FloatVec& vecA, bool* successPtrA) const;

 private:
  void requireHeight(const ets_FloatMat& floatMatA,
                     const char* functionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATMAT_H_
