/*
 * Implements dense float matrices as arrays of rows: conversion from other matrix types, access to
 * rows and columns, arithmetic, and solving by elimination. Rows are vectors of their own and may
 * differ in length, so operations that walk along columns first require equal rows. Products are
 * dot products of rows, for which the right-hand matrix is transposed. Inverting and solving work
 * on copies and report through an optional flag whether they succeeded.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArrStream.h"

FACE_NAMESPACE_BEGIN

ets_FloatMat::ets_FloatMat(const ets_FloatVecArr& columnsA) {
  // Takes the columns as rows for the moment, and transposing puts them upright: the columns (1,
  // 2) and (3, 4) end as the rows (1, 3) and (2, 4). transposed() also checks that they are
  // equally long.
  ets_FloatVecArr::operator=(columnsA);
  *this = transposed();
}

ebs_Object& ets_FloatMat::operator=(const ebs_Object& objectA) {
  if (const auto* matPtr = ebs_cast<ets_SparseMat>(objectA)) {
    matPtr->expand(*this);
  } else if (const auto* matPtr = ebs_cast<ets_CompactMat>(objectA)) {
    // A compact matrix expands to a sparse one, so the way to dense rows has two steps.
    ets_SparseMat sparse;
    matPtr->expand(sparse);
    sparse.expand(*this);
  } else if (const auto* matPtr = ebs_cast<ets_DoubleMat>(objectA)) {
    // Sets just the number of rows. Each row gets its length when the double row is assigned to
    // it.
    ets_FloatVecArr::size(matPtr->height(), false);
    for (int32 i = 0; i < height(); ++i)
      data[i] = static_cast<const ebs_Object&>((*matPtr)[i]);
  } else {
    *this = ebs_convert<ets_FloatMat>(objectA);
  }
  return *this;
}

esm_InStream& ets_FloatMat::read(esm_InStream& inA) {
  return ets_readMat<ets_FloatVecArr>(inA, *this);
}

void ets_FloatMat::size(int32 widthA, int32 heightA) {
  ets_FloatVecArr::size(heightA, false);
  for (ets_FloatVec& row : *this) row.size(widthA, false);
}

void ets_FloatMat::fill(float valueA) {
  for (ets_FloatVec& row : *this) row.fill(valueA);
}

ets_FloatMat& ets_FloatMat::setIdentity(int32 sizeA) {
  size(sizeA, sizeA);
  // size() sets the dimensions and need not leave zeros.
  fill(0);
  for (int32 i = 0; i < sizeA; ++i) data[i][i] = 1;
  return *this;
}

void ets_FloatMat::row(int32 indexA, const ebs_FloatArr& rowA) {
  if (indexA < 0 || indexA >= height()) {
    throw ert_RangeError(
        "void ets_FloatMat::row( int32 indexA, const ebs_FloatArr& rowA ): "
        "index '%i' out of range [0, %i]",
        indexA, height());
  }
  // The new row may have another length than the others; column() and transposed() check for that
  // when they are called.
  data[indexA] = ets_FloatVec(rowA);
}

ets_FloatVec ets_FloatMat::column(int32 indexA) const {
  constexpr char kFunction[] =
      "ets_FloatVec ets_FloatMat::column( int32 indexA ) const";
  if (indexA < 0 || indexA >= width()) {
    throw ert_RangeError("%s: index '%i' out of range [0, %i]", kFunction,
                         indexA, width());
  }
  // indexA was compared with a single width, and a shorter row would be read beyond its end.
  ets_requireEqualRows(*this, kFunction);
  ets_FloatVec vec;
  vec.size(height(), false);
  for (int32 i = 0; i < height(); ++i) vec[i] = data[i][indexA];
  return vec;
}

void ets_FloatMat::column(int32 indexA, const ebs_FloatArr& colA) {
  constexpr char kFunction[] =
      "void ets_FloatMat::column( int32 indexA, const ebs_FloatArr& colA )";
  if (indexA < 0 || indexA >= width()) {
    throw ert_RangeError("%s: index '%i' out of range [0, %i]", kFunction,
                         indexA, width());
  }
  // The loop below takes one element of colA for each row.
  if (colA.size() != height()) {
    throw ert_RangeError("%s: colA.size() '%i' and height() '%i' differ",
                         kFunction, colA.size(), height());
  }
  // Comes before the first element is written, so unequal rows leave the matrix unchanged.
  ets_requireEqualRows(*this, kFunction);
  for (int32 i = 0; i < height(); ++i) data[i][indexA] = colA[i];
}

ets_FloatMat ets_FloatMat::transposed() const {
  ets_requireEqualRows(*this, "ets_FloatMat ets_FloatMat::transposed() const");
  // The width comes first in the constructor. With 2 rows of 3 elements the result has width 2 and
  // height 3.
  ets_FloatMat mat(height(), width());
  for (int32 i = 0; i < height(); ++i) {
    for (int32 j = 0; j < width(); ++j) mat[j][i] = data[i][j];
  }
  return mat;
}

ets_FloatMat ets_FloatMat::operator+(const ets_FloatMat& floatMatA) const {
  // Compares just the number of rows; the lengths are a matter for the operators of the rows.
  requireHeight(floatMatA,
                "ets_FloatMat ets_FloatMat::operator+( const ets_FloatMat& "
                "floatMatA ) const");
  ets_FloatMat sum(*this);
  for (int32 i = 0; i < height(); ++i) sum[i] += floatMatA[i];
  return sum;
}

ets_FloatMat ets_FloatMat::operator-(const ets_FloatMat& floatMatA) const {
  requireHeight(floatMatA,
                "ets_FloatMat ets_FloatMat::operator-( const ets_FloatMat& "
                "floatMatA ) const");
  ets_FloatMat difference(*this);
  for (int32 i = 0; i < height(); ++i) difference[i] -= floatMatA[i];
  return difference;
}

ets_FloatMat ets_FloatMat::operator*(float factorA) const {
  ets_FloatMat product(*this);
  for (ets_FloatVec& row : product) row *= factorA;
  return product;
}

ets_FloatVec ets_FloatMat::operator*(const ets_FloatVec& vecA) const {
  ets_FloatVec product;
  // One element for each row, the dot product of that row with vecA.
  product.size(height(), false);
  for (int32 i = 0; i < height(); ++i) product[i] = data[i].dotPrd(vecA);
  return product;
}

ets_FloatMat ets_FloatMat::operator*(const ets_FloatMat& floatMatA) const {
  // Each row here meets a column of the other matrix, so the row length must equal the other
  // height.
  if (width() != floatMatA.height()) {
    throw ert_Error(
        "ets_FloatMat ets_FloatMat::operator*( const ets_FloatMat& floatMatA ) "
        "const: matrix "
        "multiplication is not possible due to wrong matrix dimensions: this "
        "matrix is %d x %d, "
        "given matrix is %d x %d",
        height(), width(), floatMatA.height(), floatMatA.width());
  }
  // Turns the columns into rows, so that each element of the product is a dot product of two
  // vectors. The row (1, 2) and the column (3, 4) give 3 + 8 = 11.
  const ets_FloatMat columns = floatMatA.transposed();
  // The width comes from the right matrix and the height from the left: 2 x 3 times 3 x 4 is 2 x
  // 4.
  ets_FloatMat product(floatMatA.width(), height());
  for (int32 i = 0; i < height(); ++i) {
    for (int32 j = 0; j < product.width(); ++j)
      product[i][j] = data[i].dotPrd(columns[j]);
  }
  return product;
}

void ets_FloatMat::requireHeight(const ets_FloatMat& floatMatA,
                                 const char* functionA) const {
  // The caller passes its own signature, so the message names the operator that was used.
  if (floatMatA.height() == height()) return;
  throw ert_Error("%s: floatMatA.height() '%i' and height() '%i' differ",
                  functionA, floatMatA.height(), height());
}

const ets_VectorMap& ets_FloatMat::map(const ets_FloatVec& inVecA,
                                       ets_FloatVec& outVecA) const {
  // The product is a new vector until it is assigned, so inVecA and outVecA may be the same
  // object.
  outVecA = *this * inVecA;
  return *this;
}

ets_FloatMat ets_FloatMat::inverse(bool* successPtrA) const {
  ets_requireSquareNotEmpty(
      *this, "ets_FloatMat ets_FloatMat::inverse( bool* successPtrA ) const");
  // The elimination gets this copy and an identity, which it turns into the inverse. If it fails,
  // the returned matrix is not an inverse, and just the flag tells.
  ets_FloatMat mat(*this);
  ets_FloatMat inverse;
  inverse.setIdentity(height());
  const bool success = ets_eliminate(mat, inverse);
  if (successPtrA != nullptr) *successPtrA = success;
  return inverse;
}

ets_FloatMat& ets_FloatMat::invert(bool* successPtrA) {
  // A flag of its own, because the result decides about the assignment even if successPtrA is
  // null.
  bool success = false;
  const ets_FloatMat inverted = inverse(&success);
  // A matrix that cannot be inverted keeps its elements, unlike the result of inverse().
  if (success) *this = inverted;
  if (successPtrA != nullptr) *successPtrA = success;
  return *this;
}

ets_FloatVec ets_FloatMat::solve(const ets_FloatVec& vecA,
                                 bool* successPtrA) const {
  constexpr char kFunction[] =
      "ets_FloatVec ets_FloatMat::solve( const ets_FloatVec& vecA, bool* "
      "successPtrA ) const";
  ets_requireSquareNotEmpty(*this, kFunction);
  // There must be one equation for each element of the right-hand side.
  if (vecA.size() != height()) {
    throw ert_Error("%s: matrix size differs from vector size", kFunction);
  }
  ets_FloatMat mat(*this);
  // The right-hand side goes in as a matrix of one column, which the elimination turns into the
  // solution: with the single equation 2 * x = 6, the 6 becomes 3.
  ets_FloatMat solution(1, height());
  solution.column(0, vecA);
  const bool success = ets_eliminate(mat, solution);
  if (successPtrA != nullptr) *successPtrA = success;
  // Returned after a failure, too, so the caller has to look at the flag before using it.
  return solution.column(0);
}

FACE_NAMESPACE_END
