// Denoises videos on a simulated image processor, with the programs that the
// library brings for it, and on the processor that runs the library.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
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

namespace wireless_android_camera {
namespace quillrun {
namespace {

using llv::TestClip;
using testing::Contains;

constexpr int32_t kSize = 512;  // The smallest frames.

// Without gains that neighbours share, which only saves time on the CPU.
std::string Tuning(bool uses_ipu) {
  // The same flag goes to aligning and denoising, so a host does both on the one processor or both
  // on the other.
  const char* const flag = uses_ipu ? "true" : "false";
  return absl::StrCat(R"({"align": {"ipu_align_flag": )", flag, R"(},
      "denoise": {"ipu_denoise_flag": )",
                      flag, R"(, "chroma_denoise": true,
                  "speedup_factor": [0, 0, 0],
                  "contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                  "contrast_boost_scale": [1, 1, 1]}})");
}

template <int C>
int32_t CountDifferences(const common::Plane<uint8_t, C>& a,
                         const common::Plane<uint8_t, C>& b) {
  // Counts pixels, not bytes: one that differs in several channels counts once. The second plane
  // has to be at least as large as the first.
  int32_t count = 0;
  for (int32_t y = 0; y < a.height; ++y) {
    for (int32_t x = 0; x < a.width; ++x) count += a.At(x, y) != b.At(x, y);
  }
  return count;
}

template <int C>
int32_t LargestDifference(const common::Plane<uint8_t, C>& a,
                          const common::Plane<uint8_t, C>& b) {
  int32_t largest = 0;
  for (int32_t y = 0; y < a.height; ++y) {
    // Going row by row leaves out the padding between width and stride, where the planes may
    // differ. As bytes, each row has C values per pixel.
    const auto* const row_a = reinterpret_cast<const uint8_t*>(a.Row(y));
    const auto* const row_b = reinterpret_cast<const uint8_t*>(b.Row(y));
    for (int32_t x = 0; x < C * a.width; ++x) {
      // Both bytes become int before the subtraction, so 3 - 5 gives -2 and not 254.
      largest = std::max(largest, std::abs(row_a[x] - row_b[x]));
    }
  }
  return largest;
}

// The order of the members matters: they are built from top to bottom, and the driver takes the
// address of ipu, which must exist by then and outlive it.
struct SimulatedDevice {
  explicit SimulatedDevice(korvane::Chip chip) : ipu(chip) {
    ipu.SetProgramRunner(korvane::MakeProgramRunner({}));
  }

