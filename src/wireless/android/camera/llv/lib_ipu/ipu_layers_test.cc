/*
 * Compares the size that a packed layer reports with the memory behind it, and checks that both
 * allocators return false when the device has no buffer to give.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"

#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/fake_hardware.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using IpuLayersTest = ipu_runtime::FakeHardwareTest;

TEST_F(IpuLayersTest, LaplacianPixelsArePacked) {
  Halide::Runtime::Buffer<int16_t> layer;
  ASSERT_TRUE(AllocateIpuLaplacianLayer(1440, 1080, 1, &layer));
  EXPECT_EQ(layer.width(), 720);
  // Half of 1080 is 540, so the level's size includes padding.
  EXPECT_EQ(layer.height(), 544);
  // In bytes, 450 elements are 900, and the next multiple of 64 is 960.
  EXPECT_EQ(layer.dim(1).stride(), 480);  // 450 elements in whole 64 bytes.
  EXPECT_EQ(ipu_runtime::FindDeviceHandle(*layer.raw_buffer())->packed_type, 1);
}

TEST_F(IpuLayersTest, TellWhenThereIsNoMemory) {
  fake_.FailAlways("ImxCreateDeviceBuffer", IMX_OUT_OF_MEMORY);
  Halide::Runtime::Buffer<uint8_t> gauss;
  Halide::Runtime::Buffer<int16_t> laplace;
  EXPECT_FALSE(AllocateIpuGaussianLayer(640, 480, 0, &gauss));
  EXPECT_FALSE(AllocateIpuLaplacianLayer(640, 480, 0, &laplace));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
