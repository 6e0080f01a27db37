/*
 * Checks the meshes that come out of a calibration, from the whole manager down to single warps.
 * The lens tests start from PlainLens, bend or spoil a value and compare chosen vertices with
 * numbers worked out by hand. NormalizedMesh runs the manager's calls in order, and ExpectIdentity
 * judges meshes that must move nothing.
 */
#include "wireless/android/camera/orthane/lib_orthane/preview_manager.h"

#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Vector2_32f;
using common::WarpMesh;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// A lens without distortion that looks through the middle of 4000 x 3000
// pixels.
GeometricCalibration PlainLens() {
  GeometricCalibration calibration;
  // Twelve is the most that a lens may have. Tests can thus overwrite single entries by index, and
  // one more entry is already too many.
  for (int i = 0; i < 12; ++i) calibration.add_radial_distortion(0);
  calibration.set_focal_length_x(2500);
  calibration.set_focal_length_y(2500);
  calibration.set_principal_point_x(2000);
  calibration.set_principal_point_y(1500);
  calibration.mutable_calibration_region()->set_max_x(4000);
  calibration.mutable_calibration_region()->set_max_y(3000);
  *calibration.mutable_target_region() = calibration.calibration_region();
  return calibration;
}

// The mesh over the whole sensor, as fractions counted from the centre.
WarpMesh NormalizedMesh(const GeometricCalibration& calibration, int32_t mode) {
  const auto manager = OrthanePreviewManager::Create(calibration);
  manager->SetMode(mode);
  manager->SetImageSize({4000, 3000});
  manager->SetImageTransform({0, 0}, 1);
  WarpMesh mesh = manager->GetLookupMesh();
  NormalizeMesh({4000, 3000}, &mesh);
  return mesh;
}

void ExpectPoint(const Vector2_32f& point, float x, float y, float tolerance) {
  EXPECT_NEAR(point.x(), x, tolerance);
  EXPECT_NEAR(point.y(), y, tolerance);
}

void ExpectIdentity(const WarpMesh& mesh) {
  ASSERT_EQ(mesh.GridData().Size(), (common::Vector2_32i{33, 25}));
  for (int row = 0; row < 25; ++row) {
    for (int column = 0; column < 33; ++column) {
      // 33 columns bound 32 cells, so column 32 lies at 32 / 32 - 0.5 = 0.5, the right border, and
      // column 16 at the centre.
      ExpectPoint(mesh.GridData().At(column, row), column / 32.0f - 0.5f,
                  row / 24.0f - 0.5f, 1e-6f);
    }
  }
}

TEST(OrthanePreviewManagerTest, PullsInWhatABarrelLensPushedOut) {
  GeometricCalibration calibration = PlainLens();
  calibration.set_radial_distortion(0, -0.1f);
  // With a usable calibration, the default mode has to give the same correction as the two
  // explicit ones.
  for (const int mode : {OrthanePreviewManager::kConfigured,
                         OrthanePreviewManager::kFastLensCorrection,
                         OrthanePreviewManager::kHighQualityLensCorrection}) {
    const WarpMesh mesh = NormalizedMesh(calibration, mode);
    // Half the width is 0.8 focal lengths, half the diagonal is 1.
    ExpectPoint(mesh.GridData().At(32, 12), 0.5f * (1 - 0.1f * 0.64f), 0,
                1e-6f);
    // The corner is a full focal length from the centre, so r2 is 1 and the factor 1 - 0.1 = 0.9:
    // -0.5 becomes -0.45 on both axes.
    ExpectPoint(mesh.GridData().At(0, 0), -0.45f, -0.45f, 1e-6f);
  }
}

TEST(OrthanePreviewManagerTest, FollowsATiltedLens) {
  GeometricCalibration calibration = PlainLens();
  // Entry 2 is p1. At y = 0 it adds p1 * r2 to y alone, as its x term is a product with y, so the
  // border moves down by 0.0064 * 2500 = 16 pixels.
  calibration.set_radial_distortion(2, 0.01f);
  const WarpMesh mesh =
      NormalizedMesh(calibration, OrthanePreviewManager::kFastLensCorrection);
  // 0.01 * 0.8^2 focal lengths down, as a part of the height.
  ExpectPoint(mesh.GridData().At(32, 12), 0.5f, 0.0064f * 2500 / 3000, 1e-6f);
}

TEST(OrthanePreviewManagerTest, MovesNothingWhileCorrectionIsOff) {
  GeometricCalibration calibration = PlainLens();
  calibration.set_radial_distortion(0, -0.1f);
  ExpectIdentity(NormalizedMesh(calibration, OrthanePreviewManager::kIdentity));
}

TEST(OrthanePreviewManagerTest, FindsACropOfTheSensor) {
  GeometricCalibration calibration = PlainLens();
  calibration.set_radial_distortion(0, -0.1f);
  const auto manager = OrthanePreviewManager::Create(calibration);
  manager->SetMode(OrthanePreviewManager::kFastLensCorrection);
  manager->SetImageSize({2000, 1500});
  // The crop sits in the middle: its right border, 2000, is calibration pixel 3000, which the lens
  // moves to 2984 and the crop sees at 1984.
  manager->SetImageTransform({1000, 750}, 1);
  const WarpMesh crop = manager->GetLookupMesh();
  // The right border of the crop lies 0.4 focal lengths from the centre.
  ExpectPoint(crop.GridData().At(32, 12), 1000 + 1000 * (1 - 0.1f * 0.16f), 750,
              1e-2f);

  const WarpMesh back = manager->GetPlacementMesh();
  // The other direction pushes outward, so the captured border lands beyond the crop's width of
  // 2000.
  EXPECT_GT(back.GridData().At(32, 12).x(), 2000);
}

