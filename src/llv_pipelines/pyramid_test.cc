/*
 * Checks the steps between pyramid levels against plain integer models that work one pixel at a
 * time. Tables of parameters run the same tests for each kernel: a row names the step's entry
 * points and what its model needs, and the test bodies hold no case for a single kernel. Inputs
 * are noise computed from pixel coordinates, on regions of many sizes and origins, so that edges,
 * narrow levels and partial strips all occur. Checksums pin some outputs independently of the
 * models, and further tests cover refused calls and the exact round trip from a level to its
 * Laplacian and back.
 */
#include "llv_pipelines/pyramid.h"

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;

// A pixel's value follows from its coordinates and the channel, so a test can work it out again
// later without keeping a copy of the level.
Buffer<uint8_t> NoiseLevel(const Region& region, int channel) {
  Buffer<uint8_t> level = MakeImage<uint8_t>(region);
  level.for_each_element(
      [&](int x, int y) { level(x, y) = NoisePixel(x, y, channel); });
  return level;
}

// Rounds down for negative numbers too, as Halide's division does: -3 gives -2, where -3 / 2 in
// C++ would give -1.
int FloorHalf(int v) { return v >> 1; }

// The pixel at or nearest to (x, y).
int Nearest(const Buffer<uint8_t>& level, int x, int y) {
  // Clamping to the level's own bounds repeats its edges, which is what the steps do with pixels
  // outside their input.
  return level(std::clamp(x, level.dim(0).min(), level.dim(0).max()),
               std::clamp(y, level.dim(1).min(), level.dim(1).max()));
}

struct Reduction {
  const char* name;
  int (*reduce)(halide_buffer_t*, halide_buffer_t*);
  // With 3x3 taps, -1 covers columns 2x - 1 to 2x + 1. With 4x4 taps it covers 2x - 1 to 2x + 2,
  // whose middle lies half a pixel further.
  int first_tap;  // Relative to column 2x and row 2y of the finer level.
  std::vector<std::vector<int>> weights;
  // Equals the sum of the weights, so that a flat picture keeps its level.
  int divisor;
  // Whether the step insists on a level that begins at (0, 0). The random test then keeps that
  // origin fixed.
  bool input_from_0, output_from_0;
};

// The 5x5 weights are the products of -1 2 6 2 -1 with itself: -1 * -1 = 1 in the corners, 6 * 6 =
// 36 in the centre.
const Reduction kReductions[] = {
    {"3x3",
     PyramidGaussUp3x3Halide,
     -1,
     {{1, 2, 1}, {2, 3, 2}, {1, 2, 1}},
     15,
     true,
     true},
    {"4x4",
     PyramidGaussUp4x4Halide,
     -1,
     {{1, 2, 2, 1}, {2, 3, 3, 2}, {2, 3, 3, 2}, {1, 2, 2, 1}},
     32,
     false,
     false},
    {"5x5",
     PyramidGaussUp5x5Halide,
     -2,
     {{1, -2, -6, -2, 1},
      {-2, 4, 12, 4, -2},
      {-6, 12, 36, 12, -6},
      {-2, 4, 12, 4, -2},
      {1, -2, -6, -2, 1}},
     64,
     false,
     true},
};

class PyramidReductionTest : public testing::TestWithParam<Reduction> {};

