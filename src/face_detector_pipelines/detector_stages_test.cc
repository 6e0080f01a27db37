/*
 * Compares the generated pipelines with recorded values and with EvaluateNet(), which computes the
 * same nets by plain loops. StageCall owns the image, weights, origin and result of one call;
 * Run() collects the arguments only when called, so whatever a test changes before takes effect.
 * Further tests cover refused buffers, the query for the needed pixels and requests for memory
 * that fail.
 */
#include "face_detector_pipelines/detector_stages.h"

#include <algorithm>
#include <random>
#include <vector>

#include "base/log_capture.h"
#include "face_detector_pipelines/test_nets.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "llv_pipelines/test_util.h"

namespace face_detector_pipelines {
namespace {

using llv_pipelines::Checksum;
using llv_pipelines::ForEachThreadCount;

// One call, whose buffers tests may change before.
struct StageCall {
  explicit StageCall(int stage, int width = 100, int height = 90)
      : stage(stage),
        image(MakeHashedImage(stage, width, height)),
        weights(MakeHashedWeights(stage)),
        result(stage == 0 ? 24 : weights.back().filter.dim(0).extent(),
               stage == 0 ? 6 : 3, stage == 0 ? 4 : 2) {
    // Left of the image, so that stage 0 also needs places beside it. Those repeat the nearest
    // pixel, as Pixel() does by clamping.
    origin(0) = -30;
    origin(1) = 7;
    // Marks bytes that no pipeline has written; tests of failing calls look for it.
    result.fill(77);
  }

  int Run() {
    return RunDetectorStage(
        stage, StageArguments(stage, image, origin, weights, result));
  }

  // The signed pixel that a net sees at an absolute place.
  int Pixel(int x, int y) const {
    const auto read = [&](const auto& pixels) {
      return pixels(std::clamp(x, pixels.dim(0).min(), pixels.dim(0).max()),
                    std::clamp(y, pixels.dim(1).min(), pixels.dim(1).max()));
    };
    // Stage 0 gets bytes, but its net works on signed values: 0 becomes -128 and 255 becomes 127.
    return stage == 0 ? read(image.bytes) - 128 : read(image.signed_bytes);
  }

  // The channels of the result at (x, y), by plain loops.
  std::vector<int8_t> Expected(int x, int y) const {
    const int size = GetDetectorNet(stage).window_size;
    if (stage != 0) {
      return EvaluateNet(stage, weights, [&](int i, int j) {
        return Pixel(x * size + i, y * size + j);
      });
    }
    // Two neighbouring results share a window in stage 0. The shift finds the window, rounding
    // down, and the low bit finds the place in it: x = -3 means window -2, place 1.
    const int left = origin(0) + (x >> 1) * size,
              top = origin(1) + (y >> 1) * size;
    return EvaluateNet(
        stage, weights, [&](int i, int j) { return Pixel(left + i, top + j); },
        x & 1, y & 1);
  }

