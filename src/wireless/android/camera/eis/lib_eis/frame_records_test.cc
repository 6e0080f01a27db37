/*
 * Pins down where a late frame becomes a pause, for usual intervals from 16 to 300 ms.
 */
#include "wireless/android/camera/eis/lib_eis/frame_records.h"

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

TEST(FrameRecordsTest, ALostFrameIsNoPause) {
  constexpr int64_t kMs = 1000000;
  for (const int64_t interval_ms : {16, 33, 66, 133, 200, 300}) {
    // One lost frame doubles the interval, which stays below the factor of 2.5: 600 ms after 300
    // ms compares 120 with 150.
    EXPECT_FALSE(IsPause(2 * interval_ms * kMs, interval_ms * kMs));
    EXPECT_TRUE(IsPause(900 * kMs, interval_ms * kMs));
  }
  EXPECT_TRUE(IsPause(200 * kMs, 33 * kMs));
  EXPECT_FALSE(IsPause(33 * kMs, 900 * kMs));
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
