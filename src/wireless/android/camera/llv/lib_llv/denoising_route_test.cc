/*
 * Runs an LlvEngine on a faked image processor and tells from one output pixel per frame whether
 * the frame was blended with the result before it or came back as it was. The fixture registers
 * the pipelines, makes the engine and feeds it flat frames. The cases cover normal work, a job
 * that fails midway and memory that is refused at creation.
 */
#include "wireless/android/camera/llv/lib_llv/denoising_route.h"

#include <cstdint>
#include <memory>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"
#include "korvane/apps/halide/stand_in_pipelines.h"
#include "wireless/android/camera/llv/lib_llv/llv_engine.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Frame420;
using testing::Contains;
using testing::HasSubstr;

constexpr int32_t kWidth = 640, kHeight = 520;

// Half of each result is the frame, half the result before it.
constexpr char kTuning[] = R"({
    "align": {"ipu_align_flag": true},
    "denoise": {"ipu_denoise_flag": true, "chroma_denoise": true,
                "min_current_weight": [0.5], "min_current_weight_uv": 0.5,
                "contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                "contrast_boost_scale": [1, 1, 1]}})";

// The engine on an image processor whose pipelines take it that nothing moves.
class IpuRouteTest : public ipu_runtime::FakeHardwareTest {
 protected:
  IpuRouteTest() { korvane::halide::AddStandInPipelines(&fake_); }

  void Start() {
    engine_ = LlvEngine::Create(kWidth, kHeight, kTuning, k845Device);
    ASSERT_NE(engine_, nullptr);
  }

  // A pixel of what becomes of a frame with this value.
  int Process(uint8_t value) {
    Frame420 frame = {{kWidth, kHeight}, {kWidth / 2, kHeight / 2}};
    Frame420 output = frame;
    frame.y.Fill(value);
    frame.uv.Fill(value);
    EXPECT_TRUE(engine_->Process(frame, &output, nullptr));
    return output.y.At(300, 300);
  }

  std::unique_ptr<LlvEngine> engine_;
  const base::LogCapture log_;
};

TEST_F(IpuRouteTest, DenoisesThere) {
  for (const bool is_async : {false, true}) {
    SCOPED_TRACE(is_async);
    set_use_async_ipu_runtime(is_async);
    Start();
    // The 200 after 100 gives (100 + 200) / 2 = 150, and the next one (150 + 200) / 2 = 175. After
    // the restart, 60 has nothing to blend with, and 100 then gives 80.
    EXPECT_EQ(Process(100), 100);
    EXPECT_EQ(Process(200), 150);
    EXPECT_EQ(Process(200), 175);
    engine_->RequestRestart();
    EXPECT_EQ(Process(60), 60);
    EXPECT_EQ(Process(100), 80);
  }
  EXPECT_THAT(log_.Infos(), Contains("Use IPU denoiser.").Times(2));
}

TEST_F(IpuRouteTest, GoesOnWithTheCpuAfterAFailure) {
  Start();
  EXPECT_EQ(Process(100), 100);
  fake_.Fail("ImxCreateJob", IMX_FAILURE);
  // A blend would give 150, so 200 shows that the input was copied. No object of the image
  // processor remains, as UseCpu() drops the old route.
  EXPECT_EQ(Process(200), 200);
  EXPECT_THAT(log_.Infos(), Contains("Use CPU+GPU denoiser."));
  EXPECT_EQ(CountObjects(), 0);
  // This count must not grow: is_on_ipu_ is false from now on, and later frames do not try the
  // image processor again.
  const int num_jobs = fake_.Count("ImxCreateJob");
  EXPECT_EQ(Process(100), 100);
  EXPECT_EQ(Process(100), 100);
  EXPECT_EQ(fake_.Count("ImxCreateJob"), num_jobs);
}

TEST_F(IpuRouteTest, DoesWithoutItIfItHasNoMemory) {
  // Has to come before Start(), since the engine's constructor picks the route.
  fake_.Fail("ImxCreateDeviceBuffer", IMX_FAILURE);
  Start();
  EXPECT_EQ(Process(100), 100);
  EXPECT_THAT(log_.Infos(), Contains("Use CPU+GPU denoiser."));
  EXPECT_THAT(log_.Errors(), Contains(HasSubstr("no memory")));
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
