/*
 * Checks every temporal filter against stored checksums and against a second, scalar
 * implementation, ExpectedPixel, which must agree with it in every pixel. A Scene bundles the
 * buffers and settings of one call, and Scene::Run hands them to the function that a Filter names.
 * The parameterized tests go through WithPixelType, which picks the pixel type that fits the
 * filter. Further tests use tiny pictures whose results can be worked out by hand, broken buffer
 * descriptions, and buffers without memory that ask for the needed regions.
 */
#include "llv_pipelines/wiener_filters.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <random>
#include <string>
#include <type_traits>
#include <vector>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace llv_pipelines {
namespace {

using Halide::Runtime::Buffer;
using testing::ElementsAre;

// Describes one filter under test. Exactly one of `laplace` and `gauss` is set in what AllFilters
// returns, and WithPixelType tells the pixel type from that.
struct Filter {
  std::string name;
  uint32_t checksum;  // Of its output for KnownScene.
  int level;
  int gain_group;  // Pixels of a row that are weighed together.
  LaplaceWienerFilter laplace;
  GaussWienerFilter gauss;
  int channels = 0;  // None if the plane has only two dimensions.

  // A tile spans 16 pixels of the full frame, so 16 at level 0, 2 at level 3 and a single one at
  // level 4.
  int TileEdge() const { return 16 >> level; }
};

// Lists 12 Laplacian filters, 5 Gaussian ones and the chroma filter. The names become names of
// tests, so they must be unique and consist of letters and digits. A change that alters even one
// output bit for KnownScene needs a new checksum here.
std::vector<Filter> AllFilters() {
  constexpr uint32_t
      kLaplaceChecksums[kLaplaceWienerFilterSpeedups]
                       [kLaplaceWienerFilterLevels] = {
                           {0x42638738, 0x271f2631, 0x5d69b65f, 0x3884371d},
                           {0xb7d35b31, 0xe330b5b5, 0xc8fff983, 0x7a76fed6},
                           {0x6b6a28fc, 0xc0aa2609, 0x336a8886, 0x0b2b4586}};
  constexpr uint32_t kGaussChecksums[kGaussWienerFilterLevels] = {
      0x07de400b, 0xc52a1d00, 0x17f746e1, 0x6672e54c, 0x66d42f0e};

  std::vector<Filter> filters;
  for (int speedup = 0; speedup < kLaplaceWienerFilterSpeedups; ++speedup) {
    for (int level = 0; level < kLaplaceWienerFilterLevels; ++level) {
      filters.push_back({absl::StrCat("Laplace", level, "Speedup", speedup),
                         kLaplaceChecksums[speedup][level], level, 1 << speedup,
                         kLaplaceWienerFilters[speedup][level], nullptr});
    }
  }
  for (int level = 0; level < kGaussWienerFilterLevels; ++level) {
    filters.push_back({absl::StrCat("Gauss", level), kGaussChecksums[level],
                       level, 1, nullptr, kGaussWienerFilters[level]});
  }
  // Chroma has half the resolution of the frame, as level 1 does.
  filters.push_back(
      {"Chroma", 0xe0d04c54, 1, 1, nullptr, ProfiledUVWienerFilterHalide, 2});
  return filters;
}

// With these defaults the output is the filtered picture alone, without extra contrast.
struct Tuning {
  float noise_factor = 1, contrast_boost = 1, weight = 0;
};

// Everything that a call takes. T is int16_t for Laplacian levels, else
// uint8_t.
template <typename T>
struct Scene {
  // Tests fill these fields by position, so their order matters.
  Buffer<T> current, previous, output;
  Buffer<int16_t> alignment;
  Buffer<float> noise;
  Tuning tuning = {};
  Region tiles = {};

