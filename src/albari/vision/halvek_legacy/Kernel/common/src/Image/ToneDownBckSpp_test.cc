/*
 * Checks the fading around borders, rectangles and polygons, the choice of the tone, the refusals
 * and the stored forms. The fixture starts with the factor 0.5, so that expected values can be
 * worked out by hand. Polygon shapes are checked through distancesTo(), which turns faded pixels
 * back into distances. Other tests compare single pixels, or whole images where two ways of
 * calling must agree. Failures are recognized by parts of their messages, so changing a text in
 * the suppressor can break a test.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

ets_IntPolygon makePolygon(std::initializer_list<ets_Int2DVec> cornersA) {
  ets_IntPolygon polygon;
  for (const ets_Int2DVec& corner : cornersA) polygon.append(corner);
  return polygon;
}

// Sizing alone gives no defined pixels, so the fill has to follow.
template <typename Image>
Image makeEven(int32 widthA, int32 heightA, typename Image::value_type pixelA) {
  Image image;
  image.size(widthA, heightA);
  image.fill(pixelA);
  return image;
}

class ToneDownBckSppTest : public testing::Test {
 protected:
  ToneDownBckSppTest() { suppressor.toneDecFactor(0.5); }

  // How many pixels each pixel is away from what stays: of a white image with
  // black corners, 0.5 to the power of that is left.
  eim_FloatImage distancesTo(const ets_IntPolygon& polygonA, int32 widthA,
                             int32 heightA) {
    // The corners are black and give the tone, which is therefore 0. A white pixel at the distance
    // 3 becomes 0.5 ^ 3 = 0.125, and -log2 of that is 3 again. The corners themselves stay 0 and
    // come out as infinity, so callers have to skip them. At least one corner should be inside the
    // image, to give a sample.
    auto image = makeEven<eim_FloatImage>(widthA, heightA, 1);
    for (const ets_Int2DVec& corner : polygonA) {
      if (image.rect().contains(corner)) image.pixel(corner.x, corner.y) = 0;
    }
    // Stays set for the rest of the test.
    suppressor.pixelAvgType = eim_PIXEL_AVG_NODES;
    eim_FloatImage faded;
    suppressor.suppress(image, polygonA, faded);
    for (float& pixel : faded) pixel = -std::log2(pixel);
    return faded;
  }

  eim_ToneDownBckSpp suppressor;
};

TEST_F(ToneDownBckSppTest, FadesABorderTowardsTheToneInside) {
  auto image = makeEven<eim_ByteImage>(10, 10, 100);
  // Both pixels are outside the sampled ring, which begins at (2, 2), so the tone is 100. (0, 0)
  // keeps a quarter of its contrast and becomes 125, (1, 1) keeps half and becomes 150.
  image.pixel(0, 0) = image.pixel(1, 1) = 200;
  eim_ByteImage faded;
  suppressor.suppress(image, 2, faded);
  EXPECT_EQ(faded.pixel(0, 0), 125);
  EXPECT_EQ(faded.pixel(1, 1), 150);
  // One of the 16 pixels that give the tone, which becomes 105.
  image.pixel(2, 2) = 180;
  // The tone is (15 * 100 + 180) / 16 = 105. (0, 0) gets 0.75 * 105 + 0.25 * 200 = 128.75 and (9,
  // 5) gets 103.75; the expected bytes are without the fraction. (2, 2) is the first pixel inside
  // and stays.
  suppressor.suppress(image, 2);
  EXPECT_EQ(image.pixel(2, 2), 180);
  EXPECT_EQ(image.pixel(0, 0), 128);
  EXPECT_EQ(image.pixel(9, 5), 103);
}

TEST_F(ToneDownBckSppTest, KeepsEvenImagesWhateverTheBorder) {
  suppressor.toneDecFactor(0.8);
  // 0 fades nothing, and 100 is limited to 5, half the image. At 5 the ring inside is empty, so
  // the border gives the tone.
  for (const int32 width : {0, 1, 5, 100}) {
    auto image = makeEven<eim_ByteImage>(10, 10, 100);
    suppressor.suppress(image, width);
    EXPECT_THAT(image, Each(100)) << width;
    // Reaches over the left and the lower side of the image, so parts of the sampled outline are
    // clipped.
    suppressor.suppress(image, ets_IntRect(-3, 2, 7, 20), width);
    EXPECT_THAT(image, Each(100)) << width;
  }
}

TEST_F(ToneDownBckSppTest, FadesOutsideARectangleByItsDistance) {
  auto image = makeEven<eim_FloatImage>(9, 8, 1);
  // The inner rectangle's outline is (3, 2) to (5, 4); around it is the tone.
  for (int32 y = 1; y <= 5; ++y) {
    for (int32 x = 2; x <= 6; ++x) {
      // Black on the outline of the rectangle passed below, so the tone is 0 and a faded pixel is
      // just its weight times its old value.
      if (x == 2 || x == 6 || y == 1 || y == 5) image.pixel(x, y) = 0;
    }
  }
  eim_FloatImage faded;
  // The reach is log(0.1) / log(0.01) = 0.5 pixels, which sampleDistance() cuts to 0.
  suppressor.toneDecFactor(0.01);  // Samples the tone at the very outline.
  suppressor.suppress(image, ets_IntRect(2, 1, 6, 5), 1, faded);
  suppressor.toneDecFactor(0.5);
  for (int32 y = 0; y < 8; ++y) {
    for (int32 x = 0; x < 9; ++x) {
      // Counts as axisWeights() does, with the outline itself at 1: (0, 0) gets max(3, -5, 2, -4)
      // + 1 = 4.
      const int32 distance = std::max({3 - x, x - 5, 2 - y, y - 4}) + 1;
      const float expected = distance > 0
                                 ? image.pixel(x, y) * std::pow(0.01f, distance)
                                 : image.pixel(x, y);
      EXPECT_NEAR(faded.pixel(x, y), expected, 1e-6) << x << ", " << y;
    }
  }
}

TEST_F(ToneDownBckSppTest, FadesAllAroundAPolygon) {
  const ets_IntPolygon square =
      makePolygon({{3, 12}, {3, 16}, {6, 16}, {6, 12}});
  const eim_FloatImage distances = distancesTo(square, 9, 20);
  for (int32 y = 0; y < 20; ++y) {
    for (int32 x = 0; x < 9; ++x) {
      // Infinite, see distancesTo().
      if ((x == 3 || x == 6) && (y == 12 || y == 16)) continue;
      // Beyond a corner the larger of the two distances counts, because the regions meet on the
      // diagonal: (0, 10) is 3 columns and 2 rows away and gets 3.
      EXPECT_FLOAT_EQ(distances.pixel(x, y),
                      std::max({3 - x, x - 6, 12 - y, y - 16, 0}))
          << x << ", " << y;
    }
  }
}

TEST_F(ToneDownBckSppTest, FadesBesideLeaningEdges) {
  // Partly outside the image.
  const ets_IntPolygon diamond =
      makePolygon({{10, 4}, {22, 16}, {10, 28}, {-2, 16}});
  // Only the corner (10, 4) is inside the 20 x 25 pixels. It alone gives the tone, and it alone is
  // infinite below.
  const eim_FloatImage distances = distancesTo(diamond, 20, 25);
  for (int32 y = 0; y < 25; ++y) {
    for (int32 x = 0; x < 20; ++x) {
      if (x == 10 && y == 4) continue;
      // The distance at a right angle to the nearest edge: for (0, 0) it is (10 + 16 - 12) / 1.414
      // = 9.9.
      const double expected =
          std::max(0.0, (std::abs(x - 10) + std::abs(y - 16) - 12) / M_SQRT2);
      // The wide tolerance has room for the shortened steps in fadeRow(). Pixels inside or on an
      // edge get no such room, as they must not fade at all.
      EXPECT_NEAR(distances.pixel(x, y), expected, 1) << x << ", " << y;
      if (expected == 0) {
        EXPECT_NEAR(distances.pixel(x, y), 0, 1e-6) << x << ", " << y;
      }
    }
  }
}

TEST_F(ToneDownBckSppTest, RefusesOutlinesThatWouldTakeMinutes) {
  ets_IntPolygon outline;
  // x moves on by 7 modulo 101, so neighbouring corners differ and cornersOf() drops none of the
  // 20000.
  for (int32 i = 0; i < 20000; ++i) outline.append({i * 7 % 101, i * i % 97});
  auto image = makeEven<eim_ByteImage>(20, 20, 9);
  EXPECT_THAT(errorOf([&] { suppressor.suppress(image, outline); }),
              HasSubstr("corners is too long"));
}

TEST_F(ToneDownBckSppTest, TakesPolygonsInBothDirections) {
  eim_ByteImage image(20, 20);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    // Keeps the low 8 bits of the square, an uneven pattern in which a wrongly faded pixel shows.
    image.data[i] = static_cast<uint8>(i * i);
  }
  eim_ByteImage clockwise, anticlockwise;
  // (15, 7) twice in a row and the closing (5, 4) are dropped. The rest has a positive area and is
  // reversed, which gives exactly the list of the second call. So the edges are also handled in
  // the same order, and the results can be compared without tolerance.
  suppressor.suppress(
      image, makePolygon({{5, 4}, {15, 7}, {15, 7}, {12, 14}, {4, 13}, {5, 4}}),
      clockwise);
  suppressor.suppress(image, makePolygon({{4, 13}, {12, 14}, {15, 7}, {5, 4}}),
                      anticlockwise);
  EXPECT_EQ(pixelsOf(clockwise), pixelsOf(anticlockwise));
  EXPECT_NE(pixelsOf(clockwise), pixelsOf(image));
  // In place the result must be the same, which holds only as long as the edges read from a copy.
  // This comes last because it overwrites the source.
  suppressor.suppress(image, makePolygon({{4, 13}, {12, 14}, {15, 7}, {5, 4}}));
  EXPECT_EQ(pixelsOf(clockwise), pixelsOf(image));
}

TEST_F(ToneDownBckSppTest, TakesTheToneFromTheBackgroundOrFromTheCorners) {
  // Background pixels have faded after 3.3 pixels.
  auto image = makeEven<eim_ByteImage>(21, 21, 100);
  for (const int32 x : {5, 15}) {
    for (const int32 y : {5, 15}) {
      image.pixel(x, y) = 0;
      // Puts a sample next to each corner in both directions, since it depends on the order of the
      // corners which of its two edges ends there. With the reach 3.3 the one for (5, 5) is at (5,
      // 1.7) and is read from row 1.
      image.pixel(x, y < 10 ? 1 : 18) = image.pixel(x < 10 ? 1 : 18, y) = 60;
    }
  }
  const ets_IntPolygon square =
      makePolygon({{5, 5}, {15, 5}, {15, 15}, {5, 15}});
  eim_ByteImage faded;
  // With 0, each pixel beyond an edge takes the bare tone, here the 0 of the corners.
  suppressor.toneDecFactor(0);
  suppressor.pixelAvgType = eim_PIXEL_AVG_NODES;
  suppressor.suppress(image, square, faded);
  EXPECT_EQ(faded.pixel(0, 0), 0);
  EXPECT_EQ(faded.pixel(10, 10), 100);
  suppressor.toneDecFactor(0.5);
  suppressor.pixelAvgType = eim_PIXEL_AVG_BACKGROUND;
  suppressor.suppress(image, square, faded);
  // The samples give the tone 60. The pixel is 5 away and keeps 1/32 of its contrast: 60 + 40 / 32
  // = 61.25.
  EXPECT_EQ(faded.pixel(0, 0), 61);
  suppressor.pixelAvgType = static_cast<eim_PixelAvgType>(2);
  EXPECT_THAT(errorOf([&] { suppressor.suppress(image, square, faded); }),
              HasSubstr("undefined pixel average type"));
}

TEST_F(ToneDownBckSppTest, OnlyCopiesWhereNothingFades) {
  const auto image = makeImage<eim_ByteImage>(4, {1, 2, 3, 4, 5, 6, 7, 8,  //
                                                  9, 8, 7, 6, 5, 4, 3, 2});
  eim_ByteImage copy;
  // Two corners enclose nothing. The calls after it have proper regions, but the factor 1.
  suppressor.suppress(image, makePolygon({{1, 1}, {2, 2}}), copy);
  EXPECT_EQ(pixelsOf(copy), pixelsOf(image));
  suppressor.toneDecFactor(1);
  suppressor.suppress(image, 1, copy);
  EXPECT_EQ(pixelsOf(copy), pixelsOf(image));
  suppressor.suppress(image, ets_IntRect(0, 0, 4, 4), 1, copy);
  EXPECT_EQ(pixelsOf(copy), pixelsOf(image));
  suppressor.suppress(image, makePolygon({{1, 1}, {2, 1}, {2, 2}}), copy);
  EXPECT_EQ(pixelsOf(copy), pixelsOf(image));
}

TEST_F(ToneDownBckSppTest, RefusesFactorsThatAreNoShare) {
  // NaN passes neither comparison and has to be refused like the numbers out of range.
  for (const double factor : {-0.1, 1.1, std::nan("")}) {
    EXPECT_THAT(errorOf([&] { suppressor.toneDecFactor(factor); }),
                HasSubstr("is not between 0 and 1"));
  }
  // Through the base class the getter is still the one that raises.
  const eim_BackgrSuppr& interface = suppressor;
  EXPECT_THAT(errorOf([&] { interface.toneDecFactor(); }),
              HasSubstr("double eim_BackgrSuppr::toneDecFactor(): not "
                        "implemented"));
}

TEST_F(ToneDownBckSppTest, RefusesImagesWithoutTones) {
  const auto image = makeEven<eim_ByteImage>(4, 4, 9);
  // Keeps its type when the byte image is assigned to it, so the suppressor finds no tones in the
  // target although the source has them.
  eim_IntImage out;
  EXPECT_THAT(errorOf([&] { suppressor.suppress(image, 1, out); }),
              HasSubstr("borderDistanceA ) const: unsupported image type "
                        "\"IntImage\""));
  EXPECT_THAT(
      errorOf([&] { suppressor.suppress(image, image.rect(), 1, out); }),
      HasSubstr("distanceA ) const: unsupported image type"));
  const ets_IntPolygon triangle = makePolygon({{1, 1}, {2, 1}, {2, 2}});
  EXPECT_THAT(errorOf([&] { suppressor.suppress(image, triangle, out); }),
              HasSubstr("ets_IntPolygon& ): image type \"IntImage\" not"));
  // Has no pixels, yet raises: the type is checked before the early return for empty images.
  eim_FloatImage floatImage;
  EXPECT_THAT(errorOf([&] { suppressor.suppress(floatImage, triangle); }),
              HasSubstr("image type \"FloatImage\" not supported"));
}

TEST_F(ToneDownBckSppTest, KeepsItsSettingsInBothForms) {
  suppressor.pixelAvgType = eim_PIXEL_AVG_NODES;
  const std::string text = written<ebs_Object>(suppressor);
  EXPECT_EQ(text,
            "eim_ToneDownBckSpp 1.00 tone decrease factor per pixel = 0.5\n"
            "pixel average type = PixelAvgNodes\n");
  // Compares what was read by writing it as text again, so both forms must bring back both
  // settings.
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    ebs_ObjectRef copy;
    readFrom(written<ebs_Object>(suppressor, ioType), copy, ioType);
    EXPECT_EQ(written(copy.object<ebs_Object>()), text);
  }
}

TEST_F(ToneDownBckSppTest, RefusesUnknownAveragesWhenRead) {
  eim_ToneDownBckSpp other;
  other.pixelAvgType = static_cast<eim_PixelAvgType>(2);
  // Writing lets the undefined value through in binary form; reading refuses it.
  const std::string data = written<ebs_Object>(other, esm_IO_BINARY);
  EXPECT_THAT(
      errorOf([&] { readFrom<ebs_Object>(data, suppressor, esm_IO_BINARY); }),
      HasSubstr("undefined pixel average type"));
  // The fixture's setting has survived, as read() assigns the type only after both fields have
  // been read.
  EXPECT_EQ(suppressor.pixelAvgType, eim_PIXEL_AVG_BACKGROUND);
}

TEST_F(ToneDownBckSppTest, ReadsOldTextsWithoutASuppressor) {
  suppressor.pixelAvgType = eim_PIXEL_AVG_BACKGROUND;
  // An object of another class where the suppressor is expected is what read() takes for the old
  // format.
  const eim_ByteImage other;
  const std::string text = written<ebs_Object>(other);
  esm_InMemStream in(text.data(), text.size(), esm_IO_TEXT);
  EXPECT_THAT(warningsOf([&] { in >> static_cast<ebs_Object&>(suppressor); }),
              HasSubstr("old format detected"));
  EXPECT_EQ(suppressor.pixelAvgType, eim_PIXEL_AVG_BACKGROUND);
  eim_ByteImage next;
  in >> static_cast<ebs_Object&>(next);  // Nothing of it was read.

  // In binary form the same data raises instead of giving a warning.
  const std::string data = written<ebs_Object>(other, esm_IO_BINARY);
  EXPECT_THAT(
      errorOf([&] { readFrom<ebs_Object>(data, suppressor, esm_IO_BINARY); }),
      HasSubstr("old format detected"));
}

}  // namespace

FACE_NAMESPACE_END
