/*
 * Drives an IpuHardwareHal against a simulated processor whose driver answers at a device node,
 * and checks return codes, image bytes and the simulator's own units. The fixture builds
 * processor, driver and HAL in that order and allocates the units. A typical transfer test sets up
 * a line buffer, attaches an input and an output channel to it, binds an interrupt, waits for that
 * and compares bytes. Interrupts stay in fired_ from one wait to the next, so a test that needs a
 * fresh one removes the old one first. driver_.Fail makes the next request of one kind fail with a
 * chosen errno.
 */
#include "korvane/host_sw/hal/ipu_hardware_hal.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <functional>
#include <utility>

#include "absl/time/time.h"
#include "base/check.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"
#include "platform/simulated_device_node.h"

namespace imx_hal {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;
using korvane::SimulatedIpu;
using korvane::SimulatedIpuDriver;
using korvane::SimulatedProgramState;
using korvane::SimulatedUnits;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

// The input channel goes from DRAM to a line buffer, the output channel from a line buffer to
// DRAM.
constexpr int32_t kInputChannel = 2;
constexpr int32_t kOutputChannel = 3;

// Frees its memory at the end.
struct HostImage : BufferDescription {
  template <typename... Size>
  explicit HostImage(Size... size) : BufferDescription(size...) {
    // Ends the whole test program if there is no memory, since a constructor cannot return an
    // error.
    CHECK(AllocateHostMemory());
    // Tests rely on the zeros: an output or read-back image differs from a filled input until
    // something has really been copied into it.
    std::memset(GetBaseAddressAsPointer(), 0, ComputeSize());
  }
  ~HostImage() { FreeHostMemory(); }
  // A copy would free the same memory a second time. Transfer configs take a plain
  // BufferDescription with the same base address instead, so the image must outlive the transfer.
  HostImage(const HostImage&) = delete;

  // No rows or stripes are equal.
  void FillWithNumbers() {
    // 251 is prime, so the pattern does not line up with power-of-two row lengths. With rows of 64
    // bytes, row 4 begins at byte 256 and so with 256 % 251 = 5, where a plain cast to a byte
    // would begin with 0 again, as row 0 does.
    for (size_t i = 0; i < bytes().size(); ++i) bytes()[i] = i % 251;
  }
  // Gives writable bytes even from a const image, because the span refers to the host memory and
  // not to the object. Comparing two of these spans compares their contents.
  absl::Span<uint8_t> bytes() const {
    return {GetBaseAddressAsPointer(), static_cast<size_t>(ComputeSize())};
  }
};

// One HAL with all units of an older or newer image processor.
class IpuHardwareHalTest : public testing::TestWithParam<korvane::Chip> {
 protected:
  // The initializers depend on each other: the driver has to be at its node before OpenDeviceNode
  // looks for it, and the HAL keeps working with the description inside ipu_.
  explicit IpuHardwareHalTest(korvane::Chip chip = GetParam())
      : ipu_(chip),
        driver_(&ipu_, "/dev/korvane"),
        hal_(platform::OpenDeviceNode("/dev/korvane", O_RDWR),
             &ipu_.description()) {
    // EXPECT and not ASSERT, because gtest's fatal assertions return from the function and so do
    // not compile in a constructor.
    EXPECT_EQ(hal_.Initialize(), 0);
    // Sets the lowest count bits: 4 gives 0b1111. The count must stay below 64, or the shift is
    // undefined.
    const auto all = [](int32_t count) { return (uint64_t{1} << count) - 1; };
    const auto& ipu = ipu_.description();
    // Processor ids begin at 1, so their mask moves up by one and leaves bit 0 clear: two
    // processors give 0b110. Pools, channels and interrupts count from 0.
    EXPECT_EQ(
        hal_.AllocateBulkResources(all(ipu.num_stencil_processors) << 1,
                                   all(ipu.num_line_buffer_pools),
                                   all(ipu.dma_desc.num_channels),
                                   all(ipu.interrupt_desc.num_interrupts), 0),
        0);
  }

