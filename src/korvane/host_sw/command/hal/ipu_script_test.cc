/*
 * Runs one fixed script of HAL calls on simulated image processors and compares what it leaves
 * behind. The script sees just a Machine, which hides whether calls go to a local driver, through
 * job queues, or over a link to a command processor. A local run gives the expected Outcome, which
 * the parameterized runs must match. A second test records the script's commands, replays them on
 * a fresh simulator and compares the state again. Machines with a driver at the same device path
 * must live one after another.
 */
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "absl/time/time.h"
#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/command/hal/command_queue_setup.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/queue/command_recorder.h"
#include "korvane/host_sw/command/transport/mirlox_command_transport.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/host_sw/command/transport/tavik_command_transport.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

// An image processor does the same, whichever way it is reached.
namespace ipu {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::IpuMemoryLocation;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;
using korvane::SimulatedIpu;
using korvane::SimulatedIpuDriver;

constexpr absl::Duration kTimeout = absl::Seconds(20);
constexpr int32_t kWidth = 64, kHeight = 16;

// An image processor, and memory that it shares with the host.
class Machine {
 public:
  virtual ~Machine() = default;
  virtual SimulatedIpu& ipu() = 0;
  virtual imx_hal::HalInterface& hal() = 0;
  // A local HAL has done its work when a call returns, so there is nothing to wait for. Machines
  // that queue commands override this, and what a HAL call reads into host memory may be used only
  // afterwards.
  virtual bool WaitForResults() { return true; }

  // What stands for the memory in a BufferDescription.
  virtual int Allocate(uint32_t size) = 0;
  virtual bool Write(int buffer, const std::string& bytes) = 0;
  virtual bool Read(int buffer, std::string* bytes) = 0;
};

// One with a kernel driver.
class LocalMachine : public Machine {
 public:
  explicit LocalMachine(korvane::Chip chip) : ipu_(chip) {
    setup_ = imx_hal::CreateHardwareSetup("");
    CHECK(setup_ != nullptr);
    hal_ = setup_->CreateHal();
    CHECK_EQ(hal_->Initialize(), 0);
  }
  ~LocalMachine() override {
    for (const int buffer : buffers_) close(buffer);
  }

  SimulatedIpu& ipu() override { return ipu_; }
  imx_hal::HalInterface& hal() override { return *hal_; }

  int Allocate(uint32_t size) override {
    buffers_.push_back(memfd_create("image", MFD_CLOEXEC));
    CHECK_EQ(ftruncate(buffers_.back(), size), 0);
    return buffers_.back();
  }
  bool Write(int buffer, const std::string& bytes) override {
    return pwrite(buffer, bytes.data(), bytes.size(), 0) ==
           static_cast<ssize_t>(bytes.size());
  }
  bool Read(int buffer, std::string* bytes) override {
    return pread(buffer, bytes->data(), bytes->size(), 0) ==
           static_cast<ssize_t>(bytes->size());
  }

 private:
  SimulatedIpu ipu_;
  SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  std::unique_ptr<imx_hal::IpuHardwareSetup> setup_;
  std::unique_ptr<imx_hal::HalInterface> hal_;
  std::vector<int> buffers_;
};

// One on another chip, which gets commands.
class RemoteMachine : public Machine {
 public:
  imx_hal::HalInterface& hal() override { return *hal_; }
  bool WaitForResults() override {
    return hal_->WaitForPendingCommands(kTimeout);
  }

  int Allocate(uint32_t size) override {
    int32_t handle = -1;
    CHECK(hal_->queue()
              ->CreateBufferAlloc(size, 64, &handle)
              ->SendAndWait(kTimeout));
    return handle;
  }
  bool Write(int buffer, const std::string& bytes) override {
    const auto size = static_cast<uint32_t>(bytes.size());
    if (!hal_->queue()
             ->CreateBufferWrite(buffer, 0, bytes.data(), size)
             ->SendAndWait(kTimeout)) {
      return false;
    }
    // The bytes go on record only once the write has succeeded. The replay test loads them from
    // the file that this entry names.
    recorder_.RecordBufferWrite(buffer, 0, size, bytes.data());
    return true;
  }
  bool Read(int buffer, std::string* bytes) override {
    return hal_->queue()
        ->CreateBufferRead(buffer, 0, bytes->data(),
                           static_cast<uint32_t>(bytes->size()))
        ->SendAndWait(kTimeout);
  }

 protected:
  explicit RemoteMachine(const std::string& record) : recorder_(record) {}

