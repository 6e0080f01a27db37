/*
 * Tests three ways to get pixels from one bitmap into another: copyScaled and copyInterpolated,
 * which write into a rectangle of an existing target, and import, which gives the target a new
 * form and size. Tables hold inputs and expected pixels; the tests build small bitmaps, run the
 * call and compare what pixelsOf or pixel returns. errorOf turns a thrown error into text, so that
 * a refused conversion is a table entry like the others. Further tests cover the alpha channel, a
 * bitmap that is its own source, rounding and very wide bitmaps.
 */
#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

// What one pixel becomes in another pixel type, by a scaled copy and by an
// import.
struct ConversionCase {
  egr_PixelType from;
  uint32 pixel;
  egr_PixelType to;
  uint32 scaled;
  uint32 imported;
};

// Marks a conversion that must be refused. No entry has this number as a real pixel, so the loop
// can tell the two apart.
constexpr uint32 kError = 0xDEADBEEF;

// Scaling and importing differ in what they accept and how they convert: gray 100 becomes 0 in a
// bit mask when scaled, but 1 when imported. Narrower channels lose their low bits. Gray 0x2D is 5
// in five bits and 11 in six, so 565 holds 5 << 11 | 11 << 5 | 5 = 0x2965. On the way back the low
// bits are 0, and 5 becomes 0x28. A 565 pixel with its top bit set reads back with the upper 16
// bits set too, hence 0xFFFFFFFF for white.
TEST(BitmapCopyTest, ConvertsPixels) {
  for (const ConversionCase& c : {
           ConversionCase{egr_BIT_MASK, 1, egr_BYTE_GRAY, 255, kError},
           {egr_BIT_MASK, 1, egr_SHORT_555_RGB, 0x7FFF, kError},
           {egr_BIT_MASK, 1, egr_SHORT_565_RGB, 0xFFFFFFFF, 0xFFFFFFFF},
           {egr_BIT_MASK, 1, egr_LONG_RGB, 0xFFFFFF, 0xFFFFFF},
           {egr_BIT_MASK, 1, egr_LONG_ARGB, 0xFF000000, kError},
           {egr_BIT_MASK, 0, egr_LONG_ARGB, 0, kError},
           {egr_BYTE_GRAY, 100, egr_BIT_MASK, 0, 1},
           {egr_BYTE_GRAY, 200, egr_BIT_MASK, 1, 1},
           {egr_BYTE_GRAY, 0x2D, egr_SHORT_555_RGB, 0x14A5, kError},
           {egr_BYTE_GRAY, 0x2D, egr_SHORT_565_RGB, 0x2965, 0x2965},
           {egr_BYTE_GRAY, 0x2D, egr_LONG_RGB, 0x2D2D2D, 0x2D2D2D},
           {egr_BYTE_GRAY, 0x2D, egr_LONG_ARGB, 0xFF2D2D2D, kError},
           {egr_SHORT_555_RGB, 0x14A6, egr_BIT_MASK, kError, kError},
           {egr_SHORT_555_RGB, 0x14A6, egr_BYTE_GRAY, kError, kError},
           {egr_SHORT_555_RGB, 0x14A6, egr_SHORT_565_RGB, 0x2946, kError},
           {egr_SHORT_555_RGB, 0x14A6, egr_LONG_RGB, 0x282830, 0x282830},
           {egr_SHORT_555_RGB, 0x14A6, egr_LONG_ARGB, 0xFF282830, kError},
           {egr_SHORT_565_RGB, 0x2946, egr_BIT_MASK, kError, kError},
           {egr_SHORT_565_RGB, 0x2946, egr_SHORT_555_RGB, 0x14A6, kError},
           {egr_SHORT_565_RGB, 0x2946, egr_LONG_RGB, 0x282830, 0x282830},
           {egr_LONG_RGB, 0x2A2B31, egr_BIT_MASK, kError, 1},
           {egr_LONG_RGB, 0x2A2B31, egr_BYTE_GRAY, kError, kError},
           {egr_LONG_RGB, 0x2A2B31, egr_SHORT_555_RGB, 0x14A6, kError},
           {egr_LONG_RGB, 0x2A2B31, egr_SHORT_565_RGB, 0x2946, 0x2946},
           {egr_LONG_RGB, 0x2A2B31, egr_LONG_ARGB, 0xFF2A2B31, kError},
           {egr_LONG_ARGB, 0x7F2A2B31, egr_BIT_MASK, 0, kError},
           {egr_LONG_ARGB, 0x802A2B31, egr_BIT_MASK, 1, kError},
           {egr_LONG_ARGB, 0x7F2A2B31, egr_BYTE_GRAY, kError, kError},
           {egr_LONG_ARGB, 0x7F2A2B31, egr_SHORT_565_RGB, 0x2946, 0x2946},
           {egr_LONG_ARGB, 0x7F2A2B31, egr_LONG_RGB, 0x2A2B31, 0x7F2A2B31},
           {egr_LONG_ARGB, 0x7F2A2B31, egr_LONG_ARGB, 0x7F2A2B31, 0x7F2A2B31},
       }) {
    const std::string trace =
        egr_string(c.from).str() + " to " + egr_string(c.to).str();
    const egr_Bitmap src = makeBitmap(c.from, 1, {c.pixel});
    // Two target pixels for one source pixel make the copy enlarge, and the check below looks at
    // both.
    egr_Bitmap target = makeBitmap(c.to, 2, {0, 0});
    const std::string scaledError =
        errorOf([&] { target.copyScaled(0, 0, 2, 1, src, 0, 0, 1, 1); });
    if (c.scaled == kError) {
      EXPECT_EQ(scaledError, "ert_Error Cannot convert from " + trace);
    } else {
      // The error text is part of the message because a copy that threw by mistake also ends up
      // here.
      EXPECT_THAT(pixelsOf(target), Each(c.scaled)) << trace << scaledError;
    }
    // The import comes last because it replaces the two pixels with the single one of the source.
    // If it fails, the width of 2 must still be there.
    const std::string importError =
        errorOf([&] { target.import(src, c.to, 2, false); });
    if (c.imported == kError) {
      EXPECT_THAT(importError, HasSubstr("not implemented")) << trace;
      EXPECT_EQ(target.width(), 2) << "Changed by a failed import.";
    } else {
      EXPECT_THAT(pixelsOf(target), ElementsAre(c.imported)) << trace;
    }
  }
}

