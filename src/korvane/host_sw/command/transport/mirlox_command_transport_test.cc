/*
 * Runs the transport against a simulated chip and checks which statuses come, in which order and
 * with which ids. Send parses a batch from text and passes it on, while the Inbox gathers what the
 * transport delivers from other threads. Since local statuses wait for an answer of the chip, many
 * batches end with CTRL_FLUSH_STATUSES, which makes one. Further tests break queues, interrupt
 * calls and spoil answers, and then count statuses, open files or free cores.
 */
#include "korvane/host_sw/command/transport/mirlox_command_transport.h"

#include <atomic>
#include <cerrno>
#include <string>
#include <utility>
#include <vector>

#include "absl/synchronization/mutex.h"
#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/simulator/simulated_ipu.h"
#include "platform/simulated_device_node.h"

namespace ipu {
namespace {

using testing::ElementsAre;

// Long enough to notice a status that should not come. A passing test waits for all of it, so it
// is short, while kLong only ends tests that would hang.
constexpr absl::Duration kSoon = absl::Milliseconds(30);
constexpr absl::Duration kLong = absl::Seconds(20);

// Holds the transport's statuses, and the payloads that came with them.
class Inbox : public CommandStatusHandlerInterface {
 public:
  struct Received {
    CommandStatusMessage status;
    std::string payload;
  };

  explicit Inbox(CommandTransportInterface* transport)
      : transport_(transport) {}

  void OnReceive(const CommandStatusMessages& statuses) override {
    // The transport delivers statuses one by one, so the first is the only one.
    Received received = {statuses.statuses(0), ""};
    if (transport_->HasPayload()) {
      received.payload.resize(3);
      // All payloads here have 3 bytes. The wrong size has to be refused before anything is
      // copied, as there is no room for a fourth byte, and must leave the payload for the next
      // call.
      EXPECT_EQ(transport_->ReceivePayload(received.payload.data(), 4),
                -EINVAL);
      EXPECT_EQ(transport_->ReceivePayload(received.payload.data(), 3), 0);
    }
    absl::MutexLock lock(&mutex_);
    received_.push_back(received);
  }

  void OnBreak(uint32_t q_id_mask) override {
    absl::MutexLock lock(&mutex_);
    broken_queues_ |= q_id_mask;
  }

  // Whether these have broken down, at last.
  bool WaitForBreak(uint32_t q_id_mask) {
    absl::MutexLock lock(&mutex_);
    // Equal, and not just contained, so that a queue that broke by mistake is noticed.
    const auto has_come = [&] { return broken_queues_ == q_id_mask; };
    return mutex_.AwaitWithTimeout(absl::Condition(&has_come), kLong);
  }

  // All so far, after waiting for so many.
  std::vector<Received> Wait(size_t count, absl::Duration timeout = kLong) {
    absl::MutexLock lock(&mutex_);
    const auto is_full = [&] { return received_.size() >= count; };
    // The lock is given up while waiting, so that OnReceive can add statuses. A timeout is not
    // reported here: callers see it by the number of statuses.
    mutex_.AwaitWithTimeout(absl::Condition(&is_full), timeout);
    return received_;
  }

 private:
  CommandTransportInterface* const transport_;
  absl::Mutex mutex_;
  std::vector<Received> received_;
  uint32_t broken_queues_ = 0;
};

class MirloxCommandTransportTest : public testing::Test {
 protected:
  MirloxCommandTransportTest() {
    // Before any queue exists, because statuses go straight to the handler.
    transport_.RegisterStatusHandler(&inbox_);
    EXPECT_EQ(transport_.Start(), 0);
    EXPECT_TRUE(transport_.RegisterQueue(0));
  }

  int Send(const std::string& text, const std::string& payload = "") {
    CommandMessages commands;
    EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(text, &commands));
    return transport_.Send(commands, payload.data(),
                           static_cast<uint32_t>(payload.size()));
  }

