#include "korvane/host_sw/hal/ipu_hardware_hal.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <functional>
#include <memory>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "absl/time/time.h"
#include "base/check.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"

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
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int32_t kInputChannel = 2;
constexpr int32_t kOutputChannel = 3;

// Frees its memory at the end.
struct HostImage : BufferDescription {
  template <typename... Size>
  explicit HostImage(Size... size) : BufferDescription(size...) {
    CHECK(AllocateHostMemory());
    std::memset(GetBaseAddressAsPointer(), 0, ComputeSize());
  }
  ~HostImage() { FreeHostMemory(); }
  HostImage(const HostImage&) = delete;

  void FillWithNumbers() {
    std::iota(bytes().begin(), bytes().end(), 1);
  }
  absl::Span<uint8_t> bytes() const {
    return {GetBaseAddressAsPointer(), static_cast<size_t>(ComputeSize())};
  }
};

// One HAL with all units of an older (6) or newer (11) image processor.
class IpuHardwareHalTest : public testing::TestWithParam<int32_t> {
 protected:
  explicit IpuHardwareHalTest(int32_t hardware_id = GetParam())
      : ipu_(hardware_id),
        driver_(&ipu_, "/dev/korvane"),
        hal_(platform::OpenDeviceNode("/dev/korvane", O_RDWR),
             &ipu_.description()) {
    EXPECT_EQ(hal_.Initialize(), 0);
    const auto all = [](int32_t count) { return (uint64_t{1} << count) - 1; };
    const auto& ipu = ipu_.description();
    EXPECT_EQ(hal_.AllocateBulkResources(
                  all(ipu.num_stencil_processors) << 1,
                  all(ipu.num_line_buffer_pools), all(ipu.dma_desc.num_channels),
                  all(ipu.interrupt_desc.num_interrupts), 0),
              0);
  }

  LineBufferConfig MakeLineBuffer(const BufferDescription& image) const {
    LineBufferConfig config;
    config.image_width = static_cast<int32_t>(image.width);
    config.image_height = static_cast<int32_t>(image.height);
    config.num_components = static_cast<int32_t>(image.GetTotalComponents());
    config.num_consumers = 1;
    config.fb_rows = 8;
    return config;
  }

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

  DmaChannelConfig MakeOutputTransfer(const BufferDescription& image) const {
    DmaChannelConfig config = MakeTransfer(image);
    std::swap(config.src_terminal, config.dst_terminal);
    return config;
  }

  WaitInterrupts MakeWait(int32_t interrupt_id) const {
    WaitInterrupts wait(ipu_.description().interrupt_desc);
    wait.AddWaitInterrupt(interrupt_id, /*required=*/true, /*priority=*/false);
    wait.set_timeout(absl::Seconds(1));
    return wait;
  }

  SimulatedIpu ipu_;
  SimulatedIpuDriver driver_;
  IpuHardwareHal hal_;
  TriggeredInterrupts fired_{ipu_.description().interrupt_desc};
};

INSTANTIATE_TEST_SUITE_P(
    HardwareId, IpuHardwareHalTest, testing::Values(6, 11),
    [](const auto& info) { return std::to_string(info.param); });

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
  ASSERT_EQ(hal_.AttachDmaBuffer(kInputChannel, in, false, false), 0);
  ASSERT_EQ(hal_.AttachDmaBuffer(kOutputChannel, out, true, true), 0);
  ASSERT_EQ(hal_.BindDmaInterrupt(kOutputChannel, 7), 0);
  ASSERT_EQ(hal_.StartDmaTransfer(kInputChannel), 0);

  EXPECT_EQ(hal_.WaitForInterrupts(MakeWait(7), &fired_), 0);
  EXPECT_EQ(fired_.interrupts_mask(), 1u << 7);
  EXPECT_EQ(input.bytes(), output.bytes());
}

}  // namespace
}  // namespace imx_hal
