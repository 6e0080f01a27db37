#include "korvane/host_sw/command/queue/command_queue.h"

#include <atomic>
#include <functional>
#include <optional>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/command/queue/fake_command_transport.h"

namespace ipu {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr absl::Duration kSoon = absl::Milliseconds(5);

std::vector<uint64_t> IdsOf(const CommandMessages& batch) {
  std::vector<uint64_t> ids;
  for (const CommandMessage& command : batch.cmds()) {
    ids.push_back(command.cmd_id());
  }
  return ids;
}

class CommandQueueTest : public testing::Test {
 protected:
  CommandQueueTest() {
    auto transport = std::make_unique<FakeCommandTransport>();
    transport_ = transport.get();
    issuer_ = CommandIssuer::Start(std::move(transport), &recorder_);
    queue_ = CommandQueue::Create(issuer_.get());
  }

  base::LogCapture log_;
  CommandRecorder recorder_{""};
  FakeCommandTransport* transport_;
  std::unique_ptr<CommandIssuer> issuer_;
  std::unique_ptr<CommandQueue> queue_;
};

TEST_F(CommandQueueTest, SendsCommandsThatNobodyHoldsAnyMore) {
  int callbacks = 0;
  auto command = queue_->CreateStpReset(3);
  command->SetCompletionCallback([&callbacks] { ++callbacks; });
  command->Send();
  command.reset();
  EXPECT_THAT(transport_->sent, IsEmpty());
  EXPECT_TRUE(queue_->Flush());
  ASSERT_EQ(transport_->sent.size(), 1u);
  EXPECT_EQ(transport_->sent[0].commands.cmds(0).stp_reset().stp_id(), 3);
  EXPECT_EQ(callbacks, 0);
  transport_->AnswerLastCommand();
  EXPECT_EQ(callbacks, 1);
}

TEST_F(CommandQueueTest, SendsEachPayloadInABatchOfItsOwn) {
  queue_->CreateBufferWrite(7, 0, "one", 3)->Send();
  queue_->CreateStpReset(1)->Send();
  queue_->CreateBufferWrite(7, 0, "two", 3)->Send();
  EXPECT_TRUE(queue_->Flush());
  ASSERT_EQ(transport_->sent.size(), 2u);
  EXPECT_THAT(IdsOf(transport_->sent[0].commands), ElementsAre(1, 2));
  EXPECT_EQ(transport_->sent[0].payload, "one");
  EXPECT_THAT(IdsOf(transport_->sent[1].commands), ElementsAre(3));
  EXPECT_EQ(transport_->sent[1].payload, "two");
}

TEST_F(CommandQueueTest, LaterStatusesSpeakForEarlierCommands) {
  imx_hal::ProcessorState state;
  const auto reset = queue_->CreateStpReset(1);
  const auto get_state = queue_->CreateStpGetState(1, &state);
  const auto start = queue_->CreateStpStart(1);
  for (Command* const command : {reset.get(), get_state.get(), start.get()}) {
    command->Send();
  }
  EXPECT_TRUE(reset->Wait(kSoon));  // Nothing to wait for yet.
  EXPECT_EQ(reset->GetResult(), CommandResult::kInternal);
  queue_->Flush();
  EXPECT_FALSE(reset->Wait(kSoon));

  // Ids that were never sent say nothing.
  transport_->Answer(
      "statuses { cmd_id: 99 error: ERROR_NONE }"
      "statuses { cmd_id: 0 error: ERROR_NONE }");
  EXPECT_FALSE(reset->Wait(kSoon));
  transport_->Answer("q_id: 32 statuses { cmd_id: 1 error: ERROR_NONE }");
  EXPECT_FALSE(reset->Wait(kSoon));

  transport_->Answer("statuses { cmd_id: 3 error: ERROR_TIMEOUT }");
  EXPECT_TRUE(start->Wait(kSoon));
  EXPECT_EQ(reset->GetResult(), CommandResult::kSuccess);
  EXPECT_EQ(get_state->GetResult(), CommandResult::kInternal);
  EXPECT_EQ(start->GetResult(), CommandResult::kTimedOut);
  transport_->Answer("statuses { cmd_id: 3 error: ERROR_NONE }");
  EXPECT_EQ(start->GetResult(), CommandResult::kTimedOut);
}

TEST_F(CommandQueueTest, FailsWhatTheTransportRefuses) {
  int callbacks = 0;
  const auto write = queue_->CreateBufferWrite(7, 0, "one", 3);
  write->SetCompletionCallback([&callbacks] { ++callbacks; });
  transport_->send_result = -EIO;
  EXPECT_FALSE(write->SendAndFlush());
  EXPECT_EQ(write->GetResult(), CommandResult::kFailed);
  EXPECT_EQ(callbacks, 1);

  // Nothing of it is left, and no status can mean the wrong command.
  transport_->send_result = 0;
  EXPECT_TRUE(queue_->CreateStpReset(1)->SendAndFlush());
  EXPECT_THAT(IdsOf(transport_->sent[0].commands), ElementsAre(2));
}

TEST_F(CommandQueueTest, CancelledCommandsLeaveVariablesAlone) {
  int32_t handle = -1;
  int callbacks = 0;
  const auto alloc = queue_->CreateBufferAlloc(64, 4, &handle);
  alloc->SetCompletionCallback([&callbacks] { ++callbacks; });
  EXPECT_FALSE(alloc->SendAndWait(kSoon));
  EXPECT_EQ(alloc->GetResult(), CommandResult::kCancelled);
  transport_->Answer(
      "statuses { cmd_id: 1 error: ERROR_NONE buf_alloc { handle: 5 } }");
  EXPECT_EQ(handle, -1);
  EXPECT_EQ(callbacks, 1);

  const auto never_sent = queue_->CreateStpReset(1);
  never_sent->Send();
  never_sent->Cancel();
  EXPECT_TRUE(queue_->Flush());
  // Nobody else frees the memory.
  ASSERT_EQ(transport_->sent.size(), 2u);
  ASSERT_EQ(transport_->sent[1].commands.cmds_size(), 1);
  EXPECT_EQ(transport_->sent[1].commands.cmds(0).buf_free().handle(), 5);

  const auto only_one = queue_->CreateStpReset(1);
  only_one->Send();
  only_one->Cancel();
  EXPECT_TRUE(queue_->Flush());
  EXPECT_TRUE(queue_->Flush());  // Now there is nothing.
  ASSERT_EQ(transport_->sent.size(), 3u);
  EXPECT_THAT(transport_->sent[2].commands.cmds(), IsEmpty());
}

TEST_F(CommandQueueTest, ReceivesOnePayloadPerBatch) {
  char first[4] = "---", second[4] = "---";
  const auto read_first = queue_->CreateBufferRead(7, 0, first, 3);
  const auto read_second = queue_->CreateBufferRead(7, 0, second, 3);
  read_first->Send();
  read_second->SendAndFlush();
  transport_->Answer(
      "statuses { cmd_id: 1 error: ERROR_NONE }"
      "statuses { cmd_id: 2 error: ERROR_NONE }",
      "abc");
  EXPECT_EQ(read_first->GetResult(), CommandResult::kSuccess);
  EXPECT_STREQ(first, "abc");
  EXPECT_EQ(read_second->GetResult(), CommandResult::kInternal);
  EXPECT_STREQ(second, "---");

  const auto without_payload = queue_->CreateBufferRead(7, 0, second, 3);
  without_payload->SendAndFlush();
  transport_->AnswerLastCommand();
  EXPECT_EQ(without_payload->GetResult(), CommandResult::kInternal);
}

TEST_F(CommandQueueTest, ReusedQueuesGoOnCounting) {
  const auto cancelled = queue_->CreateStpReset(1);
  cancelled->SendAndFlush();
  int callbacks = 0;
  auto enqueued = queue_->CreateStpReset(1);
  enqueued->SetCompletionCallback([&callbacks] { ++callbacks; });
  enqueued->Send();
  queue_.reset();
  EXPECT_EQ(callbacks, 1);

  std::vector<std::unique_ptr<CommandQueue>> queues;
  for (uint32_t i = 0; i < kMaxQueues; ++i) {
    queues.push_back(CommandQueue::Create(issuer_.get()));
    ASSERT_NE(queues.back(), nullptr);
  }
  EXPECT_EQ(CommandQueue::Create(issuer_.get()), nullptr);
  EXPECT_THAT(log_.Errors(),
              Contains(HasSubstr("AllocateQueue error: out of queues")));

  const auto next = queues[0]->CreateStpReset(1);
  next->SendAndFlush();
  EXPECT_THAT(IdsOf(transport_->sent.back().commands), ElementsAre(2));
  transport_->Answer("statuses { cmd_id: 1 error: ERROR_FAILED }");
  EXPECT_FALSE(next->Wait(kSoon));
}

TEST_F(CommandQueueTest, RecordsCommandsBeforeTheirStatuses) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("run.rec");
  std::optional<CommandRecorder> recorder(path);
  auto transport = std::make_unique<FakeCommandTransport>();
  transport->answer = [](const CommandMessages&) {
    return "statuses { cmd_id: 1 error: ERROR_NONE }";
  };
  auto issuer = CommandIssuer::Start(std::move(transport), &*recorder);
  CommandQueue::Create(issuer.get())->CreateStpReset(1)->SendAndFlush();
  issuer.reset();
  recorder.reset();
  CommandRecordFile file;
  ASSERT_TRUE(file.ParseFromString(base::ReadFile(path)));
  ASSERT_EQ(file.record_size(), 2);
  EXPECT_TRUE(file.record(0).has_commands());
  EXPECT_TRUE(file.record(1).has_statuses());
}