  // T must fit the filter, because the function pointer for the other pixel type is null.
  int Run(const Filter& filter) {
    if constexpr (std::is_same_v<T, int16_t>) {
      return filter.laplace(nullptr, current, previous, alignment, noise,
                            tuning.noise_factor, tuning.contrast_boost, tiles.x,
                            tiles.y, tiles.width, tiles.height, tuning.weight,
                            output);
    } else {
      return filter.gauss(nullptr, current, previous, alignment, noise,
                          tuning.noise_factor, tiles.x, tiles.y, tiles.width,
                          tiles.height, tuning.weight, output);
    }
  }
};

template <typename T>
constexpr bool kIsLaplace = std::is_same_v<T, int16_t>;

// Calls `check` with a pixel of the filter's plane.
template <typename Function>
void WithPixelType(const Filter& filter, const Function& check) {
  // Just the type of the argument counts; `check` recovers it with decltype.
  filter.laplace != nullptr ? check(int16_t()) : check(uint8_t());
}

template <typename T>
void FillWithNoise(Buffer<T>* image, int base, int first_channel) {
  image->for_each_element([&](const int* p) {
    const int channel = image->dimensions() > 2 ? p[2] : 0;
    (*image)(p) = base + (NoisePixel(p[0], p[1], channel + first_channel) >> 2);
  });
}

// Builds the same scene on each call, which the checksums depend on. The tiles run from column -1
// to 4 and from row 0 to 3, while the maps cover only 0 to 2. So the scene also exercises the
// nearest-tile rule and the mirroring beyond the 40x30 and 44x33 planes.
template <typename T>
Scene<T> KnownScene(const Filter& filter) {
  const int edge = filter.TileEdge();
  const int base = kIsLaplace<T> ? -32 : 96;
  Scene<T> scene;
  scene.current = MakeImage<T>({0, 0, 40, 30}, filter.channels);
  FillWithNoise(&scene.current, base, 0);
  scene.previous = MakeImage<T>({0, 0, 44, 33}, filter.channels);
  // Starts at noise channel 2, since a chroma `current` uses 0 and 1; the maps below go on with 4
  // to 7.
  FillWithNoise(&scene.previous, base, 2);
  scene.alignment = MakeImage<int16_t>({0, 0, 3, 3}, 3);
  scene.noise = MakeImage<float>({0, 0, 3, 3});
  scene.noise.for_each_element([&](int tx, int ty) {
    scene.alignment(tx, ty, 0) = NoisePixel(tx, ty, 4) % 41 - 20;
    scene.alignment(tx, ty, 1) = NoisePixel(tx, ty, 5) % 41 - 20;
    scene.alignment(tx, ty, 2) = NoisePixel(tx, ty, 6) % 12 - 4;
    scene.noise(tx, ty) = 4 * NoisePixel(tx, ty, 7);
  });
  scene.tuning = {0.5f, 1.15f, 0.2f};
  scene.tiles = {-1, 0, 6, 4};
  // Covers exactly the tiles: 6 by 4 of them, beginning one tile left of zero.
  scene.output = MakeImage<T>({-edge, 0, 6 * edge, 4 * edge}, filter.channels);
  return scene;
}

class WienerFilterTest : public testing::TestWithParam<Filter> {
 protected:
  const Filter& filter_ = GetParam();
};

INSTANTIATE_TEST_SUITE_P(Filters, WienerFilterTest,
                         testing::ValuesIn(AllFilters()),
                         [](const auto& info) { return info.param.name; });

TEST_P(WienerFilterTest, GivesKnownPicture) {
  WithPixelType(filter_, [&](auto pixel) {
    auto scene = KnownScene<decltype(pixel)>(filter_);
    ForEachThreadCount([&] {
      // Cleared before each run, so that pixels left over from the last thread count cannot hide
      // ones that this run fails to write.
      scene.output.fill(0);
      ASSERT_EQ(scene.Run(filter_), 0);
      EXPECT_EQ(Checksum(scene.output), filter_.checksum);
    });
  });
}

// --- The filters once more, in plain loops
// ---------------------------------------

float FloatOfBits(uint32_t bits) {
  float value;
  std::memcpy(&value, &bits, sizeof(value));
  return value;
}

// As the phones' processors convert: beyond the limits to the limits, NaN to 0.
int32_t Truncate(float value) {
  // NaN and values beyond the range must be sorted out before the cast, which is undefined for
  // them. The upper limit is 2^31 because a float cannot hold 2^31 - 1; -2^31 itself still fits
  // and is cast.
  if (std::isnan(value)) return 0;
  if (value >= 2147483648.0f) return std::numeric_limits<int32_t>::max();
  if (value < -2147483648.0f) return std::numeric_limits<int32_t>::min();
  return static_cast<int32_t>(value);
}

// The exponential function, to about 24 bits.
float Exp(float x) {
  // Splits x into k * ln 2 + r, with r between 0 and about 0.69, so that the result is e^r * 2^k.
  // The constant ln 2 is subtracted in two parts to keep bits that one float would lose. For x =
  // 1, k is 1 and r 0.307; e^r is 1.359, and doubled gives 2.718.
  const float k = std::floor(x * 1.44269502f);
  const float r = (x - k * 0.693145752f) - k * 1.42860677e-6f;
  const float s = r * r;
  // The polynomial for e^r is evaluated as even and odd powers of r, joined below as even + r *
  // odd.
  const float odd =
      ((3.19659332e-4f * s + 8.4898863e-3f) * s + 0.166679844f) * s + 1;
  const float even =
      ((1.19156833e-3f * s + 4.16018814e-2f) * s + 0.499998987f) * s + 1;
  // Added as unsigned numbers, since Truncate may return the largest int32_t and a signed sum
  // would overflow. Such a k wraps to a negative exponent and so ends in 0, whereas a moderately
  // large one gives infinity.
  const int32_t exponent =
      static_cast<int32_t>(static_cast<uint32_t>(Truncate(k)) + 127);
  if (exponent <= 0) return 0;
  if (exponent >= 255) return std::numeric_limits<float>::infinity();
  // Bits 23 and up of a float hold its exponent plus 127, so 127 stands for a factor of 1 and 128
  // for 2.
  return (even + r * odd) * FloatOfBits(exponent << 23);
}

// 1 / v for v >= 1, from an estimate of nine bits and one Newton step.
float Inverse(float v) {
  // Handles the special values first. For infinity frexp leaves the exponent unspecified, hence
  // the separate test. From 2^126 on the result is 0.
  if (std::isnan(v)) return v;
  int exponent;
  const float fraction = std::frexp(v, &exponent);  // In [0.5, 1).
  if (std::isinf(v) || exponent > 126) return 0;
  // Imitates a table of estimates: the fraction falls into one of 256 steps, and the reciprocal of
  // the step's middle is rounded to 1/256. For v = 1 the fraction is 0.5, steps 256 and estimate
  // 511, which makes `first` 0.998047. The Newton step below squares the relative error and gives
  // 0.999996, so the result for 1 is not quite 1.
  const int steps = static_cast<int>(fraction * 512);
  const int estimate = static_cast<int>(262144.0 / (2 * steps + 1) + 0.5);
  const float first = std::ldexp(estimate / 256.0f, -exponent);
  return first * (2 - first * v);
}

// Repeats the edge pixel when mirroring: with min 0 and extent 4, -1 maps to 0, 4 to 3 and 5 to 2.
// The remainder is taken twice because C++ gives a negative one for negative v. The extent must
// not be 0.
int Mirror(int v, int min, int extent) {
  const int period = 2 * extent;
  const int t = ((v - min) % period + period) % period;
  return min + (t < extent ? t : period - 1 - t);
}

template <typename T>
int MirroredPixel(const Buffer<T>& image, int x, int y, int channel) {
  const int position[] = {Mirror(x, image.dim(0).min(), image.dim(0).extent()),
                          Mirror(y, image.dim(1).min(), image.dim(1).extent()),
                          channel};
  // A plane of two dimensions reads only the first two positions, so `channel` does not matter
  // there.
  return image(position);
}

// Computes one output pixel from the definition. It looks up the pixel's tile, derives
// displacement, noise threshold and least gain from it, measures the difference between the
// current and the displaced previous pixels, and blends by the resulting gain. Its float
// operations stand in a deliberate order: regrouping them can change the last bit and, after
// rounding, the pixel.
template <typename T>
T ExpectedPixel(const Filter& filter, const Scene<T>& scene, int x, int y,
                int channel) {
  // Rounds down for negative numbers too. With 16 pixels a tile, pixel -1 belongs to tile -1,
  // where plain division would give 0.
  const auto floor_divide = [](int a, int b) {
    return (a - (a % b + b) % b) / b;
  };
  const int edge = filter.TileEdge();
  const int tx = floor_divide(x, edge), ty = floor_divide(y, edge);
  const auto nearest = [](int v, const auto& dim) {
    return std::clamp(v, dim.min(), dim.max());
  };
  const auto tile = [&](int component) -> float {
    return scene.alignment(nearest(tx, scene.alignment.dim(0)),
                           nearest(ty, scene.alignment.dim(1)), component);
  };
  // Rounds to the nearest whole pixel of this level, halves to the even neighbour: at level 3, 12
  // / 8 = 1.5 gives 2, and 20 / 8 = 2.5 gives 2 as well.
  const int dx = std::nearbyint(tile(0) / (1 << filter.level));
  const int dy = std::nearbyint(tile(1) / (1 << filter.level));
  // A value of 4 means at least 0.2 of the difference is kept, 20 or more means all of it.
  // Negative values set no limit, as the gain is not below 0.
  const float min_gain = std::min(tile(2) * 0.05f, 1.0f);
  const float sigma =
      scene.tuning.noise_factor * scene.noise(nearest(tx, scene.noise.dim(0)),
                                              nearest(ty, scene.noise.dim(1)));
  // A tile whose noise is NaN becomes 0, whatever its pixels are. Infinite noise times a factor of
  // 0 ends here as well.
  if (std::isnan(sigma)) return 0;
  // Rises with the noise from about 0 towards 16: a sigma of 256 gives 16 - 16 / e, about 10.1.
  // Larger noise therefore never lifts it above 16.
  const float threshold = 16 - Exp(sigma * -0.00390625f + -3.90625e-9f) * 16;

  const auto current = [&](int column) {
    return MirroredPixel(scene.current, column, y, channel);
  };
  const auto previous = [&](int column) {
    return MirroredPixel(scene.previous, column + dx, y + dy, channel);
  };
  // Keeps only 16 bits, so 32767 - (-32768) becomes -1. The random test reaches such differences
  // with its full-range pictures.
  const auto difference = [&](int column) -> int16_t {
    return current(column) - previous(column);
  };
  // Groups begin with their tile and may reach beyond it.
  const int first =
      edge * tx + (x - edge * tx) / filter.gain_group * filter.gain_group;
  int largest = 0;
  for (int i = 0; i < filter.gain_group; ++i) {
    // Widened to int first, because the absolute value of -32768 does not fit 16 bits.
    largest = std::max(largest, std::abs(int{difference(first + i)}));
  }
  // A smooth step from 0 to 1 around a difference of threshold + 1. With the threshold 10.1, a
  // difference of 8 gives 1 / (1 + e^3.1), about 0.04, so the previous pixel wins; one of 60 gives
  // nearly 1 and the current pixel stays.
  const float gain =
      std::max(Inverse(1 + Exp((threshold - largest) + 1)), min_gain);

  const float boost = kIsLaplace<T> ? scene.tuning.contrast_boost : 1;
  const float weight = scene.tuning.weight;
  // The filtered pixel is previous + gain * difference. It shares the output with the unfiltered
  // pixel by `weight`, and the boost scales both parts.
  const float value =
      boost * weight * current(x) +
      (1 - weight) * boost * (gain * difference(x) + previous(x));
  if (std::isnan(value)) return 0;
  // Laplacian values round to the nearest number, halves upwards, and keep the low 16 bits if the
  // boost carries them beyond the range. Gaussian values are limited to 0 to 255 and lose their
  // fraction.
  return kIsLaplace<T> ? Truncate(std::floor(value + 0.5f))
                       : Truncate(std::clamp(value, 0.0f, 255.0f));
}

// Compares 40 random scenes per filter with ExpectedPixel. Images and maps get random origins and
// sizes, often far from the tiles, so mirroring and nearest tiles come up often. The fixed seed
// lets a failing run be repeated.
TEST_P(WienerFilterTest, MatchesPlainLoopAndWritesOnlyItsTiles) {
  std::mt19937 random(7);
  const auto in_range = [&random](int low, int high) {
    return std::uniform_int_distribution<int>(low, high)(random);
  };
  const auto region = [&](int largest) {
    // Braced lists are evaluated from left to right, so the random numbers land in the same fields
    // with each compiler.
    return Region{in_range(-9, 9), in_range(-9, 9), in_range(1, largest),
                  in_range(1, largest)};
  };
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // With a factor of 1, -50000 makes Exp return infinity, and -1e12 drives its exponent beyond 32
  // bits.
  const float strange_noise[] = {0,         -1,         -50000,       -1e12f,
                                 kInfinity, -kInfinity, std::nanf("")};

  for (int run = 0; run < 40; ++run) {
    WithPixelType(filter_, [&](auto pixel) {
      using T = decltype(pixel);
      const int edge = filter_.TileEdge();
      Scene<T> scene;
      // Laplacian levels take any 16 bits every fourth time.
      const int range = !kIsLaplace<T> ? 255 : run % 4 == 0 ? 32768 : 60;
      const auto image = [&] {
        auto result = MakeImage<T>(region(90), filter_.channels);
        result.for_each_value(
            [&](T& v) { v = in_range(kIsLaplace<T> ? -range : 0, range - 1); });
        return result;
      };
      scene.current = image();
      scene.previous = image();
      scene.alignment = MakeImage<int16_t>(region(5), 3);
      // Every third run allows displacements far beyond the images, where the mirroring has to
      // fold many times.
      const int farthest = run % 3 == 0 ? 32767 : 40;
      scene.alignment.for_each_value(
          [&](int16_t& v) { v = in_range(-farthest, farthest); });
      scene.noise = MakeImage<float>(region(5));
      scene.noise.for_each_value([&](float& v) {
        // About one tile in five gets one of the seven strange values, the others 0 to 750 in
        // quarters.
        v = in_range(0, 4) == 0 ? strange_noise[in_range(0, 6)]
                                : in_range(0, 3000) / 4.0f;
      });
      scene.tuning = {in_range(0, 8) / 4.0f, in_range(1, 40) / 20.0f,
                      in_range(0, 10) / 10.0f};
      // A NaN weight makes the value of each pixel NaN, for which 0 is expected.
      if (run % 8 == 0) scene.tuning.weight = std::nanf("");
      // The extents may be 0; the call must then succeed and write nothing.
      scene.tiles = {in_range(-4, 4), in_range(-4, 4), in_range(0, 5),
                     in_range(0, 4)};
      const Region written = {edge * scene.tiles.x, edge * scene.tiles.y,
                              edge * scene.tiles.width,
                              edge * scene.tiles.height};
      // Leaves a margin around the tiles of 3 columns on the left, 1 row above, and 2 columns and
      // 2 rows on the far sides. There the check below expects the kUnwritten marks still in
      // place.
      scene.output = MakeImage<T>(
          {written.x - 3, written.y - 1, written.width + 5, written.height + 3},
          filter_.channels);

      ASSERT_EQ(scene.Run(filter_), 0);
      scene.output.for_each_element([&](const int* p) {
        const int channel = filter_.channels == 0 ? 0 : p[2];
        const bool is_inside = p[0] >= written.x && p[1] >= written.y &&
                               p[0] < written.x + written.width &&
                               p[1] < written.y + written.height;
        ASSERT_EQ(scene.output(p),
                  is_inside ? ExpectedPixel(filter_, scene, p[0], p[1], channel)
                            : kUnwritten)
            << "run " << run << ", pixel " << p[0] << ", " << p[1];
      });
    });
  }
}

// --- Single properties
// ----------------------------------------------------------

// Filters a row of 8 pixels of the coarsest Laplacian level, without
// displacement.
std::vector<int> FilterRow(int speedup, const std::vector<int>& current,
                           const std::vector<int>& previous, float boost) {
  const auto row = [](const std::vector<int>& pixels) {
    auto image = MakeImage<int16_t>({0, 0, 8, 2});
    image.for_each_element([&](int x, int y) { image(x, y) = pixels[x]; });
    return image;
  };
  // At level 3 a tile is 2x2 pixels, so 4 tiles in one row cover the 8x2 plane.
  Scene<int16_t> scene = {
      row(current), row(previous), MakeImage<int16_t>({0, 0, 8, 2}),
      MakeImage<int16_t>({0, 0, 1, 1}, 3), MakeImage<float>({0, 0, 1, 1})};
  scene.alignment.fill(0);
  // With the default factor of 1 this puts the threshold near 10.1: differences of 8 are taken for
  // noise, one of 60 for a change.
  scene.noise.fill(256);
  scene.tuning.contrast_boost = boost;
  scene.tiles = {0, 0, 4, 1};
  // Run reads nothing but the function pointer, so the other fields may stay empty.
  Filter filter = {};
  filter.laplace = kLaplaceWienerFilters[speedup][3];
  EXPECT_EQ(scene.Run(filter), 0);
  const int16_t* const first = scene.output.data();
  return std::vector<int>(first, first + 8);
}

TEST(LaplaceWienerFilterTest, ChangedPixelKeepsItsWholeGroup) {
  // `previous` is eight zeros. By itself, a pixel of 8 keeps about 0.04 * 8 = 0.3 and rounds to 0;
  // in a group with the 60 it keeps its full value.
  const std::vector<int> current = {8, 8, 60, 8, 8, 8, 8, 8}, previous(8);
  EXPECT_THAT(FilterRow(0, current, previous, 1),
              ElementsAre(0, 0, 60, 0, 0, 0, 0, 0));
  EXPECT_THAT(FilterRow(1, current, previous, 1),
              ElementsAre(0, 0, 60, 8, 0, 0, 0, 0));
  // Four pixels reach into the next tile.
  EXPECT_THAT(FilterRow(2, current, previous, 1),
              ElementsAre(8, 8, 60, 8, 0, 0, 0, 0));
}

TEST(LaplaceWienerFilterTest, BoostsContrastOfStillPicture) {
  const std::vector<int> still = {100, -100, 0, 1, 2, 3, 4, 5};
  // Without a difference only the boost acts: 3 * 1.15 = 3.45 rounds to 3, and 4 * 1.15 = 4.6 to
  // 5.
  EXPECT_THAT(FilterRow(0, still, still, 1.15f),
              ElementsAre(115, -115, 0, 1, 2, 3, 5, 6));
}

// Each pixel of the coarsest level is a tile, which here keeps all of itself.
TEST(GaussWienerFilterTest, CutsTheFractionThatWeightsLeave) {
  const auto row = [] {
    auto image = MakeImage<uint8_t>({0, 0, 256, 1});
    image.for_each_element([&](int x, int y) { image(x, y) = x; });
    return image;
  };
  Scene<uint8_t> scene = {row(), row(), row(),
                          MakeImage<int16_t>({0, 0, 1, 1}, 3),
                          MakeImage<float>({0, 0, 1, 1})};
  scene.alignment.fill(0);
  // 20 twentieths make the gain 1.
  scene.alignment(0, 0, 2) = 20;
  scene.noise.fill(256);
  scene.tiles = {0, 0, 256, 1};
  Filter filter = {};
  filter.gauss = kGaussWienerFilters[4];
  // The row holds each value from 0 to 255 once. For these weights, weight * v + (1 - weight) * v
  // must not fall below v in float arithmetic, or the cut would lower the pixel by one.
  for (const float weight : {0.2f, 0.3f, 0.4f, 0.45f, 0.5f}) {
    scene.tuning.weight = weight;
    ASSERT_EQ(scene.Run(filter), 0);
    EXPECT_EQ(Checksum(scene.output), Checksum(scene.current)) << weight;
  }
  // Here the two parts of 3 add up to slightly less than 3, and the cut leaves 2.
  scene.tuning.weight = 0.1f;
  ASSERT_EQ(scene.Run(filter), 0);
  EXPECT_EQ(scene.output(3, 0), 2);
}

// --- Arguments
// ------------------------------------------------------------------

TEST_P(WienerFilterTest, RefusesBadBuffersAndWritesNothing) {
  // Each case starts from a valid KnownScene and changes one field of one description, so the
  // returned code can come from that field alone.
  struct Case {
    const char* name;
    int code;
    // Spoils one of the descriptions.
    void (*spoil)(halide_buffer_t* current, halide_buffer_t* previous,
                  halide_buffer_t* alignment, halide_buffer_t* noise,
                  halide_buffer_t* output);
  };
  const Case cases[] = {
      {"pixel type", halide_error_code_bad_type,
       [](auto current, auto, auto, auto, auto) { current->type.bits = 32; }},
      {"dimensions", halide_error_code_bad_dimensions,
       [](auto, auto, auto, auto noise, auto) { noise->dimensions = 1; }},
      {"empty image", halide_error_code_access_out_of_bounds,
       [](auto, auto previous, auto, auto, auto) {
         // Mirroring needs at least one pixel.
         previous->dim[0].extent = 0;
       }},
      {"two values per tile", halide_error_code_access_out_of_bounds,
       [](auto, auto, auto alignment, auto, auto) {
         alignment->dim[2].extent = 2;
       }},
      {"output misses a column", halide_error_code_access_out_of_bounds,
       [](auto, auto, auto, auto, auto output) { --output->dim[0].extent; }},
      {"planar alignment", halide_error_code_constraint_violated,
       [](auto, auto, auto alignment, auto, auto) {
         // The three values of a tile must lie side by side, which takes a stride of 3 between
         // columns.
         alignment->dim[0].stride = 1;
       }},
      {"spread pixels", halide_error_code_constraint_violated,
       [](auto, auto, auto, auto, auto output) { output->dim[0].stride = 3; }},
      {"huge rows", halide_error_code_buffer_allocation_too_large,
       [](auto, auto, auto, auto noise, auto) {
         // Three rows of 2^30 elements exceed what 31 bits can count.
         noise->dim[1].stride = 1 << 30;
       }},
  };
  WithPixelType(filter_, [&](auto pixel) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.name);
      auto scene = KnownScene<decltype(pixel)>(filter_);
      // Shares the pixels of `output` but has its own description. It still sees the whole plane
      // after `spoil` has changed the other one.
      const auto whole_output = scene.output;
      c.spoil(scene.current, scene.previous, scene.alignment, scene.noise,
              scene.output);
      EXPECT_EQ(scene.Run(filter_), c.code);
      EXPECT_TRUE(whole_output.all_equal(kUnwritten));
    }
  });
}

