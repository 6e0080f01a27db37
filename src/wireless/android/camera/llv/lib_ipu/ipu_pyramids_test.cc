#include "wireless/android/camera/llv/lib_ipu/ipu_pyramids.h"

#include "base/log_capture.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "korvane/apps/halide/stand_in_pipelines.h"
#include "wireless/android/camera/llv/lib_ipu/ipu_layers.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using Halide::Runtime::Buffer;

constexpr int32_t kSize = 64;

class IpuPyramidsTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuPyramidsTest() : gauss_(kNumGaussianPyramidLevels) {
    korvane::halide::AddStandInPipelines(&fake_);
    int32_t level = 0;
    for (Buffer<uint8_t>& layer : gauss_) {
      EXPECT_TRUE(AllocateIpuGaussianLayer(kSize, kSize, level++, &layer));
      layer.fill(0);
      // Tells Halide that the host has newer pixels, which the pipelines would otherwise miss.
      layer.set_host_dirty();
      gauss_pyramid_.push_back(&layer);
    }
  }

  std::vector<Buffer<int16_t>> MakeLaplaceLayers(int32_t count) {
    std::vector<Buffer<int16_t>> layers(static_cast<size_t>(count));
    for (int32_t level = 0; level < count; ++level) {
      EXPECT_TRUE(AllocateIpuLaplacianLayer(
          kSize, kSize, level, &layers[static_cast<size_t>(level)]));
    }
    return layers;
  }

  // gauss_pyramid_ points into this vector, so it has its full size from the start. Growing it
  // later could move the layers and leave the pointers dangling.
  std::vector<Buffer<uint8_t>> gauss_;
  std::vector<Buffer<uint8_t>*> gauss_pyramid_;
};

TEST_F(IpuPyramidsTest, GaussianLevelsComeFromTheFirst) {
  // The other levels start at 0, so 100 can reach them just from here. The host flag is still set
  // from the constructor.
  gauss_[0].fill(100);
  ASSERT_EQ(IpuBuildGaussianPyramid(gauss_pyramid_), 0);
  for (Buffer<uint8_t>& layer : gauss_) {
    ASSERT_EQ(layer.copy_to_host(), 0);
    EXPECT_TRUE(layer.all_equal(100));
  }
}

TEST_F(IpuPyramidsTest, LaplacianLayersNeedTwoGaussianOnes) {
  // Five Gaussian levels make four pairs. Of 6 layers, the last two therefore stay untouched, and
  // that is no error.
  for (const int32_t num_layers : {0, 3, 6}) {
    std::vector<Buffer<int16_t>> layers = MakeLaplaceLayers(num_layers);
    EXPECT_EQ(IpuBuildLaplacianPyramid(gauss_pyramid_, &layers), 0);
    for (int32_t level = 0; level < num_layers; ++level) {
      EXPECT_EQ(layers[static_cast<size_t>(level)].device_dirty(), level < 4);
    }
  }
}

TEST_F(IpuPyramidsTest, LaplacianLayersAddTheirErrorsUp) {
  std::vector<Buffer<int16_t>> layers = MakeLaplaceLayers(3);
  const base::LogCapture log;
  // The wrong element size makes the pipeline refuse two of the three layers. The last one must
  // still be made.
  layers[0].raw_buffer()->type.bits = 8;
  layers[1].raw_buffer()->type.bits = 8;
  EXPECT_EQ(IpuBuildLaplacianPyramid(gauss_pyramid_, &layers),
            2 * halide_error_code_bad_type);
  EXPECT_TRUE(layers[2].device_dirty());
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
