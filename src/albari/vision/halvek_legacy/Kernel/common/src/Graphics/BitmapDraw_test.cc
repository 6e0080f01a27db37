/*
 * Draws on small bitmaps and compares them with pictures made of characters, where # stands for a
 * pixel other than 0. A DrawCase holds a drawing function and its picture, and pictureOf brings
 * the drawn bitmap into the same form. Separate tests pass extreme coordinates, check that
 * overlapping moves read the old pixels, and check that bit masks stay as they are and cause
 * warnings.
 */
#include <gmock/gmock.h>

#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

using Draw = std::function<void(egr_Bitmap&)>;

// The picture also sets the size of the bitmap. It needs at least one row, whose length becomes
// the width, and the other rows must be as long.
struct DrawCase {
  const char* name;
  Draw draw;
  std::vector<std::string> picture;
};

class BitmapDrawTest : public testing::TestWithParam<DrawCase> {};

std::vector<std::string> pictureOf(const egr_Bitmap& bitmapA) {
  std::vector<std::string> picture;
  for (int32 y = 0; y < bitmapA.height(); ++y) {
    picture.emplace_back();
    for (int32 x = 0; x < bitmapA.width(); ++x) {
      picture.back() += bitmapA.pixel(x, y) != 0 ? '#' : '.';
    }
  }
  return picture;
}

// The three types differ in bytes per pixel: one, two and four. The cases draw with 1, which is
// not 0 in any of them, and the dots rely on create leaving the pixels at 0.
TEST_P(BitmapDrawTest, SetsThesePixels) {
  const DrawCase& c = GetParam();
  for (const egr_PixelType type :
       {egr_BYTE_GRAY, egr_SHORT_555_RGB, egr_LONG_ARGB}) {
    egr_Bitmap bitmap;
    bitmap.create(type, static_cast<int32>(c.picture[0].size()),
                  static_cast<int32>(c.picture.size()));
    c.draw(bitmap);
    EXPECT_THAT(pictureOf(bitmap), ElementsAreArray(c.picture)) << type;
  }
}

// Halves round to the even number: FlatLine has y = 0, 0.5, 1, 1.5, 2 and so rows 0, 0, 1, 2, 2.
// SteepLine is turned round to start at (0, 0), with x = 0, 0.33, 0.67, 1 and so columns 0, 0, 1,
// 1. In the top row of Oval the edge lies at 0.2 * 3.5 = 0.7, rounded to 1, and the run starts one
// further in, at column 2. FilledOvalCutBelow shows the first four rows of EvenOval, filled.
INSTANTIATE_TEST_SUITE_P(
    Bitmap, BitmapDrawTest,
    testing::Values(
        DrawCase{"Pixel",
                 [](egr_Bitmap& b) {
                   b.drawPixel(2, 1, 1);
                   // One column past the right edge, and then one row above the top. Both must be
                   // dropped and not end up in another row.
                   b.drawPixel(4, 1, 1);
                   b.drawPixel(0, -1, 1);
                 },
                 {"....", "..#."}},
        DrawCase{"FlatLine",
                 [](egr_Bitmap& b) { b.drawLine(0, 0, 4, 2, 1); },
                 {"##...", "..#..", "...##"}},
        DrawCase{"FlatLineBackwards",
                 [](egr_Bitmap& b) { b.drawLine(4, 0, 0, 2, 1); },
                 {"...##", "..#..", "##..."}},
        DrawCase{"SteepLine",
                 [](egr_Bitmap& b) { b.drawLine(1, 3, 0, 0, 1); },
                 {"#.", "#.", ".#", ".#"}},
        DrawCase{"StraightLines",
                 [](egr_Bitmap& b) {
                   // Runs from right to left, and columns 4 to 9 are cut off.
                   b.drawLine(9, 0, 1, 0, 1);
                   // Both ends are the same point, which still sets one pixel.
                   b.drawLine(0, 1, 0, 1, 1);
                   b.drawLine(2, 9, 2, -9, 1);
                 },
                 {".###", "#.#.", "..#."}},
        DrawCase{"LineFromFarOutside",
                 [](egr_Bitmap& b) { b.drawLine(-100, -50, 100, 50, 1); },
                 {"##...", "..#..", "...##"}},
        // These columns must not wrap around into the picture.
        DrawCase{"LineFarToTheRight",
                 [](egr_Bitmap& b) { b.drawLine(65536, 0, 65537, 2, 1); },
                 {"...", "...", "..."}},
        DrawCase{"Rect",
                 [](egr_Bitmap& b) { b.drawRect(1, 0, 3, 3, 1); },
                 {".###.", ".#.#.", ".###."}},
        DrawCase{"RectCutAboveAndRight",
                 [](egr_Bitmap& b) { b.drawRect(1, -1, 9, 3, 1); },
                 {".#..", ".###", "...."}},
        DrawCase{"RectAroundAll",
                 [](egr_Bitmap& b) { b.drawRect(-1, -1, 4, 4, 1); },
                 {"..", ".."}},
        DrawCase{"ClippedRect",
                 [](egr_Bitmap& b) {
                   // The right bound is exclusive, so columns 1 and 2 can be drawn on, and the row
                   // bounds reach past the bitmap. The sides of the rectangle at columns 0 and 3
                   // are cut away, which leaves the middle row empty.
                   b.clip(1, -5, 3, 99);
                   b.drawRect(0, 0, 4, 3, 1);
                 },
                 {".##.", "....", ".##."}},
        DrawCase{"FilledRect",
                 [](egr_Bitmap& b) {
                   // Columns -1 to 1 and rows 1 to 9, of which columns 0 and 1 and rows 1 and 2
                   // exist.
                   b.fillRect(-1, 1, 3, 9, 1);
                   b.fillRect(2, 0, -1, 1, 1);
                 },
                 {"...", "##.", "##."}},
        DrawCase{"Oval",
                 [](egr_Bitmap& b) { b.drawOval(0, 0, 7, 5, 1); },
                 {"..###..", ".#...#.", "#.....#", ".#...#.", "..###.."}},
        DrawCase{"EvenOval",
                 [](egr_Bitmap& b) { b.drawOval(0, 0, 10, 10, 1); },
                 {"...####...", "..#....#..", ".#......#.", "#........#",
                  "#........#", "#........#", "#........#", ".#......#.",
                  "..#....#..", "...####..."}},
        DrawCase{"FilledOvalCutBelow",
                 [](egr_Bitmap& b) { b.fillOval(0, 1, 10, 10, 1); },
                 {"..........", "...####...", "..######..", ".########.",
                  "##########"}},
        DrawCase{"NothingFromEmptySizes",
                 [](egr_Bitmap& b) {
                   b.drawRect(1, 1, 0, 2, 1);
                   b.drawOval(1, 1, 2, 0, 1);
                   b.drawOval(1, 1, 0, 2, 1);
                   b.fillOval(1, 1, -3, 2, 1);
                 },
                 {"...", "...", "..."}}),
    [](const auto& info) { return std::string(info.param.name); });

