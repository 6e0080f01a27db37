/*
 * Pins down which sequences of exposures count as irregular, and when a runtime budget reports an
 * excess. The tests build artificial windows of eleven frames, which yield ten rates, and compare
 * the verdict and in some cases the logged errors. Most sequences are ones that must be tolerated:
 * steady low rates, changes of rate or exposure, a few gaps and faulty timestamps. The limits they
 * probe are more than six jumps for a window and 25000 microseconds for an average.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/frame_pace.h"

#include <algorithm>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAreArray;

// In nanoseconds, the unit of Exposure.
constexpr uint32_t kMillisecond = 1000000;

// Frames that come, in turn, at two rates.
std::array<Exposure, kFrameRateWindow + 1> Frames(int64_t odd_fps,
                                                  int64_t even_fps,
                                                  uint32_t exposure_ns) {
  std::array<Exposure, kFrameRateWindow + 1> frames;
  int64_t start_ns = 0;
  for (size_t i = 0; i < frames.size(); ++i) {
    frames[i] = {start_ns, exposure_ns};
    // The interval after frame 0 has the odd rate, the next one the even rate, and so on. The
    // division rounds intervals down, so the rate computed back from them does not fall below the
    // one asked for.
    start_ns += 1000000000 / (i % 2 == 0 ? odd_fps : even_fps);
  }
  return frames;
}

// The expected errors serve as the verdict too: an empty list means that the rate is regular.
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

// Among ten alternating rates there are nine changes. From 31 to 26 is a jump, being more than 4
// and reaching down to 26, yet 26 is not 5 below the expected 30, so jumps are logged. 24 is, five
// times, which selects the other message. Between 60 and 30 nothing counts, since the lower rate
// is above 26. A steady 10 is low ten times but never jumps.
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
        RateCase{"SlowMotionWithDroppedFrames", 60, 30, 10, {}},
        RateCase{"VerySlow", 10, 10, 10, {}},
        RateCase{"FilmWithDroppedFrames",
                 24,
                 12,
                 10,
                 {"Too many unexpected low fps ( 10 out of 10 )."}},
        RateCase{"NoExposure", 10, 10, 0, {}}),
    [](const auto& info) { return std::string(info.param.name); });

// A video whose frame time and exposure change every six frames.
struct RateChangeCase {
  const char* name;
  // Entry n applies to frames 6 * n to 6 * n + 5. Both lists need the same length, as one index
  // serves for both.
  std::vector<int> frame_ms;
  std::vector<int> exposure_ms;
  bool ends_evenly = false;  // The exposures, which else begin so.
};

class FrameRateChangeTest : public testing::TestWithParam<RateChangeCase> {};

TEST_P(FrameRateChangeTest, IsRegularAllTheWay) {
  const RateChangeCase& c = GetParam();
  std::vector<Exposure> video;
  int64_t frame_start_ms = 0;
  for (size_t i = 0; i < 6 * c.frame_ms.size(); ++i) {
    const uint32_t exposure_ms = c.exposure_ms[i / 6];
    // If exposures end evenly, the running time marks their end, so the start is earlier by the
    // exposure; the first start is then negative, which is allowed.
    const int64_t start_ms =
        c.ends_evenly ? frame_start_ms - exposure_ms : frame_start_ms;
    video.push_back({start_ms * kMillisecond, exposure_ms * kMillisecond});
    frame_start_ms += c.frame_ms[i / 6];
  }
  const base::LogCapture log;
  std::array<Exposure, kFrameRateWindow + 1> frames;
  // Slides the window over the video frame by frame. Six entries make 36 frames and so 26 windows,
  // among them those that straddle two changes.
  for (size_t i = 0; i + frames.size() <= video.size(); ++i) {
    std::copy_n(video.begin() + i, frames.size(), frames.begin());
    // Rates are taken between the middles of exposures, so a change of exposure alone shifts them.
    // In "Lamps", going from 10 to 30 ms stretches one interval from 33 to 43 ms. The rate drops
    // from 30 to 23 and returns, which makes two jumps, well within six.
    EXPECT_FALSE(IsFrameRateIrregular(frames)) << i;
  }
}

INSTANTIATE_TEST_SUITE_P(
    , FrameRateChangeTest,
    testing::Values(
        RateChangeCase{
            "FilmAndBack", {33, 33, 40, 40, 33, 33}, {10, 10, 10, 10, 10, 10}},
        RateChangeCase{
            "SlowMotion", {33, 33, 16, 16, 33, 33}, {10, 10, 10, 10, 10, 10}},
        RateChangeCase{
            "Nightfall", {33, 33, 50, 60, 70, 70}, {10, 30, 50, 60, 70, 70}},
        RateChangeCase{
            "Dawn", {70, 70, 60, 50, 33, 33}, {70, 70, 60, 50, 20, 10}},
        RateChangeCase{
            "Lamps", {33, 33, 33, 33, 33, 33}, {30, 20, 10, 20, 10, 30}},
        RateChangeCase{"LampsAtTheEnd",
                       {33, 33, 33, 33, 33, 33},
                       {30, 20, 10, 20, 10, 30},
                       true}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FrameRateExposureTest, MayGetShorterTogetherWithFrames) {
  std::array<Exposure, kFrameRateWindow + 1> frames;
  int64_t start_ms = 100;
  for (size_t i = 0; i < frames.size(); ++i) {
    // The exposure shrinks one frame after the interval does. Between frames 5 and 6 the middles
    // are 33 + 15 - 25 = 23 ms apart, so the rates go 15, 43, 30. Only the first change counts, as
    // the second stays among high rates.
    frames[i] = {start_ms * kMillisecond, (i <= 5 ? 50 : 30) * kMillisecond};
    start_ms += i < 5 ? 66 : 33;
  }
  EXPECT_FALSE(IsFrameRateIrregular(frames));
}

TEST(FrameRateTimestampsTest, MayBeALittleWrong) {
  for (const int fps : {30, 60, 120, 240}) {
    auto frames = Frames(fps, fps, 4 * kMillisecond);
    // Every other frame comes half a millisecond late. At 30 a second, rates waver between 30 and
    // 29; at 240 they differ by far more, 272 against 214, but high rates do not count as jumps.
    for (size_t i = 0; i < frames.size(); i += 2) frames[i].start_ns += 500000;
    EXPECT_FALSE(IsFrameRateIrregular(frames)) << fps;
  }
}

TEST(FrameRateTimestampsTest, MayBeSwapped) {
  for (size_t i = 0; i < kFrameRateWindow; ++i) {
    auto frames = Frames(30, 30, 10 * kMillisecond);
    // In the middle of the window the rates become 30, 15, -30, 15, 30: a swap makes four jumps at
    // most, and one interval is negative.
    std::swap(frames[i], frames[i + 1]);
    EXPECT_FALSE(IsFrameRateIrregular(frames)) << i;
  }
}

// Frames are lost, a shadow passes, or the camera starts again.
TEST(FrameRateTimestampsTest, MayHaveThreeGaps) {
  for (const int gap_ms : {8, 17, 33, 66, 5000}) {
    // Each bit of `gaps` stands for a delay before one frame: 5, binary 101, delays frames 1 and
    // 3.
    for (int gaps = 0; gaps < 1 << kFrameRateWindow; ++gaps) {
      auto frames = Frames(30, 30, 10 * kMillisecond);
      int num_gaps = 0;
      for (size_t i = 1; i < frames.size(); ++i) {
        num_gaps += gaps >> (i - 1) & 1;
        // Delays add up, since a gap moves all later frames too. The product needs 64 bits: a
        // single gap of 5000 ms is already 5000000000 ns.
        frames[i].start_ns += int64_t{num_gaps} * gap_ms * kMillisecond;
      }
      // A gap makes up to two jumps, down and up again, so three reach the limit of six, while
      // four separate ones could exceed it.
      if (num_gaps > 3) continue;
      EXPECT_FALSE(IsFrameRateIrregular(frames)) << gap_ms << " " << gaps;
    }
  }
}

TEST(FrameRateTimestampsTest, MayBeAnything) {
  auto frames = Frames(10, 10, 10 * kMillisecond);
  // Two equal exposures have an interval of zero, by which the rate could not be divided.
  frames[9] = frames[10];
  EXPECT_FALSE(IsFrameRateIrregular(frames));
  frames[9].start_ns = std::numeric_limits<int64_t>::min();
  frames[10].start_ns = std::numeric_limits<int64_t>::max();
  // The difference of these extremes does not fit in a signed 64-bit number; unsigned arithmetic
  // wraps it to -1. The verdict does not matter here, only that the call copes.
  IsFrameRateIrregular(frames);
  for (size_t i = 0; i < frames.size(); ++i) {  // All at once.
    // Durations of 10 and 11 ms from the same start put the middles half a millisecond apart, back
    // and forth, for rates of 2000 and -2000.
    frames[i] = {0, static_cast<uint32_t>(10 + i % 2) * kMillisecond};
  }
  IsFrameRateIrregular(frames);
}

TEST(RuntimeBudgetTest, IsExceededOnce) {
  RuntimeBudget budget;
  // An average equal to the budget does not exceed it.
  for (int i = 0; i < 60; ++i) EXPECT_FALSE(budget.Add(25000));
  EXPECT_EQ(budget.average_us(), 25000);
  // The average changes only when 60 frames are complete, so these 59 are still judged by the old
  // one. Their sum needs 64 bits.
  for (int i = 0; i < 59; ++i) EXPECT_FALSE(budget.Add(5000000000));
  EXPECT_TRUE(budget.Add(5000000000));
  EXPECT_EQ(budget.average_us(), 5000000000);
  // Still over budget, but reported once already; the average goes on being updated.
  for (int i = 0; i < 60; ++i) EXPECT_FALSE(budget.Add(26000));
  EXPECT_EQ(budget.average_us(), 26000);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
