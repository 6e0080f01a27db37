/*
 * Runs the setup, its HAL and bare queues against simulated chips, some of which answer wrongly.
 * The fixture connects a host to a command processor, whose SpoilAnswer changes one answer,
 * counted from the moment of the call, before it goes out. The parameterized tests then send a
 * sound request through the same issuer, to show that the fault has cost no more than its own
 * command. The tests at the end use the other transport, for queues that compete for processors
 * and for reads that come in pieces.
 */
#include "korvane/host_sw/command/hal/command_queue_setup.h"

#include <algorithm>
#include <cerrno>
#include <functional>
#include <numeric>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/synchronization/notification.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/transport/mirlox_command_transport.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/host_sw/command/transport/tavik_command_transport.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace ipu {
namespace {

using Answer = SimulatedCommandProcessor::Answer;

// Where no answer comes, this time passes in full, so it is short. Waits that should succeed get
// far longer, which costs nothing, as they end with the answer.
constexpr absl::Duration kSoon = absl::Milliseconds(30);

CommandTimeouts ShortTimeouts() {
  CommandTimeouts timeouts;
  // Only this has to succeed in every test, even on a busy machine. The other two are meant to run
  // out.
  timeouts.open_link = absl::Seconds(20);
  timeouts.payload = kSoon;
  timeouts.operation = kSoon;
  return timeouts;
}

// A host and a chip that may misbehave.
class CommandQueueSetupTest : public testing::Test {
 protected:
  CommandQueueSetupTest() {
    // The issuer opens its link when it starts, so the processor has to listen by then.
    processor_.Listen();
    issuer_ = CommandIssuer::Start(
        std::make_unique<TavikCommandTransport>(ShortTimeouts()), &recorder_);
  }

