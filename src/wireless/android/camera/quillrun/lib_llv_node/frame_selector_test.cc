/*
 * Feeds a FrameSelector made-up videos and checks its decisions and its messages. The table of
 * cases gives frame times by id and spells the decisions as a string, one character a frame. The
 * log tests run 20 frames each and expect one message per reason. The fuse tests leave all times
 * unknown and vary only the runtimes and the fuse. Each test has a selector of its own, because
 * what it remembers carries over from frame to frame.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/frame_selector.h"

#include <map>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int64_t kMs = 1000000;

// A video's frames in order: what is decided is "+" for denoising, "!" for
// denoising as a new video's first frame, and "-" for neither.
struct VideoCase {
  const char* name;
  std::map<int64_t, int64_t> times_ms;  // When they were taken, by id.
  std::optional<int64_t> duration_ns;
  std::optional<uint32_t> noise_reduction_mode;
  const char* expected;
};

class FrameSelectorTest : public testing::TestWithParam<VideoCase> {};

TEST_P(FrameSelectorTest, KnowsWhatIsWorthDenoising) {
  const VideoCase& c = GetParam();
  FrameSelector selector;
  std::string decisions;
  // A std::map goes through its ids in ascending order, which is the order that the selector
  // needs.
  for (const auto& [id, time] : c.times_ms) {
    FrameSelector::Timing timing;
    for (int k = 0; k < 3; ++k) {
      // An id that is not in the map leaves its time unknown, as do ids before the first. Frame 6
      // of MissingFrames knows neither of the two before it, so neither its rate nor a gap speaks
      // against denoising.
      const auto found = c.times_ms.find(id - k);
      if (found != c.times_ms.end()) timing.start[k] = found->second * kMs;
    }
    timing.duration = c.duration_ns;
    timing.noise_reduction_mode = c.noise_reduction_mode;
    // No runtimes are added here, so the average stays 0 and the fuse has no say.
    const FrameSelector::Decision decision =
        selector.Select(id, timing, FrameSelector::kWarn);
    decisions += !decision.denoise ? '-' : decision.starts_video ? '!' : '+';
  }
  EXPECT_EQ(decisions, c.expected);
}

// In FasterForAWhile, the frames at 49 and 65 ms come 16 ms after the last and are left out, so
// the one at 98 starts anew. In LongGap, those at 250 and 283 ms are 250 ms after their second
// last; the one at 316 is not, but the last denoised one was at 33, 283 ms before. In
// GapAfterFirstFrame, the frame at 250 ms has only one before it, so it starts anew instead of
// being left out.
INSTANTIATE_TEST_SUITE_P(
    FrameSelector, FrameSelectorTest,
    testing::Values(
        VideoCase{"ThirtyPerSecond",
                  {{0, 0}, {1, 33}, {2, 66}, {3, 99}},
                  33 * kMs,
                  {},
                  "!+++"},
        VideoCase{"SixtyPerSecond",
                  {{0, 0}, {1, 16}, {2, 33}, {3, 50}},
                  16 * kMs,
                  {},
                  "----"},
        VideoCase{"TenPerSecond",
                  {{0, 0}, {1, 100}, {2, 201}, {3, 300}, {4, 401}},
                  100 * kMs,
                  {},
                  "!++++"},
        VideoCase{"ExactlyAtTheLimit",
                  {{0, 0}, {1, 30}, {2, 60}},
                  30 * kMs,
                  {},
                  "---"},
        VideoCase{"FasterForAWhile",
                  {{0, 0}, {1, 33}, {2, 49}, {3, 65}, {4, 98}, {5, 131}},
                  {},
                  {},
                  "!+--!+"},
        VideoCase{"LaterFirstFrame", {{3, 0}, {4, 33}}, {}, {}, "!+"},
        VideoCase{"MissingFrames",
                  {{0, 900}, {1, 933}, {6, 966}, {12, 999}, {13, 1032}},
                  {},
                  {},
                  "!++!+"},
        VideoCase{"LongGap",
                  {{0, 0}, {1, 33}, {2, 250}, {3, 283}, {4, 316}},
                  {},
                  {},
                  "!+--!"},
        VideoCase{"GapAfterFirstFrame",
                  {{0, 0}, {1, 250}, {2, 283}, {3, 316}},
                  {},
                  {},
                  "!!-+"},
        VideoCase{"GapWithMissingFrames",
                  {{0, 0}, {1, 33}, {5, 250}, {6, 283}},
                  {},
                  {},
                  "!+!+"},
        VideoCase{"FastNoiseReduction", {{0, 0}, {1, 33}}, {}, 1, "--"},
        VideoCase{"GoodNoiseReduction", {{0, 0}, {1, 33}}, {}, 2, "!+"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FrameSelectorLogTest, SaysOncePerVideoWhyFramesAreOnlyCopied) {
  FrameSelector selector;
  const base::LogCapture log;
  for (int64_t id = 0; id < 20; ++id) {
    FrameSelector::Timing timing;
    // Frames 0 to 9 are too fast, and 10 to 19 are slow enough but have a mode of 0. Each reason
    // holds for ten frames and may be logged only for the first of them.
    timing.duration = id < 10 ? 16 * kMs : 33 * kMs;
    if (id >= 10) timing.noise_reduction_mode = 0;
    selector.Select(id, timing, FrameSelector::kWarn);
  }
  EXPECT_THAT(log.Infos(),
              ElementsAre("Frame 0 is only copied: it comes after 16000000 ns, "
                          "and up to 30000000 leave no time.",
                          "Frame 10 is only copied: noise_reduction_mode is 0, "
                          "not above 1."));
}

TEST(FrameSelectorLogTest, SaysThatASlowVideoIsOnlyCopied) {
  FrameSelector selector;
  const base::LogCapture log;
  for (int64_t id = 0; id < 20; ++id) {
    FrameSelector::Timing timing;
    // Times before frame 0 stay unknown. Frame 2 is the first with two before it, and 2 * 125 ms =
    // 250 ms is over the limit of 210 ms.
    for (int k = 0; k < 3 && k <= id; ++k) {
      timing.start[k] = (id - k) * 125 * kMs;
    }
    selector.Select(id, timing, FrameSelector::kWarn);
  }
  EXPECT_THAT(log.Infos(),
              ElementsAre("Frame 2 is only copied: the second last one came "
                          "250000000 ns earlier, and more than 210000000 let "
                          "too much change."));
}

class FuseTest : public testing::Test {
 protected:
  void AddRuntimes(int count, int64_t runtime_us) {
    for (int i = 0; i < count; ++i) selector_.AddRuntime(runtime_us);
  }
  bool Denoises(int64_t id, int32_t fuse) {
    // With all times and the mode unknown, nothing but the fuse can keep a frame from being
    // denoised.
    return selector_.Select(id, /*timing=*/{}, fuse).denoise;
  }

  base::LogCapture log_;
  FrameSelector selector_;
};