// Minimum, extent and stride of each dimension.
template <typename T>
std::vector<std::vector<int>> Shape(const Buffer<T>& buffer) {
  std::vector<std::vector<int>> shape;
  for (int d = 0; d < buffer.dimensions(); ++d) {
    const auto dim = buffer.dim(d);
    shape.push_back({dim.min(), dim.extent(), dim.stride()});
  }
  return shape;
}

// A buffer without memory asks which part of it a call needs.
template <typename T>
Buffer<T> MakeQuery(const Region& region, int channels = 0) {
  Buffer<T> query = MakeImage<T>(region, channels);
  // Halide treats a null host as a bounds query: the call computes no pixels but writes the region
  // it needs into the description.
  query.raw_buffer()->host = nullptr;
  return query;
}

// Runs a filter with queries for all five buffers and returns the scene with the answers in it.
// The maps' answers are the same for each filter, so they are checked here: exactly the 4 by 2
// tiles from (1, 1) on, densely packed.
template <typename T>
Scene<T> MakeQueries(const Filter& filter) {
  const int channels = filter.channels;
  Scene<T> scene = {MakeQuery<T>({0, 0, 256, 192}, channels),
                    MakeQuery<T>({0, 0, 256, 192}, channels),
                    MakeQuery<T>({5, 7, 37, 29}, channels),
                    MakeQuery<int16_t>({0, 0, 16, 12}, 3),
                    MakeQuery<float>({0, 0, 16, 12})};
  scene.tiles = {1, 1, 4, 2};
  EXPECT_EQ(scene.Run(filter), 0);
  EXPECT_THAT(Shape(scene.alignment),
              ElementsAre(ElementsAre(1, 4, 3), ElementsAre(1, 2, 12),
                          ElementsAre(0, 3, 1)));
  EXPECT_THAT(Shape(scene.noise),
              ElementsAre(ElementsAre(1, 4, 1), ElementsAre(1, 2, 4)));
  return scene;
}

