#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

constexpr int64_t kMs = 1000000;

struct LensCase {
  const char* name;
  int64_t time_ms, exposure_ns;
  float offset;
};

class LensMovementTest : public testing::TestWithParam<LensCase> {};

// The lens goes to (10, 20) within 10 ms, and half the way back.
TEST_P(LensMovementTest, ShiftsThePrincipalPointByItsMeanOverTheExposure) {
  const LensCase& c = GetParam();
  LensOffsetQueue lens;
  lens.Enqueue({0, 0, 0}, {1, 1, 0});
  lens.Enqueue({10, 20, 10 * kMs}, {1, 1, 0});
  lens.Enqueue({5, 10, 20 * kMs}, {1, 1, 0});
  FrameMetadata frame;
  frame.exposure_time_ns = c.exposure_ns;
  // The frame has half as many columns as its part of the sensor, and a quarter
  // of the rows.
  frame.crop_window_width = 2000;
  frame.crop_window_height = 4000;
  const common::HomographyTransform intrinsics =
      MakeIntrinsicMatrix(1000, {1000, 1000}, CameraInfo());
  const GyroQueue gyro;
  const RollingShutterCamera camera(&gyro, &lens, {1000, 1000}, intrinsics,
                                    frame);
  const common::HomographyTransform moved =
      camera.IntrinsicsAt(c.time_ms * kMs);
  EXPECT_NEAR(moved[2] - intrinsics[2], c.offset / 2, 1e-3);
  EXPECT_NEAR(moved[5] - intrinsics[5], 2 * c.offset / 4, 1e-3);
}

INSTANTIATE_TEST_SUITE_P(
    Exposures, LensMovementTest,
    testing::Values(LensCase{"Short", 10, 2 * kMs - 1, 10},
                    // 6, 8, 10, 9 and 8, every 2 ms.
                    LensCase{"Long", 10, 8 * kMs, 8.2f},
                    // Only 16, 18 and 20 ms are known.
                    LensCase{"PartlyCovered", 20, 8 * kMs, 6},
                    LensCase{"ShortAndLate", 40, 0, 5},
                    LensCase{"LongAndLate", 40, 8 * kMs, 5}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
