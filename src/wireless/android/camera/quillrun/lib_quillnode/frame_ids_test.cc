/*
 * Feeds ids to FrameIds as a host would and checks its judgement of each. The parameterised test
 * runs whole sequences of frames through Admit, whose state carries over from one id to the next.
 * The others mix Admit with Judge and Locate, to show that ids merely announced or told about also
 * shape what counts as the beginning or as near. Errors are compared word for word.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/frame_ids.h"

#include <limits>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::ElementsAre;

constexpr int64_t kFar = int64_t{1} << 40;
constexpr int64_t kMax = std::numeric_limits<int64_t>::max();

// What becomes of the frames that a host wants processed: "-" is refused, "o"
// old, "+" continues, "r" returns, "!" begins.
struct HostCase {
  // Becomes the end of the test's name, so it must be unique and made of letters and digits.
  const char* name;
  std::vector<int64_t> ids;
  // One letter for each id, in the same order.
  const char* verdicts;
};

class HostTest : public testing::TestWithParam<HostCase> {};

TEST_P(HostTest, LosesFewFrames) {
  FrameIds ids;
  std::string verdicts;
  // The verdict itself is the index into the letters, so the order of FrameIds' enumerators
  // matters: kRefused must be 0 and kBegins 4.
  for (const int64_t id : GetParam().ids) verdicts += "-o+r!"[ids.Admit(id)];
  EXPECT_EQ(verdicts, GetParam().verdicts);
}

// A far jump is refused at first, and only a following frame that fits the refused one begins
// anew. In LeavesOutMany, 1008 is refused after 8, 1009 begins and 1010 continues. In
// GoesAstrayTwice, the second 1007 only repeats the refused id, which confirms nothing, so 8 still
// continues from 7.
INSTANTIATE_TEST_SUITE_P(
    FrameIds, HostTest,
    testing::Values(
        HostCase{"CountsFromAnywhere", {kFar, kFar + 1, kFar + 2}, "!++"},
        HostCase{"LeavesFramesOut", {7, 9, 10, 60, 61}, "!++++"},
        HostCase{"LeavesOutMany", {7, 8, 1008, 1009, 1010}, "!+-!+"},
        HostCase{"CountsInLargeSteps", {0, 400, 799, 1200, 1600}, "!-!++"},
        HostCase{"CountsFrom0Again", {1000, 1001, 0, 1, 2, 3}, "!+-!++"},
        HostCase{"CountsFrom0AgainSoon", {0, 1, 2, 3, 0, 1, 2}, "!+++o!+"},
        HostCase{"GoesFarAstray", {7, 1000000, 8, 9, kFar, 10}, "!-++-+"},
        HostCase{"GoesAstrayBackwards", {1000, 3, 1001, 4, 1002}, "!-+-+"},
        HostCase{"GoesALittleAstray", {7, 27, 8, 9}, "!+r+"},
        HostCase{"GoesAstrayTwice", {7, 1007, 1007, 8, 1008, 9}, "!--+-+"},
        HostCase{"ProcessesTwice", {7, 7, 8, 8, 28, 28, 29}, "!o+o+o+"},
        HostCase{"LooksAhead", {1, 0, 2, 1, 3, 2, 4}, "!o+o+o+"}),
    [](const auto& info) { return std::string(info.param.name); });

// Judging kFar already marks a beginning, and kFar + 3 is near enough to belong to it. A first
// frame 3 is not, so it becomes the beginning itself.
TEST(FrameIdsTest, NameTheFirstFrameThatTheHostAnnounced) {
  FrameIds ids;
  EXPECT_EQ(ids.Judge(kFar), FrameIds::kBegins);
  ids.Admit(kFar + 3);
  EXPECT_EQ(ids.beginning().first_id, kFar);
  // The first one was a mistake.
  FrameIds others;
  others.Judge(kFar);
  others.Admit(3);
  EXPECT_EQ(others.beginning().first_id, 3);
}

// Before a frame is admitted, the first id told, 100, is what others are measured against.
// Afterwards the admitted frame is: 91, nine behind it, is done, while 0 is too far back to belong
// to it.
TEST(FrameIdsTest, LocateWhatTheHostTells) {
  FrameIds ids;
  EXPECT_EQ(ids.Locate(100), FrameIds::kAhead);
  EXPECT_EQ(ids.Locate(92), FrameIds::kAhead);
  EXPECT_EQ(ids.Locate(1000), FrameIds::kElsewhere);
  ids.Admit(100);
  EXPECT_EQ(ids.Locate(150), FrameIds::kAhead);
  EXPECT_EQ(ids.Locate(151), FrameIds::kElsewhere);
  EXPECT_EQ(ids.Locate(91), FrameIds::kDone);
  EXPECT_EQ(ids.Locate(0), FrameIds::kElsewhere);
  EXPECT_EQ(ids.Locate(kMax), FrameIds::kNowhere);
}

// Once the host tells of 0, which is 14 behind the last frame, the ids after it count as elsewhere
// too, even 10 or 16, which alone would be near frame 14. Admitting 15 shows that the old video
// goes on, and ids are measured against it again.
TEST(FrameIdsTest, KeepTogetherWhatTheHostTellsBeforeItBeginsAgain) {
  FrameIds ids;
  for (int id = 0; id < 15; ++id) ids.Admit(id);
  for (int id = 0; id < 20; ++id) {
    EXPECT_EQ(ids.Locate(id), FrameIds::kElsewhere) << id;
  }
  ids.Admit(15);  // It does not.
  EXPECT_EQ(ids.Locate(14), FrameIds::kDone);
  EXPECT_EQ(ids.Locate(20), FrameIds::kAhead);
}

// Neither -1 nor the highest number leaves a trace, so 0 can still begin. Only then is kFar, which
// is 2 to the power of 40, too far away.
TEST(FrameIdsTest, ImpossibleOnesAreNoBeginning) {
  FrameIds ids;
  const base::LogCapture log;
  EXPECT_EQ(ids.Admit(-1), FrameIds::kRefused);
  EXPECT_EQ(ids.Judge(kMax), FrameIds::kRefused);
  EXPECT_EQ(ids.Admit(0), FrameIds::kBegins);
  EXPECT_EQ(ids.Admit(kFar), FrameIds::kRefused);
  EXPECT_THAT(log.Errors(),
              ElementsAre("No frame has the id -1.",
                          "No frame has the id 9223372036854775807.",
                          "Frame id 1099511627776 is too far from the last "
                          "one."));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
