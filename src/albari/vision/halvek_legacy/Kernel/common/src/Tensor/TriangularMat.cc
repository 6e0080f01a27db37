/*
 * Works on small dense float matrices by substitution: each triangular result is built in an order
 * in which the entries it reads are already final, from the top for lower matrices and from the
 * bottom for upper ones. A diagonal entry near zero does not stop the work; the division goes
 * ahead and the flag tells that the result is of no use. The solver has no flag, so its caller
 * must know that the diagonal holds no zero. The Householder step works in place.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/TriangularMat.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MatUtil.h"

FACE_NAMESPACE_BEGIN

namespace {

// The limit is absolute, not relative to the size of the other entries. NaN fails the comparison
// and so is no divisor.
bool isDivisor(float valueA) { return std::abs(valueA) >= 1e-8f; }

bool hasDivisors(const ets_FloatMat& matA) {
  for (int32 i = 0; i < matA.height(); ++i) {
    if (!isDivisor(matA[i][i])) return false;
  }
  return true;
}

ets_FloatMat zeros(int32 widthA, int32 heightA) {
  ets_FloatMat mat(widthA, heightA);
  mat.fill(0);
  return mat;
}

}  // namespace

ets_FloatMat ets_choleskyDecompose(const ets_FloatMat& matA,
                                   bool* successPtrA) {
  ets_requireSquareNotEmpty<ert_RangeError>(
      matA, "ets_FloatMat& ets_choleskyDecompose() ");
  const int32 size = matA.height();
  ets_FloatMat lower = zeros(size, size);
  bool success = true;
  for (int32 i = 0; i < size; ++i) {
    for (int32 j = i; j < size; ++j) {
      // Only the diagonal and the part above it are read, so matA is taken to be symmetric. For
      // {{4, 2}, {2, 3}} the entries become 2, 2 / 2 = 1 and the root of 3 - 1 * 1.
      float sum = matA[i][j];
      for (int32 k = i - 1; k >= 0; --k) sum -= lower[i][k] * lower[j][k];
      if (j == i) {
        // Written as a negation so that NaN from an earlier failed step counts as failure, too.
        if (!(sum > 0)) success = false;
        lower[i][i] = std::sqrt(sum);
      } else {
        if (!isDivisor(lower[i][i])) success = false;
        lower[j][i] = sum / lower[i][i];
      }
    }
  }
  if (successPtrA != nullptr) *successPtrA &= success;
  return lower;
}

ets_FloatMat ets_invertLowerTriangular(const ets_FloatMat& matA,
                                       bool* successPtrA) {
  ets_requireSquare<ert_RangeError>(
      matA,
      "ets_FloatMat ets_invertLowerTriangular( const ets_FloatMat& "
      "matA, bool* successPtrA )");
  ets_FloatMat inverse = zeros(matA.width(), matA.height());
  for (int32 i = 0; i < matA.height(); ++i) {
    inverse[i][i] = 1 / matA[i][i];
    // Reads only rows above i. For {{2, 0}, {1, 4}} the entry left of the diagonal is -(1 * 0.5) *
    // 0.25 = -0.125.
    for (int32 j = i - 1; j >= 0; --j) {
      float sum = 0;
      for (int32 k = j; k < i; ++k) sum += matA[i][k] * inverse[k][j];
      inverse[i][j] = -sum * inverse[i][i];
    }
  }
  // Overwrites an earlier failure, so in a chain that shares one flag this call has to come first.
  if (successPtrA != nullptr) *successPtrA = hasDivisors(matA);
  return inverse;
}

ets_FloatMat ets_invertUpperTriangular(const ets_FloatMat& matA,
                                       bool* successPtrA) {
  ets_requireSquare<ert_RangeError>(
      matA,
      "ets_FloatMat ets_invertUpperTriangular( const ets_FloatMat& "
      "matA, bool* successPtrA )");
  ets_FloatMat inverse = zeros(matA.width(), matA.height());
  for (int32 i = matA.height() - 1; i >= 0; --i) {
    inverse[i][i] = 1 / matA[i][i];
    for (int32 j = i + 1; j < matA.width(); ++j) {
      float sum = 0;
      // Stops at j because the inverse is zero below its diagonal.
      for (int32 k = i + 1; k <= j; ++k) sum += matA[i][k] * inverse[k][j];
      inverse[i][j] = -sum * inverse[i][i];
    }
  }
  if (successPtrA != nullptr) *successPtrA &= hasDivisors(matA);
  return inverse;
}

ets_FloatVec ets_solveUpperTriangular(const ets_FloatMat& matA,
                                      const ets_FloatVec& vecA) {
  constexpr char kFunction[] =
      "ets_FloatVec ets_solveUpperTriangular( const ets_FloatMat& matA, const "
      "ets_FloatVec& vecA )";
  ets_requireSquare<ert_RangeError>(matA, kFunction);
  if (vecA.size() != matA.height()) {
    throw ert_RangeError("%s: matrix size differs from vector size", kFunction);
  }
  ets_FloatVec solution(vecA);
  // Row i needs the unknowns after it. With rows {2, 1, 3}, {0, 4, 5}, {0, 0, 1} and vector (13,
  // 23, 3): 3, then (23 - 15) / 4 = 2, then (13 - 11) / 2 = 1.
  for (int32 i = matA.height() - 1; i >= 0; --i) {
    float sum = 0;
    for (int32 j = i + 1; j < matA.width(); ++j)
      sum += matA[i][j] * solution[j];
    solution[i] = (vecA[i] - sum) / matA[i][i];
  }
  return solution;
}

void ets_householderZeroRowLeftOf(ets_FloatMat& matA, int32 colA, int32 rowA,
                                  ets_FloatMat& vA, ets_FloatMat& wA) {
  constexpr char kFunction[] = "ets_householderZeroRowLeftOf( )";
  const int32 width = matA.width();
  const int32 height = matA.height();
  if (colA < 0 || colA >= width || rowA < 0 || rowA > height) {
    throw ert_RangeError("%s : index out of bounds", kFunction);
  }
  ets_requireEqualRows(matA, kFunction);
  float squares = 0;
  for (int32 i = rowA; i < height; ++i)
    squares += matA[i][colA] * matA[i][colA];
  // Nothing to reflect, also when rowA equals the height. vA and wA then keep their former
  // contents.
  if (squares == 0) return;

  vA = zeros(1, height);
  for (int32 i = rowA; i < height; ++i) vA[i][0] = matA[i][colA];
  const float length = std::sqrt(squares);
  // Adding the length with the sign of the entry avoids cancellation. Column (3, 4) has length 5
  // and gives (8, 4); the entry itself ends as -5.
  vA[rowA][0] += vA[rowA][0] > 0 ? length : -length;
  // Must be taken before matA changes below, as the update of all columns relies on the old
  // values.
  wA = vA.transposed() * matA;
  float halfSquares = 0;
  for (int32 i = rowA; i < height; ++i) halfSquares += vA[i][0] * vA[i][0];
  halfSquares *= 0.5f;
  for (int32 i = rowA; i < height; ++i) {
    vA[i][0] /= halfSquares;
    for (int32 j = 0; j < width; ++j) matA[i][j] -= vA[i][0] * wA[0][j];
  }
}

FACE_NAMESPACE_END
