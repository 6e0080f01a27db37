/*
 * Pins the tuning that GetMotionFilteringParams gives for device numbers 0 to 10 and checks that
 * numbers just outside that range end the process. Each table row holds a device number and the
 * values expected for it, and the parameterised test looks up the set and compares it field by
 * field. A change of tuning therefore needs the same change in its row.
 */
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// The rows below fill these fields by position. Swapping two neighbours of the same type, such as
// history and window, still compiles, so keep both in step.
struct SetCase {
  int device, method, history, window;
  bool lens, blur, exposure, zoom;
  float lens_x, lens_y, cropping, distortion_damping;
  int start;
};

class MotionFilteringParamsTest : public testing::TestWithParam<SetCase> {};

TEST_P(MotionFilteringParamsTest, SetsDifferAsTuned) {
  const SetCase& c = GetParam();
  const MotionFilteringParams params =
      GetMotionFilteringParams(Device{c.device});
  EXPECT_EQ(params.method, c.method);
  EXPECT_EQ(params.max_num_history_info, c.history);
  EXPECT_EQ(params.domain_transform_window_len, c.window);
  EXPECT_EQ(params.use_ois_lens_offset, c.lens);
  EXPECT_EQ(params.motion_blur_smoothness_reduction, c.blur);
  EXPECT_EQ(params.exposure_smoothness_reduction, c.exposure);
  EXPECT_EQ(params.use_zoom_by_cropping_size, c.zoom);
  // The floats are compared exactly, so a row needs the very value of the set, not a rounded one.
  EXPECT_EQ(params.lens_offset_x_raw_to_active_array_pixel, c.lens_x);
  EXPECT_EQ(params.lens_offset_y_raw_to_active_array_pixel, c.lens_y);
  EXPECT_EQ(params.cropping_ratio, c.cropping);
  EXPECT_EQ(params.distortion_damping_ratio, c.distortion_damping);
  EXPECT_EQ(params.filtering_starting_frame, c.start);
}

// Sets 4 and 5 expect these factors; the other rows expect 1 on both axes.
constexpr float kX = -0.007517f;
constexpr float kY = -0.00733f;

INSTANTIATE_TEST_SUITE_P(
    All, MotionFilteringParamsTest,
    testing::Values(
        SetCase{0, 0, 0, 0, false, false, true, true, 1, 1, 0.15f, 0.99f, 0},
        SetCase{1, 0, 20, 20, false, false, true, true, 1, 1, 0.1f, 0.95f, 3},
        SetCase{2, 0, 0, 0, false, false, true, true, 1, 1, 0.15f, 0.99f, 0},
        SetCase{3, 3, 50, 30, false, false, true, true, 1, 1, 0.1f, 0.95f, 3},
        SetCase{4, 3, 50, 30, true, false, false, true, kX, kY, 0.1f, 0.95f, 3},
        SetCase{5, 4, 50, 30, true, true, false, true, kX, kY, 0.1f, 0.95f, 3},
        SetCase{6, 3, 50, 30, false, false, true, false, 1, 1, 0.1f, 0.95f, 3},
        SetCase{7, 4, 50, 30, true, true, false, false, 1, 1, 0.1f, 0.95f, 3},
        SetCase{8, 4, 50, 30, true, true, false, false, 1, 1, 0.1f, 0.95f, 3},
        SetCase{9, 3, 50, 30, true, false, false, false, 1, 1, 0.1f, 0.95f, 3},
        SetCase{10, 3, 50, 30, false, false, true, false, 1, 1, 0.1f, 0.99f,
                3}),
    [](const auto& info) {
      return "Device" + std::to_string(info.param.device);
    });

TEST(MotionFilteringParamsDeathTest, UnknownSetsAreFatal) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // 11 and -1 lie one step beyond either end of the table, and the message must name the number
  // that was refused.
  EXPECT_DEATH(GetMotionFilteringParams(Device{11}),
               "Invalid parameter set in switch statement: 11");
  EXPECT_DEATH(GetMotionFilteringParams(Device{-1}),
               "Invalid parameter set in switch statement: -1");
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