TEST_P(PyramidReductionTest, WeighsAndRoundsToNearest) {
  const Reduction& c = GetParam();
  const auto expected = [&c](const Buffer<uint8_t>& fine, int x, int y) {
    const int taps = c.weights.size();
    // Starting at half the divisor rounds to nearest: 7 for 15, 16 for 32 and 32 for 64, the same
    // numbers that the generator adds.
    int sum = c.divisor / 2;
    for (int j = 0; j < taps; ++j) {
      for (int i = 0; i < taps; ++i) {
        sum += c.weights[j][i] *
               Nearest(fine, 2 * x + c.first_tap + i, 2 * y + c.first_tap + j);
      }
    }
    // The clamp matters for 5x5, whose positive weights add up to 104 and negative ones to -40:
    // extreme pixels can reach 104 * 255 / 64 = 414 or fall below 0. It also hides that this
    // division rounds towards zero while the generator's shift rounds down, as both end at 0.
    return std::clamp(sum / c.divisor, 0, 255);
  };

  std::mt19937 random(5);
  const auto in_range = [&random](int low, int high) {
    return std::uniform_int_distribution<int>(low, high)(random);
  };
  for (int i = 0; i < 60; ++i) {
    // The input's size is drawn without regard to the output's, so many outputs reach past the
    // input and depend on its repeated edges.
    const Region in{c.input_from_0 ? 0 : in_range(-9, 9),
                    c.input_from_0 ? 0 : in_range(-9, 9), in_range(1, 70),
                    in_range(1, 90)};
    // At least 16 rows, because the 5x5 step refuses fewer once the output has more than 16
    // columns. Widths of 1 to 50 cover both narrow and wide levels.
    const Region out{c.output_from_0 ? 0 : in_range(-9, 9),
                     c.output_from_0 ? 0 : in_range(-9, 9), in_range(1, 50),
                     in_range(16, 70)};
    SCOPED_TRACE(testing::PrintToString(std::vector<int>{
        in.x, in.y, in.width, in.height, out.x, out.y, out.width, out.height}));
    // Extreme pixels reach the limits of 8 bits.
    Buffer<uint8_t> fine = NoiseLevel(in, 0);
    if (i % 2 == 0)
      fine.for_each_value([](uint8_t& v) { v = v < 128 ? 0 : 255; });
    Buffer<uint8_t> coarse = MakeImage<uint8_t>(out);
    ASSERT_EQ(c.reduce(fine, coarse), 0);
    coarse.for_each_element([&](int x, int y) {
      ASSERT_EQ(coarse(x, y), expected(fine, x, y)) << x << ", " << y;
    });
  }
}

INSTANTIATE_TEST_SUITE_P(Kernels, PyramidReductionTest,
                         testing::ValuesIn(kReductions), [](const auto& info) {
                           return std::string(info.param.name);
                         });

TEST(PyramidTest, ReducesToKnownPictures) {
  // The origin (3, -5) rules out the 3x3 step, which accepts only inputs that begin at (0, 0).
  Buffer<uint8_t> fine = NoiseLevel({3, -5, 40, 30}, 0);
  // Wide enough for the 5x5 step to work in strips of 16 rows. As there are 18 rows, the second
  // strip moves up to rows 2 to 17 and overlaps the first.
  Buffer<uint8_t> coarse = MakeImage<uint8_t>({0, 0, 21, 18});
  ForEachThreadCount([&] {
    EXPECT_EQ(PyramidGaussUp4x4Halide(fine, coarse), 0);
    EXPECT_EQ(Checksum(coarse), 0xcb33d7c5);
    EXPECT_EQ(PyramidGaussUp5x5Halide(fine, coarse), 0);
    EXPECT_EQ(Checksum(coarse), 0xea3c19e6);
  });
}

struct RefusedReduction {
  const char* name;
  int (*reduce)(halide_buffer_t*, halide_buffer_t*);
  Region input, output;
  int code;
};

class RefusedReductionTest : public testing::TestWithParam<RefusedReduction> {};

TEST_P(RefusedReductionTest, ReturnsItsCodeAndWritesNothing) {
  const RefusedReduction& c = GetParam();
  // Both regions of a case must fit into 2000 pixels; the largest has 40 * 40 = 1600. Reducing
  // ones gives ones, so any pixel written would differ from the 2 around it.
  std::vector<uint8_t> input(2000, 1), output(2000, 2);
  Buffer<uint8_t> fine(input.data(), c.input.width, c.input.height);
  fine.set_min(c.input.x, c.input.y);
  Buffer<uint8_t> coarse(output.data(), c.output.width, c.output.height);
  coarse.set_min(c.output.x, c.output.y);
  EXPECT_EQ(c.reduce(fine, coarse), c.code);
  // Comparing the whole vector also catches writes beyond the output's region.
  EXPECT_EQ(output, std::vector<uint8_t>(2000, 2));
}