TEST_F(CommandQueueTest, ABreakdownFailsWhatWasUnderWay) {
  const auto other_queue = CommandQueue::Create(issuer_.get());
  const auto lost = queue_->CreateStpReset(1);
  const auto other = other_queue->CreateStpReset(1);
  lost->SendAndFlush();
  other->SendAndFlush();
  transport_->handler()->OnBreak(1);
  EXPECT_TRUE(lost->Wait(kSoon));
  EXPECT_EQ(lost->GetResult(), CommandResult::kFailed);
  EXPECT_FALSE(other->Wait(kSoon));
}

// They may use what goes after the queue.
TEST_F(CommandQueueTest, OutlivesTheCallbacksOfABreakdown) {
  bool is_over = false;
  absl::Notification has_begun;
  const auto command = queue_->CreateStpReset(1);
  command->SetCompletionCallback([&] {
    has_begun.Notify();
    absl::SleepFor(kSoon);
    is_over = true;
  });
  command->SendAndFlush();
  std::thread breakdown([this] { transport_->handler()->OnBreak(~0u); });
  has_begun.WaitForNotification();
  queue_.reset();
  EXPECT_TRUE(is_over);
  breakdown.join();
}

TEST_F(CommandQueueTest, NeedsATransportThatStarts) {
  auto transport = std::make_unique<FakeCommandTransport>();
  transport->start_result = -EIO;
  EXPECT_EQ(CommandIssuer::Start(std::move(transport), &recorder_), nullptr);
}

