/*
 * Pins down the exact sums: the order and rounding of floating-point steps, the wrapping of
 * integers, and the agreement of ebs_dotProducts with single calls. Results are compared for
 * equality, without a tolerance.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

FACE_NAMESPACE_BEGIN

namespace {

template <typename Type>
auto dotProduct(const std::vector<Type>& aA, const std::vector<Type>& bA) {
  return ebs_dotProduct(aA.data(), bA.data(), static_cast<int32>(aA.size()));
}

TEST(DotProductTest, AddsFloatsInOrderAndRoundsEachStep) {
  // Floats near 1e8 lie 8 apart, so adding 1 changes nothing and the last step leaves 0.
  EXPECT_EQ(dotProduct<float>({1e8f, 1, -1e8f}, {1, 1, 1}), 0);
  EXPECT_EQ(dotProduct<double>({1e17, 1, -1e17}, {1, 1, 1}), 0);
  // Fused with the addition, the product would keep its last digits.
  const float inexact = 1 + 0x1p-12f;
  // The square of inexact is 1 + 2^-11 + 2^-24. Rounded to float it loses the 2^-24 and cancels
  // the first product; a fused step would leave 2^-24.
  EXPECT_EQ(dotProduct<float>({1, inexact}, {-1 - 0x1p-11f, inexact}), 0);
}

TEST(DotProductTest, GivesTheSameForSeveralAtOnce) {
  // Includes no elements at all, and counts that are no multiple of eight.
  for (const int32 size : {0, 1, 7, 64, 301}) {
    std::vector<std::vector<float>> vectors(ebs_PRODUCTS + 1);
    for (size_t k = 0; k < vectors.size(); ++k) {
      for (int32 i = 0; i < size; ++i) {
        vectors[k].push_back(std::sin(static_cast<float>(i * (k + 3))));
      }
    }
    const float* others[ebs_PRODUCTS];
    for (int32 k = 0; k < ebs_PRODUCTS; ++k) others[k] = vectors[k].data();
    float products[ebs_PRODUCTS];
    ebs_dotProducts(vectors.back().data(), others, size, products);
    for (int32 k = 0; k < ebs_PRODUCTS; ++k) {
      EXPECT_EQ(products[k], dotProduct(vectors.back(), vectors[k])) << size;
    }
  }
}

TEST(DotProductTest, IsExactForIntegersOfAnyCount) {
  for (int32 size = 0; size < 70; ++size) {
    std::vector<int8> a8, b8;
    std::vector<int16> a16, b16;
    int32 sum8 = 0;
    int32 sum16 = 0;
    for (int32 i = 0; i < size; ++i) {
      // Even places hold -128 and odd ones fall from 126, so both signs and the largest product,
      // -128 * -128, occur.
      a8.push_back(static_cast<int8>(i % 2 == 0 ? -128 : 127 - i));
      b8.push_back(static_cast<int8>(i % 3 == 0 ? 127 : -128));
      // Stays within int16: the extremes are -25600 and 25200.
      a16.push_back(static_cast<int16>(200 * a8.back()));
      b16.push_back(b8.back());
      sum8 += a8.back() * b8.back();
      sum16 += a16.back() * b16.back();
    }
    EXPECT_EQ(dotProduct(a8, b8), sum8) << size;
    EXPECT_EQ(dotProduct(a16, b16), sum16) << size;
  }
}

TEST(DotProductTest, WrapsAroundBeyondTheIntegerLimit) {
  const std::vector<int16> smallest(4, -32768);
  // Four times 2^30 is 2^32, whose low 32 bits are 0.
  EXPECT_EQ(dotProduct(smallest, smallest), 0);
}

}  // namespace

FACE_NAMESPACE_END
