/*
 * Wraps each kind of buffer in an ImageBufferPtr and checks its type, size, stride and data. Where
 * a kind lacks one of these, a LogCapture confirms that the substitute value comes with exactly
 * the expected error.
 */
#include "wireless/android/camera/orthane/lib_orthane/image_buffer_ptr.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::Plane;
using common::Vector2_32i;
using testing::ElementsAre;
using BufferType = ImageBufferPtr::BufferType;

// Uses a part of a larger plane, so that size and stride differ: the part is 7 pixels wide, but
// its rows are still 12 apart.
template <int C>
void ExpectPlane(BufferType type) {
  Plane<uint8_t, C> whole(12, 10);
  Plane<uint8_t, C> part;
  ASSERT_TRUE(whole.SubPlane(3, 2, 7, 5, &part));
  const ImageBufferPtr image(&part);
  EXPECT_EQ(image.Type(), type);
  EXPECT_EQ(image.Size(), (Vector2_32i{7, 5}));
  EXPECT_EQ(image.Stride(), 12);
  // The part begins at column 3 of row 2, and a pixel takes C bytes, so RGB data begins 9 bytes
  // into that row.
  EXPECT_EQ(image.Data(), whole.Row(2) + 3 * C);
  // The pointer leads to the caller's own object, not to a copy.
  EXPECT_EQ(image.Get<std::remove_reference_t<decltype(part)>>(), &part);
}

TEST(ImageBufferPtrTest, KnowsPlanes) {
  ExpectPlane<1>(BufferType::PLANE);
  ExpectPlane<3>(BufferType::RGB8);
  ExpectPlane<4>(BufferType::RGBA8);
}

// The stride is larger than the width, so a mix-up of the two would show.
class FakeHardwareBuffer : public HardwareBuffer {
  Vector2_32i Size() const override { return {640, 480}; }
  int32_t Stride() const override { return 704; }
};

TEST(ImageBufferPtrTest, DoesNotOpenHardwareBuffers) {
  FakeHardwareBuffer buffer;
  const ImageBufferPtr image(static_cast<HardwareBuffer*>(&buffer));
  EXPECT_EQ(image.Type(), BufferType::HARDWARE_BUFFER);
  EXPECT_EQ(image.Size(), (Vector2_32i{640, 480}));
  EXPECT_EQ(image.Stride(), 704);
  // Begins after the queries that succeed, so only what Data() logs is compared.
  base::LogCapture log;
  EXPECT_EQ(image.Data(), nullptr);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Invalid raw pointer request for HardwareBuffer image."));
}

TEST(ImageBufferPtrTest, KnowsNoStrideOfYuv) {
  uint8_t pixels[6] = {};
  YuvImage yuv{pixels, 2, 2};
  const ImageBufferPtr image(&yuv);
  EXPECT_EQ(image.Type(), BufferType::YUV);
  EXPECT_EQ(image.Size(), (Vector2_32i{2, 2}));
  EXPECT_EQ(image.Data(), pixels);
  base::LogCapture log;
  EXPECT_EQ(image.Stride(), -1);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Invalid stride request for YUV image."));
}

TEST(ImageBufferPtrTest, ReportsThatThereIsNone) {
  for (const ImageBufferPtr& image :
       {ImageBufferPtr(), ImageBufferPtr(static_cast<YuvImage*>(nullptr))}) {
    // A new capture for each round keeps the errors of the first out of the second.
    base::LogCapture log;
    EXPECT_EQ(image.Type(), BufferType::EMPTY);
    EXPECT_EQ(image.Size(), (Vector2_32i{-1, -1}));
    EXPECT_EQ(image.Stride(), -1);
    EXPECT_EQ(image.Data(), nullptr);
    // One error each from Size(), Stride() and Data(); Type() treats the empty state as a normal
    // answer and logs nothing.
    EXPECT_THAT(log.Errors(), ElementsAre("Invalid buffer.", "Invalid buffer.",
                                          "Invalid buffer."));
  }
}

TEST(ImageBufferPtrDeathTest, GivesNoBufferOfAnotherKind) {
  Plane<uint8_t, 4> rgba(4, 4);
  const ImageBufferPtr image(&rgba);
  // The extra parentheses keep the macro from splitting its arguments at the comma between the
  // template arguments.
  EXPECT_DEATH((image.Get<Plane<uint8_t, 3>>()), "Invalid access.");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