  // In this order the transport is destroyed before the chip and the processor that it talks to.
  korvane::SimulatedIpu ipu_{korvane::kMirlox};
  SimulatedMirloxChip chip_{&ipu_};
  MirloxCommandTransport transport_{"/dev/ipu"};
  Inbox inbox_{&transport_};
};

TEST_F(MirloxCommandTransportTest, ChipStatusesReleaseLocalOnes) {
  EXPECT_EQ(Send("cmds { cmd_id: 1 type: BUFFER_ALLOC buf_alloc { size: 3 } }"),
            0);
  EXPECT_EQ(Send("cmds { cmd_id: 2 type: BUFFER_WRITE "
                 "buf_write { handle: 1 size: 3 } }",
                 "abc"),
            0);
  EXPECT_EQ(Send("cmds { cmd_id: 3 type: BUFFER_READ "
                 "buf_read { handle: 1 size: 3 } }"),
            0);
  // All three commands are done by now, but no answer of the chip has released their statuses.
  EXPECT_EQ(inbox_.Wait(1, kSoon).size(), 0u);
  EXPECT_EQ(Send("cmds { cmd_id: 4 type: CTRL_FLUSH_STATUSES }"), 0);
  const auto received = inbox_.Wait(3);
  // For 1, 3 and 4. The write succeeded and so has no status of its own.
  ASSERT_EQ(received.size(), 3u);
  EXPECT_EQ(received[0].status.buf_alloc().handle(), 1);
  EXPECT_EQ(received[1].payload, "abc");
  EXPECT_EQ(received[2].status.cmd_id(), 4u);
}

TEST_F(MirloxCommandTransportTest, FailuresBecomeStatuses) {
  // The last one is the only one that reaches the chip, and its answer releases the statuses of
  // all the others. It has to stay last.
  const char* const commands[] = {
      "type: BUFFER_FREE buf_free { handle: 7 }",
      "type: BUFFER_READ buf_read { handle: 7 size: 3 }",
      "type: BUFFER_WRITE buf_write { handle: 7 size: 3 }",
      "type: IRQ_RELEASE irq_release { }",
      "type: STP_WRITE_NRAM",
      "type: IRQ_WAIT irq_wait { irqs { irq_id: 1 } }",
      ("type: IPU_ACQUIRE_RESOURCES ipu_acquire_resources { lbp_id_mask: "
       "0xffffffffff }"),
      "type: STP_START stp_start { stp_id: 1 }"};
  uint64_t id = 0;
  for (const char* const command : commands) {
    CommandMessages batch;
    CommandMessage* const message = batch.add_cmds();
    google::protobuf::TextFormat::ParseFromString(command, message);
    message->set_cmd_id(++id);
    // Send itself succeeds, as the failure is told by the status.
    EXPECT_EQ(transport_.Send(batch, nullptr, 0), 0);
  }
  for (const auto& received : inbox_.Wait(id)) {
    EXPECT_NE(received.status.error(), CommandStatusMessage::ERROR_NONE)
        << received.status.cmd_id();
  }
  // No command may be answered twice.
  EXPECT_EQ(inbox_.Wait(id).size(), id);
}

// The chip knows only half of a command's id, and gets long data in pieces.
TEST_F(MirloxCommandTransportTest, AnswersEachCommandOnceUnderItsWholeId) {
  // Takes the last id whose upper half is 0. The next one, 4294967296, has a low half of 0, so the
  // transport must find the upper half itself.
  Send(
      "cmds { cmd_id: 4294967295 type: IPU_ACQUIRE_RESOURCES "
      "ipu_acquire_resources { stp_id_mask: 4 } }");
  chip_.SetMaxReadSize(1);
  Send(
      "cmds { cmd_id: 4294967296 type: STP_WRITE_SDRAM "
      "stp_write_ram { stp_id: 2 data: '" +
      std::string(2000, 'x') +
      "' } }"
      "cmds { cmd_id: 4294967297 type: CTRL_FLUSH_STATUSES }");
  std::vector<uint64_t> ids;
  // The acquisition succeeds and stays silent. The 2000 bytes go out in three records, whose
  // answers must become one status.
  for (const auto& received : inbox_.Wait(2)) {
    ids.push_back(received.status.cmd_id());
    EXPECT_EQ(received.status.error(), CommandStatusMessage::ERROR_NONE);
  }
  EXPECT_THAT(ids, ElementsAre(4294967296, 4294967297));
  // The last byte, which is in the third record: the first two end at 2 * 996 = 1992.
  EXPECT_EQ(ipu_.units().processor(2).memories[2][1999], 'x');
}

// Once nobody has any, they are free for other processes.
TEST_F(MirloxCommandTransportTest, CleanUpsLeaveOthersTheirCores) {
  ASSERT_TRUE(transport_.RegisterQueue(1));
  const std::string acquire =
      " type: IPU_ACQUIRE_RESOURCES ipu_acquire_resources { stp_id_mask: ";
  const std::string flush = " type: CTRL_FLUSH_STATUSES }";
  // With the statuses that there are by then.
  const std::pair<std::string, size_t> batches[] = {
      {"cmds { cmd_id: 1" + acquire + "4 } } cmds { cmd_id: 2" + flush, 1},
      {"q_id: 1 cmds { cmd_id: 1" + acquire +
           "8 } } cmds { cmd_id: 2 type: IPU_CLEANUP } cmds { cmd_id: 3" +
           flush,
       3},
      {"cmds { cmd_id: 3 type: STP_START stp_start { stp_id: 2 } }"
       "cmds { cmd_id: 4" +
           flush,
       5},
      {"cmds { cmd_id: 5 type: IPU_CLEANUP } cmds { cmd_id: 6" + flush, 7}};
  for (const auto& [commands, num_statuses] : batches) {
    EXPECT_EQ(Send(commands), 0);
    // Waiting here keeps the batches in order, as they go to different queues.
    ASSERT_EQ(inbox_.Wait(num_statuses).size(), num_statuses);
  }
  // Waits for nothing and returns all that have come.
  for (const auto& received : inbox_.Wait(0)) {
    EXPECT_EQ(received.status.error(), CommandStatusMessage::ERROR_NONE)
        << received.status.ShortDebugString();
  }
  const int other_process = 0;
  // Processor 2, which is mask 4, can only be had if the last clean-up has freed it.
  EXPECT_EQ(ipu_.Allocate(&other_process, korvane::SimulatedIpu::kProcessor, 2),
            0);
}

// Also if its user never came to a clean-up.
TEST_F(MirloxCommandTransportTest, KeepsNoCoresOfAQueueThatIsGone) {
  EXPECT_EQ(Send("cmds { cmd_id: 1 type: IPU_ACQUIRE_RESOURCES "
                 "ipu_acquire_resources { stp_id_mask: 4 } }"),
            0);
  const int other_process = 0;
  const auto allocate = [&] {
    return ipu_.Allocate(&other_process, korvane::SimulatedIpu::kProcessor, 2);
  };
  // The queue still has processor 2.
  EXPECT_NE(allocate(), 0);
  EXPECT_TRUE(transport_.UnregisterQueue(0));
  EXPECT_EQ(allocate(), 0);
}

TEST_F(MirloxCommandTransportTest, TakesNoSignalForAnError) {
  std::atomic<int> num_signals = 0;
  // Every fourth call says false, so that a call that is repeated after a signal gets through in
  // the end.
  chip_.SetSignals([&num_signals] { return ++num_signals % 4 != 0; });
  for (const size_t count : {1, 2, 3}) {
    EXPECT_EQ(Send("cmds { cmd_id: 1 type: CTRL_FLUSH_STATUSES }"), 0);
    EXPECT_EQ(inbox_.Wait(count).size(), count);
  }
  EXPECT_TRUE(transport_.RegisterQueue(1));
  Send(
      "cmds { cmd_id: 2 type: IPU_ACQUIRE_RESOURCES "
      "ipu_acquire_resources { stp_id_mask: 4 } }"
      "cmds { cmd_id: 3 type: CTRL_FLUSH_STATUSES }");
  // Three statuses are there already. If the acquisition had failed, its own status would be the
  // fourth, in front of that of the flush.
  EXPECT_EQ(inbox_.Wait(4)[3].status.error(), CommandStatusMessage::ERROR_NONE);
  // Makes sure that there were signals at all.
  EXPECT_GT(num_signals, 4);
  // The chip outlives num_signals, to which the callback refers.
  chip_.SetSignals(nullptr);
}

TEST_F(MirloxCommandTransportTest, MadeUpIdsReleaseNothing) {
  // Byte 8 is the lowest one of the id, behind size and type. So the answer to command 2 claims to
  // be for 3, which was not sent yet.
  chip_.SpoilNextStatus([](std::string* status) { (*status)[8] = 3; });
  Send(
      "cmds { cmd_id: 1 type: IPU_CLEANUP }"
      "cmds { cmd_id: 2 type: CTRL_FLUSH_STATUSES }");
  EXPECT_EQ(inbox_.Wait(1, kSoon).size(), 0u);
  Send("cmds { cmd_id: 3 type: CTRL_FLUSH_STATUSES }");
  // For 1, which was still waiting, and 3. The answer to 2 was dropped.
  EXPECT_EQ(inbox_.Wait(2).size(), 2u);
}

TEST_F(MirloxCommandTransportTest, QueuesEndWithNonsense) {
  uint32_t q_id = 1, broken_queues = 0;
  // A status has at least 16 bytes and stays below 1024, so these are just outside on either side.
  for (const uint32_t size : {15, 1024}) {
    ASSERT_TRUE(transport_.RegisterQueue(q_id));
    const std::string command = "q_id: " + std::to_string(q_id) +
                                " cmds { cmd_id: 1 type: CTRL_FLUSH_STATUSES }";
    // Replaces the size at the start. The number is copied into the callback, which runs later.
    chip_.SpoilNextStatus([size](std::string* status) {
      status->replace(0, 4, reinterpret_cast<const char*>(&size), 4);
    });
    // The first writes may still succeed, until the queue's thread has read the bad size.
    int result = Send(command);
    while (result == 0) result = Send(command);
    EXPECT_EQ(result, -EPIPE);
    // Who waits for an answer learns that none will come.
    broken_queues |= 1u << q_id;
    EXPECT_TRUE(inbox_.WaitForBreak(broken_queues));
    EXPECT_TRUE(transport_.UnregisterQueue(q_id++));
  }
}

// Neither those that somebody frees meanwhile, nor those of which nobody
// learns.
TEST_F(MirloxCommandTransportTest, KeepsNoBuffersOfBrokenQueues) {
  // Counting open files shows which buffers still exist, as each has one.
  const int num_files = platform::CountOpenSimulatedFiles();
  const char* const allocation =
      "cmds { cmd_id: 1 type: BUFFER_ALLOC buf_alloc { size: 3 } }";
  const char* const flush = "cmds { cmd_id: 2 type: CTRL_FLUSH_STATUSES }";
  EXPECT_EQ(Send(allocation), 0);
  EXPECT_EQ(Send(flush), 0);
  EXPECT_EQ(inbox_.Wait(2).size(), 2u);
  // Without a flush, so nobody learns this handle.
  EXPECT_EQ(Send(allocation), 0);
  EXPECT_EQ(platform::CountOpenSimulatedFiles(), num_files + 2);
  chip_.FailWrites(EIO);
  EXPECT_EQ(Send(flush), -EIO);
  chip_.FailWrites(0);
  // By then the unknown handle is among the lost buffers, since the transport puts it there before
  // it calls the handler.
  EXPECT_TRUE(inbox_.WaitForBreak(1));
  // Allocates nothing, but frees the lost buffer on the way.
  EXPECT_EQ(Send(allocation), -EPIPE);
  // The buffer is freed although the queue is broken and Send fails.
  EXPECT_EQ(Send("cmds { cmd_id: 3 type: BUFFER_FREE buf_free { handle: 1 } }"),
            -EPIPE);
  EXPECT_EQ(platform::CountOpenSimulatedFiles(), num_files - 1);  // The queue.
}

TEST_F(MirloxCommandTransportTest, ReportsFailingWrites) {
  const char* const command = "cmds { cmd_id: 1 type: CTRL_FLUSH_STATUSES }";
  chip_.FailWrites(EIO);
  // The first failure gives the error of the write itself. After that the queue is broken, even if
  // writes would work again.
  EXPECT_EQ(Send(command), -EIO);
  chip_.FailWrites(0);
  EXPECT_EQ(Send(command), -EPIPE);
  EXPECT_TRUE(inbox_.WaitForBreak(1));
}

TEST_F(MirloxCommandTransportTest, HasOneQueueLessThanTheHost) {
  // The ids go from 0 to 30.
  EXPECT_TRUE(transport_.RegisterQueue(30));
  EXPECT_FALSE(transport_.RegisterQueue(31));
  // This one was never registered.
  EXPECT_FALSE(transport_.UnregisterQueue(5));
}

TEST(MirloxCommandTransportStartTest, NeedsAllDrivers) {
  // There is no simulated chip here, so Start has to fail. The transport is gone at the end of the
  // statement, and must have closed by then whatever it opened.
  EXPECT_LT(MirloxCommandTransport("").Start(), 0);
  EXPECT_EQ(platform::CountOpenSimulatedFiles(), 0);
}

}  // namespace
}  // namespace ipu