// With true as the last argument the alpha channel is taken as if it were gray, and the colours
// are ignored: 0x00FFFFFF gives 0 although its colour is white. An alpha of 1 is enough to set a
// bit of a mask.
TEST(BitmapCopyTest, ImportsTheAlphaChannel) {
  const egr_Bitmap src = makeBitmap(egr_LONG_ARGB, 2, {0x01000000, 0x00FFFFFF});
  egr_Bitmap bitmap;
  bitmap.import(src, egr_BIT_MASK, 0, true);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(1, 0));
  bitmap.import(src, egr_LONG_RGB, 2, true);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(0x010101, 0));
  bitmap = makeBitmap(egr_LONG_ARGB, 1, {0x2DFFFFFF});
  // Source and target are the same object, so the old pixels must be read before the bitmap takes
  // its new form. Alpha 0x2D gives the same 0x2965 as gray 0x2D in the table above.
  bitmap.import(bitmap, egr_SHORT_565_RGB, 2, true);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(0x2965));
}

// A copy along one line of gray pixels. The target starts out filled with 1 and the sources hold
// 10 and more, so a 1 in the expected values means that the pixel was not touched.
struct CopyCase {
  const char* name;
  int32 x, width;  // Of the target, which has four pixels.
  Pixels src;
  int32 srcX, srcWidth;
  std::vector<uint32> scaled;
  std::vector<uint32> interpolated;
};

class BitmapCopyTest : public testing::TestWithParam<CopyCase> {};