  // Takes its size from the image that will pass through. fb_rows stays at 8, fewer than the 16 or
  // 20 rows of the images that the tests send.
  LineBufferConfig MakeLineBuffer(const BufferDescription& image) const {
    LineBufferConfig config;
    config.image_width = static_cast<int32_t>(image.width);
    config.image_height = static_cast<int32_t>(image.height);
    config.num_components = static_cast<int32_t>(image.GetTotalComponents());
    config.num_consumers = 1;
    config.fb_rows = 8;
    return config;
  }

  // Leaves line_buffer_address at its default, which goes with SetupLineBuffer(0, 0, ...). Tests
  // that use another line buffer must set pool_id and lb_id themselves. With a stripe height of 4,
  // an image of 16 rows makes 4 stripes.
  DmaChannelConfig MakeTransfer(const BufferDescription& image) const {
    DmaChannelConfig config;
    config.src_terminal = common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
    config.dst_terminal = common::hardware::DMA_CHANNEL_TERMINAL_LBP;
    config.buffer_description = image;
    config.sheet_size = {64, 4};
    config.stripe_height = 4;
    config.noc_outstanding = 1;
    config.retry_interval = 1;
    return config;
  }

  // Same shape as the input transfer with the two ends exchanged, so both directions agree on
  // sheet and stripe size.
  DmaChannelConfig MakeOutputTransfer(const BufferDescription& image) const {
    DmaChannelConfig config = MakeTransfer(image);
    std::swap(config.src_terminal, config.dst_terminal);
    return config;
  }

  // The wait succeeds once this one interrupt has come. The timeout turns an interrupt that never
  // comes into -ETIMEDOUT, which several tests expect.
  WaitInterrupts MakeWait(int32_t interrupt_id) const {
    WaitInterrupts wait(ipu_.description().interrupt_desc);
    wait.AddWaitInterrupt(interrupt_id, /*required=*/true, /*priority=*/false);
    wait.set_timeout(absl::Seconds(1));
    return wait;
  }

  // Members are built in this order and destroyed in reverse, so the HAL goes away before the
  // driver that answers it, and the driver before its processor. Keep the order.
  SimulatedIpu ipu_;
  SimulatedIpuDriver driver_;
  IpuHardwareHal hal_;
  TriggeredInterrupts fired_{ipu_.description().interrupt_desc};
};

INSTANTIATE_TEST_SUITE_P(HardwareId, IpuHardwareHalTest,
                         testing::Values(korvane::kTavik, korvane::kMirlox),
                         [](const auto& info) {
                           // Becomes the suffix of the test name, so it may hold only letters,
                           // digits and underscores.
                           return korvane::NameOfChip(info.param);
                         });

TEST_P(IpuHardwareHalTest, CarriesImageThroughLineBuffer) {
  HostImage input(64, 16, 1, 8), output(64, 16, 1, 8);
  input.FillWithNumbers();
  ASSERT_EQ(hal_.SetupLineBuffer(1, 4, MakeLineBuffer(input)), 0);
  DmaChannelConfig in = MakeTransfer(input);
  DmaChannelConfig out = MakeOutputTransfer(output);
  for (DmaChannelConfig* config : {&in, &out}) {
    config->line_buffer_address.pool_id = 1;
    config->line_buffer_address.lb_id = 4;
  }
  // The third argument says whether the transfer starts at once. Here it is false, so the input
  // stays still until StartDmaTransfer. The fourth is true on the channel whose interrupt the test
  // waits for.
  ASSERT_EQ(hal_.AttachDmaBuffer(kInputChannel, in, false, false), 0);
  // The output starts first and finds an empty line buffer, so it has to wait for rows from the
  // input.
  ASSERT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, true, true), 0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kOutputChannel, 7), 0);
  ASSERT_EQ(hal_.StartDmaTransfer(kInputChannel), 0);

  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
  // The mask has one bit for each interrupt id. Equality also shows that nothing besides 7 was
  // reported.
  EXPECT_EQ(fired_.interrupts_mask(), 1u << 7);
  EXPECT_EQ(input.bytes(), output.bytes());
}

