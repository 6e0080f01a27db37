/*
 * Checks sampling against means worked out by hand, in grey and in colour, inside the image and
 * beyond its border.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Sampling.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(SamplingTest, LooksBetweenPixels) {
  eim_ByteImage image(3, 3);
  image.fill(10);
  // One bright pixel among tens: halfway to a neighbour gives (50 + 10) / 2 = 30, and where four
  // pixels meet (50 + 3 * 10) / 4 = 20.
  image.pixel(1, 1) = 50;
  const struct {
    ets_Float2DVec place;
    float value;
  } kCases[] = {{{1.5f, 1.5f}, 50},  // The middle of that pixel.
                {{2, 1.5f}, 30},    {{2, 2}, 20},  {{0.5f, 0.5f}, 10},
                {{-99, 1.5f}, 10},  {{99, 99}, 10}};
  for (const auto& c : kCases) {
    // The border needs the tolerance: x = -99 is moved to 0.51, where the bright pixel still has a
    // share of 0.01, so the result is 10.4.
    EXPECT_NEAR(vtp_floatPixel(image, c.place), c.value, 1) << c.place.x;
    EXPECT_NEAR(vtp_rgbVec(image, c.place).y, c.value, 1) << c.place.x;
  }
  EXPECT_EQ(vtp_floatPixel(eim_ByteImage(1, 1), {0.5f, 0.5f}), 0);
}

TEST(SamplingTest, TakesTheMeanOfColours) {
  eim_RGBByteImage image;
  image.size(2, 2);
  image.fill(ebs_RGBByte(30, 60, 90));
  EXPECT_NEAR(vtp_floatPixel(image, {1, 1}), 60, 0.1);
  EXPECT_NEAR(vtp_rgbVec(image, {1, 1}).z, 90, 0.1);
  EXPECT_THAT(errorOf([] { vtp_rgbVec(eim_FloatImage(), {}); }),
              testing::HasSubstr("eim_ByteImage or eim_RGBByteImage required"));
}

}  // namespace

FACE_NAMESPACE_END
