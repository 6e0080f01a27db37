/*
 * Pins down the serialised form of GeometricCalibration, so that data written earlier stays
 * readable. One message with its fields filled in is compared with fixed bytes in both directions;
 * the other tests cover the packed form of the repeated field and the values that hold when
 * nothing is set.
 */
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/orthane/lib_orthane/geometric_calibration.pb.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using testing::ElementsAre;

// Tags and little-endian floats: 1 is 00 00 80 3f, 2 is 00 00 00 40 and 0.5 is
// 00 00 00 3f.
const std::string kWire(
    "\x0d\x00\x00\x80\x3f\x0d\x00\x00\x00\x40"  // radial_distortion, twice.
    "\x15\x00\x00\x00\x40\x1d\x00\x00\x00\x3f"
    "\x25\x00\x00\x80\x3f\x2d\x00\x00\x00\x40"
    "\x32\x14\x0d\x00\x00\x80\x3f\x15\x00\x00\x00\x40"
    "\x1d\x00\x00\x00\x3f\x25\x00\x00\x80\x3f"
    "\x3a\x00"
    "\x45\x00\x00\x80\x3f\x4d\x00\x00\x00\x40\x55\x00\x00\x00\x3f",
    69);

// Has to match kWire field by field. The values are exact in binary, so the tests can compare
// floats with EXPECT_EQ.
GeometricCalibration Calibration() {
  GeometricCalibration calibration;
  calibration.add_radial_distortion(1);
  calibration.add_radial_distortion(2);
  calibration.set_focal_length_x(2);
  calibration.set_focal_length_y(0.5f);
  calibration.set_principal_point_x(1);
  calibration.set_principal_point_y(2);
  AABB* const region = calibration.mutable_calibration_region();
  region->set_min_x(1);
  region->set_min_y(2);
  region->set_max_x(0.5f);
  region->set_max_y(1);
  // Asking for the mutable message is enough to mark it as set. Without this call its tag and zero
  // length would be missing from the output.
  calibration.mutable_target_region();  // Present, but empty.
  calibration.set_image_offset_x(1);
  calibration.set_image_offset_y(2);
  calibration.set_image_scale(0.5f);
  return calibration;
}

TEST(GeometricCalibrationTest, KeepsItsFormat) {
  EXPECT_EQ(Calibration().SerializeAsString(), kWire);
  GeometricCalibration parsed;
  ASSERT_TRUE(parsed.ParseFromString(kWire));
  EXPECT_THAT(parsed.radial_distortion(), ElementsAre(1, 2));
  EXPECT_EQ(parsed.focal_length_y(), 0.5f);
  EXPECT_EQ(parsed.principal_point_x(), 1);
  EXPECT_EQ(parsed.calibration_region().max_x(), 0.5f);
  // Presence survives the round trip although the message has no content.
  EXPECT_TRUE(parsed.has_target_region());
  EXPECT_EQ(parsed.image_scale(), 0.5f);
  EXPECT_EQ(parsed.GetTypeName(),
            "wireless_android_camera.orthane.GeometricCalibration");
}

TEST(GeometricCalibrationTest, ReadsPackedCoefficients) {
  GeometricCalibration parsed;
  // The length is given because the bytes include zeros, at the first of which a plain C string
  // would end.
  ASSERT_TRUE(parsed.ParseFromString(
      std::string("\x0a\x08\x00\x00\x80\x3f\x00\x00\x00\x40", 10)));
  // Both forms are read, but only the unpacked one is written: a tag before each value, 2 * (1 +
  // 4) = 10 bytes.
  EXPECT_EQ(parsed.SerializeAsString(), kWire.substr(0, 10));
}

TEST(GeometricCalibrationTest, DescribesAPinholeUntilToldOtherwise) {
  GeometricCalibration calibration = Calibration();
  // The fields held other values before, such as 2 and 0.5 for the focal lengths, so the ones
  // below can only be the defaults of the format.
  calibration.Clear();
  EXPECT_EQ(calibration.focal_length_x(), 1);
  EXPECT_EQ(calibration.focal_length_y(), 1);
  EXPECT_EQ(calibration.image_scale(), 1);
  EXPECT_FALSE(calibration.has_calibration_region());
  // Defaults are implied and take no bytes.
  EXPECT_EQ(calibration.ByteSizeLong(), 0);
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