// Another channel may write there.
TEST_P(IpuHardwareHalTest, LeavesTheRestOfARowAlone) {
  // The input is half as wide as the output image. It goes to columns 32 to 63, and columns 0 to
  // 31 have to stay as they are.
  HostImage input(32, 16, 1, 8);
  input.FillWithNumbers();
  DmaChannelConfig in = MakeTransfer(input);
  for (const auto layout : {common::software::BUFFER_LAYOUT_LINEAR,
                            common::software::BUFFER_LAYOUT_TILED}) {
    if (layout == common::software::BUFFER_LAYOUT_TILED &&
        GetParam() == korvane::kTavik) {
      continue;  // It cannot write tiles.
    }
    HostImage output(layout, 64, 16, 1, 8, 1);
    DmaChannelConfig out = MakeOutputTransfer(output);
    // Narrows the transfer but not the image: the description still has the layout of 64 columns,
    // and only its width and its first pixel change.
    out.buffer_description.width = 32;
    out.buffer_description.base_address = output.GetPixelAddress(32, 0, 0);
    for (DmaChannelConfig* config : {&in, &out}) {
      config->line_buffer_address.pool_id = 1;
      config->line_buffer_address.lb_id = 4;
    }
    ASSERT_EQ(hal_.SetupLineBuffer(1, 4, MakeLineBuffer(input)), 0);
    ASSERT_EQ(hal_.AttachDmaBuffer(kInputChannel, in, true, false), 0);
    ASSERT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, true, true), 0);
    ASSERT_EQ(hal_.BindDmaInterrupt(kOutputChannel, 7), 0);
    // Comes after the attach on purpose of the check: a HAL that had taken a copy of the buffer by
    // then would hold zeros, and writing whole rows back would put those zeros over the 55s. The
    // pixels of the right half must arrive during the wait below, or this would wipe them out.
    std::fill(output.bytes().begin(), output.bytes().end(), 55);
    ASSERT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
    // Without this the tiled pass would find 7 still in fired_ and could return before its own
    // transfer is done.
    fired_.RemoveTriggeredInterrupt(7);
    for (int y = 0; y < 16; ++y) {
      for (int x = 0; x < 32; ++x) {
        ASSERT_EQ(output.ReadComponent(x, y, 0), 55) << x << ", " << y;
        ASSERT_EQ(output.ReadComponent(32 + x, y, 0),
                  input.ReadComponent(x, y, 0))
            << x << ", " << y;
      }
    }
  }
}

