/*
 * Checks when hooked work runs, in which order, and which frames the series keep afterwards. The
 * tests hook work that notes its frame ids, mark series ready by hand, and compare the ids that
 * Process returns. As Process empties the notes first, each expectation covers one call of
 * ProcessEvents only.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/node_event_manager.h"

#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/data_series.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using common::DataSeries;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

int64_t BaseId(const common::DataSeriesBase& series) {
  // The base id is the first one that the series has not given up, so it shows what was released.
  common::DataInterface* const interface = series.GetDataInterface();
  return interface->get_base_id(interface);
}

EventCondition NeedsUpTo(int64_t id_range_end,
                         const common::DataSeriesBase& series) {
  EventCondition condition;
  condition.data_series = series.GetDataInterface();
  // The range is relative to the frame worked on: an end of 0 asks for that frame, 1 also for the
  // one after it.
  condition.id_range_begin = 0;
  condition.id_range_end = id_range_end;
  return condition;
}

class NodeEventManagerTest : public testing::Test {
 protected:
  // Work that only notes the frame ids.
  Event::InvokeFunction Note() {
    return [this](int64_t frame_id) { done_.push_back(frame_id); };
  }

  // The frame ids for which work was done since the last call.
  std::vector<int64_t> Process() {
    done_.clear();
    events_.ProcessEvents();
    return done_;
  }

  DataSeries<int32_t> input_;
  DataSeries<int32_t> other_input_;
  DataSeries<int32_t> output_;
  std::vector<int64_t> done_;
  // Declared after the series and so destroyed before them, because they must outlive the manager.
  NodeEventManager events_;
};

TEST_F(NodeEventManagerTest, WorksOnceOnEveryFrameInOrder) {
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0), Note());
  for (int id = 0; id < 6; ++id) input_[id] = id;
  // Written values alone start nothing; only MarkReady does.
  EXPECT_THAT(Process(), IsEmpty());
  events_.MarkReady(&input_, 0);
  EXPECT_THAT(Process(), ElementsAre(0));
  EXPECT_THAT(Process(), IsEmpty());
  events_.MarkReady(&input_, 3);
  EXPECT_THAT(Process(), ElementsAre(1, 2, 3));
  EXPECT_EQ(BaseId(input_), 4);
  // Frame 3 was marked before, so 2 is refused and no work runs again.
  events_.MarkReady(&input_, 2);
  EXPECT_THAT(Process(), IsEmpty());
}

TEST_F(NodeEventManagerTest, ResultsStartTheWorkThatWaitsForThem) {
  events_.HookInvokeFunction(SingleSeriesConditions(&output_, 0, 0),
                             [this](int64_t id) { done_.push_back(-id); });
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0),
                             [this](int64_t id) {
                               done_.push_back(id);
                               events_.MarkReady(&output_, id);
                             });
  events_.MarkReady(&input_, 2);
  // All input frames come first, because an event runs until it has nothing left before the next
  // series is looked at. The second 0 is frame 0 of the output, negated.
  EXPECT_THAT(Process(), ElementsAre(0, 1, 2, 0, -1, -2));
}

TEST_F(NodeEventManagerTest, KeepsResultsUntilTheNextCall) {
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0),
                             [this](int64_t id) {
                               output_[id] = 10 * id;
                               events_.MarkReady(&output_, id);
                             });
  output_[3] = 5;  // Of a later frame.
  events_.MarkReady(&input_, 1);
  events_.ProcessEvents();
  EXPECT_EQ(*output_.Read(0), 0);
  EXPECT_EQ(*output_.Read(1), 10);
  events_.MarkReady(&input_, 2);
  events_.ProcessEvents();
  // The second call first gives up results 0 and 1, which the host could read since the first
  // call, and then makes result 2.
  EXPECT_EQ(BaseId(output_), 2);
  EXPECT_EQ(*output_.Read(2), 20);
  EXPECT_EQ(*output_.Read(3), 5);
}

TEST_F(NodeEventManagerTest, AnyGroupOfConditionsSuffices) {
  events_.HookInvokeFunction(
      {{NeedsUpTo(0, input_)}, {NeedsUpTo(0, other_input_)}}, Note());
  events_.MarkReady(&other_input_, 0);
  EXPECT_THAT(Process(), ElementsAre(0));
  // Frame 0 was already done through the other group, so only 1 is left.
  events_.MarkReady(&input_, 1);
  EXPECT_THAT(Process(), ElementsAre(1));
}

TEST_F(NodeEventManagerTest, WaitsForAllOfAGroupAndForLaterFrames) {
  events_.HookInvokeFunction(
      {{NeedsUpTo(0, input_), NeedsUpTo(1, other_input_)}}, Note());
  // Frame 1 also needs frame 2 of the other input, so at first only frame 0 can run.
  events_.MarkReady(&input_, 1);
  events_.MarkReady(&other_input_, 1);
  EXPECT_THAT(Process(), ElementsAre(0));
  events_.MarkReady(&other_input_, 2);
  EXPECT_THAT(Process(), ElementsAre(1));
}

TEST_F(NodeEventManagerTest, KeepsEarlierFramesThatWorkStillNeeds) {
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, -2, 0), Note());
  for (int id = 0; id < 6; ++id) input_[id] = id;
  events_.MarkReady(&input_, 4);
  // Frames 0 and 1 run although the frames two before them do not exist.
  EXPECT_THAT(Process(), ElementsAre(0, 1, 2, 3, 4));
  EXPECT_EQ(BaseId(input_), 3);  // Frame 5 needs 3 to 5.
}

TEST_F(NodeEventManagerTest, RangeOfTimeHasNoEffectYet) {
  EventCondition condition = NeedsUpTo(0, input_);
  condition.timestamp_range_end = 1000;
  events_.HookInvokeFunction({{condition}}, Note());
  events_.MarkReady(&input_, 0);
  const base::LogCapture log;
  EXPECT_THAT(Process(), ElementsAre(0));
  // Contains leaves open how often the error is logged.
  EXPECT_THAT(log.Errors(),
              Contains("The timestamp range check is not implemented yet. "
                       "Please discuss the usecase."));
}

TEST_F(NodeEventManagerTest, BeginsWhereItsSeriesDo) {
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0), Note());
  // Jumps far ahead, then back, then to a frame already done. The second round works on 0 and 1
  // and leaves a base of 2; the third turns 1 into 0, so the base is 1 and frame 1 is worked on
  // again.
  for (const int64_t first_id : {int64_t{1} << 40, int64_t{0}, int64_t{1}}) {
    input_.Renumber(BaseId(input_) - 1, first_id - 1);
    events_.MarkReady(&input_, first_id + 1);
    EXPECT_THAT(Process(), ElementsAre(first_id, first_id + 1));
  }
}

TEST_F(NodeEventManagerTest, SaysThatItWorksOnNoFrameTwice) {
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0), Note());
  events_.MarkReady(&input_, 1);
  EXPECT_THAT(Process(), ElementsAre(0, 1));
  // Capturing begins here, so the list holds only what the refused id causes.
  const base::LogCapture log;
  events_.MarkReady(&input_, 0);
  EXPECT_THAT(Process(), IsEmpty());
  EXPECT_THAT(log.Errors(),
              ElementsAre("Frame id 0 is not new. The last one was 1."));
}

TEST_F(NodeEventManagerTest, RefusesWorkThatWouldNeverWait) {
  const EventConditions on_input = SingleSeriesConditions(&input_, 0, 0);
  EventCondition no_series;
  // With an end of 0 the condition does wait for frames, so it passes the first check and fails
  // only for its missing series.
  no_series.id_range_end = 0;
  const base::LogCapture log;
  events_.HookInvokeFunction(on_input, nullptr);
  // One good group does not save the work: the empty one beside it would let it run without
  // waiting.
  events_.HookInvokeFunction({on_input[0], {}}, Note());
  events_.HookInvokeFunction(SingleSeriesConditions(&input_, 0, 0, true),
                             Note());
  events_.HookInvokeFunction({{no_series}}, Note());
  events_.MarkReady(&input_, 0);
  // None of the four was hooked, so a ready input starts nothing.
  EXPECT_THAT(Process(), IsEmpty());
  EXPECT_THAT(log.Errors(),
              ElementsAre("HookInvokeFunction receives empty invoke_function!",
                          "Event contains empty condition!",
                          "Event contains empty condition!",
                          "Event contains null data_series!"));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
