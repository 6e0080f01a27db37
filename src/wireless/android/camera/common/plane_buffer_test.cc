/*
 * Checks that PlaneBuffer gives Halide the extents of a plane and that writes through the buffer
 * land in the plane's own pixels.
 */
#include "wireless/android/camera/common/plane_buffer.h"

#include <cstdint>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

TEST(PlaneBufferTest, ShowsAPartOfAPlane) {
  Plane<uint8_t, 1> whole(9, 7), part;
  ASSERT_TRUE(whole.SubPlane(3, 2, 5, 4, &part));
  Halide::Runtime::Buffer<uint8_t> buffer = PlaneBuffer(part);
  ASSERT_EQ(buffer.dimensions(), 2);
  EXPECT_EQ(buffer.width(), 5);
  EXPECT_EQ(buffer.height(), 4);
  // The part starts at (3, 2), so its pixel (4, 3) is pixel (7, 5) of the whole.
  buffer(4, 3) = 77;
  EXPECT_EQ(whole.At(7, 5), 77);
}

TEST(PlaneBufferTest, ShowsChannelsAsThirdDimension) {
  Plane<float, 4> plane(3, 2);
  Halide::Runtime::Buffer<float> buffer = PlaneBuffer(plane);
  ASSERT_EQ(buffer.dimensions(), 3);
  EXPECT_EQ(buffer.channels(), 4);
  buffer(2, 1, 3) = 0.5f;
  EXPECT_EQ(plane.At(2, 1)[3], 0.5f);
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