// Steps of a program may begin above or left of what the host wants.
TEST_P(IpuHardwareHalTest, KeepsToAnImageThatATransferBeginsBefore) {
  // The output transfer is 32 x 20 and begins at (-4, -4), so it covers columns -4 to 27 and rows
  // -4 to 15. Of that, 28 columns and 16 rows lie in the image.
  HostImage input(32, 20, 1, 8), memory(64, 24, 1, 8);
  input.FillWithNumbers();
  std::fill(memory.bytes().begin(), memory.bytes().end(), 55);
  ASSERT_EQ(hal_.SetupLineBuffer(1, 4, MakeLineBuffer(input)), 0);
  DmaChannelConfig in = MakeTransfer(input);
  // Has no memory of its own but borrows that of the larger allocation. Rows 16 to 23 lie behind
  // the image and show whether a transfer runs past its end.
  BufferDescription image(64, 16, 1, 8);  // The upper part of the memory.
  image.memory_space = memory.memory_space;
  image.base_address = memory.base_address;
  DmaChannelConfig out = MakeOutputTransfer(image);
  out.image_offset = {-4, -4};
  // These are the size of the transfer, including the part that is cut off, and no longer the size
  // of the image.
  out.buffer_description.width = 32;
  out.buffer_description.height = 20;
  for (DmaChannelConfig* config : {&in, &out}) {
    config->line_buffer_address.pool_id = 1;
    config->line_buffer_address.lb_id = 4;
  }
  ASSERT_EQ(hal_.AttachDmaBuffer(kInputChannel, in, true, false), 0);
  ASSERT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, true, true), 0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kOutputChannel, 7), 0);
  ASSERT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
  // Only row 0 is searched for leftover 55s, because the input pattern holds that value too, for
  // example at byte 306 (306 % 251 = 55), and lower rows may rightly receive it.
  EXPECT_THAT(memory.bytes().subspan(0, 28), Not(Contains(55)));
  for (int y = 0; y < 16; ++y) {
    EXPECT_THAT(memory.bytes().subspan(64 * y + 28, 36), Each(55)) << y;
  }
  // If the offset of -4 were ignored, the last 4 of the 20 rows would land here.
  EXPECT_THAT(memory.bytes().subspan(64 * 16), Each(55));
}

// Sheets of the simulated processor are 16 x 16, in lane groups of 4 x 2.
IpuMemoryLocation LocationOf(IpuMemoryType memory, int32_t offset) {
  // Pool memory is looked up in line buffer pool 0, everything else in processor 2. Tests that
  // look into the simulator must use the same processor.
  const bool is_pool = memory == common::hardware::LBP_MEMORY;
  return {{{is_pool ? common::hardware::LBP_NODE : common::hardware::STP_NODE,
            is_pool ? 0 : 2},
           memory},
          offset};
}

// A height of 1 marks linear memory. Other heights are copied as tiled images.
struct MemoryCase {
  const char* name;
  IpuMemoryType memory;
  int32_t offset;
  int32_t width, height;  // Of 16-bit values.
};

// Adds nothing to the fixture, but as a suite of its own it needs its own instantiation below.
class MemoryTest : public IpuHardwareHalTest {};

TEST_P(MemoryTest, ReturnsWhatWasWritten) {
  for (const MemoryCase& c : {
           MemoryCase{"instructions", common::hardware::STP_INSTRUCTION_MEMORY,
                      16, 40, 1},
           {"constants", common::hardware::STP_SCALAR_CONSTANT_MEMORY, 4, 5, 1},
           {"data", common::hardware::STP_SCALAR_DATA_MEMORY, 2, 100, 1},
           {"pool", common::hardware::LBP_MEMORY, 33, 500, 1},
           {"lanes", common::hardware::STP_VECTOR_MEMORY, 512, 16, 16},
           {"sheets", common::hardware::STP_SHEET_MEMORY, 0, 24, 24},
           {"spills", common::hardware::STP_SPILL_MEMORY, 1024, 16, 16},
           {"shift registers", common::hardware::STP_SHIFT_REGISTER, 0, 24, 24},
           {"temp registers", common::hardware::STP_TEMP_REGISTER, 512, 16, 16},
       }) {
    // Names the case in a failure message, since the assertions are the same for the whole table.
    SCOPED_TRACE(c.name);
    const bool is_linear = c.height == 1;
    const auto layout = is_linear ? common::software::BUFFER_LAYOUT_LINEAR
                                  : common::software::BUFFER_LAYOUT_TILED;
    HostImage written(layout, c.width, c.height, 1, 16, 1);
    // Starts as zeros, so it matches the pattern only if the read has really delivered the data.
    HostImage read(layout, c.width, c.height, 1, 16, 1);
    written.FillWithNumbers();
    const IpuMemoryLocation location = LocationOf(c.memory, c.offset);
    ASSERT_EQ(hal_.WriteBlobToMemory(written, location), 0);
    ASSERT_EQ(hal_.ReadBlobFromMemory(location,
                                      static_cast<uint32_t>(read.ComputeSize()),
                                      {HOST_DRAM, read.base_address}),
              0);
    EXPECT_EQ(written.bytes(), read.bytes());
  }
}