  // Derived classes call this from their constructors, since the transport needs simulated parts
  // that are members of the derived class and do not exist while this base is built.
  void Connect(std::unique_ptr<CommandTransportInterface> transport) {
    issuer_ = CommandIssuer::Start(std::move(transport), &recorder_);
    CHECK(issuer_ != nullptr);
    setup_ = std::make_unique<CommandQueueSetup>(issuer_.get());
    CHECK_EQ(setup_->ConfigureHardwareFromDevPath(""), 0);
    // The cast is unchecked and relies on this setup making a CommandQueueHal; the full type is
    // needed for queue() and WaitForPendingCommands().
    hal_.reset(static_cast<CommandQueueHal*>(setup_->CreateHal().release()));
  }
  // Derived destructors must call this: their simulated parts are destroyed before the members
  // here, which would otherwise still be connected to them. The order undoes Connect, as the setup
  // was given a pointer to the issuer.
  void Disconnect() {
    hal_.reset();
    setup_.reset();
    issuer_.reset();
  }

 private:
  // Declared first so that it outlives the issuer, which was given its address.
  CommandRecorder recorder_;
  std::unique_ptr<CommandIssuer> issuer_;
  std::unique_ptr<CommandQueueSetup> setup_;
  std::unique_ptr<CommandQueueHal> hal_;
};

class LinkedMachine : public RemoteMachine {
 public:
  explicit LinkedMachine(const std::string& record = "")
      : RemoteMachine(record) {
    // The processor has to be listening before Connect makes the host side open the link.
    processor_.Listen();
    CommandTimeouts timeouts;
    timeouts.open_link = kTimeout;
    Connect(std::make_unique<TavikCommandTransport>(timeouts));
  }
  ~LinkedMachine() override { Disconnect(); }

  SimulatedIpu& ipu() override { return ipu_; }

 private:
  // The processor is last and so is destroyed first, while the driver and unit that its HAL uses
  // still exist.
  SimulatedIpu ipu_{korvane::kMirlox};
  SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  SimulatedCommandProcessor processor_;
};

class JobQueueMachine : public RemoteMachine {
 public:
  JobQueueMachine() : RemoteMachine("") {
    Connect(std::make_unique<MirloxCommandTransport>(""));
  }
  ~JobQueueMachine() override { Disconnect(); }

  SimulatedIpu& ipu() override { return ipu_; }

