/*
 * Tests the scanner on small images made in the code. Bits are compared with a slow, direct
 * calculation, and window moves, scales, sharpening and overlaps with results worked out by hand.
 * Further tests cover error messages, freed memory and data of older versions. Without halving at
 * scale 1, the bits are one column and one row smaller than the image, plus the border, which
 * explains many of the numbers.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Scanner.h"

#include <gmock/gmock.h>

#include <random>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

eim_ByteImage noise(int32 widthA, int32 heightA) {
  // The fixed seed gives the same pixels in every run.
  std::mt19937 generator(1);
  eim_ByteImage image(widthA, heightA);
  for (uint8& pixel : image) pixel = static_cast<uint8>(generator());
  return image;
}

// Whether the small box around a pixel is brighter than the large one.
bool isBright(const eim_ByteImage& imageA, int32 widthA, int32 heightA,
              int32 xA, int32 yA, const vbf_BitParam& paramA) {
  // Pixels outside the image are left out of the sum but still counted in the size, so they act as
  // dark ones. This makes the image's own edge look bright.
  const auto mean = [&](int32 radiusA) {
    int32 sum = 0;
    for (int32 y = std::max(yA - radiusA, 0);
         y <= std::min(yA + radiusA, heightA - 1); ++y) {
      for (int32 x = std::max(xA - radiusA, 0);
           x <= std::min(xA + radiusA, widthA - 1); ++x) {
        sum += imageA.pixel(x, y);
      }
    }
    const int32 size = 2 * radiusA + 1;
    return static_cast<double>(sum) / (size * size);
  };
  // The small margin keeps equal means from counting as brighter through rounding.
  return mean(paramA.innerRadius) > mean(paramA.outerRadius) + 1e-9;
}

vbf_BitParam radii(int32 outerA, int32 innerA) {
  vbf_BitParam param;
  param.outerRadius = outerA;
  param.innerRadius = innerA;
  return param;
}

// At full size, the last column and row of the image are not used.
TEST(ScannerTest, ShowsBrightPixelsOfEveryWindow) {
  const eim_ByteImage image = noise(50, 75);
  vbf_Scanner scanner;
  scanner.patchWidth = 8;
  scanner.patchHeight = 12;
  scanner.borderWidth = 3;
  scanner.borderHeight = 5;
  scanner.assign(image, radii(1, 0));
  for (const vbf_BitParam& param : {radii(1, 0), radii(3, 1), radii(20, 2)}) {
    scanner.bitParam(param);
    // Across, 49 usable columns and twice the border of 3 make 55, less the patch width of 8;
    // likewise 84 - 12 down.
    EXPECT_EQ(scanner.positions(), (49 + 6 - 8) * (74 + 10 - 12));
    int32 visited = 0;
    int32 wrong = 0;
    do {
      ++visited;
      const ets_Float3DVec corner = scanner.position(scanner.index());
      // At scale 1 the corner is a whole number, from -3 across and -5 down because of the border.
      const auto left = static_cast<int32>(corner.x);
      const auto top = static_cast<int32>(corner.y);
      for (const int32 x : {0, 7}) {
        // Row 31 lies below the patch of 12: a column word holds 32 rows, whatever the patch
        // height.
        for (const int32 y : {0, 11, 31}) {
          const bool isInside =
              left + x >= 0 && left + x < 49 && top + y >= 0 && top + y < 74;
          // Bits in the border, or below it, must be clear.
          const bool expected =
              isInside && isBright(image, 49, 74, left + x, top + y, param);
          wrong += (scanner.columnWords()[x] >> y & 1) != uint32{expected};
        }
      }
    } while (scanner.next(1));
    EXPECT_EQ(visited, scanner.positions());
    EXPECT_EQ(wrong, 0);
  }
}

TEST(ScannerTest, GoesToWindows) {
  vbf_Scanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  // Leaves bits of 40 x 60, so an index is x + y * 40.
  scanner.assign(noise(41, 61), radii(1, 0));
  scanner.next(3);
  scanner.next(40);  // On to row 40.
  const int32 index = scanner.index();
  const std::vector<uint32> words(scanner.columnWords(),
                                  scanner.columnWords() + 8);
  const ets_Float3DVec position = scanner.position(index);
  scanner.reset();
  EXPECT_EQ(scanner.index(), 0);
  EXPECT_EQ(scanner.index(position), index);
  ASSERT_TRUE(scanner.goTo(index));
  EXPECT_EQ(words, std::vector<uint32>(scanner.columnWords(),
                                       scanner.columnWords() + 8));
  // The last column is 40 - 8 = 32, the last row 60 - 8 - 1 = 51.
  EXPECT_TRUE(scanner.goTo(32, 51));
  EXPECT_FALSE(scanner.goTo(33, 51));
  EXPECT_FALSE(scanner.goTo(32, 52));
  // Left of the image, below its last row 59, and too far away for an int32. index() gives -1 for
  // these, which goTo() turns down.
  for (const ets_Float3DVec& outside :
       {ets_Float3DVec(-1, 5, 1), ets_Float3DVec(5, 60, 1),
        ets_Float3DVec(1e20f, 5, 1)}) {
    EXPECT_FALSE(scanner.goTo(scanner.index(outside)));
  }

  // Three by three windows around one.
  scanner.window(10 + 20 * 40, 3, 3);
  // The region runs from (9, 19) to (20, 30). Less the patch of 8, that leaves 3 positions each
  // way, starting one column and one row before the given window.
  EXPECT_EQ(scanner.positions(), 9);
  EXPECT_EQ(scanner.index(), 9 + 19 * 40);
  EXPECT_THAT(errorOf([&] { scanner.goTo(1, 1); }),
              EndsWith("may not be used when a (sub-) scan region was "
                       "specified"));
  // Lies wholly outside the 40 x 60 bits.
  scanner.region({100, 100, 200, 200});
  EXPECT_EQ(scanner.positions(), 0);
}

TEST(ScannerTest, ClimbsThroughScales) {
  // There is an edge, so positions can be told.
  eim_ByteImage image(100, 100);
  for (int32 y = 0; y < 100; ++y) {
    for (int32 x = 0; x < 100; ++x) {
      image.pixel(x, y) = x < 40 ? 50 : 200;
    }
  }
  vbf_Scanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  scanner.scaleStep = 1.5f;
  scanner.assign(image, radii(1, 0));
  std::string scales;
  do {
    // The first column of bright pixels behind the image's own edge.
    const auto row = static_cast<int32>(50 / scanner.scale());
    // Column 0 is skipped, as it looks bright next to the dark outside. The lowest bit of the
    // first word is the window's upper left pixel.
    int32 x = 1;
    while (scanner.goTo(x, row) && (*scanner.columnWords() & 1) == 0) ++x;
    // Resampling can move the edge by up to one pixel of the scale.
    EXPECT_NEAR(scanner.position(scanner.index()).x, 40, scanner.scale());
    scales += ebs_format("%g ", scanner.scale());
  } while (scanner.nextScale());
  // The next scale would be 7.59, above the default maxScale of 6. The image alone would allow 100
  // / 9, about 11.1.
  EXPECT_EQ(scales, "1 1.5 2.25 3.375 5.0625 ");

  // The current scale is accepted and kept, 7 is above the limit, and 2 would need pixels that
  // halving has already merged.
  EXPECT_TRUE(scanner.goToScale(5.0625f));
  EXPECT_FALSE(scanner.goToScale(7));
  EXPECT_THAT(errorOf([&] { scanner.goToScale(2); }),
              EndsWith("can only handle increasing scales"));
}

TEST(ScannerTest, SharpensOnRequest) {
  eim_ByteImage image(16, 16);
  image.fill(100);
  image.pixel(8, 8) = 180;
  vbf_Scanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  const auto brightPixels = [&] {
    scanner.assign(image, radii(1, 0));
    // Puts the spot at column 3, row 2 of the printed pixels.
    scanner.goTo(5, 6);
    std::string pixels;
    for (int32 y = 0; y < 5; ++y) {
      for (int32 x = 0; x < 7; ++x) {
        pixels += (scanner.columnWords()[x] >> y & 1) != 0 ? '#' : '.';
      }
      pixels += ' ';
    }
    return pixels;
  };
  EXPECT_EQ(brightPixels(), "....... ....... ...#... ....... ....... ");
  scanner.preFilter = true;
  // After both passes, the row through the spot reads 100, 92, 115, 145, 115, 92, 100. The dips at
  // 92 make the pixels beyond them look bright, which draws the outer marks.
  EXPECT_EQ(brightPixels(), "##...## #..#..# #.###.# #..#..# ##...## ");
}

TEST(ScannerTest, KeepsTheStrongestOfThoseThatOverlap) {
  vbf_Scanner scanner;  // Windows of 24 x 24, so 144 pixels may be shared.
  scanner.assign(noise(101, 101), radii(1, 0));
  ebs_IntArr indexes;
  ebs_FloatArr activities;
  const auto add = [&](int32 xA, int32 yA, float activityA) {
    // The bits are 100 wide, one less than the image.
    indexes.append(xA + yA * 100);
    activities.append(activityA);
  };
  add(0, 0, 1);
  add(2, 0, 3);
  add(20, 0, 2);  // Shares 144 with the strongest.
  add(19, 0, 2);  // Shares 168.
  add(60, 60, 5);
  ebs_IntArr all = indexes;
  // With a limit of 1 the activities keep their order, so the next call can use them again.
  EXPECT_EQ(scanner.removeOverlaps(1, all, activities), 5);
  EXPECT_EQ(scanner.removeOverlaps(0.25f, indexes, activities), 3);
  // 60, 60 comes first with 5. Next, the window at 2 removes those at 0 and 19, which share 528
  // and 168 pixels with it, but not the one at 20 with exactly 144.
  EXPECT_THAT(indexes, testing::ElementsAre(6060, 2, 20));
  EXPECT_THAT(activities, testing::ElementsAre(5, 3, 2));
}

TEST(ScannerTest, RefusesWhatLeadsNowhere) {
  const auto errorWith = [](const auto& spoilA,
                            const vbf_BitParam& paramA = radii(1, 0)) {
    vbf_Scanner scanner;
    spoilA(scanner);
    return errorOf([&] {
      scanner.assign(noise(64, 64), paramA);
      // The scale step is first looked at here, not in assign(). With 64 pixels and a patch of 24
      // the limit is 64 / 25 = 2.56, so a step near 1 gets past the limit check and is refused.
      scanner.nextScale();
    });
  };
  const auto leave = [](vbf_Scanner&) {};
  EXPECT_EQ(errorWith(leave), "");
  EXPECT_THAT(errorWith(leave, radii(1, 1)),
              EndsWith("outer radius <= inner radius"));
  EXPECT_THAT(errorWith(leave, radii(1, -1)), EndsWith("inner radius < 0"));
  // A box of radius 32 is 65 pixels wide, one more than the image.
  EXPECT_THAT(errorWith(leave, radii(32, 0)),
              EndsWith("scaled image is too small"));
  // Four halvings leave 4 pixels a side, and the remaining step of 1.875 leaves 2, fewer than the
  // box of radius 1 needs.
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.minScale = 30; }),
              EndsWith("scaled image is too small"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.minScale = 1e30f; }),
              EndsWith("scaled image is too small"));
  // The step becomes 65 parts of 65536, which would stretch 64 pixels to 64527.
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.minScale = 1e-3f; }),
              EndsWith("scaled image is too large"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.minScale = 0; }),
              EndsWith("min scale <= 0"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.scaleStep = 1; }),
              EndsWith("scale step <= 1"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.scaleStep = 1.001f; }),
              EndsWith("scale step < 1.01"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.borderHeight = 32; }),
              EndsWith("borderHeightE >= 32"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.borderWidth = -1; }),
              EndsWith("border is negative"));
  EXPECT_THAT(errorWith([](vbf_Scanner& s) { s.patchWidth = 0; }),
              EndsWith("no patch of 0 x 24 pixels"));
}

TEST(ScannerTest, FreesPhotos) {
  // Has 8,448,000 pixels, just above the 1 << 23 = 8,388,608 from which freePhoto() lets go.
  eim_ByteImage photo(3840, 2200);
  photo.fill(100);
  vbf_Scanner scanner;
  scanner.assign(photo, radii(1, 0));
  EXPECT_EQ(scanner.workImage().pixel(9, 9), 100);
  scanner.freePhoto();
  // The bits keep their size, so the pixel can still be read, but there is nothing left to copy
  // into it.
  EXPECT_EQ(scanner.workImage().pixel(9, 9), 0);
}

// Their first versions held less.
TEST(ScannerTest, ReadsOlderData) {
  vbf_BitParam param = radii(5, 2);
  readFrom("vbf_BitParam 1.00 radius = 4", param);
  // The single radius of old data becomes the outer one; the inner radius is 2 as before.
  EXPECT_EQ(param, radii(4, 2));
  const auto scanner = readFrom<vbf_Scanner>(
      "vbf_Scanner 1.01 patch width = 9 patch height = 8 min scale = 1 "
      "max scale = 2 scale step = 1.5 border width = 7 border height = 6");
  EXPECT_EQ(scanner.borderHeight, 6);
  // Fields that came after version 1.01, such as this one, keep their defaults.
  EXPECT_EQ(scanner.minHeight, -1);
}

}  // namespace

FACE_NAMESPACE_END