  korvane::SimulatedIpu ipu_{korvane::kMirlox};
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  SimulatedCommandProcessor processor_;
  CommandRecorder recorder_{""};
  // Comes last so that it is destroyed first, while the recorder that it points to and the
  // processor at the other end still exist.
  std::unique_ptr<CommandIssuer> issuer_;
};

TEST_F(CommandQueueSetupTest, HalKeepsQuietAboutWhatItCannotDo) {
  CommandQueueSetup setup(issuer_.get());
  ASSERT_EQ(setup.ConfigureHardwareFromDevPath("/dev/korvane"), 0);
  EXPECT_EQ(setup.ipu_description().hardware_id, 11);
  const auto hal = setup.CreateHal();
  EXPECT_EQ(hal->FreeProcessor(1), 0);
  // CommandQueueHal does not override this one, so the answer is that of the base class. Freeing
  // is overridden and does nothing, which counts as success.
  EXPECT_EQ(hal->ResetDma(), -ENOSYS);
  EXPECT_EQ(hal->ReadBlobFromMemory({{{common::hardware::STP_NODE, 1},
                                      common::hardware::STP_VECTOR_MEMORY},
                                     0},
                                    512, {}),
            -EOPNOTSUPP);

  common::hardware::LineBufferConfig line_buffer;
  for (const auto& [method, expected] :
       {std::pair(common::hardware::PaddingMethod::MIRROR_IMAGE, 0),
        std::pair(common::hardware::PaddingMethod::MIRROR_INTERIOR, -EINVAL),
        std::pair(common::hardware::PaddingMethod::REPEAT_IMAGE, -EINVAL)}) {
    line_buffer.padding.method = method;
    // The return value tells only whether a command can express the configuration. Nobody waits
    // here, so the 0 says nothing about what the chip makes of it.
    EXPECT_EQ(hal->SetupLineBuffer(0, 0, line_buffer), expected);
  }
  common::hardware::DmaChannelConfig transfer;
  EXPECT_EQ(hal->AttachDmaBuffer(0, transfer, true, true), 0);
  // The same transfer was accepted a line before, so the refusal is due to the swizzle alone.
  transfer.buffer_description.swizzle =
      common::software::BUFFER_SWIZZLE_16BIT_BYTE_SWAP;
  EXPECT_EQ(hal->AttachDmaBuffer(0, transfer, true, true), -EINVAL);
}

TEST_F(CommandQueueSetupTest, WaitTellsWhetherAllWentWell) {
  CommandQueueSetup setup(issuer_.get());
  ASSERT_EQ(setup.ConfigureHardwareFromDevPath(""), 0);
  const auto hal = setup.CreateHal();
  auto* const queue_hal = static_cast<CommandQueueHal*>(hal.get());
  EXPECT_TRUE(queue_hal->WaitForPendingCommands(absl::Seconds(20)));
  hal->AllocateProcessor(1);
  hal->AllocateProcessor(1);  // Taken.
  hal->ResetProcessor(1);
  // One failure among three commands is enough for false. It is reported once: the next wait has
  // an empty list and succeeds.
  EXPECT_FALSE(queue_hal->WaitForPendingCommands(absl::Seconds(20)));
  EXPECT_TRUE(queue_hal->WaitForPendingCommands(absl::Seconds(20)));
  hal->Cleanup();
  hal->AllocateProcessor(1);
  EXPECT_TRUE(queue_hal->WaitForPendingCommands(absl::Seconds(20)));
}

TEST_F(CommandQueueSetupTest, RefusesUnknownDevices) {
  // The path travels to the chip in the first command, and it is the chip that refuses it.
  EXPECT_EQ(CommandQueueSetup(issuer_.get(), ShortTimeouts())
                .ConfigureHardwareFromDevPath("/dev/nothing"),
            -1);
}

// The second answer carries the configuration.
struct ConfigurationCase {
  const char* name;
  // Makes one change to a configuration that is sound otherwise.
  std::function<void(proto::HardwareConfig*)> spoil;
};

class ConfigurationTest
    : public CommandQueueSetupTest,
      public testing::WithParamInterface<ConfigurationCase> {};

TEST_P(ConfigurationTest, IsRefused) {
  processor_.SpoilAnswer(2, [](Answer* answer) {
    // An answer may carry several statuses, so the one with the configuration is searched for.
    for (auto& status : *answer->statuses.mutable_statuses()) {
      if (status.has_ipu_get_hw_config()) {
        GetParam().spoil(status.mutable_ipu_get_hw_config());
      }
    }
  });
  EXPECT_EQ(CommandQueueSetup(issuer_.get(), ShortTimeouts())
                .ConfigureHardwareFromDevPath(""),
            -1);
  // Just one answer was spoilt, so a new setup with the same issuer gets the true configuration
  // and succeeds.
  EXPECT_EQ(CommandQueueSetup(issuer_.get()).ConfigureHardwareFromDevPath(""),
            0);
}

INSTANTIATE_TEST_SUITE_P(
    CommandQueueSetup, ConfigurationTest,
    testing::Values(
        ConfigurationCase{"NoHardwareId",
                          [](auto* config) { config->clear_hardware_id(); }},
        ConfigurationCase{
            "TwoKindsOfProcessors",
            [](auto* config) { config->add_stencil_processor_config(); }},
        ConfigurationCase{
            "NoProcessors",
            [](auto* config) { config->set_num_stencil_processors(0); }},
        ConfigurationCase{
            "NoLanes",
            [](auto* config) {
              // There is still one kind of processor with a count that fits, but each would have
              // an array of width 0.
              config->mutable_stencil_processor_config(0)->set_alu_array_width(
                  0);
            }}),
    [](const auto& info) { return std::string(info.param.name); });

// What a chip may do with the answer to a BUFFER_READ of 8 bytes.
struct BrokenPeerCase {
  const char* name;
  SimulatedCommandProcessor::Fault fault;
  bool succeeds = false;
  bool is_late = false;  // Comes when nobody waits for it any more.
};

class BrokenPeerTest : public CommandQueueSetupTest,
                       public testing::WithParamInterface<BrokenPeerCase> {};

TEST_P(BrokenPeerTest, CostsOnlyItsCommand) {
  const auto queue = CommandQueue::Create(issuer_.get());
  int32_t handle = 0;
  ASSERT_TRUE(
      queue->CreateBufferAlloc(8, 4, &handle)->SendAndWait(absl::Seconds(20)));
  absl::Notification has_read;
  // Counting starts here, after the allocation was answered, so 1 is the answer to the read below.
  processor_.SpoilAnswer(1, [&](Answer* answer) {
    // Holds the answer back until the read has timed out and its buffer is gone.
    if (GetParam().is_late) has_read.WaitForNotification();
    GetParam().fault(answer);
  });
  const bool succeeds = GetParam().succeeds;
  {
    // The buffer has a scope of its own, which ends before has_read is notified. A late answer
    // thus finds the memory gone, and the read must have let go of it at its timeout.
    char data[8] = {};
    EXPECT_EQ(queue->CreateBufferRead(handle, 0, data, 8)
                  ->SendAndWait(succeeds ? absl::Seconds(20) : kSoon),
              succeeds);
  }
  // Done in each case, though only the late one waits for it. Without it, that answer would be
  // held back for good.
  has_read.Notify();
  // Another queue, but the same issuer and link: if the fault had brought these down, this would
  // fail too. The handle is still valid, as nothing has freed the buffer yet.
  const auto next = CommandQueue::Create(issuer_.get());
  EXPECT_TRUE(next->CreateBufferFree(handle)->SendAndWait(absl::Seconds(20)));
}

CommandStatusMessage* FirstStatus(Answer* answer) {
  return answer->statuses.mutable_statuses(0);
}

INSTANTIATE_TEST_SUITE_P(
    CommandQueue, BrokenPeerTest,
    testing::Values(
        BrokenPeerCase{"Silent", [](auto* answer) { answer->num_times = 0; }},
        BrokenPeerCase{"Late", [](auto*) {}, /*succeeds=*/false,
                       /*is_late=*/true},
        BrokenPeerCase{
            "IdZero", [](auto* answer) { FirstStatus(answer)->set_cmd_id(0); }},
        BrokenPeerCase{
            "IdNeverSent",
            [](auto* answer) { FirstStatus(answer)->set_cmd_id(99); }},
        BrokenPeerCase{"Twice", [](auto* answer) { answer->num_times = 2; },
                       /*succeeds=*/true},
        BrokenPeerCase{"Queue32",
                       [](auto* answer) { answer->statuses.set_q_id(32); }},
        BrokenPeerCase{"Garbage",
                       [](auto* answer) { answer->garbage = "garbage"; }},
        BrokenPeerCase{"NoPayload",
                       [](auto* answer) { answer->payload.clear(); }},
        BrokenPeerCase{"PayloadOneByteShort",
                       [](auto* answer) { answer->payload.pop_back(); }},
        BrokenPeerCase{"PayloadNeverComes",
                       [](auto* answer) {
                         // Empties the payload as NoPayload does, but also sets missing_payload to
                         // 8, the size of the whole read.
                         answer->payload.clear();
                         answer->missing_payload = 8;
                       }}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(CommandQueueSetupTest, FailsPayloadsThatNobodyFetches) {
  const auto queue = CommandQueue::Create(issuer_.get());
  processor_.IgnorePayloads();
  const auto write = queue->CreateBufferWrite(1, 0, "12345678", 8);
  // The chip does not fetch the bytes, so the write cannot succeed.
  EXPECT_FALSE(write->SendAndWait(kSoon));
  // Goes through the same queue, to show that the stuck write does not hold up what follows it.
  EXPECT_TRUE(
      queue->CreateCtrlGetTimestamp(nullptr)->SendAndWait(absl::Seconds(20)));
}

TEST_F(CommandQueueSetupTest, ABrokenLinkFailsWhatWasUnderWay) {
  const auto queue = CommandQueue::Create(issuer_.get());
  absl::Notification is_spoilt;
  processor_.SpoilAnswer(1, [&](auto* answer) {
    // With no answer, the command is sure to be open when the link breaks. The notification tells
    // that it has reached the chip, so that it is not lost before.
    answer->num_times = 0;
    is_spoilt.Notify();
  });
  const auto lost = queue->CreateCtrlGetTimestamp(nullptr);
  lost->SendAndFlush();
  is_spoilt.WaitForNotification();
  processor_.link().Break();
  // True means that the command is over, not that it went well: a broken link ends it at once, and
  // GetResult tells that it has failed.
  EXPECT_TRUE(lost->Wait(absl::Seconds(20)));
  EXPECT_EQ(lost->GetResult(), CommandResult::kFailed);
  // The link is not opened again for this queue, so later commands fail when they are sent.
  EXPECT_FALSE(queue->CreateCtrlGetTimestamp(nullptr)->SendAndFlush());
}

// Who releases processors has to tell the chip so.
TEST(MirloxCommandQueueTest, WaitingForProcessorsHoldsUpNobodyElse) {
  korvane::SimulatedIpu ipu(korvane::kMirlox);
  const SimulatedMirloxChip chip(&ipu);
  CommandRecorder recorder("");
  const auto issuer = CommandIssuer::Start(
      std::make_unique<MirloxCommandTransport>("/dev/ipu"), &recorder);
  const auto first = CommandQueue::Create(issuer.get());
  const auto second = CommandQueue::Create(issuer.get());
  const auto acquire = [](CommandQueue* queue) {
    constexpr uint64_t kTimeoutNs = 10'000'000'000;
    // Asks for processors 1 and 2 (6 = 2 + 4), pool 0 and DMA channel 0. The chip waits up to 10
    // seconds for them and the host 20, so that the chip's own answer comes first.
    return queue->CreateIpuAcquireResources(6, 1, 1, 0, kTimeoutNs)
        ->SendAndWait(absl::Seconds(20));
  };
  ASSERT_TRUE(acquire(first.get()));
  // Wants the same units, so it has to wait until the first queue gives them up.
  std::thread waiting([&] { EXPECT_TRUE(acquire(second.get())); });
  // Gives the thread time to have its request waiting at the chip. If that takes longer, the test
  // still passes but shows less.
  absl::SleepFor(kSoon);
  // Five seconds are less than the ten for which the other request may wait, so a cleanup stuck
  // behind it would fail here.
  EXPECT_TRUE(first->CreateIpuCleanup()->SendAndWait(absl::Seconds(5)));
  waiting.join();
  // Processor 1 (mask 2) belongs to the second queue by now, and a timeout of 0 means a refusal
  // instead of a wait.
  EXPECT_FALSE(first->CreateIpuAcquireResources(2, 0, 0, 0, 0)
                   ->SendAndWait(absl::Seconds(20)));
}

// It would have the bytes of one piece twice, and those of another not at all.
TEST(MirloxCommandQueueTest, FailsLongReadsWithAPieceThatComesTwice) {
  korvane::SimulatedIpu ipu(korvane::kMirlox);
  SimulatedMirloxChip chip(&ipu);
  CommandRecorder recorder("");
  const auto issuer = CommandIssuer::Start(
      std::make_unique<MirloxCommandTransport>("/dev/ipu"), &recorder);
  const auto queue = CommandQueue::Create(issuer.get());
  // Mask 4 is processor 2, whose scalar data memory is filled and read below.
  ASSERT_TRUE(queue->CreateIpuAcquireResources(4, 0, 0, 0, 0)
                  ->SendAndWait(absl::Seconds(20)));
  std::vector<uint8_t>& memory =
      ipu.units()
          .processor(2)
          .memories[common::hardware::STP_SCALAR_DATA_MEMORY];
  // The bytes count from 0 to 255 and start again, so a piece in the wrong place shows, unless it
  // is off by a multiple of 256.
  std::iota(memory.begin(), memory.end(), 0);
  for (const uint32_t size : {1500, 2000}) {
    std::vector<uint8_t> bytes(size);
    const auto read = [&] {
      return queue->CreateStpReadSdram(2, 0, bytes.data(), size)
          ->SendAndWait(absl::Seconds(20));
    };
    // The untouched read succeeds first, so that the failure below can only come from the doubled
    // status.
    EXPECT_TRUE(read());
    EXPECT_TRUE(std::equal(bytes.begin(), bytes.end(), memory.begin()));
    // Appends the status to itself, so that what it reports arrives twice. The read has to fail
    // then, even if the number of bytes seems to add up.
    chip.SpoilNextStatus([](std::string* status) { *status += *status; });
    EXPECT_FALSE(read());
  }
}

}  // namespace
}  // namespace ipu