TEST_P(BitmapCopyTest, CopiesRows) {
  const CopyCase& c = GetParam();
  const int32 srcWidth = static_cast<int32>(c.src.size());
  // Columns behave like rows, and the other way round.
  for (const bool isRow : {true, false}) {
    // The height follows from the number of pixels, so a width of 1 stacks the same values into a
    // column.
    const egr_Bitmap src =
        makeBitmap(egr_BYTE_GRAY, isRow ? srcWidth : 1, c.src);
    egr_Bitmap scaled = makeBitmap(egr_BYTE_GRAY, isRow ? 4 : 1, {1, 1, 1, 1});
    egr_Bitmap interpolated = scaled;
    if (isRow) {
      scaled.copyScaled(c.x, 0, c.width, 1, src, c.srcX, 0, c.srcWidth, 1);
      interpolated.copyInterpolated(c.x, 0, c.width, 1, src, c.srcX, 0,
                                    c.srcWidth, 1);
    } else {
      scaled.copyScaled(0, c.x, 1, c.width, src, 0, c.srcX, 1, c.srcWidth);
      interpolated.copyInterpolated(0, c.x, 1, c.width, src, 0, c.srcX, 1,
                                    c.srcWidth);
    }
    EXPECT_THAT(pixelsOf(scaled), ElementsAreArray(c.scaled)) << isRow;
    EXPECT_THAT(pixelsOf(interpolated), ElementsAreArray(c.interpolated))
        << isRow;
  }
}

// Scaling takes source pixel i * srcWidth / width, rounded down: four pixels into two are pixels 0
// and 2, so 10 and 30. Interpolation maps the ends onto the ends, which gives 10 and 40, and two
// pixels into three have 15 between them. If the target sticks out, the source is squeezed into
// what is left of it. copyScaled with equal sizes differs and cuts the source alike, so
// SameSizeCutAtTheStart loses the 10 when scaled and keeps it when interpolated.
INSTANTIATE_TEST_SUITE_P(
    Bitmap, BitmapCopyTest,
    testing::Values(
        CopyCase{"Smaller",
                 0,
                 2,
                 {10, 20, 30, 40},
                 0,
                 4,
                 {10, 30, 1, 1},
                 {10, 40, 1, 1}},
        CopyCase{
            "Larger", 1, 3, {10, 20}, 0, 2, {1, 10, 10, 20}, {1, 10, 15, 20}},
        CopyCase{"FromOnePixel",
                 0,
                 3,
                 {10, 20},
                 1,
                 1,
                 {20, 20, 20, 1},
                 {20, 20, 20, 1}},
        CopyCase{"SameSize",
                 0,
                 2,
                 {10, 20, 30},
                 1,
                 2,
                 {20, 30, 1, 1},
                 {20, 30, 1, 1}},
        CopyCase{"SameSizeCutAtTheEnd",
                 0,
                 3,
                 {10, 20, 30},
                 1,
                 3,
                 {20, 30, 1, 1},
                 {20, 30, 1, 1}},
        CopyCase{"SameSizeCutAtTheStart",
                 -1,
                 3,
                 {10, 20, 30},
                 0,
                 3,
                 {20, 30, 1, 1},
                 {10, 30, 1, 1}},
        // The whole source, squeezed.
        CopyCase{"CutAtTheEnd",
                 2,
                 4,
                 {10, 20},
                 0,
                 2,
                 {1, 1, 10, 20},
                 {1, 1, 10, 20}},
        CopyCase{"CutAtTheStart",
                 -2,
                 4,
                 {10, 20},
                 0,
                 2,
                 {10, 20, 1, 1},
                 {10, 20, 1, 1}},
        CopyCase{
            "SourceCut", 0, 2, {10, 20}, -1, 3, {10, 20, 1, 1}, {10, 20, 1, 1}},
        CopyCase{"Outside", 4, 2, {10, 20}, 0, 1, {1, 1, 1, 1}, {1, 1, 1, 1}}),
    [](const auto& info) { return std::string(info.param.name); });

// The corners are the source pixels, the edges are means of two and the centre is the mean of
// four: (0 + 101 + 50 + 201) / 4 = 88. Fractions are dropped, so 50.5 gives 50 and 125.5 gives
// 125.
TEST(BitmapCopyTest, InterpolatesBetweenFourPixels) {
  egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 3, Pixels(9));
  bitmap.copyInterpolated(
      0, 0, 3, 3, makeBitmap(egr_BYTE_GRAY, 2, {0, 101, 50, 201}), 0, 0, 2, 2);
  EXPECT_THAT(pixelsOf(bitmap),
              ElementsAre(0, 50, 101, 25, 88, 151, 50, 125, 201));
}

