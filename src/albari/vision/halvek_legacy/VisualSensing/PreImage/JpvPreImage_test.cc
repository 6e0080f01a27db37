/*
 * Checks pre-images from packing to unpacking, through files and with damaged data. Most tests
 * build a picture with makePicture(), whose pixels can be worked out by hand, and pack it with
 * packed() under the creator's settings. They then compare pixels with a tolerance, as packing
 * loses detail, or compare the written form of whole objects. Errors are caught by errorOf(),
 * which gives their text, or an empty one if nothing was raised.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPreImage.h"

#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/PreImageTest.h"
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Brightness and colour change from left to right.
eim_SegmLCByteImage makePicture(int32 widthA, int32 heightA) {
  eim_SegmLCByteImage image;
  image.size(widthA, heightA);
  for (int32 i = 0; i < widthA * heightA; ++i) {
    // The slope runs from 60 to below 160, so that it and 220 less it both fit in a byte. In
    // column 30 of 60 it is 60 + 100 * 30 / 60 = 110, and v is 110 as well.
    const auto slope = static_cast<uint8>(60 + 100 * (i % widthA) / widthA);
    image.yImage().data[i] = slope;
    image.uvImage().data[i] = {slope, static_cast<uint8>(220 - slope)};
  }
  return image;
}

vpi_JpvPreImage packed(const eim_Image& imageA,
                       const vpi_JpvPreImageCreator& creatorA = {}) {
  vpi_JpvPreImage preImage;
  creatorA.createPreImage(imageA, preImage);
  return preImage;
}

TEST(PreImageLibraryTest, CreatesItsClasses) {
  // A class that vpi_create() gets with an id in this range has to be named here, too.
  EXPECT_EQ(createdClasses(&vpi_create, 0x42D000, 0x42D007),
            "vpi_JpvParam vpi_Jpv vpi_JpvPreImage vpi_JpvPreImageCreator "
            "vpi_PreImageTest ");
}

TEST(JpvPreImageTest, KeepsColorAtTheScaleThatItIsGiven) {
  const eim_SegmLCByteImage image = makePicture(60, 48);
  // The scale of 2 is capped at 1, and 0.5 packs the colour as 30 x 24 pixels. Unpacked, it must
  // have the full size in each case.
  for (const float scale : {2.f, 1.f, 0.5f}) {
    SCOPED_TRACE(scale);
    vpi_JpvPreImageCreator creator;
    creator.uvScale = scale;
    const vpi_JpvPreImage preImage = packed(image, creator);
    EXPECT_EQ(preImage.width(), 60);
    EXPECT_EQ(preImage.height(), 48);
    eim_SegmLCByteImage unpacked;
    preImage.getImage(unpacked);
    ASSERT_EQ(unpacked.width(), 60);
    ASSERT_EQ(unpacked.uvImage().height(), 48);
    EXPECT_NEAR(unpacked.yImage().pixel(30, 20), 110, 8);
    EXPECT_NEAR(unpacked.uvImage().pixel(30, 20).u, 110, 8);
    EXPECT_NEAR(unpacked.uvImage().pixel(30, 20).v, 110, 8);
  }
}

TEST(JpvPreImageTest, KeepsTheColorOfNarrowPictures) {
  vpi_JpvPreImageCreator creator;
  creator.uvScale = 0.1f;
  eim_UVByteImage color;
  // The width of 4 would round to no column at all, so one is kept, beside 6 rows. The columns
  // have a v of 160, 135, 110 and 85, with a mean of 122.5, and 120 to 160 is accepted.
  packed(makePicture(4, 60), creator).getUVByteImage(color);
  EXPECT_NEAR(color.pixel(0, 0).v, 140, 20);  // One colour for all columns.
}

TEST(JpvPreImageTest, LeavesColorAway) {
  vpi_JpvPreImageCreator creator;
  creator.allowColor = false;
  const vpi_JpvPreImage preImage = packed(makePicture(16, 16), creator);
  EXPECT_FALSE(preImage.hasUVByteImage());
  eim_UVByteImage color;
  // Without colour data the call goes on to the base class, which raises.
  EXPECT_THAT(errorOf([&] { preImage.getUVByteImage(color); }),
              HasSubstr("Function is not available"));
}

TEST(JpvPreImageTest, TakesPicturesAndFilesOfThem) {
  // Even a picture without pixels has colour, since hasUVByteImage() asks for packed bytes and not
  // for pixels.
  EXPECT_TRUE(packed(eim_RGBByteImage()).hasUVByteImage());
  EXPECT_FALSE(packed(makePicture(8, 8).yImage()).hasUVByteImage());
  EXPECT_THAT(errorOf([] { packed(eim_FloatImage()); }),
              EndsWith("unsupported imageA (eim_FloatImage)"));
  const std::string file = testing::TempDir() + "JpvPreImage_test.bin";
  std::ofstream(file, std::ios::binary)
      << written(makePicture(16, 8), esm_IO_BINARY);
  EXPECT_EQ(vpi_JpvPreImageCreator()
                .createPreImage(file.c_str())
                .object<eim_PreImage>()
                .width(),
            16);
  std::remove(file.c_str());
}

TEST(JpvPreImageTest, NeedsAColorOfTheSameSize) {
  eim_SegmLCByteImage image = makePicture(16, 16);
  // This gives the colour another size than the brightness, so that pixels no longer have a colour
  // of their own.
  image.log2SizeRatio(1, eim_UV_SAMPLE_FAST);
  EXPECT_THAT(errorOf([&] { packed(image); }),
              EndsWith("Luminance and crominance images differ in size."));
}

TEST(JpvPreImageTest, ComesBackFromFiles) {
  vpi_JpvPreImageCreator creator;
  creator.coordAdjust = true;
  creator.uvScale = 0.5;
  const vpi_JpvPreImage preImage = packed(makePicture(16, 16), creator);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const std::string data = written(preImage, ioType);
    // Comparing what is written covers each field that forFields() visits, without naming them
    // here.
    EXPECT_EQ(written(readFrom<vpi_JpvPreImage>(data, ioType), ioType), data);
  }
  std::string binary = written(preImage, esm_IO_BINARY);
  // The size was measured while its own field was still 0, so this holds only as long as the field
  // takes the same number of bytes for any value.
  EXPECT_EQ(preImage.binarySize(), static_cast<int32>(binary.size()));

  // Version 1.00, whose block ends before the last flag.
  binary[6] = 100;
  // The block becomes one byte shorter, so its length has to go down by one before the flag in
  // front of the last four bytes is taken out.
  binary[10] = static_cast<char>(binary[10] - 1);
  binary.erase(binary.size() - 5, 1);
  // The flag was true, so the number in the last four bytes goes down by one with it.
  binary[binary.size() - 4] = static_cast<char>(binary[binary.size() - 4] - 1);
  EXPECT_THAT(written(readFrom<vpi_JpvPreImage>(binary, esm_IO_BINARY)),
              HasSubstr("filter warp coord adjust = false"));
}

// What is damaged raises and leaves the old picture, or can at least be
// unpacked.
TEST(JpvPreImageTest, SurvivesDamagedFiles) {
  const vpi_JpvPreImage old = packed(makePicture(8, 8));
  const vpi_JpvPreImage preImage = packed(makePicture(10, 9));
  forDamagedData(preImage, [&](const std::string& data, esm_IOType ioType) {
    vpi_JpvPreImage read = old;
    // Some damage goes unnoticed, and then the picture may differ from the old one. Only a read
    // that raises must leave it as it was.
    if (!errorOf([&] { readFrom(data, read, ioType); }).empty()) {
      EXPECT_EQ(written(read), written(old));
    }
    eim_RGBByteImage unpacked;
    // Unpacking may raise or not, so the text is dropped; it just must not crash.
    errorOf([&] { read.getImage(unpacked); });
  });
}

TEST(JpvPreImageTest, RefusesScalesAndSizesThatCannotBe) {
  const std::string text = written(packed(makePicture(8, 8)));
  for (const auto& [from, to] :
       {std::pair{"uv scale =    1", "uv scale = 0"},
        std::pair{"uv scale =    1", "uv scale = -1"},
        std::pair{"width =       8", "width = 32768"}}) {
    std::string changed = text;
    changed.replace(changed.find(from), std::string(from).size(), to);
    EXPECT_THAT(errorOf([&] { readFrom<vpi_JpvPreImage>(changed); }),
                HasSubstr("check()"))
        << to;
  }
}

TEST(JpvPreImageCreatorTest, ReadsOldText) {
  std::string text = written(vpi_JpvPreImageCreator());
  const std::string field = "filter warp coord adjust = ";
  text.replace(text.find("1.01"), 4, "1.00");
  // The flag is the last field, so replacing up to the end of the text loses nothing else.
  text.replace(text.find(field), std::string::npos, field + "true");
  EXPECT_TRUE(readFrom<vpi_JpvPreImageCreator>(text).coordAdjust);
  text.erase(text.find(field));
  // With neither the label nor a version that promises it, the default stays.
  EXPECT_FALSE(readFrom<vpi_JpvPreImageCreator>(text).coordAdjust);
}

TEST(PreImageTestTest, PassesGoodCreatorsOnly) {
  vpi_PreImageTest test;
  EXPECT_THAT(errorOf([&] { test.run(); }),
              EndsWith("missing or incorrect pre image creator"));
  vpi_JpvPreImageCreator creator;
  test.creator.set(creator);
  EXPECT_EQ(errorOf([&] { test.run(); }), "");
  // Brightness alone is too far from the coloured waves of the test, so a creator that drops
  // colour has to fail.
  creator.allowColor = false;
  test.creator.set(creator);
  EXPECT_THAT(errorOf([&] { test.run(); }),
              EndsWith("images deviate significantly"));
}

}  // namespace

FACE_NAMESPACE_END