TEST_F(FuseTest, StopsWhatIsTooSlow) {
  // An average equal to the budget is still in time.
  AddRuntimes(60, 33000);
  EXPECT_TRUE(Denoises(0, FrameSelector::kStop));
  AddRuntimes(59, 33001);
  EXPECT_TRUE(Denoises(1, FrameSelector::kStop));
  EXPECT_THAT(log_.Errors(), IsEmpty());
  AddRuntimes(1, 33001);
  // The frame that finds the average over budget is itself still denoised; kStop takes effect with
  // the next one.
  EXPECT_TRUE(Denoises(2, FrameSelector::kStop));
  EXPECT_THAT(log_.Errors(),
              ElementsAre("Average runtime over budget: 33.001ms."));
  // A fast round renews the average but does not bring denoising back under kStop. With kWarn,
  // frames still pass.
  AddRuntimes(60, 1000);
  EXPECT_FALSE(Denoises(3, FrameSelector::kStop));
  EXPECT_TRUE(Denoises(4, FrameSelector::kWarn));
}

TEST_F(FuseTest, OnlyWarnsOnceIfAsked) {
  AddRuntimes(60, 40000);
  // kIgnore must not use up the one error, which is due when the fuse becomes kWarn.
  EXPECT_TRUE(Denoises(0, FrameSelector::kIgnore));
  EXPECT_THAT(log_.Errors(), IsEmpty());
  EXPECT_TRUE(Denoises(1, FrameSelector::kWarn));
  EXPECT_TRUE(Denoises(2, FrameSelector::kWarn));
  EXPECT_THAT(log_.Errors(), ElementsAre("Average runtime over budget: 40ms."));
}

TEST_F(FuseTest, StopsALongVideoAtOnce) {
  AddRuntimes(60, 40000);
  // The first id above the limit of 7200: here kStop already holds for the frame that finds the
  // average too high.
  EXPECT_FALSE(Denoises(7201, FrameSelector::kStop));
  EXPECT_THAT(log_.Infos(), ElementsAre("Disable LLV."));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