// Nothing is compared; the calls just have to return for 625 combinations of arguments. Sums such
// as kMax + kMax do not fit into 32 bits, so this exercises the 64 bit arithmetic behind the
// drawing.
TEST(BitmapDrawTest, StaysInsideWithAnyCoordinates) {
  constexpr int32 kMin = std::numeric_limits<int32>::min();
  constexpr int32 kMax = std::numeric_limits<int32>::max();
  egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 2, {0, 0, 0, 0});
  const egr_Bitmap src = bitmap;
  const int32 extremes[] = {kMin, -1, 0, 1, kMax};
  for (const int32 a : extremes) {
    for (const int32 b : extremes) {
      for (const int32 c : extremes) {
        for (const int32 d : extremes) {
          bitmap.drawLine(a, b, c, d, 1);
          bitmap.drawRect(a, b, c, d, 1);
          bitmap.fillRect(a, b, c, d, 1);
          bitmap.drawOval(a, b, c, d, 1);
          bitmap.fillOval(a, b, c, d, 1);
          // The extremes serve as position and offset first, then as size and offset.
          bitmap.move(a, b, 2, 2, c, d);
          bitmap.move(0, 0, a, b, c, d);
          // The source arguments are shifted by one place against those of the target, so that the
          // two rectangles differ. The next call uses the same rectangle for both, which makes the
          // sizes equal.
          bitmap.copyScaled(a, b, c, d, src, b, c, d, a);
          bitmap.copyScaled(a, b, c, d, src, a, b, c, d);
          bitmap.copyInterpolated(a, b, c, d, src, b, c, d, a);
        }
      }
    }
  }
}

TEST(BitmapDrawTest, MovesOverlappingPixels) {
  const Pixels before = {1, 2, 3, 4, 5, 6, 7, 8, 9};
  egr_Bitmap bitmap = makeBitmap(egr_SHORT_565_RGB, 3, before);
  // 1, 2 lands on 2, 3 in the same row. Copying in place from the left would give 1, 1, 1.
  bitmap.move(0, 0, 2, 2, 1, 0);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(1, 1, 2, 4, 4, 5, 7, 8, 9));
  bitmap = makeBitmap(egr_SHORT_565_RGB, 3, before);
  // The last row has nowhere to go and is lost. Copying from the top down would repeat 1, 2, 3 in
  // the rows below.
  bitmap.move(0, 0, 3, 3, 0, 1);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(1, 2, 3, 1, 2, 3, 4, 5, 6));
  bitmap = makeBitmap(egr_SHORT_565_RGB, 3, before);
  // The size of 9 is cut to the two columns and rows that exist from (1, 1) on, so 5, 6, 8 and 9
  // move, and the last row and column keep their pixels.
  bitmap.move(1, 1, 9, 9, -1, -1);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(5, 6, 3, 8, 9, 6, 7, 8, 9));
}

// Seven calls go to the same mask, and comparing it with the copy taken before shows whether one
// of them changed it.
TEST(BitmapDrawTest, WarnsAboutBitMasks) {
  egr_Bitmap mask = makeBitmap(egr_BIT_MASK, 2, {0, 1, 0, 0});
  const egr_Bitmap before = mask;
  const auto warnings = warningsOf([&] {
    mask.drawPixel(0, 0, 1);
    mask.drawLine(0, 0, 1, 1, 1);
    mask.drawRect(0, 0, 2, 2, 1);
    mask.fillRect(0, 0, 2, 2, 1);
    mask.drawOval(0, 0, 2, 2, 1);
    mask.fillOval(0, 0, 2, 2, 1);
    mask.move(0, 0, 2, 1, 0, 1);
  });
  EXPECT_EQ(mask, before);
  EXPECT_THAT(warnings,
              HasSubstr("void egr_Bitmap::drawPixel( int32 xA, int32 yA ): "
                        "drawing on 1 bit bitmaps not supported"));
  EXPECT_THAT(warnings, HasSubstr("moving on 1 bit bitmaps not supported"));
}

}  // namespace

FACE_NAMESPACE_END