// A round trip would also pass if writing and reading mixed up the lanes in the same way. So this
// test looks at the simulator's memory directly.
TEST_P(MemoryTest, PutsEachValueIntoItsLane) {
  HostImage sheet(common::software::BUFFER_LAYOUT_LINEAR, 16, 16, 1, 16, 1);
  // A single value at unequal coordinates reveals exchanged axes. In groups of 4 x 2, column 13 is
  // lane 1 of group 3, and row 2 is the first row of group 1.
  sheet.WriteComponent(13, 2, 0, 77);
  ASSERT_EQ(hal_.WriteBlobToMemory(
                sheet, LocationOf(common::hardware::STP_SPILL_MEMORY, 1024)),
            0);
  ASSERT_EQ(hal_.WriteBlobToMemory(
                sheet, LocationOf(common::hardware::STP_TEMP_REGISTER, 512)),
            0);
  // Behind the 64 sheets with a halo, and behind the 4 shift registers.
  EXPECT_EQ(ipu_.units().processor(2).lane_memory.At(13, 2, 66), 77);
  EXPECT_EQ(ipu_.units().processor(2).lane_registers.At(13, 2, 5), 77);
}

// Two kinds of refusal are kept apart: -EINVAL for an offset that does not fit the memory, and
// -EOPNOTSUPP for a memory or a destination that the HAL does not copy at all.
TEST_P(MemoryTest, RefusesWhatItCannotMove) {
  HostImage blob(16, 16, 1, 16);
  EXPECT_EQ(
      hal_.WriteBlobToMemory(
          blob, LocationOf(common::hardware::STP_SCALAR_DATA_MEMORY, 1 << 20)),
      -EINVAL);
  EXPECT_EQ(hal_.ReadBlobFromMemory(
                LocationOf(common::hardware::STP_VECTOR_BROADCAST_MEMORY, 0),
                512, {HOST_DRAM, blob.base_address}),
            -EOPNOTSUPP);
  EXPECT_EQ(hal_.ReadBlobFromMemory(LocationOf(common::hardware::LBP_MEMORY, 0),
                                    512, {IPU_DRAM, blob.base_address}),
            -EOPNOTSUPP);
}

INSTANTIATE_TEST_SUITE_P(HardwareId, MemoryTest,
                         testing::Values(korvane::kTavik, korvane::kMirlox),
                         [](const auto& info) {
                           return korvane::NameOfChip(info.param);
                         });

// What the image of a transfer is copied back to may be gone after that.
TEST_P(IpuHardwareHalTest, ForgetsBuffersWhenTheirChannelIsReset) {
  HostImage image(64, 16, 1, 8);
  DmaChannelConfig out = MakeOutputTransfer(image);
  // The two chips are set up with different driver requests, so the failure has to be planted on
  // the one that this chip uses.
  const bool is_older = GetParam() == korvane::kTavik;
  driver_.Fail(
      is_older ? driver::kSetUpDmaChannel : driver::kSetUpDmaChannelSecond,
      EIO);
  // A refused attach must not occupy the channel: the second try succeeds, and only the third
  // finds a buffer there.
  EXPECT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, false, true), -EIO);
  EXPECT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, false, true), 0);
  EXPECT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, false, true), -EBUSY);

  // Nothing will come.
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), -ETIMEDOUT);
  // A wait that timed out does not release the buffer, as its transfer may still finish. Only the
  // reset below does.
  EXPECT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, false, true), -EBUSY);
  EXPECT_EQ(hal_.ResetDmaChannel(kOutputChannel), 0);
  EXPECT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, false, true), 0);
}

