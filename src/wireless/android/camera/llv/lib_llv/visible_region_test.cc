/*
 * Runs VisibleRegion over a table of crops, margins and transforms and compares the result with
 * rectangles worked out by hand. The cases go from the identity through margins and shifts to
 * input for which the crop itself has to come back.
 */
#include "wireless/android/camera/llv/lib_llv/visible_region.h"

#include <string>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

struct RegionCase {
  const char* name;
  SensorCrop crop;
  float margin;
  float transform[9];
  SensorCrop expected;
};

class VisibleRegionTest : public testing::TestWithParam<RegionCase> {};

TEST_P(VisibleRegionTest, FollowsTheStabiliser) {
  const RegionCase& c = GetParam();
  const SensorCrop region = VisibleRegion(c.crop, c.margin, c.transform);
  // The size of the sensor has to pass through untouched, so it is compared with the input; the
  // table leaves it 0 in many expected values.
  EXPECT_EQ(region.sensor_width, c.crop.sensor_width);
  EXPECT_EQ(region.sensor_height, c.crop.sensor_height);
  // Edges are computed in floats and then cut to whole pixels, which can lose one.
  EXPECT_NEAR(region.left, c.expected.left, 1);
  EXPECT_NEAR(region.top, c.expected.top, 1);
  EXPECT_NEAR(region.width, c.expected.width, 1);
  EXPECT_NEAR(region.height, c.expected.height, 1);
}

constexpr SensorCrop kWhole = {4000, 3000, 0, 0, 4000, 3000};
// Centred on the sensor: 375 rows are left over above and below.
constexpr SensorCrop kWide = {4000, 3000, 0, 375, 4000, 2250};

// Offsets count in halves of the crop: in Shift, 0.1 is 0.1 * 4000 / 2 = 200 columns and 0.2 is
// 225 rows, so the corner (400, 600) becomes (200, 825). In BeyondTheSensor the view would span
// -400 to 2800 and is cut at 0. In ImpossibleSensor it lands about 2e9 pixels further on, past the
// sensor's end, so nothing is left and the crop returns.
INSTANTIATE_TEST_SUITE_P(
    VisibleRegion, VisibleRegionTest,
    testing::Values(
        RegionCase{
            "Everything", kWhole, 0, {1, 0, 0, 0, 1, 0, 0, 0, 1}, kWhole},
        RegionCase{"Margin",
                   kWhole,
                   0.1f,
                   {1, 0, 0, 0, 1, 0, 0, 0, 1},
                   {0, 0, 400, 300, 3200, 2400}},
        RegionCase{"WideCrop",
                   kWide,
                   0.1f,
                   {1, 0, 0, 0, 1, 0, 0, 0, 1},
                   {0, 0, 400, 600, 3200, 1800}},
        // The content goes right by a twentieth of the width and up by a tenth
        // of the height, so the view comes from the left and from below.
        RegionCase{"Shift",
                   kWide,
                   0.1f,
                   {1, 0, 0.1f, 0, 1, 0.2f, 0, 0, 1},
                   {0, 0, 200, 825, 3200, 1800}},
        RegionCase{"BeyondTheSensor",
                   kWhole,
                   0.1f,
                   {1, 0, 0.4f, 0, 1, 0, 0, 0, 1},
                   {0, 0, 0, 300, 2800, 2400}},
        RegionCase{"NoCrop",
                   {4000, 3000, 5, 6, 0, 7},
                   0,
                   {1, 0, 0, 0, 1, 0, 0, 0, 1},
                   {0, 0, 5, 6, 0, 7}},
        RegionCase{"ImpossibleSensor",
                   {INT32_MAX, INT32_MAX, 0, 0, 4000, 3000},
                   0,
                   {1, 0, -1e6f, 0, 1, -1e6f, 0, 0, 1},
                   {0, 0, 0, 0, 4000, 3000}},
        RegionCase{"SingularTransform", kWide, 0.1f, {}, kWide}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
