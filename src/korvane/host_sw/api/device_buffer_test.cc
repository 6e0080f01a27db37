/*
 * Checks copying, locking and refused allocations of device buffers against simulated hardware.
 * The parameterized tests run once for each kind of memory, heap, kernel and other chip, with an
 * allocator that the fixture chooses; the others set up what they need themselves. Contents are
 * checked by sending a byte pattern to the device, reading it back into a separate vector and
 * comparing the two.
 */
#include "korvane/host_sw/api/device_buffer.h"

#include <fcntl.h>

#include <cstring>
#include <limits>
#include <numeric>
#include <optional>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/host_sw/command/hal/simulated_command_processor.h"
#include "korvane/host_sw/command/transport/tavik_command_transport.h"
#include "korvane/host_sw/hal/ipu_hardware_hal.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "platform/device_node.h"
#include "platform/simulated_device_node.h"

namespace imx_internal {
namespace {

// Not a multiple of the 64-byte alignment: 5000 is 78 * 64 + 8, so contents end inside a block.
constexpr size_t kSize = 5000;
constexpr absl::Duration kLong = absl::Seconds(20);

enum class Kind { kHeap, kKernel, kOtherChip };

// Memory of each kind, and a device that sees it.
class DeviceBufferTest : public testing::TestWithParam<Kind> {
 protected:
  // The simulated devices are members and exist before this body runs. The kernel allocator
  // depends on that: without a simulated ION, CreateForKernel() returns null.
  DeviceBufferTest() {
    switch (GetParam()) {
      case Kind::kHeap:
        allocator_ = MemoryAllocator::CreateForHeap();
        break;
      case Kind::kKernel:
        allocator_ = MemoryAllocator::CreateForKernel();
        break;
      case Kind::kOtherChip:
        processor_.emplace().Listen();
        issuer_ = ipu::CommandIssuer::Start(
            std::make_unique<ipu::TavikCommandTransport>(), &recorder_);
        allocator_ = MemoryAllocator::CreateForOtherChip(issuer_.get());
        break;
    }
    data_.resize(kSize);
    // Byte i is (i + 1) modulo 256, so the pattern starts with 1, and byte 255 is 0.
    std::iota(data_.begin(), data_.end(), 1);
  }

