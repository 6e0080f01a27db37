/*
 * Checks the helpers with plain numbers and hand-made frames. The crop cases run as a table, one
 * test per row. The log test captures messages while several frames go through one OncePerVideo,
 * and the side info tests look at what a FrameSeries reports or allocates after the call.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_utility.h"

#include <limits>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::QuillFrame;
using testing::ElementsAre;

// One row of the table; `name` becomes the last part of the test's name, so it must be unique and
// hold no spaces.
struct CropCase {
  const char* name;
  uint32_t first_mode, second_mode;
  float cropping_ratio;
  bool enabled;
  float scale;
};

class CropScaleFactorTest : public testing::TestWithParam<CropCase> {};

TEST_P(CropScaleFactorTest, ComparesViews) {
  const CropCase& c = GetParam();
  EXPECT_FLOAT_EQ(
      CropScaleFactor(c.first_mode, c.second_mode, c.cropping_ratio, c.enabled),
      c.scale);
}

INSTANTIATE_TEST_SUITE_P(
    NodeUtility, CropScaleFactorTest,
    testing::Values(CropCase{"OnlyFirstCropped", 1, 0, 0.1f, true, 0.8f},
                    CropCase{"OnlySecondCropped", 0, 1, 0.1f, true, 1.25f},
                    CropCase{"SameMode", 2, 2, 0.1f, true, 1},
                    CropCase{"DifferentModes", 2, 1, 0.1f, true, 0.8f},
                    CropCase{"Disabled", 1, 0, 0.1f, false, 1},
                    CropCase{"NothingLeftOfSecond", 0, 1, 0.5f, true, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LensFrameIdTest, IsAFrameForAnyDelay) {
  EXPECT_EQ(LensFrameId(5, 2), 3);
  EXPECT_EQ(LensFrameId(5, -2), 7);
  EXPECT_EQ(LensFrameId(1, 2), 0);
  constexpr int64_t kLast = std::numeric_limits<int64_t>::max();
  // One more than the largest id overflows, as does two less than its negative below; both give 0.
  EXPECT_EQ(LensFrameId(kLast, -1), 0);
  EXPECT_EQ(LensFrameId(-kLast, 2), 0);
}

TEST(HasEvenSizeTest, SaysOncePerVideoWhatIsOdd) {
  QuillFrame frame;
  frame.width[0] = 640;
  frame.height[0] = 361;
  OncePerVideo is_odd;
  const base::LogCapture log;
  // Three odd frames in a row fail, but only frame 0 is logged.
  for (int64_t id = 0; id < 3; ++id) {
    EXPECT_FALSE(HasEvenSize(frame, id, &is_odd));
  }
  // Shares `is_odd` with the frames before: an even frame passes and adds no message.
  frame.height[0] = 360;
  EXPECT_TRUE(HasEvenSize(frame, 3, &is_odd));
  EXPECT_THAT(log.Errors(),
              ElementsAre("Frame 0 has 640 x 361 pixels. It gives no result: "
                          "width and height must be even."));
}

TEST(SetFrameSideInfoTest, MakesNewFramesLikeTheBoundOne) {
  QuillFrame bound;
  bound.hal_format = 35;
  bound.num_planes = 2;
  // Fills four planes although `num_planes` is 2, so that copying too many would show as values
  // other than zero below.
  for (int i = 0; i < 4; ++i) {
    bound.width[i] = 64 >> i;
    bound.height[i] = 48 >> i;
    bound.stride[i] = 128;
    bound.scanline[i] = 50 - i;
  }
  FrameSeries series;
  common::DataInterface* const interface = series.GetDataInterface();
  interface->bind(interface, 0, &bound);
  SetFrameSideInfo(&series, 0);
  // Nothing is bound to id 1, so the series makes this frame from its side info.
  const QuillFrame& made = series[1];
  EXPECT_EQ(made.hal_format, 35u);
  EXPECT_EQ(made.num_planes, 2u);
  EXPECT_THAT(made.width, ElementsAre(64, 32, 0, 0));
  EXPECT_THAT(made.height, ElementsAre(48, 24, 0, 0));
  EXPECT_THAT(made.stride, ElementsAre(128, 128, 0, 0));
  EXPECT_THAT(made.scanline, ElementsAre(50, 49, 0, 0));
  EXPECT_EQ(series.GetSideInfo("width[2]"), 0u);
}

TEST(SetFrameSideInfoTest, KeepsTheDescriptionWithoutAFrame) {
  FrameSeries series;
  // No frame is bound to id 0, so the call must return before it overwrites this value.
  series.SetSideInfo("width", 1920);
  SetFrameSideInfo(&series, 0);
  EXPECT_EQ(series.GetSideInfo("width"), 1920u);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
