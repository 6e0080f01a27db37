/*
 * Pins the default options to exact values: the optimization options by their serialized bytes,
 * the face tracker's by single fields. One test body runs for each device in a table, and the
 * other tests cover the log message, the round trip of stored options and the landmark list. The
 * bytes hold only fields that were set, so one more setter in the defaults makes the device tests
 * fail.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"

#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct DeviceCase {
  const char* name;
  eis::Device device;
  // Compared as a C string, which ends at the first zero byte, so no expected value may contain
  // one.
  const char* bytes;  // Two bytes of tag come before each value.
};

class DeviceTest : public testing::TestWithParam<DeviceCase> {};

TEST_P(DeviceTest, SetsOnlyWhatDiffersFromTheDefaults) {
  KalmetOptimizationOptions options;
  // Anything but the default 5 will do here: it must be gone afterwards, which shows that old
  // contents are cleared and not merged.
  options.set_face_stableness_weight(7);
  KalmetDefaultOptions(&options, GetParam().device);
  EXPECT_EQ(options.SerializeAsString(), GetParam().bytes);
  EXPECT_EQ(options.face_stableness_weight(), 5);
}

INSTANTIATE_TEST_SUITE_P(
    KalmetOptions, DeviceTest,
    testing::Values(DeviceCase{"Faces", eis::kOldSelfieDevice, "\xD8\x02\x1E"},
                    DeviceCase{"GyroOnly", eis::kSelfieDevice,
                               "\xD8\x02\x1E\x98\x06\x01"},
                    DeviceCase{"Unknown", eis::kGyroDevice, "\xD8\x02\x1E"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(KalmetOptionsTest, SayWhenADeviceIsUnknown) {
  const base::LogCapture log;
  KalmetOptimizationOptions options;
  KalmetDefaultOptions(&options, eis::kSelfieDevice);
  EXPECT_THAT(log.Infos(), IsEmpty());
  KalmetDefaultOptions(&options, eis::kGyroDevice);
  EXPECT_THAT(log.Infos(), ElementsAre("Using default optmization options for "
                                       "Varek NFOV camera."));
}

// Options may come from an older or newer program.
TEST(KalmetOptionsTest, KeepFieldsWithoutEffectAndUnknownOnes) {
  // Field 9 = 1.0f, field 84 = false, and field 100 = 5, which has no name.
  const std::string bytes("\x4D\0\0\x80\x3F\xA0\x05\0\xA0\x06\x05", 11);
  KalmetOptimizationOptions options;
  ASSERT_TRUE(options.ParseFromString(bytes));
  EXPECT_EQ(options.field_9(), 1);
  EXPECT_FALSE(options.field_84());
  // The false that was set explicitly must come back too, so presence counts and not just the
  // value.
  EXPECT_EQ(options.SerializeAsString(), bytes);
}

TEST(KalmetOptionsTest, FollowNineLandmarksOfLargeFaces) {
  lib_face::FaceTrackerOptions options;
  KalmetDefaultFaceTrackerOptions(&options);
  EXPECT_THAT(options.landmark_ids(),
              ElementsAre(221, 227, 223, 225, 0, 1, 9, 43, 44));
  // 0.2f widened to double is about 0.200000003, so a plain 0.2 would not compare equal.
  EXPECT_EQ(options.min_face_size_ratio(), double{0.2f});
  EXPECT_EQ(options.max_image_size(), 640);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
