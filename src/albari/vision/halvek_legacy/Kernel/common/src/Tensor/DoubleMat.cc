/*
 * Implements arrays of double vectors and, on top of them, matrices whose rows are the vectors.
 * Equality compares the arrays row by row, while the stream forms and the elimination come from
 * helpers shared with other types. Setting the size and filling are separate steps, and the
 * operations that build a result do both or overwrite each element.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleMat.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArrStream.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ets_DoubleVecArr::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_DoubleVecArr>(objectA);
}

bool ets_DoubleVecArr::operator==(const ebs_Object& objectA) const {
  const auto* arrPtr = ebs_cast<ets_DoubleVecArr>(objectA);
  return arrPtr != nullptr &&
         std::equal(begin(), end(), arrPtr->begin(), arrPtr->end());
}

esm_OutStream& ets_DoubleVecArr::write(esm_OutStream& outA) const {
  return ets_writeVecArr(outA, *this);
}

esm_InStream& ets_DoubleVecArr::read(esm_InStream& inA) {
  return ets_readVecArr(inA, *this);
}

ebs_Object& ets_DoubleMat::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_DoubleMat>(objectA);
}

esm_InStream& ets_DoubleMat::read(esm_InStream& inA) {
  return ets_readMat<ets_DoubleVecArr>(inA, *this);
}

void ets_DoubleMat::size(int32 widthA, int32 heightA) {
  // The array counts rows, so the height goes here and the width to each row.
  ets_DoubleVecArr::size(heightA, false);
  for (ets_DoubleVec& row : *this) row.size(widthA, false);
}

void ets_DoubleMat::fill(double valueA) {
  for (ets_DoubleVec& row : *this) row.fill(valueA);
}

ets_DoubleMat& ets_DoubleMat::setIdentity(int32 sizeA) {
  size(sizeA, sizeA);
  // Needed because size() does not set the elements.
  fill(0);
  for (int32 i = 0; i < sizeA; ++i) data[i][i] = 1;
  return *this;
}

ets_DoubleVec ets_DoubleMat::operator*(const ets_DoubleVec& vecA) const {
  ets_DoubleVec product;
  product.size(height(), false);
  // dotPrd() runs over the length of the row, so a shorter vecA raises and the surplus of a longer
  // one is ignored.
  for (int32 i = 0; i < height(); ++i) product[i] = data[i].dotPrd(vecA);
  return product;
}

ets_DoubleMat ets_DoubleMat::inverse(bool* successPtrA) const {
  constexpr char kFunction[] =
      "ets_DoubleMat ets_DoubleMat::inverse( bool* successPtrA ) const";
  ets_requireSquareNotEmpty(*this, kFunction);
  // Elimination works on this copy and turns the identity beside it into the inverse, so the
  // matrix itself stays as it is. For a single element 2, the 1 becomes 0.5.
  ets_DoubleMat mat(*this);
  ets_DoubleMat inverse;
  inverse.setIdentity(height());
  const bool success = ets_eliminate(mat, inverse);
  if (successPtrA != nullptr) *successPtrA = success;
  return inverse;
}

FACE_NAMESPACE_END
