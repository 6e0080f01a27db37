/*
 * Checks how maps of floats and of bytes are filled, converted, stored and refused. A byte image
 * has int8 numbers and one exponent for all of them, so a byte stands for itself times 2 to the
 * power of exp. Most tests make images of one row, turn them into bytes or files and compare what
 * comes out. Wrong input has to raise, and errorOf gives the text of the error.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Image.h"

#include <gmock/gmock.h>

#include <limits>

#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

vin_Image row(std::initializer_list<float> numbersA) {
  vin_Image image({static_cast<int32>(numbersA.size()), 1}, 0);
  std::copy(numbersA.begin(), numbersA.end(), image.begin());
  return image;
}

std::string bytesOf(const vin_Int8Image& imageA) {
  std::string text = std::to_string(imageA.exp) + ":";
  for (const int8 number : imageA) text += " " + std::to_string(number);
  return text;
}

TEST(Int8ImageTest, ChoosesTheExponentThatSuitsTheNumbers) {
  // Import takes the smallest exponent that keeps the largest magnitude, before it is rounded, at
  // 127 or less. At -7, 0.99 is 126.72 and becomes 127, but 0.995 would be 127.36, so it gets -6.
  // Negative numbers have the same limit: -1 would fit as -128 at -7, yet it becomes -64 at -6.
  // Without a number other than zero the exponent is 0.
  const struct {
    vin_Image from;
    const char* bytes;
  } cases[] = {
      {row({0.5f, -1}), "-6: 32 -64"},   {row({0, 0}), "0: 0 0"},
      {row({127, 3}), "0: 127 3"},       {row({127.5f, 3}), "1: 64 2"},
      {row({-300}), "2: -75"},           {row({0.99f}), "-7: 127"},
      {row({0.995f}), "-6: 64"},         {row({}), "0:"},
      {row({0, 1e-38f}), "-133: 0 109"},
  };
  for (const auto& c : cases) {
    vin_Int8Image image;
    image.import(c.from);
    EXPECT_EQ(bytesOf(image), c.bytes);
  }
  // No exponent brings infinity into the range of a byte.
  EXPECT_THAT(errorOf([] {
                vin_Int8Image().import(
                    row({1, std::numeric_limits<float>::infinity()}));
              }),
              HasSubstr("not finite"));
}

TEST(Int8ImageTest, RoundsAndSaturates) {
  vin_Int8Image image;
  // With a given exponent, numbers out of range stop at 127 or -128, and halves go to the even
  // neighbour: 2.5 to 2, 3.5 to 4.
  image.import(row({127.4f, 200, -128, -300, 2.5f, 3.5f}), 0);
  EXPECT_EQ(bytesOf(image), "0: 127 127 -128 -128 2 4");
  ets_FloatVec vec;
  // Only the exponent changes, so byte 2 now stands for 2 / 2 = 1.
  image.exp = -1;
  image.copyToVec(vec);
  EXPECT_EQ(vec[4], 1);
}

TEST(Int8ImageTest, IsStored) {
  vin_Int8Image image;
  image.import(row({0.5f, -1}));
  EXPECT_EQ(written(image),
            "vin_Int8Image 1.00\n{\n\twidth =  2\n\theight = 1\n\texp =    -6\n"
            "\t  32  -64 \n}\n");
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(readFrom<vin_Int8Image>(written(image, type), type), image);
  }
  std::string damaged = written(image, esm_IO_BINARY);
  damaged.pop_back();
  EXPECT_NE(errorOf([&] { readFrom<vin_Int8Image>(damaged, esm_IO_BINARY); }),
            "");
}

TEST(Int8ImageTest, HasNoRowsWithoutEnd) {
  // The product of these sides is 0, so a limit on the count of numbers alone would let the size
  // pass.
  EXPECT_THAT(errorOf([] {
                readFrom<vin_Int8Image>(
                    "vin_Int8Image 1.00 { width = 0 height = 1000000000 exp = "
                    "0 }");
              }),
              testing::HasSubstr("no room for 0 x 1000000000 numbers"));
}

TEST(Int8ImageTest, RefusesUnknownKeys) {
  EXPECT_THAT(errorOf([] {
                readFrom<vin_Int8Image>("vin_Int8Image 1.00 { depth = 1 }");
              }),
              HasSubstr("'}' expected"));
}

TEST(ImageArrTest, IsStoredAndConverted) {
  vin_ImageArr arr;
  EXPECT_EQ(arr.min(), 0);
  arr.append(row({0.5f, -1}));
  arr.append(row({3}));
  EXPECT_EQ(arr.min(), -1);
  EXPECT_EQ(arr.max(), 3);
  EXPECT_FALSE(arr.hasNaN());
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vin_ImageArr>(written(arr, type), type);
    ASSERT_EQ(copy.size(), 2);
    EXPECT_EQ(copy[0], arr[0]);
    // Each image gets an exponent of its own. For 3 it is -5, where the byte is 3 * 32 = 96; at -6
    // it would be 192.
    const vin_Int8ImageArr bytes = arr.quantized();
    const auto bytesCopy =
        readFrom<vin_Int8ImageArr>(written(bytes, type), type);
    ASSERT_EQ(bytesCopy.size(), 2);
    EXPECT_EQ(bytesOf(bytesCopy[1]), "-5: 96");
  }
}

TEST(ImageTest, TakesVectorsOfItsSizeOnly) {
  vin_Image image;
  ets_FloatVec vec;
  vec.size(6, false);
  image.fromVec(vec, {3, 2});
  vec.size(5, true);
  EXPECT_EQ(image.width(), 3);
  EXPECT_THAT(errorOf([&] {
                image.fromVec(vec, {3, 2});
              }),
              HasSubstr("vector size (5) differs from required size (3x2)"));
  EXPECT_THAT(errorOf([&] { image.init({-1, 2}, 0); }), HasSubstr("no size"));
  // Both sides fit into an int32, but their product, 2 to the power of 40, does not.
  EXPECT_THAT(errorOf([&] {
                image.init({1 << 20, 1 << 20}, 0);
              }),
              HasSubstr("no size"));
}

}  // namespace

FACE_NAMESPACE_END
