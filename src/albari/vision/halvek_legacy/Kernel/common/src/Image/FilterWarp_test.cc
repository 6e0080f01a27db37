/*
 * Checks eim_filterWarp in three ways: against pixels worked out by hand, against a floating-point
 * model of bilinear interpolation, and by comparing calls that must agree. makeAlt supplies the
 * maps and makeNoise the frames for tests that need no particular picture. The halving cases hold
 * fixed bytes, so a change in rounding, in the order of halving or in the position of halved
 * pixels shows there. Further tests go to the limits: positions that leave 32 bits, thresholds
 * close to 0, sources without pixels and sides above 32768.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;

// From frame to patch, the other way round than patches are filled.
ets_Float2DAlt makeAlt(float scaleA, float angleA, const ets_Float2DVec& vecA) {
  // The vector is added after turning and scaling, so it counts in pixels of the patch. With a
  // scale of 0.5, one pixel of the patch steps over two of the frame.
  return {vecA, ets_Float2DMat().setRotation(angleA) * scaleA};
}

// Without any pattern, so that each wrong pixel shows.
eim_ByteImage makeNoise(int32 widthA, int32 heightA, uint32 seedA = 1) {
  eim_ByteImage image(widthA, heightA);
  for (uint8& pixel : image) {
    // Unsigned numbers wrap, so a seed gives the same image on each run. The top byte is taken
    // because the low bits of such a generator repeat quickly; the lowest just alternates.
    seedA = seedA * 1664525 + 1013904223;
    pixel = static_cast<uint8>(seedA >> 24);
  }
  return image;
}

// The name ends up in the name of the test, so it must be unique and made of letters, digits or
// underscores. The patch lists its 2 x 2 pixels row by row.
struct HalvingCase {
  const char* name;
  float scaleThreshold;
  bool coordAdjust;
  PixelsOf<eim_ByteImage> patch;
};

class FilterWarpHalvingTest : public testing::TestWithParam<HalvingCase> {};

// Where the source is halved before, the patch shifts. Trained models expect
// it.
TEST_P(FilterWarpHalvingTest, GivesThePixelsThatModelsWereTrainedWith) {
  const HalvingCase& c = GetParam();
  // A linear slope, 10 per column and 40 per row, so that a shifted position can be read off the
  // value.
  eim_ByteImage slope(4, 4);
  for (int32 y = 0; y < 4; ++y) {
    for (int32 x = 0; x < 4; ++x) {
      slope.pixel(x, y) = static_cast<uint8>(10 * x + 40 * y);
    }
  }
  eim_ByteImage patch;
  eim_filterWarp(patch, slope, makeAlt(0.5f, 0, {}), 2, 2, c.scaleThreshold,
                 true, c.coordAdjust);
  EXPECT_EQ(pixelsOf(patch), c.patch);
}

// The step is 2 source pixels, so a threshold of 3 leaves the source alone and 1 halves it once,
// to 25, 45, 105, 125. Corners: pixel (1, 0) reads source (2, 0), 20. Centres: pixel 0 reads (0 +
// 0.5) * 2 - 0.5 = 0.5 both ways, 5 + 20 = 25. HalvedCentres: 0.5 becomes 0.25 among the halved
// pixels, 25 + 0.25 * 20 + 0.25 * 80 = 50; the next column, at 1.25, is held at the border, hence
// 65.
INSTANTIATE_TEST_SUITE_P(
    FilterWarp, FilterWarpHalvingTest,
    testing::Values(HalvingCase{"Corners", 3, false, {0, 20, 80, 100}},
                    HalvingCase{"Centres", 3, true, {25, 45, 105, 125}},
                    HalvingCase{"HalvedCorners", 1, false, {25, 45, 105, 125}},
                    HalvingCase{"HalvedCentres", 1, true, {50, 65, 110, 125}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FilterWarpTest, InterpolatesAndRepeatsBorderPixels) {
  const eim_ByteImage frame = makeNoise(13, 9);
  const ets_Float2DAlt alt = makeAlt(1.7f, 0.4f, {5, 3});
  eim_ByteImage patch;
  eim_filterWarp(patch, frame, alt, 30, 30, 0, true, false);
  // Positions are clamped before, so x and y are not negative. The right or lower neighbour can be
  // column 13 or row 9, just outside, but its weight is 0 then; min only keeps the read inside.
  const auto pixel = [&frame](double x, double y) -> double {
    return frame.pixel(static_cast<int32>(std::min(x, 12.0)),
                       static_cast<int32>(std::min(y, 8.0)));
  };
  for (int32 y = 0; y < 30; ++y) {
    for (int32 x = 0; x < 30; ++x) {
      const ets_Float2DVec position =
          alt.inverse().mapVec({static_cast<float>(x), static_cast<float>(y)});
      const double fromX = std::clamp<double>(position.x, 0, 12);
      const double fromY = std::clamp<double>(position.y, 0, 8);
      const double left = std::floor(fromX);
      const double top = std::floor(fromY);
      const double right = fromX - left;
      const double bottom = fromY - top;
      const double expected = (1 - bottom) * ((1 - right) * pixel(left, top) +
                                              right * pixel(left + 1, top)) +
                              bottom * ((1 - right) * pixel(left, top + 1) +
                                        right * pixel(left + 1, top + 1));
      // The filter works in integers, so it may be off by one from this model.
      EXPECT_NEAR(patch.pixel(x, y), expected, 1) << x << ", " << y;
    }
  }
}

TEST(FilterWarpTest, TakesTheNearestPixelWithoutInterpolation) {
  const auto frame = makeImage<eim_ByteImage>(4, {10, 20, 30, 40});
  eim_ByteImage patch;
  // Pixel x reads x - 0.5, and halves go up: 0.5 takes column 1, while -0.5 takes column 0. The
  // second map reads x + 0.5, so the last pixel, at 3.5, repeats the border.
  eim_filterWarp(patch, frame, makeAlt(1, 0, {0.5f, 0}), 4, 1, 0, false, false);
  EXPECT_THAT(patch, ElementsAre(10, 20, 30, 40));
  eim_filterWarp(patch, frame, makeAlt(1, 0, {-0.5f, 0}), 4, 1, 0, false,
                 false);
  EXPECT_THAT(patch, ElementsAre(20, 30, 40, 40));
}

TEST(FilterWarpTest, GivesTheSamePatchWithAnyBufferAndInPlace) {
  const eim_ByteImage frame = makeNoise(61, 47);
  // Shared by all rounds, so each call finds what the one before left in it, whatever its size.
  ebs_ByteArr buffer;
  // The steps are 1, 2.5 and 10 pixels, so the rounds cover both sources that are halved and
  // sources that are not.
  for (const float scale : {1.f, 0.4f, 0.1f}) {
    for (const float scaleThreshold : {0.f, 1.f, 2.f}) {
      for (const bool interpolate : {true, false}) {
        const ets_Float2DAlt alt = makeAlt(scale, 0.2f, {3, -1});
        eim_ByteImage patch, other;
        eim_filterWarp(patch, frame, alt, 20, 15, scaleThreshold, interpolate,
                       false);
        eim_filterWarp(other, frame, alt, 20, 15, buffer, scaleThreshold,
                       interpolate, false);
        EXPECT_EQ(pixelsOf(other), pixelsOf(patch));
        // Source and destination are one image here, and it shrinks from 61 x 47 to 20 x 15 during
        // the call.
        other = frame;
        eim_filterWarp(other, other, alt, 20, 15, buffer, scaleThreshold,
                       interpolate, false);
        EXPECT_EQ(pixelsOf(other), pixelsOf(patch));
      }
    }
  }
}

TEST(FilterWarpTest, TreatsBothChannelsOfColourLikeBytes) {
  const eim_ByteImage u = makeNoise(41, 30, 1);
  const eim_ByteImage v = makeNoise(41, 30, 2);
  eim_UVByteImage colour(41, 30);
  for (int32 i = 0; i < colour.pixelCount(); ++i) {
    colour.data[i] = ebs_UVByte(u.data[i], v.data[i]);
  }
  // The first scale enlarges, so nothing is halved; the second steps over 5 pixels, above the
  // threshold of 1, so halving must treat the channels alike too.
  for (const float scale : {1.2f, 0.2f}) {
    const ets_Float2DAlt alt = makeAlt(scale, -0.3f, {2, 4});
    eim_ByteImage uPatch, vPatch;
    eim_filterWarp(uPatch, u, alt, 12, 10, 1, true, true);
    eim_filterWarp(vPatch, v, alt, 12, 10, 1, true, true);
    eim_UVByteImage patch;
    eim_filterWarp(patch, colour, alt, 12, 10, 1, true, true);
    for (int32 i = 0; i < patch.pixelCount(); ++i) {
      EXPECT_EQ(patch.data[i], ebs_UVByte(uPatch.data[i], vPatch.data[i])) << i;
    }
  }
  EXPECT_THAT(
      errorOf([&] {
        eim_filterWarp(colour, colour, ets_Float2DAlt(), 2, 2, 1, false, true);
      }),
      HasSubstr("eim_UVByteImage& dstImageA, .... ):\nPixel replication is not "
                "implemented for this image type. Use interpolation."));
}

// Each pixel of the patch steps over 32768 of the source. After two steps the
// position has wrapped around, and all corners seem to lie inside.
TEST(FilterWarpTest, StaysInsideWhenPositionsWrapAround) {
  const auto frame = makeImage<eim_ByteImage>(3, {1, 2, 3, 1, 2, 3, 1, 2, 3});
  constexpr float kStep = 1.f / 32768;
  // Column x of the patch reads 1 - 32768 * x. Column 0 finds the 2 at position 1, column 1 lies
  // beyond the left border and repeats the 1, and column 2 has wrapped round to position 1 again.
  // The rows of the frame are equal, so y has no influence.
  const ets_Float2DAlt alt({kStep, 0}, ets_Float2DMat(-kStep, 0, 0, 1));
  for (const bool interpolate : {true, false}) {
    eim_ByteImage patch;
    eim_filterWarp(patch, frame, alt, 3, 2, 0, interpolate, false);
    EXPECT_THAT(patch, ElementsAre(2, 1, 2, 2, 1, 2));
  }
}

// The step is the lowest number of 32 bits, of which one bit more than 31 is
// left.
TEST(FilterWarpTest, StaysInsideWhenTheThresholdIsTiny) {
  const eim_ByteImage frame = makeNoise(16, 16);
  constexpr float kStep = 1.f / 32768;
  const ets_Float2DAlt alt({kStep, kStep},
                           ets_Float2DMat(-kStep, 0, 0, -kStep));
  eim_ByteImage expected, patch;
  // The lowest number of 32 bits stands for -32768, so one unit is 1 / 65536. The second threshold
  // is less than a tenth of that but still above 0, and must give the same patch as one whole
  // unit.
  eim_filterWarp(expected, frame, alt, 3, 2, 1.f / 65536, true, false);
  eim_filterWarp(patch, frame, alt, 3, 2, 1e-6f, true, false);
  EXPECT_EQ(pixelsOf(patch), pixelsOf(expected));
}

TEST(FilterWarpTest, GivesABlackPatchOfNothing) {
  eim_ByteImage patch;
  // Here the source has pixels but the map is a default one; below, the map is usable but the
  // source is empty. Both must still give the patch its size.
  eim_filterWarp(patch, makeNoise(5, 5), ets_Float2DAlt(), 3, 2, 1, true, true);
  EXPECT_EQ(patch.width(), 3);
  EXPECT_THAT(patch, ElementsAre(0, 0, 0, 0, 0, 0));
  eim_UVByteImage colour;
  eim_filterWarp(colour, eim_UVByteImage(), makeAlt(1, 0, {}), 2, 1, 1, true,
                 true);
  EXPECT_THAT(colour, ElementsAre(ebs_UVByte(0, 0), ebs_UVByte(0, 0)));
}

TEST(FilterWarpTest, RefusesSidesThatPositionsCannotReach) {
  const ets_Float2DAlt alt = makeAlt(1, 0, {});
  const eim_ByteImage wide(32769, 1), high(1, 32769), small(1, 1);
  // The 7 shows later that a refused call has left the destination as it was.
  auto patch = makeImage<eim_ByteImage>(1, {7});
  const auto errorFor = [&](const eim_ByteImage& src, int32 width,
                            int32 height) {
    return errorOf(
        [&] { eim_filterWarp(patch, src, alt, width, height, 1, true, true); });
  };
  EXPECT_THAT(errorFor(wide, 1, 1),
              HasSubstr("bool coordAdjustA ):\nsrcImageA.width() (32769) > "
                        "32768"));
  EXPECT_THAT(errorFor(high, 1, 1), HasSubstr("srcImageA.height() (32769)"));
  EXPECT_THAT(errorFor(small, 32769, 1), HasSubstr("widthA (32769)"));
  EXPECT_THAT(errorFor(small, 1, 32769), HasSubstr("heightA (32769)"));
  EXPECT_THAT(patch, ElementsAre(7));
  // The largest side allowed passes. This comes last because it overwrites the patch.
  EXPECT_EQ(errorFor(small, 32768, 1), "");
}

}  // namespace

FACE_NAMESPACE_END
