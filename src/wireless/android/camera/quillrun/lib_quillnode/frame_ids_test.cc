#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

#include <limits>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;

constexpr int64_t kFar = int64_t{1} << 40;

TEST(FrameIdsTest, BeginWithAnyFrame) {
  for (const int64_t first : {int64_t{0}, int64_t{1} << 31, kFar}) {
    FrameIds ids;
    EXPECT_EQ(ids.Admit(first), FrameIds::kBegins);
    EXPECT_EQ(ids.first(), first);
    EXPECT_EQ(ids.Admit(first), FrameIds::kContinues);
    EXPECT_EQ(ids.Admit(first + 1000), FrameIds::kContinues);
    EXPECT_EQ(ids.first(), first);
  }
}

TEST(FrameIdsTest, StrayOneChangesNothing) {
  FrameIds ids;
  ids.Admit(7);
  const base::LogCapture log;
  EXPECT_EQ(ids.Admit(kFar), FrameIds::kRefused);
  EXPECT_EQ(ids.Admit(kFar), FrameIds::kRefused);
  EXPECT_FALSE(ids.MayFollow(kFar));
  EXPECT_EQ(ids.Admit(8), FrameIds::kContinues);
  // Another one that happens to be close.
  EXPECT_EQ(ids.Admit(kFar + 1), FrameIds::kRefused);
  EXPECT_EQ(ids.first(), 7);
  EXPECT_EQ(log.Errors()[0],
            "Frame id 1099511627776 is too far from the last one.");
}

TEST(FrameIdsTest, GoOnWhereTheHostDoes) {
  FrameIds ids;
  ids.Admit(7);
  EXPECT_EQ(ids.Admit(kFar), FrameIds::kRefused);
  EXPECT_TRUE(ids.MayFollow(kFar + 1));
  EXPECT_EQ(ids.Admit(kFar + 1), FrameIds::kBegins);
  EXPECT_EQ(ids.first(), kFar + 1);
  EXPECT_EQ(ids.Admit(kFar + 2), FrameIds::kContinues);
}

TEST(FrameIdsTest, ImpossibleOnesAreNoBeginning) {
  constexpr int64_t kMax = std::numeric_limits<int64_t>::max();
  FrameIds ids;
  const base::LogCapture log;
  EXPECT_EQ(ids.Admit(-1), FrameIds::kRefused);
  EXPECT_EQ(ids.Admit(kMax), FrameIds::kRefused);
  EXPECT_FALSE(ids.MayFollow(kMax));
  EXPECT_EQ(ids.Admit(0), FrameIds::kBegins);
  EXPECT_THAT(log.Errors(),
              ElementsAre("No frame has the id -1.",
                          "No frame has the id 9223372036854775807."));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
