/*
 * Compares bit pictures with ones worked out pixel by pixel, then tries patches at the limits of
 * the image, searches and damaged data. The searches rely on noise in which a patch fits its own
 * place without error and others badly, unless a test draws the same noise twice. Found holds what
 * a search returns, so that error and place are compared and printed together.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAreArray;
using testing::HasSubstr;

vfh_BitImgCue bitImage(const eim_ByteImage& imageA, int32 radiusA) {
  vfh_BitImgCue cue;
  cue.binarize(imageA, radiusA);
  return cue;
}

TEST(BitImgCueTest, HasABrightBorderAroundAUniformPicture) {
  eim_ByteImage image(4, 4);
  image.fill(100);
  // 15 is a row of four bright pixels, 9 one with only the outer two. Nine times 100 exceeds the
  // sums 400 at a corner and 600 at an edge, but not the 900 inside.
  EXPECT_EQ(written(bitImage(image, 1)),
            "vfh_BitImgCue 1.00\nwidth = 4\nimage = eim_IntImage 1.00 width = "
            "1\nheight = 4\n15 \n9 \n9 \n15 \n\nref graph = ebs_ObjectRef to "
            "NULL \n");
  // With radius 0 a pixel is compared with itself, and none is brighter than that.
  EXPECT_THAT(written(bitImage(image, 0)), HasSubstr("\n0 \n0 \n0 \n0 \n"));
  EXPECT_THAT(written(bitImage(image, 0x7FFFFFFF)),
              HasSubstr("\n15 \n15 \n15 \n15 \n"));
  EXPECT_THAT(errorOf([&] { bitImage(image, -1); }), HasSubstr("negative"));
}

// By looking at each pixel.
bool isBright(const eim_ByteImage& imageA, int32 xA, int32 yA, int32 radiusA) {
  int32 sum = 0;
  for (int32 y = yA - radiusA; y <= yA + radiusA; ++y) {
    for (int32 x = xA - radiusA; x <= xA + radiusA; ++x) {
      if (imageA.rect().contains(x, y)) sum += imageA.pixel(x, y);
    }
  }
  // Pixels beside the image add nothing to the sum but count in the area, as if they were black.
  const int32 side = 2 * radiusA + 1;
  return side * side * imageA.pixel(xA, yA) > sum;
}

TEST(BitImgCueTest, CutsPatchesOutOfBrightAndDarkPixels) {
  const eim_ByteImage image = noise(70, 40);
  const vfh_BitImgCue cue = bitImage(image, 3);
  EXPECT_EQ(cue.wordsPerRow(), 3);
  // The last one reaches into the pixels behind the image.
  for (const int32 left : {0, 32, 45, 64}) {
    uint32 expected[32] = {};
    for (int32 y = 0; y < 32; ++y) {
      // Stops at column 70, so the bits from there up to 96 are expected to be 0.
      for (int32 x = 0; x < 32 && left + x < 70; ++x) {
        expected[y] |= uint32{isBright(image, left + x, y + 5, 3)} << x;
      }
    }
    uint32 patch[32];
    cue.getPatch32(left, 5, patch);
    EXPECT_THAT(patch, ElementsAreArray(expected)) << left;
    EXPECT_EQ(cue.err32(left, 5, expected), 0u);

    // From 64, the right half begins at 80, the last place for a side of 16 in 96 pixels.
    for (const int32 smallLeft : {left, left + 16}) {
      uint32 small[8];
      cue.getPatch16(smallLeft, 5, small);
      const int32 shift = smallLeft - left;
      for (int32 i = 0; i < 8; ++i) {
        // Word i has row 2 * i in its low half and the next row in its high half.
        EXPECT_EQ(small[i] & 0xFFFF, expected[2 * i] >> shift & 0xFFFF);
        EXPECT_EQ(small[i] >> 16, expected[2 * i + 1] >> shift & 0xFFFF);
      }
      EXPECT_EQ(cue.err16(smallLeft, 5, small), 0u);
    }
  }
}

TEST(BitImgCueTest, RefusesPatchesBeyondTheImage) {
  const vfh_BitImgCue cue = bitImage(noise(33, 40), 2);
  uint32 patch[32];
  // 33 pixels fill two words, so both patches end exactly at the limits: 32 + 32 and 48 + 16 are
  // 64 columns, 8 + 32 and 24 + 16 are 40 rows.
  cue.getPatch32(32, 8, patch);
  cue.getPatch16(48, 24, patch);
  // Both coordinates are too large, but yA is checked first, so the message names it.
  EXPECT_THAT(errorOf([&] { cue.getPatch32(33, 9, patch); }),
              HasSubstr("getPatch32( int32 xA, int32 yA, uint32* arrA ) "
                        "const:yA (9) is out of range"));
  EXPECT_THAT(errorOf([&] { cue.err32(33, 8, patch); }),
              HasSubstr("err32( int32 xA, int32 yA, const uint32* patchA ) "
                        "const:xA (33) is out of range"));
  EXPECT_THAT(errorOf([&] { cue.err16(-1, 0, patch); }),
              HasSubstr("getPatch16( int32 xA, int32 yA, uint32* arrA ) "
                        "const:xA (-1) is out of range"));
  EXPECT_THAT(errorOf([&] { vfh_BitImgCue().getPatch16(0, 0, patch); }),
              HasSubstr("out of range"));
}

struct Found {
  bool operator==(const Found& otherA) const {
    return error == otherA.error && x == otherA.x && y == otherA.y;
  }
  friend void PrintTo(const Found& foundA, std::ostream* outA) {
    *outA << foundA.error << " at " << foundA.x << ", " << foundA.y;
  }
  uint32 error;
  // Stays -1 if a search had no places, which makes the result equal to Found{0xFFFFFFFF}.
  int32 x = -1;
  int32 y = -1;
};

TEST(BitImgCueTest, FindsPatches) {
  const vfh_BitImgCue cue = bitImage(noise(96, 64), 4);
  uint32 patch[32];
  const auto search32 = [&](int32 x, int32 y, int32 w, int32 h) {
    Found found{};
    found.error = cue.search32(x, y, w, h, patch, found.x, found.y);
    return found;
  };
  cue.getPatch32(21, 13, patch);
  // The window is cut to 63 columns and 31 rows, which still contain the place.
  EXPECT_EQ(search32(1, 1, 90, 90), (Found{0, 21, 13}));
  EXPECT_EQ(search32(21, 13, 1, 1), (Found{0, 21, 13}));
  // Unrelated patches differ in about half of their 1024 pixels, so an error above 300 means that
  // the patch was not found.
  EXPECT_GT(search32(22, 13, 9, 9).error, 300u);
  EXPECT_EQ(search32(21, 13, 0, 1), (Found{0xFFFFFFFF}));
  // The 99 columns from -5 are cut to 96 - 32 + 5 = 69. Moved to begin at 0 they end at 68, beyond
  // 64, the last place.
  EXPECT_THAT(errorOf([&] { search32(-5, 0, 99, 9); }),
              HasSubstr("xA (68) is out of range"));
  // The last column and the last row are left out.
  cue.getPatch32(64, 0, patch);
  EXPECT_GT(search32(0, 0, 96, 64).error, 300u);

  cue.getPatch16(21, 13, patch);
  Found found{};
  found.error = cue.search16(1, 1, 90, 90, patch, found.x, found.y);
  EXPECT_EQ(found, (Found{0, 21, 13}));
}

TEST(BitImgCueTest, PrefersTheFirstOfEqualPlaces) {
  eim_ByteImage image = noise(96, 96);
  // The squares are 34 pixels wide, one more on each side than the patches at (51, 3) and (3, 51).
  // Boxes of radius 1 thus stay within the noise that both share, and the patches get equal bits.
  drawNoise(image, {50, 2, 84, 36}, 950, 998);
  drawNoise(image, {2, 50, 36, 84}, 998, 950);
  const vfh_BitImgCue cue = bitImage(image, 1);
  uint32 patch[32];
  cue.getPatch32(3, 51, patch);
  int32 x = 0;
  int32 y = 0;
  EXPECT_EQ(cue.search32(0, 0, 96, 96, patch, x, y), 0u);
  EXPECT_EQ(ets_Int2DVec(x, y), ets_Int2DVec(51, 3));
  EXPECT_EQ(cue.match32({0, 0, 64, 64}, patch, vfh_COLUMNS_FIRST).position,
            ets_Int2DVec(3, 51));
}

TEST(BitImgCueTest, SurvivesDamagedData) {
  const vfh_BitImgCue cue = bitImage(noise(33, 16), 2);
  EXPECT_EQ(written(readFrom<vfh_BitImgCue>(written(cue, esm_IO_BINARY),
                                            esm_IO_BINARY)),
            written(cue));
  // Eight words are enough for a patch of 16, and the 16 rows of the cue just hold one at yA = 0.
  uint32 patch[8];
  forDamagedData(cue, [&](const std::string& data, esm_IOType ioType) {
    // Errors are fine here; a cue that was read all the same has to get through getPatch16() or be
    // refused by its check.
    errorOf(
        [&] { readFrom<vfh_BitImgCue>(data, ioType).getPatch16(0, 0, patch); });
  });
}

}  // namespace

FACE_NAMESPACE_END
