/*
 * Runs the C interface for devices against a simulated memory allocator, processor and driver, so
 * it needs no hardware. The fixture sets these up for a test, which then acquires a device,
 * queries or uses it and releases it, or makes a simulated part fail and looks at the error code.
 * A device has one user at a time, so an acquisition only works once the previous user has
 * released it.
 */
#include "korvane/host_sw/api/device.h"

#include <iterator>
#include <thread>
#include <vector>

#include "absl/time/clock.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace {

using testing::ElementsAre;

class DeviceTest : public testing::Test {
 protected:
  DeviceTest() {
    everything_.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  }

  ImxDevice* Acquire() {
    ImxDevice* device = nullptr;
    EXPECT_EQ(ImxGetDeviceWithOptions(&everything_, 0, nullptr, &device),
              IMX_SUCCESS);
    return device;
  }

  // A reference to the one instance of the process, so a limit that a test sets on it outlasts
  // that test.
  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu_{korvane::kTavik};
  // Has to follow ipu_: members are made in this order, and the driver takes the address of the
  // processor.
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  ImxDeviceDescription everything_;
};

TEST_F(DeviceTest, HasOneUserAtATime) {
  ImxDevice* const device = Acquire();
  // Starts as a valid pointer, so that the nullptr expected below can only come from the failed
  // call.
  ImxDevice* other = device;
  EXPECT_EQ(ImxGetDeviceWithOptions(&everything_, 0, nullptr, &other),
            IMX_RESOURCE_UNAVAILABLE);
  EXPECT_EQ(other, nullptr);
  EXPECT_EQ(ImxGetDeviceWithOptionsBlocking(&everything_, 0, nullptr, 20000000,
                                            &other),
            IMX_TIMEOUT);

  std::thread release([device] {
    absl::SleepFor(absl::Milliseconds(20));
    EXPECT_EQ(ImxReleaseDevice(device), IMX_SUCCESS);
  });
  // May wait a thousand times longer than the call above, so what ends the wait is the release by
  // the other thread after 20 ms.
  EXPECT_EQ(ImxGetDeviceWithOptionsBlocking(&everything_, 0, nullptr,
                                            20000000000, &other),
            IMX_SUCCESS);
  release.join();
  EXPECT_EQ(ImxReleaseDevice(other), IMX_SUCCESS);
}

TEST_F(DeviceTest, SaysWhatItIs) {
  ImxDevice* const device = Acquire();
  ImxDeviceIdentifier identifier;
  EXPECT_EQ(ImxGetDeviceIdentifier(device, &identifier), IMX_SUCCESS);
  EXPECT_EQ(identifier.device_hash, 6);

  std::vector<int32_t> processors(3), channels(IMX_kMaxDmaChannels);
  ImxDeviceDescription description;
  description.core_resource_description_mode =
      IMX_SPECIFIC_RESOURCES_DESCRIPTION;
  description.core_ids.stencil_processors = {processors.data(), 3};
  description.core_ids.dma_channels = {channels.data(), IMX_kMaxDmaChannels};
  EXPECT_EQ(ImxGetDeviceDescription(device, &description), IMX_SUCCESS);
  EXPECT_THAT(processors, ElementsAre(1, 2, 3));
  EXPECT_EQ(description.core_ids.stencil_processors.count, 3);
  EXPECT_EQ(description.core_ids.line_buffer_pools.count, 9);
  EXPECT_EQ(description.core_ids.dma_channels.count, 16);
  // Channels count from 0, so the last of 16 is 15, while the processors above count from 1.
  EXPECT_EQ(channels[15], 15);

  // This mode can ask for a device, as in the fixture, but is refused for describing one.
  description.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  EXPECT_EQ(ImxGetDeviceDescription(device, &description),
            IMX_INVALID_ARGUMENT);
  EXPECT_EQ(ImxResetDevice(device), IMX_SUCCESS);
  EXPECT_EQ(ImxReleaseDevice(device), IMX_SUCCESS);
}

TEST_F(DeviceTest, HasImagesForTheParametersOfEachProcessor) {
  const char* const options[] = {"", "--vram_image_sets=1"};
  ImxDevice* device = nullptr;
  ASSERT_EQ(ImxGetDeviceWithOptions(&everything_, std::size(options), options,
                                    &device),
            IMX_SUCCESS);
  imx_internal::VectorRamPool* const pool = device->vector_ram();
  // One set makes eight images. As no call may wait, the ninth returns nullptr at once.
  for (int i = 0; i < 8; ++i) {
    EXPECT_NE(pool->Acquire(absl::ZeroDuration()), nullptr);
  }
  EXPECT_EQ(pool->Acquire(absl::ZeroDuration()), nullptr);
  EXPECT_EQ(ImxReleaseDevice(device), IMX_SUCCESS);
}

TEST_F(DeviceTest, HasAnEndOfThemWhateverIsAskedFor) {
  // This is 2^62. With eight images in a set that would be 2^65 images, which is 0 in 64 bits, yet
  // the pool has to have some.
  const char* const options[] = {"", "--vram_image_sets=4611686018427387904"};
  ImxDevice* device = nullptr;
  ASSERT_EQ(ImxGetDeviceWithOptions(&everything_, std::size(options), options,
                                    &device),
            IMX_SUCCESS);
  EXPECT_NE(device->vector_ram()->Acquire(absl::ZeroDuration()), nullptr);
  EXPECT_EQ(ImxReleaseDevice(device), IMX_SUCCESS);
  const char* const default_options[] = {"", "--vram_image_sets=2"};
  EXPECT_EQ(ImxSetCommandLineOptions(default_options, 2), IMX_SUCCESS);
}

TEST_F(DeviceTest, GivesEverythingBackIfMemoryIsShort) {
  ion_.SetLimit(0);
  ImxDevice* device = nullptr;
  EXPECT_EQ(ImxGetDeviceWithOptions(&everything_, 0, nullptr, &device),
            IMX_OUT_OF_MEMORY);
  // ion_ is shared, so the limit has to go up again for whatever follows. The next acquisition
  // also shows that the failed one kept no hold on the device.
  ion_.SetLimit(1 << 30);
  EXPECT_EQ(ImxReleaseDevice(Acquire()), IMX_SUCCESS);
}

TEST_F(DeviceTest, FailsWithTheDriver) {
  constexpr uint32_t kGetCapabilities = 0x80247001;
  driver_.Fail(kGetCapabilities, EIO);
  ImxDevice* device = nullptr;
  EXPECT_EQ(ImxGetDeviceWithOptions(&everything_, 0, nullptr, &device),
            IMX_FAILURE);
}

}  // namespace
