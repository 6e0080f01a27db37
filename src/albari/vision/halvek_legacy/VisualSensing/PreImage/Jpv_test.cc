/*
 * Checks the codec for grey and colour images: the bytes it gives, how far decoded pixels may
 * drift and what it refuses. Planes are the bytes below the Huffman layer. planesOf() takes that
 * layer off and decodedPlanes() puts it on again before decoding, so that tests can look at the
 * planes or change them. Both need the same quality for a round trip, as it is not taken from the
 * data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Jpv.h"

#include <gmock/gmock.h>

#include <cmath>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/Huffman.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

// Light from the upper left, and a spot.
eim_ByteImage makePicture(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  for (int32 y = 0; y < heightA; ++y) {
    for (int32 x = 0; x < widthA; ++x) {
      const float spot =
          std::exp(-((x - 9) * (x - 9) + (y - 12) * (y - 12)) / 30.f);
      // In the sizes used here, up to 32 x 24, at least 200 - 31 - 46 - 60 = 63 is left, so the
      // value fits in a byte.
      image.pixel(x, y) = static_cast<uint8>(200 - x - 2 * y - 60 * spot);
    }
  }
  return image;
}

int32 maxDifference(const eim_ByteImage& aA, const eim_ByteImage& bA) {
  int32 difference =
      aA.width() == bA.width() && aA.height() == bA.height() ? 0 : 999;
  for (int32 i = 0; difference < 999 && i < aA.pixelCount(); ++i) {
    difference = std::max(difference, std::abs(aA.data[i] - bA.data[i]));
  }
  return difference;
}

std::vector<uint8> planesOf(const eim_ByteImage& imageA,
                            const vpi_JpvQuality& qualityA = {}) {
  ebs_ByteArr data, planes;
  vpi_jpvEncode(imageA, qualityA, data);
  vpi_huffmanDecode(data, planes);
  return {planes.begin(), planes.end()};
}

eim_ByteImage decodedPlanes(const std::vector<uint8>& planesA,
                            const vpi_JpvQuality& qualityA = {}) {
  ebs_ByteArr planes, data;
  for (const uint8 byte : planesA) planes.append(byte);
  // Packing the planes afresh gives changed ones a valid Huffman layer, so that an error comes
  // from decoding the planes themselves.
  vpi_huffmanEncode(planes, data);
  eim_ByteImage image;
  vpi_jpvDecode(data, qualityA, image);
  return image;
}

TEST(JpvTest, GivesWhatFilesHold) {
  eim_ByteImage image(16, 8);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    image.data[i] = i % 16 < 8 ? 200 : 100;
  }
  const std::vector<uint8> planes = planesOf(image);
  // The first eight bytes are the width of 16 and the height of 8, each in four bytes with the
  // lowest first.
  EXPECT_THAT(planes, testing::ElementsAre(0x10, 0, 0, 0, 8, 0, 0, 0,  //
                                           0x80, 0x7f, 0xdc,           //
                                           0x80, 0x7f, 0x2e));
  // Each half is flat, and the default quality brings both values back without loss.
  EXPECT_EQ(maxDifference(decodedPlanes(planes), image), 0);
}

// Its light rises by 10 a column, and ever faster from row to row. Files hold
// the vertical frequencies first, the last one in front.
TEST(JpvTest, GivesTheFrequenciesInTheOrderOfFiles) {
  eim_ByteImage image(8, 8);
  for (int32 i = 0; i < 64; ++i) {
    // The brightest pixel is 80 + 70 + 2 * 49 = 248, which still fits in a byte.
    image.data[i] =
        static_cast<uint8>(80 + 10 * (i % 8) + 2 * (i / 8) * (i / 8));
  }
  EXPECT_THAT(
      planesOf(image),
      testing::ElementsAre(8, 0, 0, 0, 8, 0, 0, 0, 0x80, 0x64,              //
                           0x81, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x7f,  //
                           0x80, 0x80, 0x80, 0x80, 0x7f, 0x82, 0x80, 0x80,  //
                           0x80, 0x80, 0x7c, 0x80, 0x80, 0x7b, 0x91, 0x80,  //
                           0x80, 0x43, 0x2b, 0x9c));
}

struct SizeCase {
  const char* name;
  int32 width, height;
};

class JpvSizeTest : public testing::TestWithParam<SizeCase> {};

TEST_P(JpvSizeTest, KeepsPicturesOfAnySize) {
  const eim_ByteImage image = makePicture(GetParam().width, GetParam().height);
  ebs_ByteArr data;
  eim_ByteImage decoded;
  vpi_jpvEncode(image, {}, data);
  vpi_jpvDecode(data, {}, decoded);
  // Images without pixels have no difference to measure, but a wrong size gives 999 and fails here
  // as well.
  EXPECT_LE(maxDifference(decoded, image), 12);

  eim_UVByteImage colors(image.width(), image.height());
  for (int32 i = 0; i < colors.pixelCount(); ++i) {
    // One channel rises where the other falls, so mixing them up would show.
    colors.data[i] = {image.data[i], static_cast<uint8>(255 - image.data[i])};
  }
  eim_UVByteImage decodedColors;
  vpi_jpvEncode(colors, {}, data);
  vpi_jpvDecode(data, {}, decodedColors);
  // The loop below indexes the decoded image by the pixel count of the other, so a wrong size has
  // to end the test here.
  ASSERT_EQ(decodedColors.width(), image.width());
  ASSERT_EQ(decodedColors.height(), image.height());
  for (int32 i = 0; i < colors.pixelCount(); ++i) {
    EXPECT_NEAR(decodedColors.data[i].u, colors.data[i].u, 12);
    EXPECT_NEAR(decodedColors.data[i].v, colors.data[i].v, 12);
  }
}

INSTANTIATE_TEST_SUITE_P(
    Jpv, JpvSizeTest,
    testing::Values(SizeCase{"Whole", 32, 24}, SizeCase{"Odd", 21, 19},
                    SizeCase{"Pixel", 1, 1}, SizeCase{"NoWidth", 0, 3},
                    SizeCase{"NoHeight", 3, 0}),
    [](const auto& info) { return std::string(info.param.name); });

// As in the sky. From block to block, its light changes by less than a step.
TEST(JpvTest, KeepsSlowChangesInLargePictures) {
  eim_ByteImage image(640, 480);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    // Row 0 has 60 and row 479 has 60 + 149 = 209, so eight rows add just 2.5. Errors that summed
    // up on the way down would soon go past the limit of 2.
    image.data[i] = static_cast<uint8>(60 + i / 640 * 5 / 16);
  }
  EXPECT_LE(maxDifference(decodedPlanes(planesOf(image)), image), 2);
}

// Fine patterns vanish outside the ellipse only.
TEST(JpvTest, KeepsTheMiddleBetter) {
  vpi_JpvQuality quality;
  quality.radius = 50;
  quality.outDownExp = 5;
  eim_ByteImage image(64, 64);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    // The width is even, so these are upright stripes: 148 in even columns and 108 in odd ones.
    // Where they vanish, their mean of 128 is left.
    image.data[i] = static_cast<uint8>(128 + (i % 2 == 0 ? 20 : -20));
  }
  const eim_ByteImage decoded =
      decodedPlanes(planesOf(image, quality), quality);
  EXPECT_NEAR(decoded.pixel(32, 32), 148, 6);
  EXPECT_NEAR(decoded.pixel(33, 32), 108, 6);
  EXPECT_NEAR(decoded.pixel(2, 2), 128, 6);
  EXPECT_NEAR(decoded.pixel(3, 2), 128, 6);
}

TEST(JpvTest, RefusesQualitiesThatLeaveNoSteps) {
  const eim_ByteImage image = makePicture(8, 8);
  // The values are floor, factor and base. A NaN is neither above nor below a limit, so a check
  // that only asks whether a step is below it would let the last case pass.
  for (const vpi_JpvQuality quality :
       {vpi_JpvQuality{0, 7, 0}, vpi_JpvQuality{10, -7, 40},
        vpi_JpvQuality{std::nanf(""), 7, 40}}) {
    EXPECT_THAT(errorOf([&] { planesOf(image, quality); }),
                EndsWith("is too small"));
    // The planes are made with the default quality, so that only decoding can raise here.
    EXPECT_THAT(errorOf([&] { decodedPlanes(planesOf(image), quality); }),
                EndsWith("is too small"));
  }
  for (const int32 exponent : {-1, 16}) {
    EXPECT_THAT(errorOf([&] {
                  planesOf(image, {10, 7, 40, 100, exponent});
                }),
                EndsWith("is not from 0 to 15"));
  }
}

// Whoever changes planes can make the sums right.
TEST(JpvTest, SurvivesDamagedPlanes) {
  const std::vector<uint8> planes = planesOf(makePicture(21, 19));
  // These are extremes: steps so large that small changes lead far out of the range of a byte, the
  // largest int32 as radius and the highest exponent allowed.
  const vpi_JpvQuality coarse = {1e9f, 1e9f, 1e9f, 0x7fffffff, 15};
  int32 raised = 0;
  for (size_t i = 0; i < planes.size(); ++i) {
    // Planes cut off at any point must raise, even those that end within the header.
    EXPECT_NE(errorOf([&] {
                decodedPlanes(
                    {planes.begin(), planes.begin() + static_cast<int32>(i)});
              }),
              "");
    for (const uint8 byte : {0, 64, 127, 129, 255}) {
      std::vector<uint8> changed = planes;
      changed[i] = byte;
      // A changed byte may just give another picture, so single cases need not raise, but some of
      // them must.
      raised += !errorOf([&] { decodedPlanes(changed, coarse); }).empty();
    }
  }
  EXPECT_GT(raised, 0);
}

TEST(JpvTest, AdjustsStepsToTheContrast) {
  eim_ByteImage image(10, 10);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    image.data[i] = i % 2 == 0 ? 90 : 110;
  }
  vpi_JpvQuality quality;
  quality.radius = 200;  // All of it.
  vpi_adjustToContrast(image, 0, quality);
  EXPECT_EQ(quality.base, 40);
  // The pixels are 10 away from their mean of 100, half the reference of 20. So base goes from 40
  // to 20 and factor from 7 to 3.5, while floor stays.
  vpi_adjustToContrast(image, 20, quality);
  EXPECT_NEAR(quality.base, 20, 0.01);
  EXPECT_NEAR(quality.factor, 3.5, 0.01);
  EXPECT_EQ(quality.floor, 10);
}

TEST(JpvParamTest, StandsInFiles) {
  vpi_Jpv jpv;
  jpv.param.outDownExp = 2;
  const std::string text =
      "vpi_Jpv 1.00\n"
      "param = vpi_JpvParam 1.00\n"
      "floor =  10\nfactor = 7\nbase =   40\nradius = 100\nout down exp = 2\n"
      "\n";
  // Labels, their padding and their order are part of the file format, so this text must not
  // change with the code.
  EXPECT_EQ(written(jpv), text);
}

}  // namespace

FACE_NAMESPACE_END
