/*
 * Feeds sequences of frame ids to one OncePerVideo and collects the answers that were true.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/once_per_video.h"

#include <cstdint>
#include <limits>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

TEST(OncePerVideoTest, AnswersAnewWhereIdsJump) {
  OncePerVideo once;
  std::vector<int64_t> news;
  for (const int64_t id : {0, 1, 2, 7, 8, 14, 15, 0, 1}) {
    if (once.Check(id, id != 0)) news.push_back(id);
  }
  // From 2 to 7 is still the same video, but from 8 to 14 and from 15 back to 0 a new one begins.
  EXPECT_THAT(news, testing::ElementsAre(1, 14, 1));
  EXPECT_TRUE(once.Check(std::numeric_limits<int64_t>::max(), true));
}

TEST(OncePerVideoTest, RemembersWhatHeldForAWhile) {
  OncePerVideo once;
  int news = 0;
  // Holds for 103, 123, 143, 163 and 183, with gaps between.
  for (int64_t id = 100; id < 200; ++id) news += once.Check(id, id % 20 == 3);
  EXPECT_EQ(news, 1);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