 private:
  SimulatedIpu ipu_{korvane::kMirlox};
  SimulatedMirloxChip chip_{&ipu_};
};

// share_fd takes whatever Allocate returned: a file descriptor on a local machine, a buffer handle
// on a remote one. The image has 64 * 16 = 1024 bytes, at 8 bits for each pixel.
BufferDescription DescribeImage(int buffer) {
  BufferDescription image(kWidth, kHeight, 1, 8);
  image.shareable = true;
  image.share_fd = buffer;
  return image;
}

// Both directions use line buffer 4 of pool 1, the one that RunScript sets up and LookAt inspects.
// Sheets of 64 x 4 cut the 16 rows into four stripes.
DmaChannelConfig DescribeTransfer(int buffer, bool is_input) {
  using namespace common::hardware;
  DmaChannelConfig config;
  config.src_terminal =
      is_input ? DMA_CHANNEL_TERMINAL_DRAM : DMA_CHANNEL_TERMINAL_LBP;
  config.dst_terminal =
      is_input ? DMA_CHANNEL_TERMINAL_LBP : DMA_CHANNEL_TERMINAL_DRAM;
  config.line_buffer_address.pool_id = 1;
  config.line_buffer_address.lb_id = 4;
  config.buffer_description = DescribeImage(buffer);
  config.sheet_size = {kWidth, 4};
  config.stripe_height = 4;
  config.noc_outstanding = 1;
  config.retry_interval = 1;
  return config;
}

// What is left when all is done.
struct Outcome {
  std::string image;
  std::vector<uint8_t> constants;
  std::vector<uint16_t> line_buffer;
  std::string line_buffer_config;
  int64_t num_transfers = 0;
};

// Looks into the simulator itself rather than asking the HAL, so it also works after a replay,
// where no host HAL exists. It fills in neither the image nor the number of transfers; RunScript
// adds those.
Outcome LookAt(SimulatedIpu* ipu) {
  Outcome outcome;
  outcome.constants = ipu->units().processor(2).memories[1];
  korvane::SimulatedLineBuffer& line_buffer =
      *ipu->units().FindLineBuffer(1, 4);
  // Whether there is a sliding buffer shows in its rows.
  line_buffer.config.sb_enable = line_buffer.config.sb_rows != 0;
  std::ostringstream config;
  config << line_buffer.config;
  outcome.line_buffer_config = config.str();
  korvane::SimulatedImage& image = line_buffer.image;
  for (int32_t i = 0; i < image.width() * image.height(); ++i) {
    outcome.line_buffer.push_back(
        image.At(i % image.width(), i / image.width(), 0));
  }
  return outcome;
}

// No rows or stripes of an image are equal.
std::string MakeBytes(size_t size) {
  std::string bytes(size, '\0');
  // 251 has no common factor with the row size. Row 4 starts with 256 % 251 = 5 where row 0 starts
  // with 0; a modulus of 256 would make each stripe of 4 * 64 bytes the same.
  for (size_t i = 0; i < size; ++i) bytes[i] = static_cast<char>(i % 251);
  return bytes;
}

std::string MakeImage() { return MakeBytes(size_t{kWidth} * kHeight); }

// Takes some units, counts transfers, writes constants, and lets an image pass
// through a line buffer.
Outcome RunScript(Machine* machine) {
  imx_hal::HalInterface& hal = machine->hal();
  const auto& interrupts = machine->ipu().description().interrupt_desc;
  const int32_t interrupt = interrupts.GetInterruptForDmaChannel(3);
  // The masks take processor 2, pool 1 and DMA channels 2 and 3 (4 | 8 = 12). The interrupt mask
  // is shifted as 64 bits because an int has no room for high interrupt numbers.
  EXPECT_EQ(hal.AllocateBulkResources(1 << 2, 1 << 1, 1 << 2 | 1 << 3,
                                      uint64_t{1} << interrupt, 0),
            0);
  EXPECT_EQ(hal.PerformanceMonitorAllocate(imx_hal::PERFORMANCE_MONITOR_DMA),
            0);
  imx_hal::PerformanceMonitorCounterConfig counter;
  counter.mode = imx_hal::PerformanceMonitorMode::kIncremented;
  EXPECT_EQ(hal.PerformanceMonitorConfigWrite(imx_hal::PERFORMANCE_MONITOR_DMA,
                                              0, 1, counter),
            0);
  // Starting at 40 rather than 0 shows that the written value arrives: two transfers, one in and
  // one out, must leave 42.
  EXPECT_EQ(hal.PerformanceMonitorValueWrite(imx_hal::PERFORMANCE_MONITOR_DMA,
                                             0, 1, {40}),
            0);
  EXPECT_EQ(hal.PerformanceMonitorEnable(imx_hal::PERFORMANCE_MONITOR_DMA, 0,
                                         true, 2, 3, 0),
            0);

  const std::string constants = MakeBytes(2048);
  BufferDescription blob(static_cast<int64_t>(constants.size()), 8);
  blob.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  blob.base_address = reinterpret_cast<intptr_t>(constants.data());
  const IpuMemoryLocation location = {
      {{common::hardware::STP_NODE, 2},
       common::hardware::STP_SCALAR_CONSTANT_MEMORY},
      0};
  EXPECT_EQ(hal.WriteBlobToMemory(blob, location), 0);
  std::string read_constants(constants.size(), '\0');
  // The bytes may still be on their way when this returns from a command queue, so read_constants
  // must keep its storage and is compared only after WaitForResults.
  EXPECT_EQ(hal.ReadBlobFromMemory(
                location, static_cast<uint32_t>(read_constants.size()),
                {imx_hal::HOST_DRAM,
                 reinterpret_cast<intptr_t>(read_constants.data())}),
            0);

  const int input = machine->Allocate(kWidth * kHeight);
  const int output = machine->Allocate(kWidth * kHeight);
  EXPECT_TRUE(machine->Write(input, MakeImage()));
  LineBufferConfig line_buffer;
  line_buffer.image_width = kWidth;
  line_buffer.image_height = kHeight;
  line_buffer.num_components = 1;
  line_buffer.num_consumers = 1;
  line_buffer.fb_rows = 8;
  line_buffer.num_reuse_rows = 4;
  line_buffer.fb_base_address = 512;
  line_buffer.sb_enable = true;
  line_buffer.sb_rows = 4;
  line_buffer.sb_cols = kWidth;
  line_buffer.sb_base_address = 4096;
  line_buffer.padding.method = common::hardware::PaddingMethod::CONSTANT;
  line_buffer.padding.value_or_period = -9;
  line_buffer.enable_chaining = true;
  line_buffer.address_mode = common::hardware::LineBufferAddressMode::PHYSICAL;
  EXPECT_EQ(hal.SetupLineBuffer(1, 4, line_buffer), 0);
  EXPECT_EQ(hal.BindDmaInterrupt(3, interrupt), 0);
  // The output is attached first, with auto_start and notify_on_done set: it stands ready for rows
  // and raises the interrupt at the end. The input has neither and waits for StartDmaTransfer,
  // which sets the image moving.
  EXPECT_EQ(hal.AttachDmaBuffer(3, DescribeTransfer(output, false), true, true),
            0);
  EXPECT_EQ(hal.AttachDmaBuffer(2, DescribeTransfer(input, true), false, false),
            0);
  EXPECT_EQ(hal.StartDmaTransfer(2), 0);
  imx_hal::WaitInterrupts wait(interrupts);
  wait.AddWaitInterrupt(interrupt, /*required=*/true, /*priority=*/false);
  wait.set_timeout(kTimeout);
  imx_hal::TriggeredInterrupts fired(interrupts);
  EXPECT_EQ(hal.WaitForInterrupts(wait, &fired), 0);
  EXPECT_EQ(hal.AcknowledgeInterrupts(wait.interrupts_mask()), 0);
  // Has to come before the checks below: on a queue, the results may not be filled in until then.
  EXPECT_TRUE(machine->WaitForResults());
  EXPECT_EQ(fired.interrupts_mask(), wait.interrupts_mask());
  EXPECT_EQ(read_constants, constants);

  imx_hal::PerformanceMonitorValue value;
  EXPECT_EQ(hal.PerformanceMonitorValueRead(imx_hal::PERFORMANCE_MONITOR_DMA, 0,
                                            1, &value),
            0);
  Outcome outcome = LookAt(&machine->ipu());
  outcome.num_transfers = value.count - 40;
  outcome.image.resize(kWidth * kHeight);
  EXPECT_TRUE(machine->Read(output, &outcome.image));
  return outcome;
}

// Compares what remains inside the unit, which LookAt can find even after a replay.
void ExpectEqualState(const Outcome& a, const Outcome& b) {
  EXPECT_EQ(a.constants, b.constants);
  EXPECT_EQ(a.line_buffer, b.line_buffer);
}

struct MachineCase {
  const char* name;
  std::function<std::unique_ptr<Machine>()> create;
};

class IpuScriptTest : public testing::TestWithParam<MachineCase> {};

TEST_P(IpuScriptTest, LeavesTheSameBehind) {
  Outcome expected;
  {
    // The scope ends this machine before the next one is made, which may put a driver at the same
    // path.
    LocalMachine machine(korvane::kMirlox);
    expected = RunScript(&machine);
  }
  // Checks the reference against the input too, as two runs that fail alike would otherwise agree.
  EXPECT_EQ(expected.image, MakeImage());
  EXPECT_THAT(expected.line_buffer_config,
              testing::HasSubstr("chained: 1 mode: physical"));
  const auto machine = GetParam().create();
  const Outcome outcome = RunScript(machine.get());
  EXPECT_EQ(outcome.image, expected.image);
  EXPECT_EQ(outcome.num_transfers, 2);
  ExpectEqualState(outcome, expected);
  // Older ones lack some of it.
  if (machine->ipu().description().hardware_id == korvane::kMirlox) {
    EXPECT_EQ(outcome.line_buffer_config, expected.line_buffer_config);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Machines, IpuScriptTest,
    testing::Values(
        MachineCase{
            "OlderDriver",
            [] { return std::make_unique<LocalMachine>(korvane::kTavik); }},
        MachineCase{"JobQueues",
                    [] { return std::make_unique<JobQueueMachine>(); }},
        MachineCase{"Link", [] { return std::make_unique<LinkedMachine>(); }}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(CommandRecordTest, LeavesTheSameBehindWhenReplayed) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("script.rec");
  Outcome recorded;
  {
    // The machine has to end here: this finishes with the recorder before its file is read, and
    // frees the device path for the replay.
    LinkedMachine machine(path);
    recorded = RunScript(&machine);
  }
  CommandRecordFile file;
  ASSERT_TRUE(file.ParseFromString(base::ReadFile(path)));

  SimulatedIpu ipu(korvane::kMirlox);
  SimulatedIpuDriver driver(&ipu, "/dev/korvane");
  SimulatedCommandProcessor processor;
  // The script writes one buffer, the input image, so the last write found is the only one. It is
  // passed with each batch, and just a buffer write command looks at it.
  std::string payload;
  for (const CommandRecord& record : file.record()) {
    if (record.has_buffer_write()) {
      payload = base::ReadFile(record.buffer_write().file());
    }
  }
  // Commands run in their recorded order on this thread, with no link. A fresh processor numbers
  // its buffers as the first one did, so recorded handles still fit. The answers are dropped, as
  // the state left behind is what counts.
  for (const CommandRecord& record : file.record()) {
    if (record.has_commands()) processor.Perform(record.commands(), payload);
  }
  ExpectEqualState(LookAt(&ipu), recorded);
}

}  // namespace
}  // namespace ipu