  korvane::SimulatedIon& ion = korvane::SimulatedIon::GetInstance();
  korvane::SimulatedIpu ipu;
  korvane::SimulatedIpuDriver driver{&ipu, "/dev/korvane"};
};

// The library may give its device back when the process ends.
SimulatedDevice& CreateDevice(korvane::Chip chip) {
  static SimulatedDevice* device;
  // Not deleted, not even when a later test puts its own device in its place.
  device = new SimulatedDevice(chip);
  return *device;
}

struct Video {
  const char* name;
  korvane::Chip chip;
  TestClip::Motion motion;
  int num_frames;  // The first one stays as it is.
};

class ImageProcessorTest : public testing::TestWithParam<Video> {};

// Gives the same noisy frames to two hosts that differ only in their tuning, then compares their
// outputs with each other, or with the clean frame where exact agreement cannot be expected.
TEST_P(ImageProcessorTest, GivesTheVideoOfTheCpu) {
  const Video& video = GetParam();
  // Comes before the hosts, so that the device is there when the library looks for it.
  CreateDevice(video.chip);
  const TestClip clip(video.motion, kSize, kSize);
  const base::LogCapture log;
  LlvTestHost cpu(kSize, kSize, Tuning(/*uses_ipu=*/false));
  LlvTestHost ipu(kSize, kSize, Tuning(/*uses_ipu=*/true));
  for (int t = 0; t < video.num_frames; ++t) {
    SCOPED_TRACE(t);
    const TestClip::Luma frame = clip.NoisyFrame(t);
    cpu.Process(t, frame);
    ipu.Process(t, frame);
    // The first frame must come out unchanged, and each later one must not. Otherwise two hosts
    // that merely copy would agree perfectly and pass.
    EXPECT_EQ(CountDifferences(ipu.output().y, ipu.input().y) == 0, t == 0);
    if (video.motion != TestClip::kMovingSquare) {
      // The processor's filters round fractions that the CPU's cut.
      EXPECT_LE(LargestDifference(ipu.output().y, cpu.output().y), 2);
      EXPECT_LE(LargestDifference(ipu.output().uv, cpu.output().uv), 2);
      continue;
    }
    // Around what moves, they may find other matches that are as good.
    const auto error = [&](const common::Frame420& result) {
      // The root of the mean squared error of the luma against the frame without noise, over the
      // whole picture.
      return std::sqrt(llv::MeanSquaredError(result.y, clip.CleanFrame(t),
                                             {0, 0, kSize, kSize}));
    };
    // The processor may be up to 2 percent worse than the CPU, but better by any amount.
    EXPECT_LE(error(ipu.output()), 1.02 * error(cpu.output()));
  }
  // One each: neither took over the other one's work.
  EXPECT_THAT(log.Infos(), Contains("Use IPU denoiser.").Times(1));
  // If the second host had fallen back to the CPU, this message would be there twice.
  EXPECT_THAT(log.Infos(), Contains("Use CPU+GPU denoiser.").Times(1));
}

// Every chip gets at least one frame that is really denoised, since only frame 0 stays as it is.
// With three frames, the second denoised one also follows a denoised one.
INSTANTIATE_TEST_SUITE_P(
    Videos, ImageProcessorTest,
    testing::Values(Video{"Pan6", korvane::kTavik, TestClip::kPan, 3},
                    Video{"Square6", korvane::kTavik, TestClip::kMovingSquare,
                          3},
                    Video{"Pan11", korvane::kMirlox, TestClip::kPan, 2},
                    Video{"Pan16", korvane::kBorvell, TestClip::kPan, 2},
                    Video{"Pan18", korvane::kTravine, TestClip::kPan, 2},
                    Video{"Pan19", korvane::kFendrake, TestClip::kPan, 2},
                    Video{"Still23", korvane::kOstrel, TestClip::kStatic, 2}),
    [](const auto& info) { return std::string(info.param.name); });

// Breaks the device in the middle of a video. The frame that meets the failure comes out as a
// copy, the CPU starts anew with the next one, and the one after that is denoised again.
TEST(ImageProcessorFailureTest, LeavesTheVideoToTheCpuIfItFails) {
  SimulatedDevice& device = CreateDevice(korvane::kTavik);
  const TestClip clip(TestClip::kStatic, kSize, kSize);
  const base::LogCapture log;
  LlvTestHost host(kSize, kSize, Tuning(/*uses_ipu=*/true));
  const auto changes = [&](int t) {
    host.Process(t, clip.NoisyFrame(t));
    // Only the luma is looked at: any pixel that differs from the input counts as denoising.
    return CountDifferences(host.output().y, host.input().y) > 0;
  };
  EXPECT_FALSE(changes(0));
  // Shows that the host did not use the CPU from the start, so that the same message further down
  // must come from the failure.
  EXPECT_THAT(log.Infos(), Contains("Use CPU+GPU denoiser.").Times(0));
  // Set only after frame 0, so that setting up and the first frame still succeed.
  device.driver.Fail(imx_hal::driver::kWaitForInterrupts, EIO, /*times=*/-1);
  EXPECT_FALSE(changes(1));
  EXPECT_THAT(log.Infos(), Contains("Use CPU+GPU denoiser."));
  // A video that begins anew.
  EXPECT_FALSE(changes(2));
  EXPECT_TRUE(changes(3));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