TEST(OrthanePreviewManagerTest, KeepsTheModeWhenGivenNone) {
  GeometricCalibration calibration = PlainLens();
  calibration.set_radial_distortion(0, -0.1f);
  const auto manager = OrthanePreviewManager::Create(calibration);
  manager->SetMode(OrthanePreviewManager::kIdentity);
  // 4 is kNumberOfModes, the count and not a mode, and so the first number past the range.
  for (const int32_t mode : {-1, 4, std::numeric_limits<int32_t>::min()}) {
    base::LogCapture log;
    manager->SetMode(mode);
    EXPECT_THAT(log.Errors(),
                ElementsAre(HasSubstr("No face-correction mode")));
  }
  // No size was set, so the mesh spans the default 1920 x 1080. The tolerance is 0 because
  // identity leaves the corner exactly in place, while a lens correction would shift it.
  const Vector2_32f corner = manager->GetLookupMesh().GridData().At(32, 24);
  ExpectPoint(corner, 1920, 1080, 0);
}

struct BadLensCase {
  const char* name;
  std::function<void(GeometricCalibration*)> spoil;
};

class BadLensTest : public testing::TestWithParam<BadLensCase> {};

TEST_P(BadLensTest, MovesNothing) {
  GeometricCalibration calibration = PlainLens();
  GetParam().spoil(&calibration);
  base::LogCapture log;
  ExpectIdentity(
      NormalizedMesh(calibration, OrthanePreviewManager::kFastLensCorrection));
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("image stays as it is")));
}

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

// Entry 1 shapes the radial table but entry 3, the tangential p2, does not, so the two NaN cases
// differ: the second shows up just in the distorted corners.
INSTANTIATE_TEST_SUITE_P(
    OrthanePreviewManager, BadLensTest,
    testing::Values(
        BadLensCase{"Absent", [](auto* lens) { lens->Clear(); }},
        BadLensCase{"NoFocalLength",
                    [](auto* lens) { lens->set_focal_length_y(0); }},
        BadLensCase{"NoRegion",
                    [](auto* lens) { lens->clear_calibration_region(); }},
        BadLensCase{"HugeRegion",
                    [](auto* lens) {
                      // Both regions grow alike, so the zoom stays 1 and the radius limit has to
                      // catch the size.
                      lens->mutable_calibration_region()->set_max_x(4e9f);
                      *lens->mutable_target_region() =
                          lens->calibration_region();
                    }},
        BadLensCase{"ThirteenCoefficients",
                    [](auto* lens) { lens->add_radial_distortion(0); }},
        BadLensCase{"NoNumber",
                    [](auto* lens) { lens->set_radial_distortion(1, kNaN); }},
        BadLensCase{"NoNumberInTilt",
                    [](auto* lens) { lens->set_radial_distortion(3, kNaN); }}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(NormalizeMeshTest, MovesNothingForAnImageWithoutSize) {
  for (const Vector2_32f& size : {Vector2_32f{0, 0}, Vector2_32f{-5, 10}}) {
    WarpMesh mesh(32, 24, 60);
    base::LogCapture log;
    NormalizeMesh(size, &mesh);
    ExpectIdentity(mesh);
    EXPECT_THAT(log.Errors(), ElementsAre("Invalid image_size."));
  }
}

struct WarpTypeCase {
  const char* name;
  int32_t type;
  float border_x;  // Where the warp carries the right border's middle.
  std::vector<std::string> errors;
};

class WarpTypeTest : public testing::TestWithParam<WarpTypeCase> {};

TEST_P(WarpTypeTest, MakesTheWarp) {
  OrthanePreviewProcessorOptions options;
  options.set_image_width(4000);
  options.set_image_height(3000);
  // Half the diagonal is 2500 pixels and the tangent of 45 degrees is 1, so this view has a focal
  // length of 2500, like the lens.
  options.set_diagonal_fov(90);
  *options.mutable_geometric_calibration() = PlainLens();
  options.mutable_geometric_calibration()->set_radial_distortion(0, -0.1f);
  base::LogCapture log;
  const std::unique_ptr<WarperBase> warper =
      CreateWarper(options, GetParam().type);
  ExpectPoint(warper->ToCaptured({4000, 1500}), GetParam().border_x, 1500, 1);
  EXPECT_EQ(log.Errors(), GetParam().errors);
}

// For the lens, 2000 pixels shrink by 1 - 0.1 * 0.64 to 1872, hence 3872. The stereographic type
// corrects the lens too: 1861 pixels are 0.744 focal lengths, and 1861 * (1 - 0.1 * 0.554) = 1758,
// hence 3758.
INSTANTIATE_TEST_SUITE_P(
    CreateWarper, WarpTypeTest,
    testing::Values(
        WarpTypeCase{"Invalid", 0, 4000, {"Invalid warp type."}},
        WarpTypeCase{"Identity", 1, 4000, {}},
        WarpTypeCase{"LensCorrection", 2, 3872, {}},
        // Perspective shows at 1861 what the projection puts at 2000.
        WarpTypeCase{"Stereographic", 3, 3758, {}},
        WarpTypeCase{
            "Unavailable", 4, 4000, {"Unknown or not-ready warp_type: 4."}},
        WarpTypeCase{
            "Unknown", 77, 4000, {"Unknown or not-ready warp_type: 77."}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