// What command processors may answer.
struct Results {
  imx_hal::ProcessorState state;
  imx_hal::PerformanceMonitorValue value;
  imx_hal::TriggeredInterrupts fired{{/*num_interrupts=*/8}};
  char data[4] = "---";
};

struct StatusCase {
  const char* name;
  std::function<std::unique_ptr<Command>(CommandQueue*, Results*)> create;
  const char* status;
  CommandResult result;
  const char* data = "---";
};

class StatusTest : public CommandQueueTest,
                   public testing::WithParamInterface<StatusCase> {};

std::unique_ptr<Command> ReadRam(CommandQueue* queue, Results* results) {
  return queue->CreateStpReadScram(1, 0, results->data, 3);
}

std::unique_ptr<Command> ReadCounter(CommandQueue* queue, Results* results) {
  return queue->CreatePmonReadVal(imx_hal::PERFORMANCE_MONITOR_DMA, 0, 0,
                                  &results->value);
}

std::unique_ptr<Command> WaitForInterrupts(CommandQueue* queue,
                                           Results* results) {
  imx_hal::WaitInterrupts wait({/*num_interrupts=*/8});
  wait.AddWaitInterrupt(5, true, false);
  return queue->CreateIrqWait(wait, &results->fired);
}

TEST_P(StatusTest, GivesResult) {
  const StatusCase& c = GetParam();
  Results results;
  const auto command = c.create(queue_.get(), &results);
  command->SendAndFlush();
  transport_->Answer(absl::StrCat("statuses { cmd_id: 1 ", c.status, " }"));
  EXPECT_EQ(command->GetResult(), c.result);
  EXPECT_STREQ(results.data, c.data);
}

