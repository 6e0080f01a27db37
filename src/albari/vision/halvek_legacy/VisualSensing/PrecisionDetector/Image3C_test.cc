/*
 * Compares small images, whose pixels are listed, with the exact bytes, places and sums that
 * vcf_Image3C makes of them. picture() builds a source, and scaled() runs create() on it and picks
 * one channel. Other tests look at integrated sums through a patch or a wave, or read stored text
 * back.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Image3C.h"

#include <gmock/gmock.h>

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

// The brightness is given; U and V differ from it by 1 and 2.
eim_SegmLCByteImage picture(int32 widthA, const std::vector<uint8>& pixelsA) {
  eim_SegmLCByteImage image;
  // The height follows from the number of pixels, which has to be a multiple of the width.
  image.size(widthA, static_cast<int32>(pixelsA.size()) / widthA);
  std::copy(pixelsA.begin(), pixelsA.end(), image.yImage().begin());
  ebs_UVByte* color = image.uvImage().begin();
  for (const uint8 y : pixelsA) {
    *color++ = ebs_UVByte(static_cast<uint8>(y + 1), static_cast<uint8>(y + 2));
  }
  return image;
}

// Of one channel.
std::vector<int32> bytes(const vcf_Image3C& imageA, int32 channelA = 0) {
  std::vector<int32> bytes;
  // The channels are interleaved, so every third byte belongs to the same one.
  for (int32 i = channelA; i < imageA.data.size(); i += 3) {
    bytes.push_back(imageA.data[i]);
  }
  return bytes;
}

std::vector<int32> scaled(const eim_SegmLCByteImage& imageA,
                          const ets_IntRect& regionA, float scaleA,
                          float softeningA = 0, int32 channelA = 0) {
  vcf_Image3C result;
  result.create({&imageA}, regionA, scaleA, softeningA);
  return bytes(result, channelA);
}

TEST(Image3CTest, ScalesARegion) {
  const eim_SegmLCByteImage image =
      picture(3, {0, 30, 60, 90, 120, 150, 180, 210, 240});
  EXPECT_THAT(scaled(image, image.rect(), 1.5f), ElementsAre(40, 80, 160, 200));
  EXPECT_THAT(scaled(image, image.rect(), 1.5f, 0, 2),
              ElementsAre(42, 82, 162, 202));
  EXPECT_THAT(scaled(image, {1, 1, 3, 3}, 1), ElementsAre(120, 150, 210, 240));
  EXPECT_THAT(scaled(image, {1, 1, 3, 3}, 1, 0, 1),
              ElementsAre(121, 151, 211, 241));
  // The mean of 0, 30, 90 and 120.
  EXPECT_THAT(scaled(image, {0, 0, 2, 2}, 2), ElementsAre(60));
  // Here 3 / 1.2 is 2.5, cut down to 2. The two pixels cover 2.4 of the 3 columns and rows, and
  // what is left over does not show.
  const eim_SegmLCByteImage noise =
      picture(3, {64, 230, 129, 128, 128, 203, 30, 122, 158});
  EXPECT_THAT(scaled(noise, noise.rect(), 1.2f),
              ElementsAre(97, 189, 100, 146));
  // By the inverse of the scale, which is a little too small here.
  const eim_SegmLCByteImage line = picture(33, std::vector<uint8>(66));
  EXPECT_EQ(scaled(line, line.rect(), 1.1f).size(), 29u);
  // Rows repeat beyond the outer ones.
  const eim_SegmLCByteImage small = picture(2, {0, 100, 200, 100});
  EXPECT_THAT(scaled(small, small.rect(), 0.5f),
              ElementsAre(0, 25, 75, 100, 50, 63, 88, 100, 150, 138, 113, 100,
                          200, 175, 125, 100));
}

TEST(Image3CTest, ShowsGreyBesideTheImage) {
  const eim_SegmLCByteImage image = picture(2, {200, 200, 200, 200});
  vcf_Image3C result;
  // Half of the region lies left of the image. The fading columns are 18 and 36 above the grey of
  // 128, a quarter and a half of the way to 200.
  const ets_Float3DVec place = result.create({&image}, {-2, 0, 2, 2}, 1, 0.5f);
  EXPECT_THAT(bytes(result),
              ElementsAre(146, 164, 200, 200, 146, 164, 200, 200));
  EXPECT_EQ(place.x, -2);
  // With a single row inside the image nothing is softened, so grey and 200 meet directly.
  EXPECT_THAT(scaled(image, {-1, 0, 2, 1}, 1, 0.5f),
              ElementsAre(128, 200, 200));
  // Regions that do not touch the image still get their full size.
  EXPECT_THAT(scaled(image, {5, 0, 8, 1}, 1, 0.5f), ElementsAre(128, 128, 128));
  EXPECT_THAT(scaled(image, {-9, -9, -8, -7}, 1), ElementsAre(128, 128));
}

TEST(Image3CTest, KnowsWhereHalvedImagesLie) {
  const eim_SegmLCByteImage image = picture(2, {1, 2, 3, 4});
  vcf_Image3C result;
  // Less the origin and halved, the region goes from (1, -1) to (2, 2), and 2 camera pixels are 1
  // of these. The row above the image is grey, and below it comes the right column, 2 and 4. The
  // corner is 20 + 0 - 1 * 2 = 18 down.
  const ets_Float3DVec place =
      result.create({&image, 1, {10, 20}}, {12, 18, 14, 24}, 2, 0);
  EXPECT_THAT(bytes(result), ElementsAre(128, 2, 4));
  EXPECT_EQ(place.x, 12);
  EXPECT_EQ(place.y, 18);
  EXPECT_EQ(place.z, 2);
}

TEST(Image3CTest, SumsChannelsOneByOne) {
  vcf_Image3C image;
  image = picture(3, {10, 20, 30, 40, 50, 60});
  vcf_PatchBuf sums;
  image.integrate(sums);
  ASSERT_EQ(sums.lin.size(), 4 * 4 * 3);
  // The window starts at column 1, so it holds 20, 30, 50 and 60, which are 160. Each channel adds
  // 1 to all four.
  const vcf_Patch patch({2, 2}, 1, 0, 3, 2, sums);
  for (const uint32 channel : {0, 1, 2}) {
    const vbs_Window window = patch.window().channel(channel);
    EXPECT_EQ(window.sum(0, 0, 2, 2), 160 + 4 * channel);
    EXPECT_EQ(window.sum(1, 1, 1, 1), 60 + channel);
    EXPECT_EQ(window.sqSum(0, 1, 1, 1), (50 + channel) * (50 + channel));
  }
  EXPECT_EQ(patch.window().channel(3).sum(0, 0, 2, 2), 0u);
}

TEST(Image3CTest, RefusesBytesThatDoNotFit) {
  vcf_Image3C image;
  image = picture(2, {1, 2});
  std::string text = written(image);
  EXPECT_EQ(bytes(readFrom<vcf_Image3C>(text)), bytes(image));
  // The 6 stored bytes are enough for 2 x 1 pixels, but 2 x 2 need 12.
  text.replace(text.find("height = 1"), 10, "height = 2");
  EXPECT_NE(errorOf([&] { readFrom(text, image); }), "");
  EXPECT_EQ(image.width, 0);
}

TEST(PatchSizeTest, ReadsShortText) {
  const auto size = readFrom<vcf_PatchSize>("( 24, 32 )");
  EXPECT_EQ(size.width, 24);
  EXPECT_EQ(size.height, 32);
}

TEST(SpecsTest, ReadsFormatsByName) {
  std::string text = written(vcf_Specs());
  // Relies on the first 1000 in the text being the number of the format.
  text.replace(text.find("1000"), 4, "vcf_YUV0");
  EXPECT_EQ(readFrom<vcf_Specs>(text).colorFormat.number,
            vcf_ColorFormat::YUV0);
}

TEST(WaveTest, MeasuresAStep) {
  vcf_Image3C image;
  // All rows are alike, 200 in the left half and 0 in the right, so brightness changes across the
  // window and not down it.
  image = picture(
      4, {200, 200, 0, 0, 200, 200, 0, 0, 200, 200, 0, 0, 200, 200, 0, 0});
  vcf_PatchBuf sums;
  image.integrate(sums);
  vbs_Wave wave;
  wave.w = wave.h = 1;
  wave.columns = 4;
  wave.kx = 64;
  EXPECT_NEAR(wave.value(vcf_Patch({4, 4}, 0, 0, 4, 4, sums).window(), 0), 0.5,
              1e-5);
}

}  // namespace

FACE_NAMESPACE_END
