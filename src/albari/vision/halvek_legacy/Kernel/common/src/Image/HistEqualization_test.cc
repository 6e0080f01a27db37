/*
 * Checks histogram equalization on images small enough to work out by hand, and on a large
 * star-shaped outline against a plain count of its pixels. The expected values follow one rule:
 * count the region's pixels that are no brighter, multiply by 255, divide by the number of pixels
 * in the region and drop the fraction. The fixture supplies a one-row image and a result that the
 * calls overwrite. The last tests cover the image types that are refused and the way through a
 * data stream.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"

#include <gmock/gmock.h>

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

ets_FloatPolygon makePolygon(std::initializer_list<ets_Float2DVec> cornersA) {
  ets_FloatPolygon polygon;
  for (const ets_Float2DVec& corner : cornersA) polygon.append(corner);
  return polygon;
}

class HistEqualizationTest : public testing::Test {
 protected:
  const eim_HistEqualization equalization{};
  const eim_ByteImage image = makeImage<eim_ByteImage>(4, {10, 20, 30, 40});
  eim_ByteImage result;
};

// With four pixels, 10 has one that is no brighter, itself, and becomes 1 * 255 / 4 = 63. In the
// second image three of four pixels are 0, so that even 0 becomes 3 * 255 / 4 = 191.
TEST_F(HistEqualizationTest, GivesEachValueTheShareOfPixelsThatAreNoBrighter) {
  equalization.equalize(image, result);
  EXPECT_THAT(result, ElementsAre(63, 127, 191, 255));
  result = makeImage<eim_ByteImage>(2, {0, 0, 0, 255});
  // Source and target are the same image here, so the counting must be over before the first pixel
  // changes.
  equalization.equalize(result, result);
  EXPECT_THAT(result, ElementsAre(191, 191, 191, 255));
}

TEST_F(HistEqualizationTest, LearnsFromARectangleAndChangesAllPixels) {
  // The right edge is exclusive: only 20 and 30 count. 10 has none below it and becomes 0, 20
  // becomes 1 * 255 / 2 = 127, and 40, brighter than both, becomes 255.
  equalization.equalize(image, ets_IntRect(1, 0, 3, 1), result);
  EXPECT_THAT(result, ElementsAre(0, 127, 255, 255));
  // A rectangle that reaches beyond the image is cut to it, which gives the same result as no
  // rectangle.
  equalization.equalize(image, ets_IntRect(-5, -5, 9, 9), result);
  EXPECT_THAT(result, ElementsAre(63, 127, 191, 255));
}

TEST_F(HistEqualizationTest, OnlyCopiesWithoutARegion) {
  // One rectangle has no width, one begins just right of the last column, and one ends above the
  // first row. Their left edges differ, so the printed x tells which one failed.
  for (const ets_IntRect& rect :
       {ets_IntRect(1, 0, 1, 1), ets_IntRect(4, 0, 9, 1),
        ets_IntRect(0, -3, 4, 0)}) {
    equalization.equalize(image, rect, result);
    EXPECT_THAT(result, ElementsAre(10, 20, 30, 40)) << rect.vecMin.x;
  }
  // Two corners enclose no area.
  equalization.equalize(image, makePolygon({{0, 0}, {4, 4}}), result);
  EXPECT_THAT(result, ElementsAre(10, 20, 30, 40));
}

// A star of thousands of corners, whose edges cross each row many times.
TEST_F(HistEqualizationTest, FindsTheInsideOfLongOutlines) {
  eim_ByteImage photo(200, 150);
  // 251 is prime, so the steps of 7 run through all values from 0 to 250 before they repeat.
  for (int32 i = 0; i < photo.pixelCount(); ++i) {
    photo.data[i] = static_cast<uint8>(i * 7 % 251);
  }
  ets_FloatPolygon star;
  for (int32 i = 0; i < 3000; ++i) {
    const float angle = static_cast<float>(i) * 6.2831853f / 3000;
    // Corners alternate between two radii around (100, 75). The long spikes reach above and below
    // the 150 rows, so the outline must also be cut to the image.
    const float radius = i % 2 == 0 ? 90.f : 40.f;
    star.append(
        {100 + radius * std::cos(angle), 75 + radius * std::sin(angle)});
  }
  int32 inside = 0, darker = 0;
  for (int32 y = 0; y < 150; ++y) {
    for (int32 x = 0; x < 200; ++x) {
      if (!star.contains(static_cast<float>(x), static_cast<float>(y)))
        continue;
      ++inside;
      // Pixel 0 has the value 0, so this counts the zeros inside the star. The pixel itself lies
      // outside, but is mapped by the same table.
      if (photo.pixel(x, y) <= photo.data[0]) ++darker;
    }
  }
  // Stops before the division below if the star is almost empty.
  ASSERT_GT(inside, 1000);
  equalization.equalize(photo, star, result);
  EXPECT_EQ(result.data[0], darker * 255 / inside);
}

TEST_F(HistEqualizationTest, LearnsFromThePixelsInsideAPolygon) {
  const auto square = makeImage<eim_ByteImage>(3, {10, 20, 30,  //
                                                   40, 50, 60,  //
                                                   70, 80, 90});
  // The upper left half.
  equalization.equalize(
      square, makePolygon({{-0.5f, -0.5f}, {3, -0.5f}, {-0.5f, 3}}), result);
  // The slanted edge is x + y = 2.5, so the six pixels 10, 20, 30, 40, 50 and 70 count. 60 is not
  // among them but has five that are no brighter: 5 * 255 / 6 = 212.
  EXPECT_THAT(result, ElementsAre(42, 85, 127, 170, 212, 212, 255, 255, 255));
  equalization.equalize(
      square, makePolygon({{0.2f, 0.2f}, {0.8f, 0.2f}, {0.5f, 0.8f}}), result);
  // This triangle fits between the pixel positions 0 and 1 and so holds no pixel, though it has an
  // area.
  EXPECT_THAT(result, testing::Each(0));
}

TEST_F(HistEqualizationTest, TakesByteImagesOnly) {
  const eim_FloatImage floatImage;
  EXPECT_THAT(errorOf([&] { equalization.equalize(floatImage, result); }),
              HasSubstr("eim_HistEqualization::equalize( const eim_Image&, "
                        "eim_Image& ): image type \"FloatImage\" not "
                        "supported"));
  EXPECT_TRUE(equalization.supports(image.classId(), result.classId()));
  EXPECT_FALSE(equalization.supports(image.classId(), floatImage.classId()));
}

TEST_F(HistEqualizationTest, IsATransformThatDataFilesCanName) {
  ebs_ObjectRef transform;
  // Goes through the base class, as a reader does that learns the class from the data.
  readFrom(written<ebs_Object>(equalization), transform);
  const ebs_ObjectRef equalized =
      transform.object<eim_ImageTrafo>().process(image);
  EXPECT_THAT(equalized.object<eim_ByteImage>(),
              ElementsAre(63, 127, 191, 255));
  EXPECT_THAT(
      errorOf([&] { readFrom("eim_HistEqualization 1.01\n", transform); }),
      HasSubstr("newer"));
}

}  // namespace

FACE_NAMESPACE_END