INSTANTIATE_TEST_SUITE_P(
    CommandQueue, StatusTest,
    testing::Values(
        StatusCase{"ReadRam", ReadRam,
                   "error: ERROR_NONE stp_read_ram { data: 'abc' }",
                   CommandResult::kSuccess, "abc"},
        StatusCase{"ReadRamTooShort", ReadRam,
                   "error: ERROR_NONE stp_read_ram { data: 'ab' }",
                   CommandResult::kInvalid},
        StatusCase{"ReadRamWithoutResult", ReadRam, "error: ERROR_NONE",
                   CommandResult::kInternal},
        StatusCase{"ResultOfAFailure", ReadRam,
                   "error: ERROR_FAILED stp_read_ram { data: 'abc' }",
                   CommandResult::kFailed},
        StatusCase{"NoError", ReadRam, "stp_read_ram { data: 'abc' }",
                   CommandResult::kInternal},
        StatusCase{"CounterWithoutValue", ReadCounter,
                   "error: ERROR_NONE pmon_read_val { }",
                   CommandResult::kInternal},
        StatusCase{"Interrupts", WaitForInterrupts,
                   "error: ERROR_NONE irq_wait { irqs { irq_id: 5 } "
                   "irqs { irq_id: 5 } }",
                   CommandResult::kSuccess},
        StatusCase{"MadeUpInterrupt", WaitForInterrupts,
                   "error: ERROR_NONE irq_wait { irqs { irq_id: 8 } }",
                   CommandResult::kInvalid}),
    [](const auto& info) { return std::string(info.param.name); });

// Statuses come on a thread of their own, and may come for a queue that is
// gone.
TEST_F(CommandQueueTest, QueuesMayGoWhileStatusesPourIn) {
  std::atomic<bool> is_over = false;
  std::atomic<uint64_t> last_id = 0;
  std::thread statuses([&] {
    while (!is_over) {
      transport_->Answer(absl::StrCat("q_id: 1 statuses { cmd_id: ",
                                      last_id.load(), " error: ERROR_NONE }"));
    }
  });
  int callbacks = 0;
  for (int i = 0; i < 1000; ++i) {
    const auto queue = CommandQueue::Create(issuer_.get());
    const auto command = queue->CreateStpReset(1);
    command->SetCompletionCallback([&callbacks] { ++callbacks; });
    command->SendAndFlush();
    last_id = transport_->sent.back().commands.cmds(0).cmd_id();
  }
  is_over = true;
  statuses.join();
  EXPECT_EQ(callbacks, 1000);
}

}  // namespace
}  // namespace ipu