TEST_P(IpuHardwareHalTest, BringsAnImageThatComesAfterAFailedWait) {
  HostImage input(64, 16, 1, 8), output(64, 16, 1, 8);
  input.FillWithNumbers();
  ASSERT_EQ(hal_.SetupLineBuffer(0, 0, MakeLineBuffer(input)), 0);
  // Attached but not started, so the output has nothing to write and the first wait runs into its
  // timeout.
  ASSERT_EQ(
      hal_.AttachDmaBuffer(kInputChannel, MakeTransfer(input), false, false),
      0);
  ASSERT_EQ(hal_.AttachDmaBuffer(kOutputChannel, MakeOutputTransfer(output),
                                 true, true),
            0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kOutputChannel, 7), 0);
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), -ETIMEDOUT);
  driver_.Fail(driver::kWaitForInterrupts, EIO);
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), -EIO);
  ASSERT_EQ(hal_.StartDmaTransfer(kInputChannel), 0);
  // Now the image is on its way, but the request for its read-back status fails. The HAL must
  // remember that the image is still due, so that the next wait can deliver it.
  driver_.Fail(driver::kGetReadBackStatus, EIO);
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), -EIO);
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
  EXPECT_EQ(input.bytes(), output.bytes());
}

TEST_P(IpuHardwareHalTest, AFailedWaitLeavesTheNextOneItsTime) {
  HostImage image(64, 16, 1, 8);
  ASSERT_EQ(hal_.SetupLineBuffer(0, 0, MakeLineBuffer(image)), 0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kInputChannel, 7), 0);
  ASSERT_EQ(
      hal_.AttachDmaBuffer(kInputChannel, MakeTransfer(image), true, true), 0);
  WaitInterrupts wait = MakeWait(7);
  wait.set_timeout(absl::Milliseconds(1));
  driver_.Fail(driver::kWaitForInterrupts, EIO);
  EXPECT_EQ(hal_.WaitForInterrupts(wait, &fired_), -EIO);
  int64_t time_ns = 0;
  // Watches the driver requests as long as it lives and notes the time left in the latest wait
  // request.
  const platform::SpoiledAnswers answers([&](uint32_t request, uintptr_t wait) {
    if (request != driver::kWaitForInterrupts) return;
    time_ns =
        reinterpret_cast<const driver::InterruptWait*>(wait)->time_left_ns;
  });
  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
  // More than 1 ms can only come from the second wait's own second, not from what the failed wait
  // had left.
  EXPECT_GT(time_ns, absl::ToInt64Nanoseconds(absl::Milliseconds(1)));
}

// Also if the one before has given up between its interrupts.
TEST_P(IpuHardwareHalTest, ANewJobHasAllItsTime) {
  HostImage image(64, 16, 1, 8);
  // Bound once, before the loop, so the binding has to outlast ResetAllProcessors.
  ASSERT_EQ(hal_.BindDmaInterrupt(kInputChannel, 7), 0);
  // Interrupt 8 is required but bound to nothing, so this job never completes. Interrupt 7 is
  // optional with priority, and its arrival makes the wait return 0 early.
  WaitInterrupts wait = MakeWait(8);
  wait.AddWaitInterrupt(7, /*required=*/false, /*priority=*/true);
  int64_t time_ns = 0;
  const platform::SpoiledAnswers answers([&](uint32_t request, uintptr_t wait) {
    if (request != driver::kWaitForInterrupts) return;
    time_ns =
        reinterpret_cast<const driver::InterruptWait*>(wait)->time_left_ns;
  });
  // The short timeout comes first. time_ns is overwritten by later requests, so after the loop it
  // belongs to the pass with one second.
  for (const absl::Duration timeout :
       {absl::Milliseconds(1), absl::Seconds(1)}) {
    // Ends the unfinished job of the pass before and lets the line buffer and the channel be set
    // up again.
    ASSERT_EQ(hal_.ResetAllProcessors(), 0);
    ASSERT_EQ(hal_.SetupLineBuffer(0, 0, MakeLineBuffer(image)), 0);
    ASSERT_EQ(
        hal_.AttachDmaBuffer(kInputChannel, MakeTransfer(image), true, true),
        0);
    wait.set_timeout(timeout);
    EXPECT_EQ(hal_.WaitForInterrupts(wait, &fired_), 0);
    fired_.RemoveTriggeredInterrupt(7);
  }
  EXPECT_GT(time_ns, absl::ToInt64Nanoseconds(absl::Milliseconds(1)));
}