  int stage;
  StageImage image;
  Buffer<int32_t> origin{2};
  // Must stay ahead of `result`, whose initializer reads the channels of the last filter, since
  // members are initialized in the order of their declaration.
  std::vector<Weights> weights;
  Buffer<int8_t> result;
};

class DetectorStageTest : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Stages, DetectorStageTest, testing::Range(0, kStages));

TEST_P(DetectorStageTest, GivesKnownValuesForHashedWeights) {
  constexpr uint32_t kChecksums[] = {0x1d1d181d, 0x8f32f798, 0xa355e82e,
                                     0xb02ec87b, 0x0a1c073e};
  const std::vector<int> kFirst[] = {{8, 0, 0, 0, 24},
                                     {-1, 17, 1, -23, -11},
                                     {-3, 2, -12, -4, -9},
                                     {26, 12, -13, -12, -19},
                                     {-39, -6, 35, -6, -5}};
  // The values must not depend on how many threads share the work.
  ForEachThreadCount([&] {
    StageCall call(GetParam());
    ASSERT_EQ(call.Run(), 0);
    // The first five bytes in memory are channels 0 to 4 of the first place. They show more in a
    // failure than a checksum does.
    EXPECT_THAT(std::vector<int>(call.result.begin(), call.result.begin() + 5),
                testing::ElementsAreArray(kFirst[GetParam()]));
    EXPECT_EQ(Checksum(call.result), kChecksums[GetParam()]);
  });
}

// Weights inside larger buffers, exponents that shift either way, regions that
// begin anywhere, windows beside the image.
TEST_P(DetectorStageTest, AgreesWithPlainLoopsForAnyRegion) {
  // Seeded with the stage, so a failing trial comes again in the next run with the same standard
  // library.
  std::mt19937 random(GetParam());
  const auto pick = [&](int low, int high) {
    return std::uniform_int_distribution<int>(low, high)(random);
  };
  for (int trial = 0; trial < 8; ++trial) {
    StageCall call(GetParam(), pick(1, 120), pick(1, 120));
    for (Weights& weights : call.weights) {
      const auto original = weights.filter.copy();
      // After the translation the real weights still begin at 0, with 1, 2 and 1 elements before
      // them and 2, 0 and 1 behind. A pipeline that ignored minimum or strides would read the 99
      // around them.
      Buffer<int8_t> padded(original.dim(0).extent() + 3,
                            original.dim(1).extent() + 2,
                            original.dim(2).extent() + 2);
      padded.translate({-1, -2, -1});
      padded.fill(99);
      original.for_each_element(
          [&](int c, int x, int y) { padded(c, x, y) = pick(-128, 127); });
      weights.filter = padded;
      weights.exponents.for_each_value([&](int32_t& exponent) {
        // About one exponent in ten comes from the wide range, where sums vanish or saturate; the
        // others leave values of a useful size.
        exponent = pick(0, 9) == 0 ? pick(-30, 8) : pick(-11, -7);
      });
    }
    call.origin(0) = pick(-60, 60);
    const int first = pick(0, 3), channels = call.result.dim(0).extent();
    // Leaves out the lowest channels: with first = 3, stage 0 writes channels 3 to 23. Places may
    // be negative too, so windows can lie wholly outside the image.
    call.result = Buffer<int8_t>(channels - first, pick(1, 4), pick(1, 3));
    call.result.translate({first, pick(-3, 2), pick(-2, 2)});
    SCOPED_TRACE(testing::Message() << "trial " << trial);
    ASSERT_EQ(call.Run(), 0);
    for (int y = call.result.dim(2).min(); y <= call.result.dim(2).max(); ++y) {
      for (int x = call.result.dim(1).min(); x <= call.result.dim(1).max();
           ++x) {
        // Holds all channels of the net from 0 on, so it is indexed with the same c as the
        // translated result.
        const std::vector<int8_t> expected = call.Expected(x, y);
        for (int c = first; c < channels; ++c) {
          ASSERT_EQ(call.result(c, x, y), expected[c])
              << c << ", " << x << ", " << y;
        }
      }
    }
  }
}

TEST_P(DetectorStageTest, RefusesWrongBuffers) {
  struct Case {
    const char* name;
    std::function<void(StageCall&)> spoil;
    int code;
  };
  const Case kCases[] = {
      {"channels that the net lacks",
       [](StageCall& call) {
         // Moves the range by its whole length: channels 0 to 23 of stage 0 become 24 to 47, of
         // which the net has none.
         call.result.translate(0, call.result.dim(0).extent());
       },
       halide_error_code_explicit_bounds_too_small},
      {"short exponents",
       [](StageCall& call) { call.weights[1].exponents.crop(0, 0, 5); },
       halide_error_code_access_out_of_bounds},
      {"filter of another layer",
       [](StageCall& call) { call.weights[1].filter = call.weights[0].filter; },
       halide_error_code_access_out_of_bounds},
      {"result that is not dense",
       [](StageCall& call) { call.result.transpose(0, 1); },
       halide_error_code_constraint_violated},
      {"filter with other dimensions",
       [](StageCall& call) {
         // Leaves two of the three dimensions.
         call.weights[0].filter = call.weights[0].filter.sliced(2, 0);
       },
       halide_error_code_bad_dimensions},
  };
  for (const Case& c : kCases) {
    SCOPED_TRACE(c.name);
    StageCall call(GetParam());
    c.spoil(call);
    EXPECT_EQ(call.Run(), c.code);
    // Nothing may be written before the refusal. This holds even for the last stage, which writes
    // channels until one is lacking, because in the first case the very first one is.
    for (const int8_t value : call.result) ASSERT_EQ(value, 77);
  }
}

TEST_P(DetectorStageTest, NamesTheLayerThatLacksChannels) {
  const char* const kReports[] = {
      "Bounds given for layer7 in zvar (from 0 to 23)",
      "Bounds given for layer15 in v3 (from 0 to 7)",
      "Bounds given for layer16 in v3 (from 0 to 11)",
      "Bounds given for layer18 in v3 (from 0 to 11)",
      "Bounds given for layer17 in v3 (from 0 to 11)"};
  StageCall call(GetParam());
  // Asks for just one channel too many: stage 0 has 0 to 23 and is asked for 1 to 24.
  call.result.translate(0, 1);
  // The error handler that comes with the runtime logs the pipeline's message, so it can be read
  // here.
  base::LogCapture log;
  call.Run();
  EXPECT_THAT(log.Errors(),
              testing::Contains(testing::HasSubstr(kReports[GetParam()])));
}

TEST(LastDetectorStageTest, WritesTheChannelsThatThereAreBeforeItComplains) {
  const struct {
    int first, channels;
    const char* report;
  } kCases[] = {{10, 4, "do not cover required region (from 12 to 12)"},
                {-1, 3, "do not cover required region (from -1 to -1)"}};
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.first);
    StageCall call(kStages - 1);
    call.result = Buffer<int8_t>(c.channels, 1, 1);
    call.result.translate(0, c.first);
    call.result.fill(77);
    const base::LogCapture log;
    EXPECT_EQ(call.Run(), halide_error_code_explicit_bounds_too_small);
    EXPECT_THAT(log.Errors(), testing::Contains(testing::HasSubstr(c.report)));
    const std::vector<int8_t> all = call.Expected(0, 0);
    // Once a channel is lacking, the rest stay untouched, even those that exist. From 10 on, 10
    // and 11 are written, while 12 and 13 keep 77; from -1 on, nothing is written, although 0 and
    // 1 exist.
    bool fits = true;
    for (int i = c.first; i < c.first + c.channels; ++i) {
      fits = fits && i >= 0 && i < static_cast<int>(all.size());
      EXPECT_EQ(call.result(i, 0, 0), fits ? all[i] : 77) << i;
    }
  }
}

