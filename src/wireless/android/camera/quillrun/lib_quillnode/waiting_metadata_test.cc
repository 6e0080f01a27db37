/*
 * Adds pieces for various frame ids and checks which ones Take hands out, in which order, and
 * which are dropped. Pieces are told apart by their tag ids alone.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/waiting_metadata.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class WaitingMetadataTest : public testing::Test {
 protected:
  void Add(uint32_t tag_id, int64_t frame_id) {
    waiting_.Add({tag_id, 0, 1, 0, frame_id, {1}});
  }
  std::vector<uint32_t> TakeTags(int64_t first_id, int64_t last_id) {
    std::vector<uint32_t> tags;
    for (const auto& piece : waiting_.Take(first_id, last_id)) {
      tags.push_back(piece.tag_id);
    }
    return tags;
  }

  WaitingMetadata waiting_;
};

TEST_F(WaitingMetadataTest, ComeInOrderWhenTheHostGetsThere) {
  Add(1, 100);
  Add(2, 99);
  Add(3, 500);
  Add(4, 100);
  // No piece is in this range, yet the call must leave all four waiting.
  EXPECT_THAT(TakeTags(10, 60), IsEmpty());
  EXPECT_THAT(TakeTags(90, 140), ElementsAre(1, 2, 4));
  EXPECT_THAT(TakeTags(90, 140), IsEmpty());
  EXPECT_THAT(TakeTags(500, 500), ElementsAre(3));
}

TEST_F(WaitingMetadataTest, AreForgottenIfTheHostStaysAway) {
  Add(1, 100);
  // Each call ages the piece, and none of the ranges, 0 to 69, includes its frame 100.
  for (int id = 0; id < 70; ++id) EXPECT_THAT(TakeTags(id, id), IsEmpty());
  EXPECT_THAT(TakeTags(100, 100), IsEmpty());
}

TEST_F(WaitingMetadataTest, DoNotClaimAllMemory) {
  // Without a call of Take nothing ages, so only the limit on entries can drop pieces. The oldest
  // go first, and the newest must survive.
  for (int id = 0; id < 100000; ++id) Add(id, id);
  const std::vector<uint32_t> tags = TakeTags(0, 100000);
  EXPECT_LT(tags.size(), 10000u);
  EXPECT_EQ(tags.back(), 99999u);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
