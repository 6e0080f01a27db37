/*
 * Checks the two alignment pipelines against plain loops and against the errors they must return.
 * Noise fills the inputs, a direct formula gives the expected values, and regions with unusual
 * origins and sizes try the handling of coordinates. Where a call is refused, the sum and the
 * planar buffer must keep what they held before.
 */
#include "llv_pipelines/alignment.h"

#include <algorithm>

#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

TEST(CalcSSETest, SumsSquaredDifferencesOfTheBlockAtZero) {
  // Covers x from -5 to 24 and y from -2 to 17, so the block at (0, 0) lies inside the image and
  // not at its first pixel.
  auto previous = MakeImage<int16_t>({-5, -2, 30, 20});
  auto current = MakeImage<int16_t>({0, 0, 16, 16});
  previous.for_each_element(
      [&](int x, int y) { previous(x, y) = NoisePixel(x, y, 0); });
  int expected = 0;
  current.for_each_element([&](int x, int y) {
    current(x, y) = NoisePixel(x, y, 1);
    const int difference = previous(x, y) - current(x, y);
    expected += difference * difference;
  });
  Buffer<int32_t> sum = Buffer<int32_t>::make_scalar();
  ASSERT_EQ(CalcSSEHalide(previous, current, sum), 0);
  EXPECT_EQ(sum(), expected);

  // Differences have 16 bits.
  previous.fill(32767);
  current.fill(32767);
  // 32767 - (-1) wraps to -32768 in 16 bits, whose square is 1 << 30. The other pixels are equal
  // and add nothing.
  current(3, 4) = -1;
  ASSERT_EQ(CalcSSEHalide(previous, current, sum), 0);
  EXPECT_EQ(sum(), 1 << 30);
}

TEST(CalcSSETest, RefusesIncompleteBlock) {
  auto whole = MakeImage<int16_t>({0, 0, 16, 16});
  // Has rows 1 to 16, so row 0 of the block is missing although the size is right.
  auto late = MakeImage<int16_t>({0, 1, 16, 16});
  Buffer<int32_t> sum = Buffer<int32_t>::make_scalar();
  sum() = 5;
  EXPECT_EQ(CalcSSEHalide(whole, late, sum),
            halide_error_code_access_out_of_bounds);
  EXPECT_EQ(CalcSSEHalide(late, whole, sum),
            halide_error_code_access_out_of_bounds);
  EXPECT_EQ(sum(), 5);
}

TEST(GradientTest, SubtractsNeighboursAndRepeatsEdges) {
  for (const Region& in :
       {Region{0, 0, 37, 20}, Region{3, -4, 1, 1}, Region{-2, 5, 64, 3}}) {
    auto image = MakeImage<uint8_t>(in);
    image.for_each_element(
        [&](int x, int y) { image(x, y) = NoisePixel(x, y, 0); });
    // Clamping to the image's own bounds repeats its edges. In the 1x1 image both gradients are
    // therefore 0 everywhere.
    const auto pixel = [&](int x, int y) {
      return image(std::clamp(x, image.dim(0).min(), image.dim(0).max()),
                   std::clamp(y, image.dim(1).min(), image.dim(1).max()));
    };
    // Larger than the image, and narrower than a vector.
    for (const Region& out :
         {in, Region{in.x - 2, in.y - 1, in.width + 5, in.height + 2},
          Region{in.x, in.y, 5, 1}}) {
      auto gradient = MakeImage<int16_t>(out, 2);
      ASSERT_EQ(GradientHalide(image, gradient), 0);
      gradient.for_each_element([&](int x, int y, int c) {
        ASSERT_EQ(gradient(x, y, c), c == 0 ? pixel(x + 1, y) - pixel(x - 1, y)
                                            : pixel(x, y + 1) - pixel(x, y - 1))
            << x << ", " << y << ", " << c;
      });
    }
  }
}

TEST(GradientTest, RefusesOtherLayouts) {
  auto image = MakeImage<uint8_t>({0, 0, 20, 20});
  auto three_values = MakeImage<int16_t>({0, 0, 20, 20}, 2);
  // Changes the description alone. The pipeline fixes this dimension to the values 0 and 1.
  three_values.raw_buffer()->dim[2].extent = 3;
  EXPECT_EQ(GradientHalide(image, three_values),
            halide_error_code_explicit_bounds_too_small);
  auto no_first_value = MakeImage<int16_t>({0, 0, 20, 20}, 2);
  // The two values are now numbered 1 and 2, so value 0 has no place.
  no_first_value.translate(2, 1);
  EXPECT_EQ(GradientHalide(image, no_first_value),
            halide_error_code_access_out_of_bounds);
  // Neighbours in x are 1 apart here and the two values 400; the pipeline demands 2 and 1.
  Buffer<int16_t> planar(20, 20, 2);
  planar.fill(kUnwritten);
  EXPECT_EQ(GradientHalide(image, planar),
            halide_error_code_constraint_violated);
  EXPECT_TRUE(planar.all_equal(kUnwritten));
}

}  // namespace
}  // namespace llv_pipelines
