#include "wireless/android/camera/quillrun/lib_warping_node/frame_pace.h"

#include <limits>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAreArray;

constexpr uint32_t kMillisecond = 1000000;

// Frames that come, in turn, at two rates.
std::array<Exposure, kFrameRateWindow + 1> Frames(int64_t odd_fps,
                                                  int64_t even_fps,
                                                  uint32_t exposure_ns) {
  std::array<Exposure, kFrameRateWindow + 1> frames;
  int64_t start_ns = 0;
  for (size_t i = 0; i < frames.size(); ++i) {
    frames[i] = {start_ns, exposure_ns};
    start_ns += 1000000000 / (i % 2 == 0 ? odd_fps : even_fps);
  }
  return frames;
}

struct RateCase {
  const char* name;
  int odd_fps, even_fps, exposure_ms;
  std::vector<std::string> errors;
};

class FrameRateTest : public testing::TestWithParam<RateCase> {};

TEST_P(FrameRateTest, MayBeLowButNotUneven) {
  const RateCase& c = GetParam();
  const base::LogCapture log;
  EXPECT_EQ(IsFrameRateIrregular(
                Frames(c.odd_fps, c.even_fps, c.exposure_ms * kMillisecond)),
            !c.errors.empty());
  EXPECT_THAT(log.Errors(), ElementsAreArray(c.errors));
}

INSTANTIATE_TEST_SUITE_P(
    , FrameRateTest,
    testing::Values(
        RateCase{"Regular", 30, 30, 10, {}},
        RateCase{
            "Jumping", 31, 26, 10, {"Too many fps jumps ( 9 out of 10 )."}},
        RateCase{"JumpingLow",
                 30,
                 24,
                 10,
                 {"Too many unexpected low fps ( 5 out of 10 )."}},
        RateCase{"SlowAtLongExposure", 21, 21, 40, {}},
        RateCase{"Film", 24, 24, 10, {}},
        RateCase{"SlowMotion", 60, 60, 10, {}},
        RateCase{"VerySlow", 10, 10, 10, {}},
        RateCase{"FilmWithDroppedFrames",
                 24,
                 12,
                 10,
                 {"Too many unexpected low fps ( 5 out of 10 )."}},
        RateCase{"NoExposure", 10, 10, 0, {}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FrameRateTimestampsTest, MayBeAnything) {
  auto frames = Frames(10, 10, 10 * kMillisecond);
  frames[9] = frames[10];
  EXPECT_FALSE(IsFrameRateIrregular(frames));
  frames[9].start_ns = std::numeric_limits<int64_t>::min();
  frames[10].start_ns = std::numeric_limits<int64_t>::max();
  IsFrameRateIrregular(frames);
}

TEST(RuntimeBudgetTest, IsExceededOnce) {
  RuntimeBudget budget;
  for (int i = 0; i < 60; ++i) EXPECT_FALSE(budget.Add(25000));
  EXPECT_EQ(budget.average_us(), 25000);
  for (int i = 0; i < 59; ++i) EXPECT_FALSE(budget.Add(5000000000));
  EXPECT_TRUE(budget.Add(5000000000));
  EXPECT_EQ(budget.average_us(), 5000000000);
  for (int i = 0; i < 60; ++i) EXPECT_FALSE(budget.Add(26000));
  EXPECT_EQ(budget.average_us(), 26000);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
