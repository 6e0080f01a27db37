#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MATUTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MATUTIL_H_

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

// What float and double matrices share.

// Files may hold matrices with rows of any length. Whoever takes the first for
// all of them asks here; functionA is the signature for the error.
template <typename Mat>
void ets_requireEqualRows(const Mat& matA, const char* functionA) {
  for (int32 i = 0; i < matA.height(); ++i) {
    if (matA[i].size() == matA.width()) continue;
    throw ert_RangeError("%s: row %i has size %i, not %i", functionA, i,
                         matA[i].size(), matA.width());
  }
}

template <typename Error = ert_Error, typename Mat>
void ets_requireSquare(const Mat& matA, const char* functionA) {
  if (matA.width() != matA.height())
    throw Error("%s: not a square matrix", functionA);
  ets_requireEqualRows(matA, functionA);
}

template <typename Error = ert_Error, typename Mat>
void ets_requireSquareNotEmpty(const Mat& matA, const char* functionA) {
  ets_requireSquare<Error>(matA, functionA);
  if (matA.height() == 0) throw Error("%s: matrix size is zero", functionA);
}

// Turns a square matrix into the identity by operations on its rows, always
// with the largest element that is left as the pivot, and does the same to the
// rows of another matrix: the identity becomes the inverse, a right side the
// solution. Stops and returns false when only zeros are left.
template <typename Mat>
bool ets_eliminate(Mat& matA, Mat& otherA) {
  const int32 size = matA.height();
  const auto subtractRow = [](Mat& mat, int32 fromA, int32 toA, auto factorA) {
    const auto* const from = mat[fromA].data;
    auto* const to = mat[toA].data;
    for (int32 c = 0; c < mat[fromA].size(); ++c) to[c] -= factorA * from[c];
  };
  std::vector<int32> open(static_cast<size_t>(size));  // Rows, and columns.
  std::iota(open.begin(), open.end(), 0);
  for (int32 step = 0; step < size; ++step) {
    auto largest = 0 * matA[0][0];
    int32 pivotRow = -1;
    int32 pivot = -1;
    for (const int32 r : open) {
      const auto* const row = matA[r].data;
      for (const int32 c : open) {
        if (!(std::abs(row[c]) > largest)) continue;
        largest = std::abs(row[c]);
        pivotRow = r;
        pivot = c;
      }
    }
    if (pivot < 0) return false;
    open.erase(std::find(open.begin(), open.end(), pivot));
    if (pivotRow != pivot) {
      std::swap(matA[pivotRow], matA[pivot]);
      std::swap(otherA[pivotRow], otherA[pivot]);
    }
    const auto factor = 1 / matA[pivot][pivot];
    matA[pivot] *= factor;
    otherA[pivot] *= factor;
    for (int32 r = 0; r < size; ++r) {
      if (r == pivot) continue;
      const auto element = matA[r][pivot];
      subtractRow(matA, pivot, r, element);
      subtractRow(otherA, pivot, r, element);
    }
  }
  return true;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MATUTIL_H_
