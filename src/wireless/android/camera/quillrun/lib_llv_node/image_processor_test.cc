// Frames on their way through the node and a whole simulated image processor.

#include <cerrno>
#include <cstdint>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/apps/halide/stand_in_kernels.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int32_t kWidth = 640, kHeight = 512;

// Half of each result is the frame, half the result before it.
constexpr char kTuning[] = R"({
    "align": {"ipu_align_flag": true},
    "denoise": {"ipu_denoise_flag": true, "min_current_weight": [0.5],
                "contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                "contrast_boost_scale": [1, 1, 1]}})";

TEST(ImageProcessorTest, DenoisesFramesUntilItFails) {
  korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu(/*hardware_id=*/6);
  ipu.SetProgramRunner(
      korvane::MakeProgramRunner(korvane::halide::GetStandInKernels()));
  korvane::SimulatedIpuDriver driver(&ipu, "/dev/korvane");

  const base::LogCapture log;
  LlvTestHost host(kWidth, kHeight, kTuning);
  int64_t frame_id = 0;
  const auto process = [&](uint8_t value) {
    llv::TestClip::Luma frame(kWidth, kHeight);
    frame.Fill(value);
    host.Process(frame_id++, frame);
    return static_cast<int>(host.output().y.At(300, 300));
  };
  EXPECT_EQ(process(100), 100);
  EXPECT_EQ(process(200), 150);
  EXPECT_EQ(process(200), 175);
  EXPECT_THAT(log.Infos(), testing::Contains("Use IPU denoiser."));
  EXPECT_THAT(log.Infos(),
              testing::Not(testing::Contains("Use CPU+GPU denoiser.")));

  driver.Fail(imx_hal::driver::kWaitForInterrupts, EIO, /*times=*/-1);
  EXPECT_EQ(process(60), 60);
  EXPECT_THAT(log.Infos(), testing::Contains("Use CPU+GPU denoiser."));
  EXPECT_EQ(process(60), 60);
  EXPECT_EQ(process(60), 60);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
