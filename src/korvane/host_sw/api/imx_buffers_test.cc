#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/simulated_device.h"

namespace {

int64_t CountDescriptors() {
  const std::filesystem::directory_iterator files("/proc/self/fd");
  return std::distance(begin(files), end(files));
}

int64_t CountMappings() {
  std::ifstream mappings("/proc/self/maps");
  return std::count(std::istreambuf_iterator<char>(mappings), {}, '\n');
}

class ImxBuffersTest : public testing::Test {
 protected:
  const imx_internal::SimulatedDevice device_{
      korvane::kTavik, imx_internal::SimulatedDevice::Place::kHere};
};

TEST_F(ImxBuffersTest, LeaveNothingBehind) {
  int64_t descriptors = 0, mappings = 0;
  for (int i = 0; i < 10001; ++i) {
    ImxDeviceBuffer* buffer = nullptr;
    ASSERT_EQ(ImxCreateDeviceBuffer(i % 3 == 0 ? 500 : 5000, 0, &buffer),
              IMX_SUCCESS);
    void* address = nullptr;
    ASSERT_EQ(ImxLockDeviceBuffer(buffer, &address), IMX_SUCCESS);
    static_cast<uint8_t*>(address)[499] = 1;
    ASSERT_EQ(ImxUnlockDeviceBuffer(buffer), IMX_SUCCESS);
    ASSERT_EQ(i % 2 == 0 ? ImxDeleteDeviceBuffer(buffer)
                         : ImxDeleteDeviceBufferAsync(buffer, device_.get()),
              IMX_SUCCESS);
    if (i == 1) {  // By then, both ways are set up.
      ASSERT_EQ(ImxWaitForQueueEmpty(device_.get()), IMX_SUCCESS);
      descriptors = CountDescriptors();
      mappings = CountMappings();
    }
  }
  ASSERT_EQ(ImxWaitForQueueEmpty(device_.get()), IMX_SUCCESS);
  EXPECT_EQ(CountDescriptors(), descriptors);
  // The heap may have grown by a few.
  EXPECT_LE(CountMappings(), mappings + 10);
}

TEST_F(ImxBuffersTest, OnlyLargeOnesNeedADescriptor) {
  ImxDeviceBuffer *small = nullptr, *large = nullptr;
  ASSERT_EQ(ImxCreateDeviceBuffer(2000, 0, &large), IMX_SUCCESS);
  ASSERT_EQ(ImxDeleteDeviceBuffer(large), IMX_SUCCESS);
  const int64_t descriptors = CountDescriptors();
  ASSERT_EQ(ImxCreateDeviceBuffer(1024, 0, &small), IMX_SUCCESS);
  EXPECT_EQ(CountDescriptors(), descriptors);
  ASSERT_EQ(ImxCreateDeviceBuffer(1025, 0, &large), IMX_SUCCESS);
  EXPECT_EQ(CountDescriptors(), descriptors + 1);
  EXPECT_EQ(ImxDeleteDeviceBuffer(small), IMX_SUCCESS);
  EXPECT_EQ(ImxDeleteDeviceBuffer(large), IMX_SUCCESS);
}

TEST_F(ImxBuffersTest, TheHostCopiesIntoThemAndBack) {
  const std::vector<uint8_t> data(3000, 7);
  std::vector<uint8_t> result(data.size());
  ImxDeviceBuffer* buffer = nullptr;
  ASSERT_EQ(ImxCreateDeviceBuffer(data.size(), 0, &buffer), IMX_SUCCESS);
  ImxCopyDeviceBufferInfo info;
  ASSERT_EQ(ImxDefaultCopyDeviceBufferInfo(&info), IMX_SUCCESS);
  void* address = nullptr;
  ASSERT_EQ(ImxLockDeviceBuffer(buffer, &address), IMX_SUCCESS);
  std::copy(data.begin(), data.end(), static_cast<uint8_t*>(address));
  EXPECT_EQ(ImxUnlockDeviceBuffer(buffer), IMX_SUCCESS);
  EXPECT_EQ(ImxCopyDeviceBufferToHostVaddr(device_.get(), &info, buffer,
                                           result.data()),
            IMX_SUCCESS);
  EXPECT_EQ(result, data);

  info.flags = 1;
  EXPECT_EQ(ImxCopyDeviceBufferToHostVaddr(device_.get(), &info, buffer,
                                           result.data()),
            IMX_INVALID_ARGUMENT);
  EXPECT_EQ(ImxCopyDeviceBufferFromHostVaddrDeferred(device_.get(), &info,
                                                     data.data(), buffer),
            IMX_INVALID_ARGUMENT);
  EXPECT_EQ(ImxDeleteDeviceBuffer(buffer), IMX_SUCCESS);
}

TEST_F(ImxBuffersTest, RefusesWhatCannotBeHad) {
  ImxDeviceBuffer* buffer = nullptr;
  EXPECT_EQ(ImxCreateDeviceBuffer(uint64_t{1} << 32, 0, &buffer),
            IMX_OUT_OF_MEMORY);
  EXPECT_EQ(ImxCreateDeviceBuffer((uint64_t{1} << 32) + 5000, 0, &buffer),
            IMX_OUT_OF_MEMORY);
  EXPECT_EQ(ImxCreateDeviceBuffer(1000, 1, &buffer), IMX_INVALID_ARGUMENT);
  EXPECT_EQ(buffer, nullptr);
}

}  // namespace