constexpr int kOutOfBounds = halide_error_code_access_out_of_bounds;

// An input that begins past 0 counts as a violated constraint, an output that does so as an access
// out of bounds. In the last case 17 columns are just enough for the path with strips of 16 rows,
// and 15 rows cannot hold one.
INSTANTIATE_TEST_SUITE_P(
    PyramidTest, RefusedReductionTest,
    testing::Values(RefusedReduction{"EmptyInput",
                                     PyramidGaussUp4x4Halide,
                                     {0, 0, 0, 9},
                                     {0, 0, 20, 20},
                                     kOutOfBounds},
                    RefusedReduction{"InputNotFromZero3x3",
                                     PyramidGaussUp3x3Halide,
                                     {1, 0, 40, 40},
                                     {0, 0, 20, 20},
                                     halide_error_code_constraint_violated},
                    RefusedReduction{"OutputNotFromZero3x3",
                                     PyramidGaussUp3x3Halide,
                                     {0, 0, 40, 40},
                                     {0, 1, 20, 20},
                                     kOutOfBounds},
                    RefusedReduction{"OutputNotFromZero5x5",
                                     PyramidGaussUp5x5Halide,
                                     {0, 0, 40, 40},
                                     {1, 0, 20, 20},
                                     kOutOfBounds},
                    RefusedReduction{"WideButFewRows5x5",
                                     PyramidGaussUp5x5Halide,
                                     {0, 0, 40, 40},
                                     {0, 0, 17, 15},
                                     kOutOfBounds}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PyramidTest, NarrowLevelsMayHaveFewRows) {
  Buffer<uint8_t> fine = NoiseLevel({0, 0, 40, 40}, 0);
  // 16 columns do not count as wide, so no strip of 16 rows is needed and a single row will do.
  Buffer<uint8_t> coarse = MakeImage<uint8_t>({0, 0, 16, 1});
  EXPECT_EQ(PyramidGaussUp5x5Halide(fine, coarse), 0);
}

using ExpansionEntry = int (*)(halide_buffer_t*, halide_buffer_t*,
                               halide_buffer_t*);

// What both directions between two levels add or subtract. The coarser level
// reaches from 0 to `last_x` and `last_y`.
int Expanded3x3(const Buffer<uint8_t>& coarse, int last_x, int last_y, int x,
                int y) {
  int sum = 0;
  // Pixel 5 lies between samples 2 and 3. Pixel 4 lies on sample 2, which both expressions name
  // and which therefore counts twice. Either way four values are added, and the division by 4
  // rounds down.
  for (int j : {FloorHalf(y), FloorHalf(y + 1)}) {
    for (int i : {FloorHalf(x), FloorHalf(x + 1)}) {
      sum += coarse(std::clamp(i, 0, last_x), std::clamp(j, 0, last_y));
    }
  }
  return sum / 4;
}

int Expanded4x4(const Buffer<uint8_t>& coarse, int last_x, int last_y, int x,
                int y) {
  // The weights add up to 16, so starting at 4 rounds up only from 12/16 on. Starting at 8, for
  // rounding to nearest, would no longer match the generator.
  int sum = 4;
  for (int j = -1; j <= 1; ++j) {
    for (int i = -1; i <= 1; ++i) {
      // Of the neighbours, only the one on the pixel's own side counts.
      const int weight_x = i == 0 ? 3 : (i == 1) == (x % 2 != 0) ? 1 : 0;
      // Row 5 takes sample 2 three times and sample 3 once, row 4 takes sample 2 three times and
      // sample 1 once. Comparing with 0 keeps negative odd rows odd, as -3 % 2 is -1.
      const int weight_y = j == 0 ? 3 : (j == 1) == (y % 2 != 0) ? 1 : 0;
      sum += weight_x * weight_y *
             coarse(std::clamp(FloorHalf(x) + i, 0, last_x),
                    std::clamp(FloorHalf(y) + j, 0, last_y));
    }
  }
  return sum / 16;
}

struct Expansion {
  const char* name;
  // Both have the same type but not the same order of arguments: `subtract` takes the finer level,
  // the coarser one and the output, `add` the coarser level, the Laplacian and the output.
  ExpansionEntry subtract, add;
  int (*expanded)(const Buffer<uint8_t>& coarse, int last_x, int last_y, int x,
                  int y);
};

class PyramidExpansionTest : public testing::TestWithParam<Expansion> {};

TEST_P(PyramidExpansionTest, SubtractsInterpolatedCoarserLevel) {
  const Expansion& c = GetParam();
  for (const Region& in : {Region{0, 0, 64, 70}, Region{4, 6, 50, 40},
                           Region{0, 0, 1, 1}, Region{-3, 5, 33, 65}}) {
    // Levels may be larger or smaller than the picture under them.
    for (const Region& out :
         {in, Region{in.x - 3, in.y - 1, 16, 33}, Region{in.x, in.y, 43, 2},
          Region{in.x + 1, in.y + 1, in.width + 40, in.height + 5}}) {
      // The coarser level begins at 0 wherever the finer one does, and its end follows from the
      // finer level's size alone. For the region at x = 4 with 50 columns, `last_x` is 24, so
      // pixel 53 reads sample 24 instead of 26.
      const int last_x = (in.width - 1) / 2, last_y = (in.height - 1) / 2;
      SCOPED_TRACE(testing::PrintToString(
          std::vector<int>{in.x, in.y, in.width, in.height, out.x, out.y,
                           out.width, out.height}));
      Buffer<uint8_t> fine = NoiseLevel(in, 0);
      Buffer<uint8_t> coarse = NoiseLevel({0, 0, last_x + 1, last_y + 1}, 1);
      Buffer<int16_t> laplacian = MakeImage<int16_t>(out);
      ASSERT_EQ(c.subtract(fine, coarse, laplacian), 0);
      laplacian.for_each_element([&](int x, int y) {
        ASSERT_EQ(laplacian(x, y), Nearest(fine, x, y) -
                                       c.expanded(coarse, last_x, last_y, x, y))
            << x << ", " << y;
      });
    }
  }
}

TEST_P(PyramidExpansionTest, AddsInterpolatedCoarserLevelAndSaturates) {
  const Expansion& c = GetParam();
  for (const Region& out : {Region{0, 0, 41, 31}, Region{0, 0, 16, 70},
                            Region{-4, 3, 33, 34}, Region{0, 0, 1, 1}}) {
    // Here the output's size sets the coarser level's edges, as there is no finer input to take it
    // from.
    const int last_x = (out.width - 1) / 2, last_y = (out.height - 1) / 2;
    Buffer<uint8_t> coarse = NoiseLevel({0, 0, last_x + 1, last_y + 1}, 1);
    Buffer<int16_t> laplacian = MakeImage<int16_t>(out);
    laplacian.for_each_element([&](int x, int y) {
      // Pixels from 0 to 255 become -384 to 381, enough to push sums past both ends of 8 bits.
      laplacian(x, y) = 3 * (NoisePixel(x, y, 2) - 128);
    });
    Buffer<uint8_t> fine = MakeImage<uint8_t>(out);
    ASSERT_EQ(c.add(coarse, laplacian, fine), 0);
    fine.for_each_element([&](int x, int y) {
      ASSERT_EQ(
          fine(x, y),
          std::clamp(laplacian(x, y) + c.expanded(coarse, last_x, last_y, x, y),
                     0, 255))
          << x << ", " << y;
    });
  }
}

TEST_P(PyramidExpansionTest, BothDirectionsCancelOut) {
  for (const Region& region :
       {Region{0, 0, 1920, 1080}, Region{0, 0, 37, 41}}) {
    Buffer<uint8_t> fine = NoiseLevel(region, 0);
    // Noise that is unrelated to the finer level serves as well as a true reduction: what one step
    // subtracts, the other adds again, and 16 bits hold every difference from -255 to 255.
    Buffer<uint8_t> coarse =
        NoiseLevel({0, 0, (region.width + 1) / 2, (region.height + 1) / 2}, 1);
    Buffer<int16_t> laplacian = MakeImage<int16_t>(region);
    Buffer<uint8_t> back = MakeImage<uint8_t>(region);
    ASSERT_EQ(GetParam().subtract(fine, coarse, laplacian), 0);
    ASSERT_EQ(GetParam().add(coarse, laplacian, back), 0);
    EXPECT_EQ(Checksum(back), Checksum(fine));
  }
}

TEST_P(PyramidExpansionTest, NeedsTheCoarserLevelOnlyFromWhereItReads) {
  Buffer<uint8_t> fine = NoiseLevel({0, 0, 120, 8}, 0);
  // Pixel 40 lies by samples 19 and 20 with 4x4 taps, so nothing before column 19 is needed.
  // Column 59 is the last that 120 pixels can ask for.
  Buffer<uint8_t> coarse = NoiseLevel({19, 0, 41, 4}, 1);
  // One width on each side of the limit of 16 columns above which the step is vectorised.
  for (const int width : {1, 17}) {
    Buffer<int16_t> laplacian = MakeImage<int16_t>({40, 0, width, 8});
    EXPECT_EQ(GetParam().subtract(fine, coarse, laplacian), 0);
  }
}

TEST_P(PyramidExpansionTest, RefusesWhatItCannotRead) {
  Buffer<uint8_t> fine = NoiseLevel({0, 0, 41, 31}, 0);
  // 41 columns need (41 - 1) / 2 + 1 = 21 samples, one more than there are. The 16 rows are enough
  // for 31.
  Buffer<uint8_t> coarse = NoiseLevel({0, 0, 20, 16}, 1);
  Buffer<int16_t> laplacian = MakeImage<int16_t>({0, 0, 41, 31});
  EXPECT_EQ(GetParam().subtract(fine, coarse, laplacian), kOutOfBounds);
  EXPECT_TRUE(laplacian.all_equal(kUnwritten));
  EXPECT_EQ(GetParam().add(coarse, laplacian, fine), kOutOfBounds);
  // `fine` was the output of the refused call and must still hold its noise.
  EXPECT_EQ(fine(1, 0), NoisePixel(1, 0, 0));
}

INSTANTIATE_TEST_SUITE_P(
    Taps, PyramidExpansionTest,
    testing::Values(Expansion{"3x3", PyramidLaplaceDown3x3Halide,
                              PyramidDown3x3Halide, Expanded3x3},
                    Expansion{"4x4", PyramidLaplaceDown4x4Halide,
                              PyramidDown4x4Halide, Expanded4x4}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PyramidTest, MakesKnownLaplacianLevels) {
  Buffer<uint8_t> fine = NoiseLevel({0, 0, 41, 31}, 0);
  Buffer<uint8_t> coarse = NoiseLevel({0, 0, 21, 16}, 1);
  Buffer<int16_t> laplacian = MakeImage<int16_t>({0, 0, 41, 31});
  // The sums do not come from Expanded3x3 or Expanded4x4, so they also reveal a change made to a
  // step and its model alike.
  ForEachThreadCount([&] {
    EXPECT_EQ(PyramidLaplaceDown3x3Halide(fine, coarse, laplacian), 0);
    EXPECT_EQ(Checksum(laplacian), 0x419e0187);
    EXPECT_EQ(PyramidLaplaceDown4x4Halide(fine, coarse, laplacian), 0);
    EXPECT_EQ(Checksum(laplacian), 0x8d46bc4a);
  });
}

}  // namespace
}  // namespace llv_pipelines