TEST_P(DetectorStageTest, TellsWhichPixelsItNeeds) {
  StageCall call(GetParam(), 1000, 1000);
  const int size = GetDetectorNet(GetParam()).window_size;
  const int places = GetParam() == 0 ? 2 : 1;  // In a window, across and down.
  call.origin.fill(0);
  call.result = Buffer<int8_t>(8, 2 * places, 3 * places);
  call.result.translate(1, places);
  auto buffers = StageArguments(GetParam(), call.image, call.origin,
                                call.weights, call.result);
  // Without a host pointer the call is a query: the pipeline computes no result but writes the
  // region it needs into the image's dimensions.
  buffers[0]->host = nullptr;
  EXPECT_EQ(RunDetectorStage(GetParam(), buffers), 0);
  // Minimum, extent and stride. In stage 0 the result covers x = 2 to 5 and y = 0 to 5, that is
  // windows 1 to 2 across and 0 to 2 down. The other stages reach the same windows with one place
  // each.
  const halide_dimension_t expected[] = {{size, 2 * size, 1},
                                         {0, 3 * size, 2 * size}};
  EXPECT_EQ(buffers[0]->dim[0], expected[0]);
  EXPECT_EQ(buffers[0]->dim[1], expected[1]);
}

// Which request for memory fails, counted from 0.
int requests_until_failure = -1;
// Blocks handed out and not yet freed; 0 after a call means that nothing leaked.
int blocks_in_use = 0;

void* FailingMalloc(void*, size_t size) {
  // With 2, two requests succeed and the third fails. The count is negative from then on, so later
  // requests succeed again.
  if (requests_until_failure-- == 0) return nullptr;
  ++blocks_in_use;
  // aligned_alloc() wants a multiple of the alignment. This rounds up and leaves at least 128
  // bytes spare: 1 becomes 256, and 129 becomes 384.
  return aligned_alloc(128, (size + 255) / 128 * 128);
}

void CountingFree(void*, void* block) {
  // Freeing null is allowed and must not count, as no block belongs to it.
  if (block != nullptr) --blocks_in_use;
  free(block);
}

TEST_P(DetectorStageTest, FreesAllMemoryWhenSomeCannotBeHad) {
  // With the old threads gone and only one allowed, the calling thread does the work alone, so the
  // plain counters above need no lock.
  halide_shutdown_thread_pool();
  const int threads = halide_set_num_threads(1);
  const auto old_malloc = halide_set_custom_malloc(FailingMalloc);
  const auto old_free = halide_set_custom_free(CountingFree);
  int failures = 0;
  // Lets request 0 fail, then request 1 and so on, until a run makes too few requests to reach the
  // failing one and returns 0.
  for (int code = -1; code != 0; ++failures) {
    StageCall call(GetParam());
    requests_until_failure = failures;
    code = call.Run();
    EXPECT_TRUE(code == 0 || code == halide_error_code_out_of_memory) << code;
    EXPECT_EQ(blocks_in_use, 0);
  }
  // The successful last run is counted too, so 1 would mean that no request ever failed.
  EXPECT_GT(failures, 1);
  halide_set_custom_malloc(old_malloc);
  halide_set_custom_free(old_free);
  halide_set_num_threads(threads);
}

}  // namespace
}  // namespace face_detector_pipelines
