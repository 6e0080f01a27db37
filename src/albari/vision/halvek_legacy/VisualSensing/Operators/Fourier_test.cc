/*
 * Checks both frequency maps with waves whose place in the spectrum is known, and with patches
 * that they have to refuse. A wave has 8 pixels to a period, so 4 periods fit into the patch and
 * its peak lies 4 pixels from frequency 0. The tests also cover the text forms, where fields may
 * be missing.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fd2AbsVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fourier32ImgVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

constexpr auto kPi = static_cast<float>(M_PI);

// A wave that runs down the patch, or across it.
eim_ByteImage wave(bool acrossA) {
  eim_ByteImage image(32, 32);
  for (int32 i = 0; i < image.pixelCount(); ++i) {
    const int32 position = acrossA ? i % 32 : i / 32;
    image.data[i] = static_cast<uint8>(
        std::lround(128 + 64 * std::cos(M_PI / 4 * position)));
  }
  return image;
}

// Row by row, as vop_Fd2AbsVecMap takes a patch; its width of -1 then finds the side 32 from 1024
// values.
ets_FloatVec valuesOf(const eim_ByteImage& imageA) {
  ets_FloatVec vec;
  for (const uint8 pixel : imageA) vec.append(pixel);
  return vec;
}

TEST(FourierTest, FindTheFrequencyOfAWave) {
  vop_Fourier32ImgVecMap whole;
  whole.fMax = kPi;
  const ets_FloatVec vec = whole(wave(false));
  EXPECT_EQ(vec.size(), 381);
  // The peak is at u = 16, v = 12. The rows 1 to 11 of the ring hold 257 values, and 15 more come
  // before it in its own row.
  EXPECT_EQ(vec.maxIndex(), 272);
  EXPECT_NEAR(vec[272], 0.79, 0.005);

  // The other map tells the same, up to rounding, in another order.
  ets_FloatVec other = vop_Fd2AbsVecMap().map(valuesOf(wave(false)));
  // Has to stop the test on failure, since the loop reads both vectors up to the size of one.
  ASSERT_EQ(other.size(), vec.size());
  for (int32 i = 0; i < vec.size(); ++i) EXPECT_NEAR(other[i], vec[i], 0.02);
}

TEST(FourierTest, TakeOnlyTheirBand) {
  vop_Fourier32ImgVecMap map;
  // A new map has an fMax of 0, so its ring is empty.
  EXPECT_EQ(map(wave(false)).size(), 0);
  // From 3.2 to 5.3 pixels, around the 4 of the wave.
  map.fMin = kPi / 5;
  map.fMax = kPi / 3;
  const ets_FloatVec inBand = map(wave(false));
  map.normalize = false;
  // A vector of length 1 could not pass this. The wave across the patch has its peak in the row of
  // frequency 0, which the ring leaves out.
  EXPECT_GT(map(wave(false)).norm(), 1000);
  // Only what the fading adds.
  EXPECT_LT(map(wave(true)).norm(), map(wave(false)).norm() / 2);
  // The text lacks the last field, so normalize stays true and the result has to match the one
  // taken before it was switched off.
  const auto read = readFrom<vop_Fourier32ImgVecMap>(
      "vop_Fourier32ImgVecMap 1.00 f min = 0.62831853 f max = 1.0471976");
  EXPECT_EQ(read(wave(false)), inBand);
  vop_Fourier32ImgVecMap copy;
  // Assigns through the base, which must still copy the fields of the derived class.
  static_cast<eim_ImageVecMap&>(copy) = read;
  EXPECT_EQ(copy(wave(false)), inBand);
}

TEST(FourierTest, RefuseOtherPatches) {
  vop_Fourier32ImgVecMap map;
  EXPECT_THAT(errorOf([&] { map(eim_ByteImage(32, 16)); }),
              EndsWith("size of imageA must be 32x32"));
  EXPECT_THAT(errorOf([&] { map(eim_FloatImage()); }),
              EndsWith("imageA (eim_FloatImage) must be eim_ByteImage"));
  ets_FloatVec vec;
  // 0 and 49 give sides below 8, 65 is no square, and 144 is one, but its side 12 is no power of
  // two.
  for (const int32 size : {0, 49, 65, 144}) {
    vec.size(size, false);
    vec.fill(1);
    EXPECT_NE(errorOf([&] { vop_Fd2AbsVecMap().map(vec); }), "") << size;
  }
  vop_Fd2AbsVecMap wide;
  // A fixed width asks for 256 values, whatever the root of their number is.
  wide.width = 16;
  vec.size(128, false);
  EXPECT_THAT(errorOf([&] { wide.map(vec); }),
              EndsWith("128 values are no patch of 16 x 16"));
}

TEST(FourierTest, WriteTheWidthOnlyIfThereIsOne) {
  vop_Fd2AbsVecMap map;
  EXPECT_EQ(written(map),
            "vop_Fd2AbsVecMap 1.00\nf min = 0\nf max = 3.14159\n");
  map.width = 16;
  EXPECT_EQ(readFrom<vop_Fd2AbsVecMap>(written(map)).width, 16);
}

}  // namespace

FACE_NAMESPACE_END
