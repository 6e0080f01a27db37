#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <string>

#include "absl/strings/str_cat.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/simulator/simulated_ion.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"
#include "korvane/simulator/simulated_program.h"
#include "wireless/android/camera/llv/lib_align/test_clip.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_test_host.h"

// Frames on their way through the node and a whole simulated image processor,
// which runs the library's own programs.
namespace wireless_android_camera {
namespace quillrun {
namespace {

using llv::TestClip;
using testing::Contains;
using testing::Not;

constexpr int32_t kWidth = 512, kHeight = 512;  // The smallest that it takes.

// Without gains that pixels share: only the other processor saves time so.
std::string MakeTuning(bool uses_image_processor) {
  return absl::StrCat(R"({"align": {"ipu_align_flag": )", uses_image_processor,
                      R"(}, "denoise": {
                          "ipu_denoise_flag": )",
                      uses_image_processor, R"(, "chroma_denoise": 1,
                          "contrast_boost_region": [1],
                          "contrast_boost_scale": [1],
                          "speedup_factor": [0, 0, 0]}})");
}

template <int C>
int64_t CountDifferences(const common::Plane<uint8_t, C>& a,
                         const common::Plane<uint8_t, C>& b) {
  int64_t count = 0;
  for (int32_t i = 0; i < C * a.width * a.height; ++i) {
    count += a.data[i] != b.data[i] ? 1 : 0;
  }
  return count;
}

class Device {
 public:
  explicit Device(int32_t hardware_id) : ipu_(hardware_id) {
    ipu_.SetProgramRunner(korvane::MakeProgramRunner({}));
  }
  korvane::SimulatedIpuDriver& driver() { return driver_; }

 private:
  korvane::SimulatedIon& ion_ = korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu_;
  korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
};

class ImageProcessorTest : public testing::TestWithParam<int32_t> {};

// The first frame comes out as it went in.
TEST_P(ImageProcessorTest, GivesTheVideoOfTheOtherProcessor) {
  Device device(GetParam());
  const base::LogCapture log;
  const TestClip clip(TestClip::kPan, kWidth, kHeight);
  LlvTestHost host(kWidth, kHeight, MakeTuning(true));
  LlvTestHost plain_host(kWidth, kHeight, MakeTuning(false));
  for (int t = 0; t < 2; ++t) {
    const TestClip::Luma frame = clip.NoisyFrame(t);
    host.Process(t, frame);
    plain_host.Process(t, frame);
    EXPECT_EQ(CountDifferences(host.output().y, plain_host.output().y), 0) << t;
    EXPECT_EQ(CountDifferences(host.output().uv, plain_host.output().uv), 0)
        << t;
    EXPECT_EQ(CountDifferences(host.output().y, host.input().y) == 0, t == 0);
  }
  EXPECT_THAT(log.Infos(), Contains("Use IPU denoiser."));
}

INSTANTIATE_TEST_SUITE_P(HardwareIds, ImageProcessorTest, testing::Values(6),
                         [](const auto& info) {
                           return absl::StrCat(info.param);
                         });

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
