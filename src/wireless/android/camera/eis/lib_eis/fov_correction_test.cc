/*
 * Checks the factor applied to a focal ratio for calibrated devices, and that a device without
 * calibration is reported and left alone.
 */
#include "wireless/android/camera/eis/lib_eis/fov_correction.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// factor is the expected result divided by the ratio passed in; 1 stands for no correction.
struct FovCase {
  const char* name;
  int lens_position, camera_id;
  Device device;
  float factor;
};

class FovCorrectionTest : public testing::TestWithParam<FovCase> {};

TEST_P(FovCorrectionTest, ScalesTheFocalRatioOfCalibratedCameras) {
  const FovCase& c = GetParam();
  base::LogCapture log;
  EXPECT_FLOAT_EQ(
      FovCorrectedFocalRatio(c.lens_position, 1.5f, c.camera_id, c.device),
      c.factor * 1.5f);
  // A camera without a correction on a known device must stay silent too, so this holds for all
  // the cases.
  EXPECT_THAT(log.Warnings(), testing::IsEmpty());
}

// The factors are worked out by hand from the table: position -100 gives 0.91570705 - 0.025329 =
// 0.89037805, so negative positions are not clamped to 0.
INSTANTIATE_TEST_SUITE_P(
    Products, FovCorrectionTest,
    testing::Values(
        FovCase{"LensAtRest", 0, 0, kVideoDevice, 0.91570705f},
        FovCase{"LensMoved", 333, 0, kVideoDevice, 1.00005262f},
        FovCase{"NegativePosition", -100, 0, kVideoDevice, 0.89037805f},
        FovCase{"OtherCamera", 333, 1, kVideoDevice, 1},
        FovCase{"FrontCamera", 100, 1, kOldSelfieDevice, 0.96986643f},
        FovCase{"RearOfFrontProduct", 100, 0, kOldSelfieDevice, 1},
        FovCase{"NothingToCorrect", 333, 0, kSelfieDevice, 1},
        FovCase{"NothingToCorrectForNoCamera", 333, -1, kSelfieDevice, 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FovCorrectionTest, UnknownProductIsReportedAndUncorrected) {
  base::LogCapture log;
  // Compared exactly, since the ratio is to come back untouched and not multiplied by 1.
  EXPECT_EQ(FovCorrectedFocalRatio(333, 1.5f, 4, kSecondUntunedDevice), 1.5f);
  EXPECT_THAT(log.Warnings(),
              testing::ElementsAre("Parameters for FOV correction for product "
                                   "2, camera 4 is not set."));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