TEST_P(IpuHardwareHalTest, TakesEachInterruptOnce) {
  HostImage image(64, 16, 1, 8);
  ASSERT_EQ(hal_.SetupLineBuffer(0, 0, MakeLineBuffer(image)), 0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kInputChannel, 7), 0);
  ASSERT_EQ(
      hal_.AttachDmaBuffer(kInputChannel, MakeTransfer(image), true, true), 0);
  // Two interrupted requests in a row have to be repeated inside a single WaitForInterrupts call,
  // without the caller seeing EINTR.
  driver_.Fail(driver::kWaitForInterrupts, EINTR, 2);
  const WaitInterrupts wait = MakeWait(7);
  ASSERT_EQ(hal_.WaitForInterrupts(wait, &fired_), 0);
  // It counts until somebody has handled it.
  EXPECT_EQ(hal_.WaitForInterrupts(wait, &fired_), 0);
  // The second wait was satisfied by the entry already in fired_ and did not add another.
  EXPECT_EQ(fired_.interrupts().size(), 1u);
  fired_.RemoveTriggeredInterrupt(7);
  // The driver handed the interrupt over once, in the first wait, so after its removal nothing is
  // left to report.
  EXPECT_EQ(hal_.WaitForInterrupts(wait, &fired_), -ETIMEDOUT);
  EXPECT_THAT(fired_.interrupts(), IsEmpty());
}

TEST_P(IpuHardwareHalTest, WaitsOnAfterASignal) {
  // Makes room for the bulk request below, whose mask 2 has bit 1 set and so asks for processor 1
  // again.
  ASSERT_EQ(hal_.FreeProcessor(1), 0);
  driver_.Fail(driver::kAllocateBulk, EINTR, 2);
  EXPECT_EQ(hal_.AllocateBulkResources(2, 0, 0, 0, 1000000), 0);
  driver_.Fail(driver::kGetCapabilities, EINTR, 2);
  EXPECT_EQ(hal_.Initialize(), 0);
}

// Pairs a driver request with a HAL call that has to issue it and pass its failure on as a
// negative errno.
struct RefusedRequest {
  uint32_t request;
  std::function<int32_t(IpuHardwareHal*)> call;
};

