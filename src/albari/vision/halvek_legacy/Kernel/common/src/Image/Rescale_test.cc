/*
 * Tests scaling, rotating and warping against results worked out by hand, and compares scaling
 * once with a plain calculation pixel by pixel. Numbers and colours have expectations of their own
 * where they round differently. Typed fixtures run one body for several image classes, so that
 * pixel values there must fit into a byte. Save for the quarter turn, pixels are compared exactly,
 * so a change in the order of float operations can make a test fail.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

using Bytes = PixelsOf<eim_ByteImage>;

PixelsOf<eim_RGBByteImage> makeGray(const Bytes& pixelsA) {
  PixelsOf<eim_RGBByteImage> colors;
  for (const uint8 pixel : pixelsA) colors.push_back({pixel, pixel, pixel});
  return colors;
}

// One row to be scaled, with the expected bytes and, as grey values, the expected colours. The
// length of gray sets the target width, so color must be as long.
struct RowCase {
  const char* name;
  Bytes source;
  Bytes gray;
  Bytes color;
  int32 droppedColumns;
};

class RescaleTest : public testing::TestWithParam<RowCase> {};

TEST_P(RescaleTest, HalvesThenInterpolates) {
  const RowCase& c = GetParam();
  const int32 from = static_cast<int32>(c.source.size());
  const int32 to = static_cast<int32>(c.gray.size());
  eim_ByteImage gray;
  ets_IntRect shown =
      gray.rescale(makeImage<eim_ByteImage>(from, c.source), to, 1);
  EXPECT_EQ(pixelsOf(gray), c.gray);
  // HalvesOddTwice goes from 7 to 3 to 1 columns. The first halving drops one source column, the
  // second a pixel made of two, so 3 are lost and the section ends at 4.
  EXPECT_EQ(shown.vecMax.x, from - c.droppedColumns);
  EXPECT_EQ(shown.vecMax.y, 1);

  eim_RGBByteImage color;
  color.rescale(makeImage<eim_RGBByteImage>(from, makeGray(c.source)), to, 1);
  EXPECT_EQ(pixelsOf(color), makeGray(c.color));

  // Columns go the way of rows.
  shown = gray.rescale(makeImage<eim_ByteImage>(1, c.source), 1, to);
  EXPECT_EQ(pixelsOf(gray), c.gray);
  EXPECT_EQ(shown.vecMax.y, from - c.droppedColumns);
}

INSTANTIATE_TEST_SUITE_P(
    Image, RescaleTest,
    testing::Values(
        // Colours lose a fraction in each of two products.
        RowCase{"ToFiveSevenths",
                {0, 10, 20, 30, 40, 50, 60},
                {0, 14, 28, 42, 55},
                {0, 13, 27, 41, 55},
                0},
        RowCase{"HalvesOdd",
                {0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100},
                {5, 30, 55, 80},
                {5, 29, 54, 79},
                1},
        RowCase{"HalvesOddTwice", {0, 1, 2, 3, 4, 5, 6}, {2}, {2}, 3},
        RowCase{"RoundsHalvesUp", {0, 1, 1, 1}, {1, 1}, {1, 1}, 0},
        RowCase{"KeepsSize", {3, 1, 2}, {3, 1, 2}, {3, 1, 2}, 0},
        RowCase{"KeepsCornersWhenItGrows",
                {0, 100},
                {0, 25, 50, 75, 100},
                {0, 25, 50, 75, 100},
                0},
        RowCase{"RepeatsASinglePixel", {7}, {7, 7, 7}, {7, 7, 7}, 0}),
    [](const auto& info) { return std::string(info.param.name); });

// Halfway between two pixels of a row, 11 * 0.5 is cut to 5 twice, which gives 10. Between rows
// the products keep their fractions, so the middle row equals the others.
TEST(RescaleColorTest, CutsEachProduct) {
  eim_RGBByteImage image;
  image.rescale(makeImage<eim_RGBByteImage>(2, makeGray({11, 11, 11, 11})), 3,
                3);
  EXPECT_EQ(pixelsOf(image), makeGray({11, 10, 11, 11, 10, 11, 11, 10, 11}));
}

// Where the pixels of a row lie in the source, which is less than halved.
std::vector<float> places(int32 fromA, int32 toA) {
  // Growing goes by the gaps between pixels, so that the last pixel meets the last one: 37 to 53
  // gives 36 / 52. When shrinking, the detour over the inverse must stay, since a plain fromA /
  // toA may round differently and the results are compared exactly. Unless it shrinks, toA must be
  // greater than 1.
  const float step = toA < fromA ? 1 / (static_cast<float>(toA) / fromA)
                                 : static_cast<float>(fromA - 1) / (toA - 1);
  std::vector<float> places(toA);
  // The places are added up, not multiplied, as the rounding errors that gather this way are part
  // of the expected values.
  float place = 0;
  for (float& to : places) {
    to = place;
    place += step;
  }
  return places;
}

// One pixel after the other. Rows and columns share what they have in common.
TEST(RescaleNumberTest, InterpolatesAsPixelByPixel) {
  constexpr int32 kWidth = 37, kHeight = 23;
  eim_ByteImage bytes(kWidth, kHeight);
  eim_FloatImage floats;
  eim_IntImage ints;
  eim_RGBByteImage colors;
  for (eim_Image* const image :
       std::initializer_list<eim_Image*>{&floats, &ints, &colors}) {
    image->size(kWidth, kHeight);
  }
  for (int32 i = 0; i < bytes.pixelCount(); ++i) {
    bytes.data[i] = static_cast<uint8>(i * i % 253);
    floats.data[i] = std::sin(static_cast<float>(i)) * 1000;
    // The largest index is 850. Its cube fits into 32 bits but is more than a float holds exactly,
    // so rounding on the way to float is covered too.
    ints.data[i] = i * i * i - 1000000;
    colors.data[i] = ebs_RGBByte(bytes.data[i], static_cast<uint8>(i), 255);
  }
  // The sizes grow along both axes, shrink along both, and do one of each. No side may be halved
  // first, or places() would not hold: 19 is just over half of 37.
  for (const auto& [width, height] :
       {std::pair(53, 31), std::pair(30, 20), std::pair(19, 40)}) {
    eim_ByteImage scaledBytes;
    eim_FloatImage scaledFloats;
    eim_IntImage scaledInts;
    eim_RGBByteImage scaledColors;
    scaledBytes.rescale(bytes, width, height);
    scaledFloats.rescale(floats, width, height);
    scaledInts.rescale(ints, width, height);
    scaledColors.rescale(colors, width, height);
    const std::vector<float> xs = places(kWidth, width);
    const std::vector<float> ys = places(kHeight, height);
    const auto between = [](float aA, float bA, float partA) {
      return partA * bA + (1 - partA) * aA;
    };
    for (int32 i = 0; i < width * height; ++i) {
      // One is added so that column and row name the right and the lower neighbour. Place 1.4
      // becomes 2.4: column 2, with 0.4 of pixel 2 and 0.6 of pixel 1.
      const float x = xs[i % width] + 1, y = ys[i / width] + 1;
      const auto column = static_cast<int32>(x), row = static_cast<int32>(y);
      if (column >= kWidth || row >= kHeight) continue;  // Border pixels.
      const auto valueIn = [&](const auto& imageA) {
        const auto inRow = [&](int32 rowA) {
          return between(imageA.pixel(column - 1, rowA),
                         imageA.pixel(column, rowA), x - column);
        };
        return between(inRow(row - 1), inRow(row), y - row);
      };
      ASSERT_EQ(scaledBytes.data[i], static_cast<uint8>(valueIn(bytes))) << i;
      ASSERT_EQ(scaledFloats.data[i], valueIn(floats)) << i;
      ASSERT_EQ(scaledInts.data[i], static_cast<int32>(valueIn(ints))) << i;
      // Of colours, both steps cut the fraction off.
      for (const auto channel :
           {&ebs_RGBByte::r, &ebs_RGBByte::g, &ebs_RGBByte::b}) {
        // Along a row each product loses its fraction, between the rows only the sum does.
        const auto inRow = [&](int32 rowA) {
          const float part = x - column;
          const float left = colors.pixel(column - 1, rowA).*channel;
          const float right = colors.pixel(column, rowA).*channel;
          return std::floor(left * (1 - part)) + std::floor(right * part);
        };
        ASSERT_EQ(
            scaledColors.data[i].*channel,
            static_cast<uint8>(between(inRow(row - 1), inRow(row), y - row)))
            << i;
      }
    }
  }
}

// The means are -1.5 and 1.5. Integers are cut towards zero, shorts round halves up and floats
// keep the fraction.
TEST(RescaleNumberTest, HalvesEachKindInItsWay) {
  eim_IntImage ints;
  ints.rescale(makeImage<eim_IntImage>(4, {-3, 0, 3, 0}), 2, 1);
  EXPECT_THAT(ints, ElementsAre(-1, 1));
  eim_ShortImage shorts;
  shorts.rescale(makeImage<eim_ShortImage>(4, {-3, 0, 3, 0}), 2, 1);
  EXPECT_THAT(shorts, ElementsAre(-1, 2));
  eim_FloatImage floats;
  floats.rescale(makeImage<eim_FloatImage>(4, {-3, 0, 3, 0}), 2, 1);
  EXPECT_THAT(floats, ElementsAre(-1.5f, 1.5f));
}

// The section begins two columns before the image, where the first pixel is repeated: 4, 4, 4, 8
// is halved to 4 and 6. The returned section is not cut to the image.
TEST(RescaleNumberTest, TakesOtherClassesAndSectionsBeyondTheBorder) {
  eim_FloatImage image;
  const ets_IntRect section(-2, 0, 2, 1);
  const ets_IntRect shown =
      image.rescale(makeImage<eim_ByteImage>(2, {4, 8}), section, 2, 1);
  EXPECT_THAT(image, ElementsAre(4, 6));
  EXPECT_EQ(shown.vecMin.x, -2);
  EXPECT_EQ(shown.vecMax.x, 2);
}

// 4000 x 4000 pixels cut around a single one still work, 20000 x 20000 do not. Where the limit
// lies in between is left open.
TEST(RescaleNumberTest, RefusesHugeSectionsOfSmallImages) {
  const auto pixel = makeImage<eim_ByteImage>(1, {5});
  eim_ByteImage image;
  image.rescale(pixel, {-2000, -2000, 2000, 2000}, 1, 1);
  EXPECT_THAT(image, ElementsAre(5));
  const std::string error = errorOf([&] {
    image.rescale(pixel, {0, 0, 20000, 20000}, 1, 1);
  });
  EXPECT_THAT(error, HasSubstr("a section of 20000 x 20000 pixels is too large "
                               "for an image of 1 x 1"));
}

template <typename Image>
class RescaleToNothingTest : public testing::Test {};
using NumberImages =
    testing::Types<eim_ByteImage, eim_FloatImage, eim_IntImage, eim_ShortImage>;
TYPED_TEST_SUITE(RescaleToNothingTest, NumberImages);

// The target starts with the pixels of the source, so that leftovers would show. An empty section
// gives zeros in the wanted size, while a target of 0 x 5 loses its height as well.
TYPED_TEST(RescaleToNothingTest, GivesZerosForNothing) {
  const auto source = makeImage<TypeParam>(2, {1, 2});
  auto image = source;
  image.rescale(source, {1, 0, 1, 1}, 3, 1);
  EXPECT_THAT(image, ElementsAre(0, 0, 0));
  image.rescale(source, 0, 5);
  EXPECT_EQ(image.height(), 0);
}

// Unlike numbers, colours get no pixels at all from an empty section.
TEST(RescaleColorTest, GivesAnEmptyImageForNothing) {
  const auto source = makeImage<eim_RGBByteImage>(1, makeGray({1, 2}));
  auto image = source;
  image.rescale(source, {0, 1, 1, 1}, 3, 1);
  EXPECT_EQ(image.width(), 0);
  image = source;
  image.rescale(source, 5, 0);
  EXPECT_EQ(image.width(), 0);
  EXPECT_THAT(errorOf([&] { image.rescale(eim_ByteImage(1, 1), 1, 1); }),
              HasSubstr("only color image types are supported"));
}

// What rotation and both axes have in common.
template <typename Image>
class RotateTest : public testing::Test {
 protected:
  // Each pixel tells its place.
  static Image makeTall() {
    Image image;
    image.size(4, 200);
    for (int32 y = 0; y < 200; ++y) {
      for (int32 x = 0; x < 4; ++x) {
        // The largest value is 199 + 30 = 229, which still fits into a byte.
        image.pixel(x, y) = static_cast<typename Image::value_type>(y + 10 * x);
      }
    }
    return image;
  }
};
TYPED_TEST_SUITE(RotateTest, NumberImages);

TYPED_TEST(RotateTest, WrapsAroundHoweverFarOut) {
  constexpr float kQuarterTurn = 1.5707964f;
  const TypeParam source = this->makeTall();
  TypeParam image;
  // Target pixel (x, y) is read at column -y and row x. For (2, 1) that is column -1, which wraps
  // to 3, and row 2, with the value 32. The expectation uses 200 - y because % keeps the sign of a
  // negative number; 200 is a multiple of the width 4.
  image.rotate(source, kQuarterTurn, ets_Int2DVec(0, 0));
  ASSERT_EQ(image.height(), 200);
  for (int32 y = 0; y < 200; ++y) {
    for (int32 x = 0; x < 4; ++x) {
      // A hair beside a pixel, whole numbers lose one.
      EXPECT_NEAR(image.pixel(x, y), source.pixel((200 - y) % 4, x), 1.01)
          << x << ", " << y;
    }
  }
}

TYPED_TEST(RotateTest, KeepsTheImageAtAngleZero) {
  const TypeParam source = this->makeTall();
  TypeParam image = source;
  // Source and target are the same image, which rotate() can handle only by copying it first.
  image.rotate(image, 0, 3, 100);
  EXPECT_TRUE(image == source);
  EXPECT_THAT(errorOf([&] { image.rotate(eim_RGBByteImage(), 0, -1, -1); }),
              HasSubstr("ert_Error rotate: only " +
                        std::string(image.classId().name) + " allowed"));
}

// Byte and float images move the centre (-5, 1000) to (0, 199), the nearest pixel of 4 x 200. The
// others throw, but still accept a centre of (4, 200), one past the last pixel.
TYPED_TEST(RotateTest, TreatsCentresOutsideItsWay) {
  const TypeParam source = this->makeTall();
  TypeParam image, moved;
  const std::string error = errorOf([&] { image.rotate(source, 1, -5, 1000); });
  if (std::is_same_v<TypeParam, eim_ByteImage> ||
      std::is_same_v<TypeParam, eim_FloatImage>) {
    moved.rotate(source, 1, 0, 199);
    EXPECT_TRUE(image == moved);
  } else {
    EXPECT_EQ(error,
              "ert_NotImplementedError rotate: rotation center not within "
              "image : not implemented ");
    image.rotate(source, 0, 4, 200);
    EXPECT_TRUE(image == source);
  }
}

template <typename Image>
class WarpTest : public testing::Test {};
using WarpedImages =
    testing::Types<eim_ByteImage, eim_FloatImage, eim_RGBByteImage>;
TYPED_TEST_SUITE(WarpTest, WarpedImages);

template <typename Image>
Image makeSquare() {
  if constexpr (std::is_same_v<Image, eim_RGBByteImage>) {
    return makeImage<Image>(2, makeGray({0, 100, 50, 150}));
  } else {
    return makeImage<Image>(2, {0, 100, 50, 150});
  }
}

TYPED_TEST(WarpTest, KeepsTheImageUnderTheIdentity) {
  const auto source = makeSquare<TypeParam>();
  auto image = source;
  image.warp(image, ets_Float2DAlt().setIdentity(), 2, 2);
  EXPECT_TRUE(image == source);
}

TYPED_TEST(WarpTest, RepeatsBorderPixelsHoweverFarOut) {
  const auto source = makeSquare<TypeParam>();
  ets_Float2DAlt alt;
  // Places that 16 bits would bring back into the image.
  for (const float distance : {2.0f, 65536.0f, 1e20f}) {
    TypeParam image;
    // The transformation leads from source to target, so a shift by -2 makes target pixel (0, 0)
    // read the source at (2, 2), beyond its last pixel. At 65536, 16 bits would give 0 and so the
    // value 0 instead of 150. 1e20 is too large for 32 bits as well.
    alt.setIdentity().vec = {-distance, -distance};
    image.warp(source, alt, 1, 1);
    EXPECT_EQ(image.pixel(0, 0), source.pixel(1, 1)) << distance;
    alt.vec = {distance, distance};
    image.warp(source, alt, 1, 1);
    EXPECT_EQ(image.pixel(0, 0), source.pixel(0, 0)) << distance;
  }
  TypeParam image;
  image.warp(source, ets_Float2DAlt(), 2, 1);  // Singular.
  EXPECT_EQ(image.pixel(1, 0), source.pixel(0, 0));
}

TEST(WarpByteTest, InterpolatesBetweenFourPixels) {
  const auto source = makeSquare<eim_ByteImage>();
  const ets_Float2DAlt twice = ets_Float2DAlt().setScale(2, {0, 0});
  eim_ByteImage image;
  image.warp(source, twice, 3, 3);
  // Target pixel (1, 0) lies at 0.5 in the source, halfway between 0 and 100. The centre takes a
  // quarter of all four pixels, 300 / 4 = 75. warpInverse() expects the way from target to source,
  // so the inverse must give the same image.
  const auto expected = {0, 50, 100, 25, 75, 125, 50, 100, 150};
  EXPECT_THAT(image, ElementsAreArray(expected));
  image.warpInverse(source, twice.inverse(), 3, 3);
  EXPECT_THAT(image, ElementsAreArray(expected));

  // The channels are weighted to get the brightness: pure red gives 76, where a plain mean would
  // give 85.
  image.warp(makeImage<eim_RGBByteImage>(1, {{255, 0, 0}}), twice, 1, 1);
  EXPECT_THAT(image, ElementsAre(76));
}

TEST(WarpByteTest, IsEvenWithoutASource) {
  const ets_Float2DAlt alt;
  // With no source pixel to repeat, warp() fills with 0 but warpInverse() with 128.
  eim_ByteImage image;
  image.warp(eim_ByteImage(), alt, 2, 1);
  EXPECT_THAT(image, ElementsAre(0, 0));
  image.warpInverse(eim_ByteImage(), alt, 2, 1);
  EXPECT_THAT(image, ElementsAre(128, 128));
  eim_RGBByteImage color;
  color.warp(eim_ByteImage(), alt, 1, 1);
  EXPECT_THAT(color, ElementsAre(ebs_RGBByte()));
}

}  // namespace

FACE_NAMESPACE_END
