/*
 * Checks an image of brightness and colour on cases small enough to work out by hand: conversion,
 * sharing, sampling, sections, pasting, mirroring, scaling and files. Many tests start from
 * makeFrame(), whose values tell their place, so an expected number shows which pixel or colour it
 * came from. Colours are mostly compared by their u alone, which makeU() sets and uOf() reads.
 * Errors arrive as text from errorOf(), while written() and readFrom() take an image to a file's
 * content and back.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

#include <gmock/gmock.h>

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

using Colors = PixelsOf<eim_UVByteImage>;

// Names no way of sampling: the tests expect the error "undefined UV sample type" for it.
constexpr eim_YuvSampleType kUndefined = static_cast<eim_YuvSampleType>(3);

// Colours whose u are given.
eim_UVByteImage makeU(int32 widthA, const PixelsOf<eim_ByteImage>& uA) {
  Colors colors;
  // v is 128 throughout, so the u alone tell two of these images apart.
  for (const uint8 u : uA) colors.push_back({u, 128});
  return makeImage<eim_UVByteImage>(widthA, colors);
}

PixelsOf<eim_ByteImage> uOf(const eim_UVByteImage& imageA) {
  PixelsOf<eim_ByteImage> values;
  for (const ebs_UVByte& pixel : imageA) values.push_back(pixel.u);
  return values;
}

// A frame as cameras deliver it: brightness 10 x + y, and one colour for 2 x 2
// pixels, whose u are 10 apart.
eim_SegmLCByteImage makeFrame(int32 widthA, int32 heightA) {
  eim_ByteImage y(widthA, heightA);
  // Both sizes must be even. The division cuts, while a frame 5 wide needs 3 colours in a row, and
  // imagePtr() raises if the images do not fit.
  eim_UVByteImage uv(widthA / 2, heightA / 2);
  for (int32 i = 0; i < y.pixelCount(); ++i) {
    // With a width of 8, i = 11 is pixel (3, 1) and gets 10 * 3 + 1 = 31. Up to 25 x 16 pixels the
    // values fit a byte; in larger frames the cast wraps them.
    y.data[i] = static_cast<uint8>(10 * (i % widthA) + i / widthA);
  }
  for (int32 i = 0; i < uv.pixelCount(); ++i) {
    // A frame of 8 x 4 gets the u 10 20 30 40 above 50 60 70 80. The expected values further down
    // are worked out from these.
    uv.data[i] = ebs_UVByte(static_cast<uint8>(10 * (i + 1)), 128);
  }
  eim_SegmLCByteImage frame;
  // The frame holds on to what it is given, so it gets clones and not the local images, which end
  // with this function.
  frame.imagePtr(y.clone(), uv.clone());
  return frame;
}

// Gray and blue come back unchanged, but red does not: its v is 255, the most a byte can hold, and
// it returns as {220, 17, 0}. So a round trip through this class may lose strong colours.
TEST(SegmLCByteImageTest, ConvertsFromAndToRGB) {
  const struct {
    ebs_RGBByte color;
    uint8 y;
    ebs_UVByte uv;
    ebs_RGBByte back;
  } cases[] = {
      {{255, 0, 0}, 76, {91, 255}, {220, 17, 0}},
      {{100, 100, 100}, 100, {128, 128}, {100, 100, 100}},
      {{0, 0, 255}, 29, {239, 102}, {0, 0, 255}},
  };
  for (const auto& c : cases) {
    const auto color = makeImage<eim_RGBByteImage>(1, {c.color});
    const eim_SegmLCByteImage segmented(color);
    EXPECT_THAT(segmented.yImage(), ElementsAre(c.y));
    EXPECT_THAT(segmented.uvImage(), ElementsAre(c.uv));
    EXPECT_THAT(eim_RGBByteImage(static_cast<const eim_Image&>(segmented)),
                ElementsAre(c.back));
  }
  // A byte image brings no colour and gets 128 for u and v, the same pair that the gray pixel
  // above has.
  const eim_SegmLCByteImage gray(eim_ByteImage(2, 2));
  EXPECT_THAT(gray.uvImage(), Each(ebs_UVByte(128, 128)));
}

TEST(SegmLCByteImageTest, SharesTheImagesOfAFrame) {
  const ebs_ObjectPtr y = eim_ByteImage(640, 480).clone();
  const ebs_ObjectPtr uv = eim_UVByteImage(320, 240).clone();
  eim_SegmLCByteImage frame;
  frame.imagePtr(y, uv);
  EXPECT_EQ(frame.log2SizeRatio(), 1);
  EXPECT_EQ(&frame.yImage(), y.objectPtr);

  // Whoever holds the images sees changes of the ratio, but not of copies.
  eim_SegmLCByteImage copy(frame);
  copy.log2SizeRatio(2, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(frame.uvImage().width(), 320);
  frame.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
  // The colour image held outside has itself been refined from 320 to 640, not replaced by a new
  // one in the frame.
  EXPECT_EQ(ebs_cast<eim_UVByteImage>(*uv)->width(), 640);
  // Only the frame lets go here. The images live on as long as y and uv hold them.
  frame.free();
  EXPECT_EQ(ebs_cast<eim_ByteImage>(*y)->width(), 640);
}

TEST(SegmLCByteImageTest, RefusesImagesThatDoNotFit) {
  const ebs_ObjectPtr y = eim_ByteImage(640, 480).clone();
  eim_SegmLCByteImage frame;
  const auto share = [&](const ebs_ObjectPtr& yA, const ebs_ObjectPtr& uvA) {
    return errorOf([&] { frame.imagePtr(yA, uvA); });
  };
  // The first has one row too many for half the size, the second has no colour at all. The third
  // has the same proportions as 640 x 480, but 640 / 300 is no power of two.
  for (const eim_UVByteImage& uv :
       {eim_UVByteImage(320, 241), eim_UVByteImage(0, 0),
        eim_UVByteImage(300, 225)}) {
    EXPECT_THAT(share(y, uv.clone()),
                EndsWith("failed to determine a consistent log2SizeRatio"));
  }
  // Both arguments are wrong here, and the error names the brightness: it is checked first.
  EXPECT_THAT(share(ebs_ObjectPtr(), y),
              EndsWith("yImagePtrA is 0 or invalid"));
  EXPECT_THAT(share(y, y), EndsWith("uvImagePtrA is 0 or invalid"));
  // A refused pair leaves nothing behind: the frame is as empty as before the first attempt.
  EXPECT_EQ(frame.width(), 0);
}

// One source image with its expected results. The height is not given but follows from the number
// of values: nine values at width 3 are three rows.
struct SamplingCase {
  const char* name;
  eim_YuvSampleType type;
  int32 width;
  PixelsOf<eim_ByteImage> source;
  PixelsOf<eim_ByteImage> halved;
  PixelsOf<eim_ByteImage> doubledRow;  // The last row of the doubled image.
};

class YuvSamplingTest : public testing::TestWithParam<SamplingCase> {};

TEST_P(YuvSamplingTest, HalvesAndDoubles) {
  const SamplingCase& c = GetParam();
  const eim_UVByteImage source = makeU(c.width, c.source);
  eim_UVByteImage image;
  eim_downsampleBy2<ebs_UVByte>(source, image, c.type);
  EXPECT_EQ(uOf(image), c.halved);
  eim_ByteImage bytes;
  // Bytes and colours must be halved by the same rule, so one list of expected values serves both.
  eim_downsampleBy2<uint8>(makeImage<eim_ByteImage>(c.width, c.source), bytes,
                           c.type);
  EXPECT_EQ(pixelsOf(bytes), c.halved);

  // The target still holds the halved image, so this also shows that old content and size do not
  // matter.
  eim_upsampleBy2(source, image, c.type);
  EXPECT_EQ(image.height(), 2 * source.height());
  const auto doubled = uOf(image);
  EXPECT_EQ(
      PixelsOf<eim_ByteImage>(doubled.end() - image.width(), doubled.end()),
      c.doubledRow);
}

// FastOdd gives (1 + 2 + 4 + 4) / 4 = 2, (3 + 6) / 2 = 4, (7 + 8) / 2 = 7 and 9. The smooth values
// agree with weights 1, 2, 1 around the second pixel of each pair: (10 + 40 + 30) / 4 = 20, and at
// the border, without the missing neighbour, (30 + 80) / 3 = 36. Smooth doubling matches this
// position: source pixel i lands on 2 i + 1, with means in between.
INSTANTIATE_TEST_SUITE_P(
    SegmLCByteImage, YuvSamplingTest,
    testing::Values(
        // Means are cut, edges have means of two, the corner stays.
        SamplingCase{"FastOdd",
                     eim_UV_SAMPLE_FAST,
                     3,
                     {1, 2, 3, 4, 4, 6, 7, 8, 9},
                     {2, 4, 7, 9},
                     {7, 7, 8, 8, 9, 9}},
        SamplingCase{
            "FastRow", eim_UV_SAMPLE_FAST, 2, {10, 30}, {20}, {10, 10, 30, 30}},
        SamplingCase{"SmoothRow",
                     eim_UV_SAMPLE_SMOOTH,
                     4,
                     {10, 20, 30, 40},
                     {20, 36},
                     {10, 10, 15, 20, 25, 30, 35, 40}},
        SamplingCase{"SmoothOdd",
                     eim_UV_SAMPLE_SMOOTH,
                     3,
                     {10, 20, 30},
                     {20, 30},
                     {10, 10, 15, 20, 25, 30}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(YuvSamplingErrorTest, NamesWhatIsWrong) {
  eim_UVByteImage uv = makeU(2, {1, 2});
  EXPECT_EQ(errorOf([&] {
              eim_downsampleBy2<ebs_UVByte>(uv, uv, eim_UV_SAMPLE_FAST);
            }),
            "ert_Error eim_SegmLCByteImage::downsampleBy2( const "
            "eim_UVByteImage&, eim_UVByteImage&, const eim_YuvSampleType& ): "
            "dst and src image are identical");
  EXPECT_THAT(errorOf([&] { eim_upsampleBy2(uv, uv, kUndefined); }),
              EndsWith("undefined UV sample type"));
  // Unlike halving, doubling may write to its own source. The width of 4 also shows that the
  // failed call before left the image 2 wide.
  eim_upsampleBy2(uv, uv, eim_UV_SAMPLE_SMOOTH);
  EXPECT_EQ(uv.width(), 4);
}

TEST(SegmLCByteImageTest, ChangesTheResolutionOfTheColor) {
  eim_SegmLCByteImage image = makeFrame(8, 4);
  image.log2SizeRatio(2, eim_UV_SAMPLE_FAST);
  // Each value is the mean of 2 x 2 colours: (10 + 20 + 50 + 60) / 4 = 35 and (30 + 40 + 70 + 80)
  // / 4 = 55.
  EXPECT_EQ(uOf(image.uvImage()), (PixelsOf<eim_ByteImage>{35, 55}));
  image.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(image.uvImage().width(), 8);
  // Refining brings no detail back: pixels 4 to 7 of each row share the 55 of the coarse colour,
  // where the frame had 70 and 80 in this row.
  EXPECT_EQ(image.uvImage().pixel(4, 3).u, 55);

  // Five by three pixels have three by two colours.
  image = eim_ByteImage(5, 3);
  image.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(image.uvImage().width(), 3);
  EXPECT_EQ(image.uvImage().height(), 2);

  EXPECT_THAT(errorOf([&] { image.log2SizeRatio(-1, eim_UV_SAMPLE_FAST); }),
              EndsWith("must be >= 0"));
  EXPECT_THAT(errorOf([&] { image.log2SizeRatio(0, kUndefined); }),
              EndsWith("undefined UV sample type"));
}

// A damaged file may say that a single colour stands for a billion pixels.
TEST(SegmLCByteImageTest, RefinesTheColorOnlyWhereItHasPixels) {
  eim_SegmLCByteImage image;
  image.imagePtr(eim_ByteImage(1, 1).clone(), makeU(1, {7}).clone());
  std::string text = written(image);
  const size_t start = text.find("log2SizeRatio");
  // Replaces the lines of the ratio and of uvOffsetX and leaves uvOffsetY. The offset is 2^30 - 1,
  // so the only pixel lies in the last of the 2^30 columns that the colour stands for, and (0 +
  // 1073741823) >> 30 = 0 still finds it.
  text.replace(start, text.find("uvOffsetY") - start,
               "log2SizeRatio = 30\nuvOffsetX = 1073741823\n");
  image = readFrom<eim_SegmLCByteImage>(text);
  // Refined as a whole, the colour would need 2^30 columns. Just the one under the pixel may be
  // made, after which no offset is left.
  image.log2SizeRatio(0, eim_UV_SAMPLE_SMOOTH);
  EXPECT_EQ(uOf(image.uvImage()), (PixelsOf<eim_ByteImage>{7}));
  EXPECT_EQ(image.uvOffsetX(), 0);
}

TEST(SegmLCByteImageTest, CutsSectionsBetweenColors) {
  const eim_SegmLCByteImage frame = makeFrame(8, 4);
  eim_SegmLCByteImage image;
  // The right border 99 is cut to 8. Column 3 is the second pixel of colour 1, hence the offset 1:
  // the new pixel 0 has colour (0 + 1) >> 1 = 0, which is 20, and pixel 1 already has the next
  // one, 30.
  image.copy(frame, {3, 1, 99, 4});
  EXPECT_EQ(image.width(), 5);
  EXPECT_EQ(image.height(), 3);
  EXPECT_EQ(image.uvOffsetX(), 1);
  EXPECT_EQ(image.uvOffsetY(), 1);
  EXPECT_EQ(uOf(image.uvImage()),
            (PixelsOf<eim_ByteImage>{20, 30, 40, 60, 70, 80}));
  EXPECT_EQ(image.yImage().pixel(0, 0), 31);

  // All that shows them has each pixel's own colour.
  const eim_RGBByteImage whole(static_cast<const eim_Image&>(frame));
  const eim_RGBByteImage part(static_cast<const eim_Image&>(image));
  eim_RGBByteImage expected;
  expected.copy(whole, {3, 1, 8, 4});
  EXPECT_TRUE(part == expected);
  image.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(image.uvOffsetX(), 0);
  EXPECT_TRUE(eim_RGBByteImage(static_cast<const eim_Image&>(image)) ==
              expected);
}

TEST(SegmLCByteImageTest, PastesOtherClasses) {
  eim_SegmLCByteImage image;
  image.size(4, 1);
  image.copy(0, 0, makeImage<eim_RGBByteImage>(1, {{255, 0, 0}}),
             eim_UV_SAMPLE_FAST);
  image.copy(1, 0, makeImage<eim_ByteImage>(1, {7}), eim_UV_SAMPLE_FAST);
  // The section is cut to columns 1 to 3 of both rows. Row 0 falls above the image and column 3 to
  // the right of it, so pixels (1, 1) and (2, 1) remain, with brightness 11 and 21 and the colours
  // 10 and 20.
  image.copy(2, -1, makeFrame(4, 2), {1, 0, 9, 9}, eim_UV_SAMPLE_FAST);
  EXPECT_THAT(image.yImage(), ElementsAre(76, 7, 11, 21));
  EXPECT_EQ(uOf(image.uvImage()), (PixelsOf<eim_ByteImage>{91, 128, 10, 20}));

  EXPECT_THAT(errorOf([&] {
                image.copy(0, 0,
                           eim_FloatImage(makeImage<eim_FloatImage>(1, {1})),
                           eim_UV_SAMPLE_FAST);
              }),
              EndsWith("instance of imageA 'eim_FloatImage' is not handled"));
  // With one colour for several pixels, a pasted pixel would also change the colour of its
  // neighbours, so copy() refuses.
  image.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  EXPECT_THAT(errorOf([&] {
                image.copy(0, 0, eim_ByteImage(1, 1), eim_UV_SAMPLE_FAST);
              }),
              EndsWith("do 'log2SizeRatio( 0 )' first!"));
}

TEST(SegmLCByteImageTest, MirrorsPixelsWithTheirColors) {
  const eim_SegmLCByteImage frame = makeFrame(8, 6);
  // The sections combine even and odd sizes with offsets 0 and 1. Five columns from offset 0 have
  // the colours 0 0 1 1 2, mirrored 2 1 1 0 0, which needs offset 1. Six columns from offset 1
  // keep their offset.
  for (const ets_IntRect& section :
       {ets_IntRect(0, 0, 8, 6), ets_IntRect(0, 0, 5, 3),
        ets_IntRect(1, 1, 6, 4), ets_IntRect(1, 1, 7, 5)}) {
    eim_SegmLCByteImage image;
    image.copy(frame, section);
    eim_RGBByteImage expected(static_cast<const eim_Image&>(image));
    expected.mirrorX();
    expected.mirrorY();
    image.mirrorX();
    image.mirrorY();
    EXPECT_EQ(eim_RGBByteImage(static_cast<const eim_Image&>(image)), expected);
  }
}

TEST(SegmLCByteImageTest, HalvesBothImages) {
  eim_SegmLCByteImage frame = makeFrame(8, 4);
  eim_SegmLCByteImage half;
  half.downsampleBy2(frame, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(half.log2SizeRatio(), 1);
  // The mean of 20, 30, 21 and 31 is 25.5 and is cut.
  EXPECT_EQ(half.yImage().pixel(1, 0), 25);
  EXPECT_EQ(uOf(half.uvImage()), (PixelsOf<eim_ByteImage>{35, 55}));

  eim_SegmLCByteImage shifted;
  // Six columns from offset 1 touch four colours. Their half has three columns from offset 0 and
  // needs just two.
  shifted.copy(frame, {1, 0, 7, 4});
  half.downsampleBy2(shifted, eim_UV_SAMPLE_FAST);
  EXPECT_EQ(half.width(), 3);
  EXPECT_EQ(half.uvOffsetX(), 0);
  EXPECT_EQ(half.uvImage().width(), 2);
  EXPECT_EQ(shifted.uvOffsetX(), 1);

  EXPECT_THAT(errorOf([&] { half.downsampleBy2(frame, kUndefined); }),
              EndsWith("downsampleBy2( const eim_SegmLCByteImage&, const "
                       "eim_YuvSampleType& ): undefined UV sample type"));
}

TEST(SegmLCByteImageTest, RescalesOnlyFullColor) {
  eim_SegmLCByteImage frame = makeFrame(8, 4);
  eim_SegmLCByteImage image;
  EXPECT_THAT(errorOf([&] { image.rescale(frame, 8, 4); }),
              HasSubstr("uvOffsets and logSizeRatio must be zero"));
  frame.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
  const ets_IntRect shown = image.rescale(frame, {0, 0, 5, 4}, 2, 2);
  // Five columns do not divide evenly into two, so the section shown ends at 4 and each new pixel
  // stands for 2 x 2 old ones.
  EXPECT_EQ(shown.vecMax.x, 4);
  // Here means are rounded: 0, 10, 1 and 11 give 5.5 and become 6, where downsampleBy2() would
  // cut.
  EXPECT_THAT(image.yImage(), ElementsAre(6, 26, 8, 28));
  EXPECT_EQ(uOf(image.uvImage()), (PixelsOf<eim_ByteImage>{10, 20, 50, 60}));
  EXPECT_THAT(errorOf([&] { image.rescale(eim_ByteImage(1, 1), 1, 1); }),
              EndsWith("only color image types are supported"));
  EXPECT_THAT(
      errorOf([&] {
        image.rescale(frame, {9, 9, 12, 12}, 8, 4);
      }),
      EndsWith("no section shared by destination and source rectangle"));
  // A width of 0 is no error but gives an empty image.
  image.rescale(frame, 0, 7);
  EXPECT_EQ(image.width(), 0);
}

TEST(SegmLCByteImageTest, NoticesSharedImagesThatChanged) {
  eim_SegmLCByteImage frame = makeFrame(8, 4);
  // Changes the colour behind the frame's back: its ratio is still 1, which asks for 4 x 2
  // colours.
  frame.uvImage().size(1, 1);
  eim_RGBByteImage color;
  for (const std::string& error :
       {errorOf([&] { color = frame; }),
        errorOf([&] { eim_SegmLCByteImage().copy(frame, frame.rect()); })}) {
    EXPECT_THAT(error, EndsWith("not consistent with size of yImage: 1x1 "
                                "versus 8x4"));
  }
}

TEST(SegmLCByteImageTest, ReadsOlderForms) {
  const std::string y =
      "eim_ByteImage eim_ByteImage version = 1.00\nwidth = 2\nheight = 2\n"
      "1 2 \n3 4 \n";
  const std::string uv =
      "eim_UVByteImage 1.00 width = 1\nheight = 1\n[u = 5, v = 6]\n";
  // This form has no lines for ratio and offsets, so the ratio comes from the sizes: 2 x 2 pixels
  // with one colour make 1.
  const auto image = readFrom<eim_SegmLCByteImage>(
      "eim_SegmLCByteImage 1.00 luminance image (y):\n" + y +
      "chrominance image (uv):\n" + uv);
  EXPECT_EQ(image.log2SizeRatio(), 1);
  EXPECT_THAT(image.yImage(), ElementsAre(1, 2, 3, 4));
  EXPECT_THAT(image.uvImage(), ElementsAre(ebs_UVByte(5, 6)));

  const std::string text = written(image);
  EXPECT_THAT(text, HasSubstr("\nlog2SizeRatio = 1\nuvOffsetX = 0\n"
                              "uvOffsetY = 0\nchrominance image (uv):\n"));
  // A ratio of 0 needs 2 x 2 colours where there is one. For 31 the single colour would do, as 1
  // >> 31 is 0, so it is the range that must be checked.
  for (const char* const ratio : {"-1", "31", "0"}) {
    std::string changed = text;
    changed.replace(changed.find("= 1\nuvOffsetX"), 3,
                    std::string("= ") + ratio);
    EXPECT_THAT(errorOf([&] { readFrom<eim_SegmLCByteImage>(changed); }),
                HasSubstr("eim_SegmLCByteImage::"));
  }
}

TEST(SegmLCByteImageTest, IsAnImageFileOfAnyKind) {
  // A gray image is used because it has no colour to lose, so the result can be compared exactly
  // in each format.
  const eim_SegmLCByteImage image(makeImage<eim_ByteImage>(2, {10, 200}));
  for (const esm_IOType ioType :
       {esm_IO_BMP, esm_IO_PGM, esm_IO_PPM, esm_IO_TIFF}) {
    EXPECT_TRUE(readFrom<eim_SegmLCByteImage>(written(image, ioType), ioType) ==
                image)
        << ioType;
  }
}

}  // namespace

FACE_NAMESPACE_END