TEST_P(IpuHardwareHalTest, ReportsWhateverTheDriverRefuses) {
  HostImage image(64, 16, 1, 8);
  const bool is_older = GetParam() == korvane::kTavik;
  ProcessorState state;
  PerformanceMonitorValue value;
  StencilProcessorPcHistogram histogram;
  const auto memory = LocationOf(common::hardware::STP_SCALAR_DATA_MEMORY, 0);
  const auto lanes = LocationOf(common::hardware::STP_VECTOR_MEMORY, 0);
  const DramLocation host = {HOST_DRAM, image.base_address};
  using Hal = IpuHardwareHal*;
  // If a call did not issue the request beside it, the planted failure would not reach it and the
  // expected -EIO would be missing. A new HAL method that talks to the driver belongs in this
  // table.
  const RefusedRequest requests[] = {
      {driver::kGetCapabilities, [](Hal h) { return h->Initialize(); }},
      {driver::kResetIpu, [](Hal h) { return h->ResetIpu(); }},
      {driver::kAllocateProcessor,
       [](Hal h) { return h->AllocateProcessor(1); }},
      {driver::kAllocateBulk,
       [](Hal h) { return h->AllocateBulkResources(2, 1, 1, 1, 0); }},
      {driver::kFreeInterrupt, [](Hal h) { return h->FreeInterrupt(1); }},
      {is_older ? driver::kSetUpLineBuffer : driver::kSetUpLineBufferSecond,
       [&](Hal h) { return h->SetupLineBuffer(0, 0, MakeLineBuffer(image)); }},
      {driver::kStartDmaTransfer, [](Hal h) { return h->StartDmaTransfer(1); }},
      {driver::kBindDmaInterrupt,
       [](Hal h) { return h->BindDmaInterrupt(1, 1); }},
      {driver::kUnbindStpInterrupt,
       [](Hal h) { return h->BindStpInterrupt(1, kNoInterrupt); }},
      {driver::kStartProcessor, [](Hal h) { return h->StartProcessor(1); }},
      {driver::kGetProcessorState,
       [&](Hal h) { return h->GetProcessorState(1, &state); }},
      {driver::kWaitForAllProcessorsIdle,
       [](Hal h) { return h->WaitForAllProcessorsIdle() ? 0 : -EIO; }},
      {driver::kWriteScalars,
       [&](Hal h) { return h->WriteBlobToMemory(image, memory); }},
      {driver::kReadScalars,
       [&](Hal h) { return h->ReadBlobFromMemory(memory, 8, host); }},
      {driver::kReadLanes,
       [&](Hal h) { return h->ReadBlobFromMemory(lanes, 512, host); }},
      {driver::kReadHistogram,
       [&](Hal h) {
         return h->StencilProcessorPcHistogramRead(1, &histogram);
       }},
      {driver::kReadCounter,
       [&](Hal h) {
         return h->PerformanceMonitorValueRead(PERFORMANCE_MONITOR_STP, 1, 0,
                                               &value);
       }},
      {driver::kEnableMipiInputs,
       [](Hal h) { return h->EnableAllMipiInputStreams(1, true); }},
      {driver::kSetProgram,
       // The one whose failures are positive.
       [](Hal h) {
         return -h->SetupStencilProcessorBinary(1, {1, 2, 3});
       }},
  };
  for (const RefusedRequest& refused : requests) {
    SCOPED_TRACE(refused.request);
    driver_.Fail(refused.request, EIO);
    EXPECT_EQ(refused.call(&hal_), -EIO);
  }
}

TEST_P(IpuHardwareHalTest, RefusesImpossibleTransfers) {
  HostImage image(64, 16, 1, 8);
  // Applies one change to a config that is otherwise valid. It takes auto because each lambda
  // passed in has a type of its own.
  const auto attach = [&](auto change) {
    DmaChannelConfig config = MakeTransfer(image);
    change(&config);
    return hal_.AttachDmaBuffer(kInputChannel, config, false, false);
  };
  // Shows that the unchanged config is accepted, so the later refusals come from the changes. It
  // also leaves the channel occupied: -EINVAL instead of -EBUSY means that the config is checked
  // first.
  EXPECT_EQ(attach([](auto*) {}), 0);
  EXPECT_EQ(attach([](auto* config) {
              config->src_terminal = common::hardware::DMA_CHANNEL_TERMINAL_STP;
            }),
            -EINVAL);
  EXPECT_EQ(attach([](auto* config) {
              config->dst_terminal = common::hardware::DMA_CHANNEL_TERMINAL_STP;
              config->line_buffer_offset.y = 2;
            }),
            -EINVAL);
  EXPECT_EQ(attach([](auto* config) { config->noc_outstanding = 1000; }),
            -EINVAL);
  EXPECT_EQ(hal_.EnableMipiInputStreams({}, 1, true), -EINVAL);
}

}  // namespace
}  // namespace imx_hal
