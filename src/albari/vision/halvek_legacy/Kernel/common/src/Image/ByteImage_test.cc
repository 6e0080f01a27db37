/*
 * Pins down how byte images are coded, stored, converted to and from bitmaps, filled from complex
 * numbers and painted, along with other image classes that take the same paths. File tests write
 * an image to a string and compare its bytes or read it back. Bitmap tests run a table of pixel
 * types in both directions, and paint tests draw on a row of eight pixels that is read back as
 * gray values. Expected numbers are spelled out, so a change of rounding or byte order shows even
 * if writing and reading still agree.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PatchCode.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PyramidalImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/StereoImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

using Bytes = PixelsOf<eim_ByteImage>;

// An image and its code, checked both ways. A patch is coded as the number of bits per difference,
// its lowest brightness and the differences to that, packed from the high bit down and filled up
// to a whole byte.
struct CodeCase {
  const char* name;
  int32 width;
  Bytes pixels;
  Bytes code;
};

class PatchCodeTest : public testing::TestWithParam<CodeCase> {};

TEST_P(PatchCodeTest, TakesTheBitsThatDifferencesNeed) {
  const CodeCase& c = GetParam();
  const auto image = makeImage<eim_ByteImage>(c.width, c.pixels);
  const ebs_ByteArr code = eim_encodePatches(image);
  EXPECT_THAT(code, ElementsAreArray(c.code));
  eim_ByteImage decoded;
  eim_decodePatches(code, image.width(), image.height(), decoded);
  EXPECT_TRUE(decoded == image);
}

// In OnePatch the differences 0 to 3 need two bits: 00 01 10 11 is 0x1B. In TwoPatches 0, 4, 0, 4
// take three bits each, 0001 0000 0100 and padding, and the fifth pixel is a patch of its own
// without difference bits. The 25 even pixels split into patches of 4 x 4, 1 x 4, 4 x 1 and 1 x 1,
// at two bytes each.
INSTANTIATE_TEST_SUITE_P(
    ByteImage, PatchCodeTest,
    testing::Values(
        CodeCase{"OnePatch", 4, {10, 11, 12, 13}, {0x02, 0x0A, 0x1B}},
        CodeCase{"TwoPatches",
                 5,
                 {10, 14, 10, 14, 10},
                 {0x03, 0x0A, 0x10, 0x40, 0x00, 0x0A}},
        CodeCase{"Even", 5, Bytes(25, 7), {0, 7, 0, 7, 0, 7, 0, 7}},
        CodeCase{"AllBits", 2, {0, 255}, {8, 0, 0, 255}}),
    [](const auto& info) { return std::string(info.param.name); });

eim_ByteImage makeNoise(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  uint32 seed = 1;
  for (uint8& pixel : image) {
    // Unsigned numbers wrap around, so the noise is the same in every run. The top byte is taken
    // because the low bits of such a generator repeat quickly.
    seed = seed * 1664525 + 1013904223;
    pixel = static_cast<uint8>(seed >> 24);
  }
  return image;
}

TEST(ByteImageFileTest, KeepsImagesOfAnySize) {
  // Sides of 0, and those that are no multiple of 4, lead to missing or partial patches.
  for (const int32 width : {0, 1, 3, 4, 5, 9}) {
    for (const int32 height : {0, 1, 4, 7}) {
      const eim_ByteImage image = makeNoise(width, height);
      const auto copy =
          readFrom<eim_ByteImage>(written(image, esm_IO_BINARY), esm_IO_BINARY);
      EXPECT_TRUE(copy == image) << width << " x " << height;
    }
  }
}

// Objects begin with a zero, the type of the stream and the class number.
std::string header(esm_IOType ioTypeA) {
  return {'\0', static_cast<char>(ioTypeA), '\x05', '\x40', '\0', '\0'};
}

std::string bytes(std::initializer_list<int32> bytesA) {
  return std::string(bytesA.begin(), bytesA.end());
}

TEST(ByteImageFileTest, HasAFixedBinaryForm) {
  auto image = makeImage<eim_ByteImage>(4, {10, 11, 12, 13});
  const std::string version = bytes({101, 0, 0, 0});
  // After the version come the compression type, width and height in two bytes each, the length of
  // the code in four, low byte first, and the code itself.
  EXPECT_EQ(written(image, esm_IO_BINARY),
            header(esm_IO_BINARY) + version +
                bytes({2, 4, 0, 1, 0, 3, 0, 0, 0, 0x02, 0x0A, 0x1B}));
  image.compressionType = eim_UNCOMPRESSED;
  const std::string uncompressed = written(image, esm_IO_BINARY);
  // Here the sides take four bytes each, and the pixels follow without a length.
  EXPECT_EQ(uncompressed,
            header(esm_IO_BINARY) + version +
                bytes({1, 4, 0, 0, 0, 1, 0, 0, 0, 10, 11, 12, 13}));
  eim_ByteImage copy;
  readFrom(uncompressed, copy, esm_IO_BINARY);
  EXPECT_EQ(copy.compressionType, eim_UNCOMPRESSED);
  EXPECT_THAT(written(copy), HasSubstr("compression type = eim_UNCOMPRESSED"));
}

TEST(ByteImageFileTest, ReadsOlderForms) {
  const std::string version = bytes({100, 0, 0, 0});
  eim_ByteImage image;
  // Version 100 has no compression type in this kind of stream: the pixels follow two sides of
  // four bytes.
  readFrom(
      header(esm_IO_BINARY) + version + bytes({2, 0, 0, 0, 1, 0, 0, 0, 7, 8}),
      image, esm_IO_BINARY);
  EXPECT_THAT(image, ElementsAre(7, 8));
  // This kind does have the compression type, and a code: one bit per pixel, the minimum 5, and
  // 0x40 for the bits 0 and 1 give 5 and 6.
  readFrom(header(esm_IO_BINARY4) + version +
               bytes({2, 2, 0, 1, 0, 3, 0, 0, 0, 1, 5, 0x40}),
           image, esm_IO_BINARY4);
  EXPECT_THAT(image, ElementsAre(5, 6));
  // The oldest headers name branch, library and class, and versions are short.
  readFrom(bytes({2, 0, 0, 0, 0, 4, 0, 5, 0, 100, 0,  //
                  2, 2, 0, 1, 0, 3, 0, 0, 0, 1,   7, 0x40}),
           image, esm_IO_DETECT);
  EXPECT_THAT(image, ElementsAre(7, 8));
  // Numbers in text keep their low eight bits, so 256 is read as 0.
  readFrom(
      "eim_ByteImage eim_ByteImage version = 1.00\n"
      "width = 2\nheight = 1\n256 9 ",
      image);
  EXPECT_THAT(image, ElementsAre(0, 9));
}

TEST(ByteImageFileTest, StoresLongSidesUncompressed) {
  const eim_ByteImage image = makeNoise(32768, 1);
  const std::string data = written(image, esm_IO_BINARY);
  // Header, version, compression type, two sides of four bytes and the pixels. A side of 32768 is
  // one more than a signed number of two bytes can hold, and the image is stored uncompressed
  // although its compressionType is still the default, eim_4x4_PATCH.
  EXPECT_EQ(data.size(), 6u + 4 + 1 + 8 + 32768);
  EXPECT_TRUE(readFrom<eim_ByteImage>(data, esm_IO_BINARY) == image);
}

TEST(ByteImageFileTest, RefusesBadCodes) {
  const std::string start =
      header(esm_IO_BINARY) + bytes({101, 0, 0, 0, 2, 4, 0, 1, 0});
  eim_ByteImage image;
  // The first code ends before the minimum of its patch. The second announces one bit per pixel
  // but brings none. The third is long enough for four pixels of nine bits, but that is more than
  // a pixel has.
  for (const std::string& code :
       {bytes({1, 0, 0, 0, 0}), bytes({2, 0, 0, 0, 1, 0}),
        bytes({7, 0, 0, 0, 9, 0, 0, 0, 0, 0, 0})}) {
    EXPECT_THAT(errorOf([&] { readFrom(start + code, image, esm_IO_BINARY); }),
                HasSubstr("eim_ByteImage::readCompressed"));
  }
}

TEST(ByteImageFileTest, IsAnImageFileOfAnyKind) {
  const auto image = makeImage<eim_ByteImage>(2, {10, 200});
  for (const esm_IOType ioType :
       {esm_IO_BMP, esm_IO_PGM, esm_IO_PPM, esm_IO_TIFF}) {
    EXPECT_TRUE(readFrom<eim_ByteImage>(written(image, ioType), ioType) ==
                image)
        << ioType;
  }
}

// A pixel type with the raw values that gray and color images have to leave in such a bitmap, and
// a bitmap with what both kinds of image have to make of it.
struct BitmapCase {
  const char* name;
  egr_PixelType pixelType;
  Pixels fromGray;   // 0, 128 and 255.
  Pixels fromColor;  // Black, (255, 0, 0) and white. Empty: refused.
  Pixels bitmap;     // Three pixels.
  Bytes toGray;
  PixelsOf<eim_RGBByteImage> toColor;
};

class BitmapConversionTest : public testing::TestWithParam<BitmapCase> {};

TEST_P(BitmapConversionTest, KeepsThePixelType) {
  const BitmapCase& c = GetParam();
  // The target decides on the pixel type, which has to survive while the bitmap grows from one
  // pixel to three.
  egr_Bitmap bitmap = makeBitmap(c.pixelType, 1, {0});
  makeImage<eim_ByteImage>(3, {0, 128, 255}).convertTo(bitmap);
  EXPECT_EQ(bitmap.pixelType(), c.pixelType);
  EXPECT_EQ(pixelsOf(bitmap), c.fromGray);

  const auto color =
      makeImage<eim_RGBByteImage>(3, {{0, 0, 0}, {255, 0, 0}, {255, 255, 255}});
  if (c.fromColor.empty()) {
    EXPECT_THAT(errorOf([&] { color.convertTo(bitmap); }),
                HasSubstr("to pixeltype 'egr_BIT_MASK' is not implemented"));
  } else {
    color.convertTo(bitmap);
    EXPECT_EQ(pixelsOf(bitmap), c.fromColor);
  }

  egr_BitmapObj bitmapObj;
  bitmapObj.egr_Bitmap::operator=(makeBitmap(c.pixelType, 3, c.bitmap));
  eim_ByteImage gray;
  // Assigned through the base class, so that the overload for any object runs and has to recognize
  // the bitmap in it.
  static_cast<ebs_Object&>(gray) = bitmapObj;
  EXPECT_EQ(pixelsOf(gray), c.toGray);
  const eim_RGBByteImage imported(static_cast<const ebs_Object&>(bitmapObj));
  EXPECT_EQ(pixelsOf(imported), c.toColor);
}

// In a 555 pixel 128 keeps its upper five bits, 16, in each part: 0x4000 + 0x200 + 0x10 is 0x4210.
// In a 565 pixel green has six bits, so white comes back as (248, 252, 248). With ARGB, gray
// images set alpha to 255, color images leave it 0, and reading ignores it.
INSTANTIATE_TEST_SUITE_P(
    Image, BitmapConversionTest,
    testing::Values(BitmapCase{"BitMask",
                               egr_BIT_MASK,
                               {0, 1, 1},
                               {},
                               {0, 1, 0},
                               {0, 255, 0},
                               {{}, {255, 255, 255}, {}}},
                    BitmapCase{"ByteGray",
                               egr_BYTE_GRAY,
                               {0, 128, 255},
                               {0, 76, 255},
                               {0, 9, 255},
                               {0, 9, 255},
                               {{}, {9, 9, 9}, {255, 255, 255}}},
                    // Those of 16 bits come back sign-extended.
                    BitmapCase{"Short555",
                               egr_SHORT_555_RGB,
                               {0, 0x4210, 0x7FFF},
                               {0, 0x7C00, 0x7FFF},
                               {0, 0x7C00, 0x7FFF},
                               {0, 74, 248},
                               {{}, {248, 0, 0}, {248, 248, 248}}},
                    BitmapCase{"Short565",
                               egr_SHORT_565_RGB,
                               {0, 0xFFFF8410, 0xFFFFFFFF},
                               {0, 0xFFFFF800, 0xFFFFFFFF},
                               {0, 0xF800, 0xFFFF},
                               {0, 74, 250},
                               {{}, {248, 0, 0}, {248, 252, 248}}},
                    BitmapCase{"LongRGB",
                               egr_LONG_RGB,
                               {0, 0x808080, 0xFFFFFF},
                               {0, 0xFF0000, 0xFFFFFF},
                               {0, 0xFF0000, 0x010203},
                               {0, 76, 2},
                               {{}, {255, 0, 0}, {1, 2, 3}}},
                    BitmapCase{"LongARGB",
                               egr_LONG_ARGB,
                               {0xFF000000, 0xFF808080, 0xFFFFFFFF},
                               {0, 0xFF0000, 0xFFFFFF},
                               {0, 0xFFFF0000, 0x010203},
                               {0, 76, 2},
                               {{}, {255, 0, 0}, {1, 2, 3}}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ImportTest, ScalesOnePartOfComplexNumbers) {
  const auto complex = makeImage<eim_ComplexImage>(2, {{3, 4}, {-1.5f, 0}});
  eim_ByteImage bytes;
  // The scaled value loses its fraction: (3 + 5) / 10 * 255 is 204, and (-1.5 + 5) / 10 * 255 is
  // 89.25, which gives 89.
  EXPECT_THAT(bytes.import(complex, ebs_REAL, -5, 5), ElementsAre(204, 89));
  EXPECT_THAT(bytes.import(complex, ebs_ABS, 0, 255), ElementsAre(5, 1));
  eim_ShortImage shorts;
  EXPECT_THAT(shorts.import(complex, ebs_REAL, -32767, 32767),
              ElementsAre(3, -1));
  // 4 * 32767 is 131068, whose low 16 bits, 0xFFFC, read as -4.
  EXPECT_THAT(shorts.import(complex, ebs_IMAGINARY, -1, 1),
              ElementsAre(-4, 0));  // Wraps around.

  // Phase images are rounded.
  const auto phases =
      makeImage<eim_AbsPhaseImage>(2, {{1.5f, ebs_Phase()}, {2.4f, {}}});
  // As a short 1.5 becomes 2, while the import to bytes below cuts it to 1.
  EXPECT_THAT(shorts.import(phases, ebs_ABS, -32767, 32767), ElementsAre(2, 2));
  EXPECT_THAT(bytes.import(phases, ebs_ABS, 0, 255), ElementsAre(1, 2));

  EXPECT_THAT(errorOf([&] {
                shorts.import(complex, static_cast<ebs_CmplConvType>(4), 0, 1);
              }),
              HasSubstr("maxA ): wrong conversion type"));
  EXPECT_THAT(errorOf([&] { bytes.import(bytes, ebs_ABS, 0, 1); }),
              HasSubstr("maxA ): only complex valued images allowed"));
}

class PaintTest : public testing::Test {
 protected:
  // The gray values that an image painted there leaves; 1 where nothing is.
  Bytes painted(const eim_Image& imageA, int32 xA) {
    clear();
    imageA.paint(graphics, ets_Int2DVec(xA, 0));
    return row();
  }
  Bytes painted(const eim_Image& imageA, const ets_IntRect& rectA) {
    clear();
    imageA.paint(graphics, rectA);
    return row();
  }

  // Has to stand before graphics, which is constructed from it.
  egr_Bitmap surface = makeBitmap(egr_LONG_RGB, 8, Pixels(8));
  TestGraphics graphics{surface};

 private:
  void clear() { surface.fillRect(0, 0, 8, 1, 0x010101); }
  // Goes through the conversion to a byte image, so colors show up as their brightness: pure red
  // as 76.
  Bytes row() const { return pixelsOf(eim_ByteImage() = surface); }
};

TEST_F(PaintTest, ShowsEachClassInItsWay) {
  EXPECT_THAT(painted(makeImage<eim_ByteImage>(2, {50, 60}), 1),
              ElementsAre(1, 50, 60, 1, 1, 1, 1, 1));
  // A negative short is painted as 0, and 300 keeps its low eight bits, 44.
  EXPECT_THAT(painted(makeImage<eim_ShortImage>(2, {-9, 300}), 0),
              ElementsAre(0, 44, 1, 1, 1, 1, 1, 1));
  // Float images are stretched so that their lowest and highest values become 0 and 255: 0.5 gives
  // 127.5, cut to 127. The two equal pixels below have no range and turn out black.
  EXPECT_THAT(painted(makeImage<eim_FloatImage>(3, {0, 0.5f, 1}), 0),
              ElementsAre(0, 127, 255, 1, 1, 1, 1, 1));
  EXPECT_THAT(painted(makeImage<eim_FloatImage>(2, {7, 7}), 0),
              ElementsAre(0, 0, 1, 1, 1, 1, 1, 1));
  EXPECT_THAT(painted(makeImage<eim_RGBByteImage>(1, {{255, 0, 0}}), 7),
              ElementsAre(1, 1, 1, 1, 1, 1, 1, 76));
  EXPECT_THAT(painted(eim_RGBByteImage(), 0), testing::Each(1));
  // Painting a float image asks for its limits first, hence two warnings even though nothing is
  // drawn.
  EXPECT_EQ(warningsOf([&] {
              EXPECT_THAT(painted(eim_FloatImage(), 0), testing::Each(1));
            }),
            "min: image is empty\nmax: image is empty\n");
  const eim_SegmLCByteImage segmented(makeImage<eim_ByteImage>(1, {50}));
  eim_PyramidalImage pyramid;
  pyramid = segmented;
  EXPECT_THAT(painted(pyramid, 1), ElementsAre(1, 50, 1, 1, 1, 1, 1, 1));
}

TEST_F(PaintTest, ScalesToARectangle) {
  // The right edge of the rectangle is exclusive: from 2 to 4 covers the pixels 2 and 3. Each
  // shows the mean of two source pixels, 15 and 35.
  EXPECT_THAT(
      painted(makeImage<eim_ByteImage>(4, {10, 20, 30, 40}), {2, 0, 4, 1}),
      ElementsAre(1, 1, 15, 35, 1, 1, 1, 1));
  EXPECT_THAT(errorOf([&] {
                painted(makeImage<eim_FloatImage>(1, {1}), {0, 0, 1, 1});
              }),
              HasSubstr("ert_NotImplementedError eim_FloatImage::paint("));
}

TEST_F(PaintTest, ShowsPairsSideBySide) {
  eim_StereoImage pair;
  pair.left() = makeImage<eim_ByteImage>(2, {50, 60});
  pair.right() = makeImage<eim_ByteImage>(2, {70, 80});
  // The left image starts at the given place, and the right one ends at the edge of the surface.
  // In the rectangle of six pixels below, each shrinks to one pixel, 55 in the first column and 75
  // in the last.
  EXPECT_THAT(painted(pair, 0), ElementsAre(50, 60, 1, 1, 1, 1, 70, 80));
  EXPECT_THAT(painted(pair, {0, 0, 6, 1}),
              ElementsAre(55, 1, 1, 1, 1, 75, 1, 1));
}

TEST(FloatImageTest, KnowsItsLimits) {
  const auto image = makeImage<eim_FloatImage>(3, {2, -1, 5});
  EXPECT_EQ(image.min(), -1);
  EXPECT_EQ(image.max(), 5);
  EXPECT_EQ(warningsOf([] { EXPECT_EQ(eim_FloatImage().max(), 0); }),
            "max: image is empty\n");
}

}  // namespace

FACE_NAMESPACE_END