  // The order counts, since members are destroyed from the last to the first: the allocator goes
  // before the issuer it was given, and the issuer before its recorder and the processor that
  // answers it.
  korvane::SimulatedIon ion_{/*is_legacy=*/false};
  korvane::SimulatedIpu ipu_{korvane::kMirlox};
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  imx_hal::IpuHardwareHal hal_{platform::OpenDeviceNode("/dev/korvane", O_RDWR),
                               &ipu_.description()};
  std::optional<ipu::SimulatedCommandProcessor> processor_;
  ipu::CommandRecorder recorder_{""};
  std::unique_ptr<ipu::CommandIssuer> issuer_;
  std::unique_ptr<MemoryAllocator> allocator_;
  std::vector<uint8_t> data_;
};

INSTANTIATE_TEST_SUITE_P(Memory, DeviceBufferTest,
                         testing::Values(Kind::kHeap, Kind::kKernel,
                                         Kind::kOtherChip),
                         [](const auto& info) {
                           return info.param == Kind::kHeap     ? "Heap"
                                  : info.param == Kind::kKernel ? "Kernel"
                                                                : "OtherChip";
                         });

TEST_P(DeviceBufferTest, CarriesDataBothWays) {
  const DeviceBufferPtr buffer = CreateDeviceBuffer(*allocator_, kSize, {});
  ASSERT_NE(buffer, nullptr);
  EXPECT_EQ(buffer->share_handle() >= 0, GetParam() != Kind::kHeap);
  EXPECT_FALSE(buffer->IsOnDevice());

  ASSERT_EQ(buffer->DeferCopyFromHost(data_.data(), &hal_), IMX_SUCCESS);
  EXPECT_TRUE(buffer->HasDeferredCopy());
  ASSERT_EQ(buffer->StartDeferredCopy(&hal_), IMX_SUCCESS);
  // Once started, a copy is no longer deferred, even if it is not over yet.
  EXPECT_FALSE(buffer->HasDeferredCopy());
  ASSERT_EQ(buffer->WaitForCopy(&hal_, kLong), IMX_SUCCESS);
  EXPECT_TRUE(buffer->IsOnDevice());

  std::vector<uint8_t> result(kSize);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
  ASSERT_EQ(buffer->CopyToHost(nullptr, &hal_), IMX_SUCCESS);
  EXPECT_EQ(std::memcmp(buffer->Map(), data_.data(), kSize), 0);
}

// A job that never runs leaves its copies to the next one.
TEST_P(DeviceBufferTest, LosesNoCopyThatNobodyWaitedFor) {
  const DeviceBufferPtr buffer = CreateDeviceBuffer(*allocator_, kSize, {});
  ASSERT_NE(buffer, nullptr);
  std::vector<uint8_t> result(kSize);
  const auto begin_copy = [&](uint8_t first) {
    std::iota(data_.begin(), data_.end(), first);
    ASSERT_EQ(buffer->DeferCopyFromHost(data_.data(), &hal_), IMX_SUCCESS);
    ASSERT_EQ(buffer->StartDeferredCopy(&hal_), IMX_SUCCESS);
  };
  begin_copy(2);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
  // The second copy takes the place of the first, which nobody waited for. One wait must then be
  // enough to deliver the pattern that starts with 4.
  begin_copy(3);
  begin_copy(4);
  ASSERT_EQ(buffer->WaitForCopy(&hal_, kLong), IMX_SUCCESS);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
  begin_copy(5);
  std::iota(data_.begin(), data_.end(), 6);
  // Overtakes the copy that was started with 5. Reading back must give the pattern from 6, without
  // the older copy being finished in between.
  ASSERT_EQ(buffer->CopyFromHost(data_.data(), &hal_), IMX_SUCCESS);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
}

TEST_P(DeviceBufferTest, RepeatsACopyWhoseAnswerIsLost) {
  if (!processor_.has_value()) return;  // Others copy at once.
  const DeviceBufferPtr buffer = CreateDeviceBuffer(*allocator_, kSize, {});
  ASSERT_NE(buffer, nullptr);
  ASSERT_EQ(buffer->DeferCopyFromHost(data_.data(), &hal_), IMX_SUCCESS);
  for (int i = 0; i < 2; ++i) {
    // The first round fails and leaves the copy deferred, so the second has to start it again
    // rather than report success for a copy that never completed.
    processor_->SpoilAnswer(1, [](auto* answer) { answer->num_times = 0; });
    EXPECT_EQ(buffer->WaitForCopy(&hal_, absl::Milliseconds(20)), IMX_FAILURE);
    EXPECT_FALSE(buffer->IsOnDevice());
  }
  // What the host sees is not yet the image processor's.
  data_[0] = buffer->Map()[0] = 99;
  // This must send the mapping afresh. If it only waited for an earlier transfer, byte 0 could
  // come back as 1 instead of 99.
  ASSERT_EQ(buffer->WaitForCopy(&hal_, kLong), IMX_SUCCESS);
  std::vector<uint8_t> result(kSize);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
}

TEST_P(DeviceBufferTest, KeepsItsAddress) {
  const DeviceBufferPtr buffer = CreateDeviceBuffer(*allocator_, kSize, {});
  ASSERT_NE(buffer, nullptr);
  void *first = nullptr, *second = nullptr;
  ASSERT_EQ(buffer->Lock(&first), IMX_SUCCESS);
  std::memcpy(first, data_.data(), kSize);
  EXPECT_TRUE(buffer->IsLocked());
  ASSERT_EQ(buffer->Unlock(), IMX_SUCCESS);
  EXPECT_FALSE(buffer->IsLocked());
  ASSERT_EQ(buffer->Lock(&second), IMX_SUCCESS);
  EXPECT_EQ(first, second);

  // Without data, this sends what was written through the locked address. The second lock is still
  // held and does not prevent it.
  ASSERT_EQ(buffer->CopyFromHost(nullptr, &hal_), IMX_SUCCESS);
  std::vector<uint8_t> result(kSize);
  ASSERT_EQ(buffer->CopyToHost(result.data(), &hal_), IMX_SUCCESS);
  EXPECT_EQ(result, data_);
}

TEST_P(DeviceBufferTest, RefusesSizesThatDriversCannotCount) {
  // Cut to 32 bits, these sizes would be 0 and 64. The second would even look valid, so the size
  // has to be checked before it is narrowed.
  EXPECT_EQ(CreateDeviceBuffer(*allocator_, uint64_t{1} << 32, {}), nullptr);
  EXPECT_EQ(CreateDeviceBuffer(*allocator_, (uint64_t{1} << 32) + 64, {}),
            nullptr);
}

// On phones, callers can ask for that much.
TEST(DeviceBufferAllocatorTest, RefusesWhatFillsTheWholeAddressSpace) {
  // Rounded up to whole blocks of 64 bytes, both sizes would wrap around to 0, and a tiny
  // allocation would pass for a huge one.
  EXPECT_EQ(HeapMemory::Create(std::numeric_limits<size_t>::max()), nullptr);
  EXPECT_EQ(HeapMemory::Create(std::numeric_limits<size_t>::max() - 63),
            nullptr);
}

TEST(DeviceBufferAllocatorTest, FailsWithoutMemory) {
  EXPECT_EQ(MemoryAllocator::CreateForKernel(), nullptr);
  korvane::SimulatedIon ion(/*is_legacy=*/false);
  const auto allocator = MemoryAllocator::CreateForKernel();
  ASSERT_NE(allocator, nullptr);
  // One byte too few, then exactly enough. The allocator is the same, so a failed allocation must
  // not spoil it.
  ion.SetLimit(kSize - 1);
  EXPECT_EQ(CreateDeviceBuffer(*allocator, kSize, {}), nullptr);
  ion.SetLimit(kSize);
  EXPECT_NE(CreateDeviceBuffer(*allocator, kSize, {}), nullptr);
}

TEST(DeviceBufferAllocatorTest, DoesNotBelieveInCountlessHeaps) {
  const korvane::SimulatedIon ion(/*is_legacy=*/false);
  const platform::SpoiledAnswers spoiled([](uint32_t request,
                                            uintptr_t heap_query) {
    constexpr uint32_t kQueryHeaps = 0xC0184908;
    constexpr int32_t kCount = std::numeric_limits<int32_t>::max();
    // Other requests keep their answers, so only the number of heaps is wrong. The allocator has
    // to cope with 2147483647 of them and still find memory.
    if (request != kQueryHeaps) return;
    std::memcpy(reinterpret_cast<void*>(heap_query), &kCount, sizeof(kCount));
  });
  const auto allocator = MemoryAllocator::CreateForKernel();
  ASSERT_NE(allocator, nullptr);
  EXPECT_NE(CreateDeviceBuffer(*allocator, kSize, {}), nullptr);
}

// Older kernels leave some caches to their users. Each process keeps to the
// kind of kernel that it met first.
TEST(DeviceBufferAllocatorTest, FlushesOlderKernelsCaches) {
  base::RunInNewProcess([] {
    korvane::SimulatedIon ion(/*is_legacy=*/true);
    const auto allocator = MemoryAllocator::CreateForKernel();
    void* address = nullptr;
    for (const uint32_t flags : {0, 2}) {
      const DeviceBufferPtr buffer =
          CreateDeviceBuffer(*allocator, kSize, {/*heap_types=*/2, flags});
      EXPECT_EQ(buffer->Lock(&address), IMX_SUCCESS);
      EXPECT_EQ(buffer->Unlock(), IMX_SUCCESS);
    }
    // Two buffers were unlocked but one flush is expected, so the flags decide whether it happens.
    // Both buffers ended with their round of the loop, hence no handles are left.
    EXPECT_EQ(ion.CountFlushes(), 1);
    EXPECT_EQ(ion.CountHandles(), 0);
  });
}

}  // namespace
}  // namespace imx_internal