// Rounding must not take the last row from the one before.
TEST(BitmapCopyTest, KeepsTheCornersWhateverTheSize) {
  const egr_Bitmap src = makeBitmap(egr_BYTE_GRAY, 2, {10, 20, 30, 40});
  // One target pixel spans 1 / (size - 1) source pixels, which is exact in binary only if size - 1
  // is a power of two. That is why a whole range of sizes is tried.
  for (int32 size = 3; size < 200; ++size) {
    egr_Bitmap bitmap;
    bitmap.create(egr_BYTE_GRAY, size, size);
    bitmap.copyInterpolated(0, 0, size, size, src, 0, 0, 2, 2);
    EXPECT_EQ(bitmap.pixel(size - 1, 0), 20u) << size;
    EXPECT_EQ(bitmap.pixel(0, size - 1), 30u) << size;
    EXPECT_EQ(bitmap.pixel(size - 1, size - 1), 40u) << size;
  }
}

// Channels are averaged apart from each other. In 565 the halves go up, so red 31 and 0 give 16
// and green 63 and 0 give 32. With eight bits per channel the fraction is dropped, so 0x10 and
// 0x11 give 0x10.
struct ColorCase {
  egr_PixelType pixelType;
  uint32 left, right;
  uint32 between;  // Half way.
};

TEST(BitmapCopyTest, InterpolatesEveryChannel) {
  for (const ColorCase& c : {
           ColorCase{egr_SHORT_565_RGB, 0xFFFFF800, 0x07E2,
                     0xFFFF8000 | 32 << 5 | 1},
           ColorCase{egr_LONG_RGB, 0xFF0010, 0x00FF11, 0x7F7F10},
           ColorCase{egr_LONG_ARGB, 0xFF000000, 0x00FF0011, 0x7F7F0008},
           ColorCase{egr_BIT_MASK, 1, 0, 1},
           ColorCase{egr_SHORT_555_RGB, 1, 3, 0},  // Not supported.
       }) {
    egr_Bitmap bitmap = makeBitmap(c.pixelType, 3, {0, 0, 0});
    bitmap.copyInterpolated(
        1, 0, 2, 1, makeBitmap(c.pixelType, 2, {c.left, c.right}), 0, 0, 2, 1);
    EXPECT_EQ(bitmap.pixel(2, 0), c.between) << c.pixelType;
  }
}

// Source and target overlap. Copied in place from the left, the first call would spread the 1 over
// the whole row instead of shifting the pixels.
TEST(BitmapCopyTest, CopiesItself) {
  egr_Bitmap bitmap = makeBitmap(egr_BYTE_GRAY, 4, {1, 2, 3, 4});
  bitmap.copyScaled(1, 0, 3, 1, bitmap, 0, 0, 3, 1);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(1, 1, 2, 3));
  // Both source pixels are 1 by now, so what is interpolated between them is 1 as well.
  bitmap.copyInterpolated(1, 0, 3, 1, bitmap, 0, 0, 2, 1);
  EXPECT_THAT(pixelsOf(bitmap), ElementsAre(1, 1, 1, 1));
}

// The columns tried lie past 255, 32767 and 65535, where narrower column numbers would wrap
// around. A gray pixel has room for the low byte of x alone, so the comparison uses that byte:
// column 40001 holds 65.
TEST(BitmapCopyTest, ReachesFarColumns) {
  constexpr int32 kWidth = 70000;
  egr_Bitmap src;
  src.create(egr_BYTE_GRAY, kWidth, 1);
  for (int32 x = 0; x < kWidth; ++x) src.setPixel(x, 0, x);
  egr_Bitmap bitmap;
  bitmap.create(egr_LONG_RGB, kWidth, 1);
  bitmap.copyScaled(0, 0, kWidth, 1, src, 0, 0, kWidth, 1);
  for (const int32 x : {301, 40001, kWidth - 1}) {
    EXPECT_EQ(bitmap.pixel(x, 0) & 0xFF, x & 0xFF) << x;
  }
}

}  // namespace

FACE_NAMESPACE_END