// Returns a copy, since the list lives no longer than the loop. An unknown name is reported as a
// failure and gives a Filter without functions.
Filter FindFilter(const std::string& name) {
  for (const Filter& filter : AllFilters()) {
    if (filter.name == name) return filter;
  }
  ADD_FAILURE() << name;
  return {};
}

TEST(WienerFilterQueryTest, TellsWhatTilesNeed) {
  // Tiles are 4 pixels wide here, so `current` is needed from 4 on, 16 by 8 pixels. The output
  // grows just enough to hold both the tiles and the region asked for: columns 5 to 41 become 4 to
  // 41, which is 38.
  const auto level_2 = MakeQueries<int16_t>(FindFilter("Laplace2Speedup1"));
  EXPECT_THAT(Shape(level_2.output),
              ElementsAre(ElementsAre(4, 38, 1), ElementsAre(4, 32, 38)));
  EXPECT_THAT(Shape(level_2.current),
              ElementsAre(ElementsAre(4, 16, 1), ElementsAre(4, 8, 16)));
  // The displacements are unknown during a query, so the previous picture is still asked for
  // whole.
  EXPECT_THAT(Shape(level_2.previous),
              ElementsAre(ElementsAre(0, 256, 1), ElementsAre(0, 192, 256)));

  // The tiles cover 8 columns, yet `current` must supply 10.
  const auto level_3 = MakeQueries<int16_t>(FindFilter("Laplace3Speedup1"));
  EXPECT_THAT(Shape(level_3.output),
              ElementsAre(ElementsAre(2, 40, 1), ElementsAre(2, 34, 40)));
  EXPECT_THAT(Shape(level_3.current),
              ElementsAre(ElementsAre(2, 10, 1), ElementsAre(2, 4, 10)));

  // With one pixel per tile the tiles cover 4 columns, and 7 are needed.
  const auto gauss_level_4 = MakeQueries<uint8_t>(FindFilter("Gauss4"));
  EXPECT_THAT(Shape(gauss_level_4.current),
              ElementsAre(ElementsAre(1, 7, 1), ElementsAre(1, 2, 7)));

  // Tiles of 8 pixels cover columns 8 to 39 and rows 8 to 23, which the requested output already
  // contains, so its region stays as it was.
  const auto chroma = MakeQueries<uint8_t>(FindFilter("Chroma"));
  EXPECT_THAT(Shape(chroma.output),
              ElementsAre(ElementsAre(5, 37, 2), ElementsAre(7, 29, 74),
                          ElementsAre(0, 2, 1)));
  EXPECT_THAT(Shape(chroma.current),
              ElementsAre(ElementsAre(8, 32, 2), ElementsAre(8, 16, 64),
                          ElementsAre(0, 2, 1)));
}

}  // namespace
}  // namespace llv_pipelines
