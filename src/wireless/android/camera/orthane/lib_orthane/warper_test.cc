/*
 * Sends points through the warps and back, and checks single points against hand calculations. The
 * helpers build a lens warp and the same one inside a stereographic warp, so both a single layer
 * and a chain are tested.
 */
#include "wireless/android/camera/orthane/lib_orthane/warper.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;

GeometricCalibration MildLens() {
  GeometricCalibration calibration;
  calibration.add_radial_distortion(-0.08f);
  calibration.add_radial_distortion(0.01f);
  calibration.set_focal_length_x(2500);
  calibration.set_focal_length_y(2500);
  calibration.set_principal_point_x(2000);
  calibration.set_principal_point_y(1500);
  calibration.mutable_calibration_region()->set_max_x(4000);
  calibration.mutable_calibration_region()->set_max_y(3000);
  // The target takes 3800 of 4000 pixels in width but the full height, so the zoom is 0.95 and
  // comes from the width.
  calibration.mutable_target_region()->set_min_x(100);
  calibration.mutable_target_region()->set_max_x(3900);
  calibration.mutable_target_region()->set_max_y(3000);
  return calibration;
}

// The StatusOr is dereferenced unchecked, so MildLens has to stay a valid lens.
std::unique_ptr<WarperBase> LensWarper() {
  return *LensCorrectionWarp::Create(std::make_unique<IdentityWarper>(),
                                     MildLens());
}

std::unique_ptr<WarperBase> StereographicLensWarper() {
  return *StereographicWarp::Create(LensWarper(), {4000, 3000, 90, 0});
}

// Walks 11 x 11 points, both borders included: the steps used here, such as 400 or 112.5, are
// exact in float, so the sums reach the size itself.
void ExpectReturns(const WarperBase& warper, const Vector2_32f& size) {
  for (float y = 0; y <= size.y(); y += size.y() / 10) {
    for (float x = 0; x <= size.x(); x += size.x() / 10) {
      const Vector2_32f back = warper.ToCorrected(warper.ToCaptured({x, y}));
      // A pixel of slack, since the tables hold one factor for each whole radius and the lookup
      // drops the fraction.
      EXPECT_NEAR(back.x(), x, 1) << y;
      EXPECT_NEAR(back.y(), y, 1) << x;
    }
  }
}

TEST(WarperTest, LeadsBackWithinAPixel) {
  ExpectReturns(*LensWarper(), {4000, 3000});
  ExpectReturns(*StereographicLensWarper(), {4000, 3000});
}

TEST(WarperTest, LeadsBackInPartsOfTheSensor) {
  for (const auto& warper : {LensWarper(), StereographicLensWarper()}) {
    // The far corner {1500, 1125} becomes calibration pixel 1500 / 0.5 + 500 = 3500 and 1125 / 0.5
    // + 375 = 2625, still on the sensor.
    warper->SetImageTransform({500, 375}, 0.5f);
    ExpectReturns(*warper, {1500, 1125});
  }
}

TEST(LensCorrectionWarpTest, ShowsTheTargetRegion) {
  // The narrower of both: 3800 of 4000 pixels, here 0.76 focal lengths.
  const float r2 = 0.76f * 0.76f;
  EXPECT_NEAR(LensWarper()->ToCaptured({4000, 1500}).x(),
              2000 + 1900 * (1 + r2 * (-0.08f + r2 * 0.01f)), 0.01f);
}

TEST(StereographicWarpTest, KeepsTheCentreAndTheCorners) {
  const std::unique_ptr<WarperBase> warper = *StereographicWarp::Create(
      std::make_unique<IdentityWarper>(), {4000, 3000, 90, 0});
  EXPECT_EQ(warper->ToCaptured({2000, 1500}), (Vector2_32f{2000, 1500}));
  EXPECT_NEAR(warper->ToCaptured({4000, 3000}).x(), 4000, 1);
  // Perspective shows at 1861 what the projection puts at 2000.
  EXPECT_NEAR(warper->ToCaptured({4000, 1500}).x(), 3861.2f, 1);
}

TEST(StereographicWarpTest, RefusesImpossibleImages) {
  const auto create = [](const StereographicWarp::Parameters& parameters) {
    return StereographicWarp::Create(std::make_unique<IdentityWarper>(),
                                     parameters)
        .status()
        .message();
  };
  EXPECT_EQ(create({0, 3000, 90, 0}), "Invalid image size.");
  // The width fits into int32_t, but half the diagonal is about 1e9 pixels, above kMaxRadius.
  EXPECT_EQ(create({2000000000, 3000, 90, 0}), "Invalid image size.");
  EXPECT_EQ(create({4000, 3000, 0, 0}), "Invalid field of view.");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
