// Images as tiled detectors need them.

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Quadrant.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

// The string has one character for each quadrant, in the order of vlf_QUADRANT_ROLLS, so "0001" is
// the one turned by -90 degrees.
struct RollCase {
  float start, extent;
  const char* quadrants;
};

TEST(QuadrantTest, CoversARangeOfRolls) {
  // A quadrant spans 90 degrees, so a quarter of it is 22.5. Rolls 0 to 90 put 45 degrees into
  // each of two quadrants, hence "1001". Rolls 30 to 60 put only 15 into each; neither is enough,
  // and the tie goes to the first one, "1000".
  for (const auto& [start, extent, expected] :
       {RollCase{-180, 360, "1111"}, RollCase{-30, 60, "1000"},
        RollCase{50, 10, "0001"}, RollCase{40, 10, "1000"},
        RollCase{0, 0, "1000"}, RollCase{-90, 0, "0100"},
        RollCase{30, 30, "1000"}, RollCase{-180, 50, "0010"},
        RollCase{0, 90, "1001"}}) {
    std::string quadrants;
    for (const bool isOn : vlf_rollQuadrants(start, extent)) {
      quadrants += isOn ? '1' : '0';
    }
    EXPECT_EQ(quadrants, expected) << start << " " << extent;
  }
}

eim_ByteImage numberedImage(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    // Values are distinct for up to 26 pixels; then they wrap around in uint8, as 261 becomes 5.
    image.data[i] = static_cast<uint8>(10 * i + 1);
  }
  return image;
}

std::vector<int32> pixels(const eim_ByteImage& imageA) {
  return {imageA.begin(), imageA.end()};
}

TEST(QuadrantTest, TurnsImagesAndPlaces) {
  const eim_ByteImage image = numberedImage(3, 2);
  // The source has the rows 1 11 21 and 31 41 51. Turned clockwise it is 2 wide and 3 high, with
  // the rows 31 1, 41 11 and 51 21.
  const std::vector<int32> expected[] = {{1, 11, 21, 31, 41, 51},
                                         {31, 1, 41, 11, 51, 21},
                                         {51, 41, 31, 21, 11, 1},
                                         {21, 51, 11, 41, 1, 31}};
  for (int32 quadrant = 0; quadrant < vlf_QUADRANTS; ++quadrant) {
    SCOPED_TRACE(quadrant);
    eim_ByteImage turned;
    vlf_turnImage(image, quadrant, turned);
    EXPECT_EQ(pixels(turned), expected[quadrant]);
    // This rectangle holds just the pixel of value 21, as its right and lower ends are exclusive.
    // vlf_turnRect() takes the size before turning, while vlf_turnBack() below takes the size
    // after it.
    const ets_IntRect pixel = vlf_turnRect({2, 0, 3, 1}, quadrant, 3, 2);
    EXPECT_EQ(turned.pixel(pixel.vecMin.x, pixel.vecMin.y), 21);
    EXPECT_EQ(pixel.width() * pixel.height(), 1);
    const ets_Float2DVec middle =
        (ets_Float2DVec(pixel.vecMin) + ets_Float2DVec(pixel.vecMax)) * 0.5f;
    EXPECT_EQ(vlf_turnBack(middle, quadrant, turned.width(), turned.height()),
              ets_Float2DVec(2.5f, 0.5f));
  }
}

TEST(ScalingTest, InterpolatesFromTheCorner) {
  const eim_ByteImage image = numberedImage(4, 3);
  eim_ByteImage scaled;
  vlf_scale(image, vlf_SCALE_ONE, scaled);
  EXPECT_EQ(pixels(scaled), pixels(image));
  vlf_scale(image, 2 * vlf_SCALE_ONE, scaled);
  EXPECT_THAT(pixels(scaled), testing::ElementsAre(1, 21));
  vlf_scale(image, vlf_SCALE_ONE / 2, scaled);
  ASSERT_EQ(scaled.width(), 8);
  ASSERT_EQ(scaled.height(), 6);
  EXPECT_EQ(scaled.pixel(4, 2), image.pixel(2, 1));
  // Column 5 lies at 2.5 in the source, halfway between 21 and 31. Likewise row 3 lies at 1.5,
  // between 41 and 81.
  EXPECT_EQ(scaled.pixel(5, 0), 26);
  EXPECT_EQ(scaled.pixel(0, 3), 61);
  // Place 3.5, 2.5 is beyond the last pixel centre in both directions, so the corner pixel
  // repeats.
  EXPECT_EQ(scaled.pixel(7, 5), image.pixel(3, 2));
}

TEST(ScalingTest, RefusesToMakeGiants) {
  const eim_ByteImage image = numberedImage(100, 100);
  eim_ByteImage scaled;
  // A step of 256 asks for 25600 x 25600 pixels, more than the 2^28 allowed. A step of 0 counts as
  // 1 and asks for even more.
  for (const int64 step : {256, 0}) {
    EXPECT_THAT(errorOf([&] { vlf_scale(image, step, scaled); }),
                testing::EndsWith("makes the image too large"));
  }
}

TEST(ScalingTest, FillsOnlyThePart) {
  const eim_ByteImage image = numberedImage(9, 7);
  constexpr int64 kStep = vlf_SCALE_ONE * 7 / 10;
  eim_ByteImage whole, part;
  vlf_scale(image, kStep, whole);
  ASSERT_TRUE(vlf_sizeToScale(image, kStep, part));
  part.fill(0);
  // The scaled image is 12 x 10, so the right end of 99 also checks that the part is cut to the
  // image.
  const ets_IntRect rect(3, 2, 99, 5);
  vlf_scale(image, kStep, rect, part);
  for (int32 y = 0; y < part.height(); ++y) {
    for (int32 x = 0; x < part.width(); ++x) {
      EXPECT_EQ(part.pixel(x, y), rect.contains(x, y) ? whole.pixel(x, y) : 0);
    }
  }
}

TEST(ScalingTest, Halves) {
  eim_ByteImage image = numberedImage(5, 3);  // 1 11 21 31 41, 51 61 ...
  eim_halve(image);
  EXPECT_EQ(image.width(), 2);
  // 31 is the mean of 1, 11, 51 and 61, and 51 that of 21, 31, 71 and 81. The odd last column and
  // row drop out.
  EXPECT_THAT(pixels(image), testing::ElementsAre(31, 51));
}

}  // namespace

FACE_NAMESPACE_END
