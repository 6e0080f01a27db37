/*
 * Draws points, lines, rectangles and ovals on a bitmap and moves parts of it. Shapes are broken
 * down into runs along rows and columns, which end in drawRow, the one place that checks columns
 * against the bounds in formE and calls setPixel. Loops over long distances are cut to the same
 * bounds beforehand, so a huge shape costs no more than its visible part. Bitmaps with fewer than
 * 8 bits per pixel get a warning instead of a drawing. Moving copies bytes row by row without
 * drawRow and therefore clips for itself.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

// How bitmaps are drawn on. Coordinates have 64 bits in here, so that sums of
// the caller's cannot overflow.

FACE_NAMESPACE_BEGIN

namespace {

// The oval that fills a rectangle. In each row its outline lies between two
// distances from the left side, and the same from the right side.
class Oval {
 public:
  // Offsets in columns, both ends included. In a 10 by 10 oval row 0 has outer 3 and inner 5, so
  // the left run covers columns 3 to 5, the mirrored one 4 to 6, and the two meet.
  struct Outline {
    int64 outer;
    int64 inner;
  };

  Oval(int32 widthA, int32 heightA)
      : height(heightA),
        xRadius(static_cast<float>(widthA * 0.5)),
        yRadius(static_cast<float>(heightA * 0.5)) {}

  // Reaches to the next row towards the middle, so that there are no gaps.
  Outline outline(int64 rowA) const {
    // The halves mirror each other, so rows are counted from the nearer end. An end row has no row
    // outside it to connect to and reaches to the middle instead.
    const int64 fromEnd = std::min(rowA, height - 1 - rowA);
    const int64 inner =
        fromEnd == 0 ? ebs_roundToInt32(xRadius) : inset(fromEnd - 1);
    // Of two rows in the middle only the lower one is as wide as the rectangle.
    if (2 * rowA == height) return {0, inner};
    // The + 1 stops the run one column short of the next row's, so that the two touch at a corner.
    // Where the side is steep, neighbouring rows have the same inset, and min keeps a run of one
    // pixel.
    return {std::min(inner, inset(fromEnd) + 1), inner};
  }

 private:
  // Distance of the oval from the side, taken at the edge of the row towards the middle, hence
  // rowA + 1. In a 10 by 10 oval row 0 has y = (1 - 5) / 5 = -0.8, so x = 0.6 and the inset is 0.4
  // * 5 = 2.
  int64 inset(int64 rowA) const {
    const float y = (static_cast<float>(rowA + 1) - yRadius) * (1 / yRadius);
    const float squareY = y * y;
    const float x = static_cast<float>(std::sqrt(1.0 - squareY));
    return ebs_roundToInt32(static_cast<float>((1.0 - x) * xRadius));
  }

  int64 height;
  float xRadius;
  float yRadius;
};

}  // namespace

bool egr_Bitmap::isDrawable(const char* signatureA) const {
  if (bitsPerPixel() >= 8) return true;
  ert_warn("void egr_Bitmap::%s: drawing on %i bit bitmaps not supported",
           signatureA, bitsPerPixel());
  return false;
}

// xMaxA is included while formE.xMax is one past the end, hence the + 1. A range that ends before
// it starts draws nothing, which fillRect relies on for negative widths.
void egr_Bitmap::drawRow(int64 yA, int64 xMinA, int64 xMaxA, uint32 fillA) {
  if (yA < formE.yMin || yA >= formE.yMax) return;
  const int64 end = std::min<int64>(xMaxA + 1, formE.xMax);
  for (int64 x = std::max<int64>(xMinA, formE.xMin); x < end; ++x) {
    setPixel(static_cast<int32>(x), static_cast<int32>(yA), fillA);
  }
}

void egr_Bitmap::drawColumn(int64 xA, int64 yMinA, int64 yMaxA, uint32 fillA) {
  const int64 end = std::min<int64>(yMaxA + 1, formE.yMax);
  for (int64 y = std::max<int64>(yMinA, formE.yMin); y < end; ++y) {
    drawRow(y, xA, xA, fillA);
  }
}

void egr_Bitmap::drawPixel(int32 xA, int32 yA, uint32 fillA) {
  if (!isDrawable("drawPixel( int32 xA, int32 yA )")) return;
  drawRow(yA, xA, xA, fillA);
}

void egr_Bitmap::drawLine(int32 x1A, int32 y1A, int32 x2A, int32 y2A,
                          uint32 fillA) {
  if (formE.xMin == formE.xMax || formE.yMin == formE.yMax) return;
  if (!isDrawable("drawLine( int32 x1A, int32 y1A, int32 x2A, int32 y2A, "
                  "uint32 fillA )")) {
    return;
  }
  // Flat and upright lines are done first, a single point among the flat ones. After them neither
  // dx nor dy is 0, so the divisions below have no zero divisor.
  if (y1A == y2A) {
    drawRow(y1A, std::min(x1A, x2A), std::max(x1A, x2A), fillA);
    return;
  }
  if (x1A == x2A) {
    drawColumn(x1A, std::min(y1A, y2A), std::max(y1A, y2A), fillA);
    return;
  }
  int64 x1 = x1A, y1 = y1A, x2 = x2A, y2 = y2A;
  // Swaps the ends if dx + dy is negative, so that the longer direction counts upwards in the
  // loops. From (4, 0) to (0, 2) the sum is -2, and the line runs from (0, 2) to (4, 0) instead.
  if (x2 - x1 < y1 - y2) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  const float dx = static_cast<float>(x2 - x1);
  const float dy = static_cast<float>(y2 - y1);
  if (x2 - x1 < y2 - y1) {
    // Starts at the first row inside the bounds and computes x for it directly, since y1 may lie
    // billions of rows away.
    const int64 start = std::max<int64>(y1, formE.yMin);
    float x = x1 + dx / dy * (start - y1);
    for (int64 y = start; y <= std::min<int64>(y2, formE.yMax - 1); ++y) {
      const int32 column = ebs_roundToInt32(x);
      drawRow(y, column, column, fillA);
      x += dx / dy;
    }
  } else {
    const int64 start = std::max<int64>(x1, formE.xMin);
    // The same along x: from (-100, -50) to (100, 50) the first column is 0, with y = -50 + 0.5 *
    // 100 = 0.
    float y = y1 + dy / dx * (start - x1);
    for (int64 x = start; x <= std::min<int64>(x2, formE.xMax - 1); ++x) {
      drawRow(ebs_roundToInt32(y), x, x, fillA);
      y += dy / dx;
    }
  }
}

void egr_Bitmap::drawRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                          uint32 fillA) {
  // Empty sizes must stop here. With a width of 0 the two columns below would still be drawn, at
  // xMinA and one before it.
  if (!isDrawable("drawRect( int32 xMinA, int32 yMinA, int32 widthA, int32 "
                  "heightA, uint32 fillA )") ||
      widthA <= 0 || heightA <= 0) {
    return;
  }
  const int64 xMax = int64{xMinA} + widthA - 1;
  const int64 yMax = int64{yMinA} + heightA - 1;
  drawRow(yMinA, xMinA, xMax, fillA);
  drawRow(yMax, xMinA, xMax, fillA);
  drawColumn(xMinA, yMinA, yMax, fillA);
  drawColumn(xMax, yMinA, yMax, fillA);
}

void egr_Bitmap::fillRect(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                          uint32 fillA) {
  if (!isDrawable("fillRect( int32 xMinA, int32 yMinA, int32 widthA, int32 "
                  "heightA, uint32 fillA )")) {
    return;
  }
  const int64 end = std::min<int64>(int64{yMinA} + heightA, formE.yMax);
  for (int64 y = std::max(yMinA, formE.yMin); y < end; ++y) {
    drawRow(y, xMinA, int64{xMinA} + widthA - 1, fillA);
  }
}

void egr_Bitmap::drawOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                          uint32 fillA) {
  // A width of 0 would make both offsets 0 and set the pixel at xMinA, so it is turned away. A
  // height of 0 or less leaves the loop over the rows empty.
  if (!isDrawable("drawOval( int32 xMinA, int32 yMinA, int32 widthA, int32 "
                  "heightA, uint32 fillA )") ||
      widthA <= 0) {
    return;
  }
  const Oval oval(widthA, heightA);
  const int64 xMax = int64{xMinA} + widthA - 1;
  const int64 end = std::min<int64>(int64{yMinA} + heightA, formE.yMax);
  for (int64 y = std::max(yMinA, formE.yMin); y < end; ++y) {
    const Oval::Outline outline = oval.outline(y - yMinA);
    drawRow(y, xMinA + outline.outer, xMinA + outline.inner, fillA);
    drawRow(y, xMax - outline.inner, xMax - outline.outer, fillA);
  }
}

void egr_Bitmap::fillOval(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                          uint32 fillA) {
  if (!isDrawable("fillOval( int32 xMinA, int32 yMinA, int32 widthA, int32 "
                  "heightA, uint32 fillA )")) {
    return;
  }
  const Oval oval(widthA, heightA);
  const int64 xMax = int64{xMinA} + widthA - 1;
  const int64 end = std::min<int64>(int64{yMinA} + heightA, formE.yMax);
  for (int64 y = std::max(yMinA, formE.yMin); y < end; ++y) {
    const int64 outer = oval.outline(y - yMinA).outer;
    drawRow(y, xMinA + outer, xMax - outer, fillA);
  }
}

void egr_Bitmap::move(int32 xMinA, int32 yMinA, int32 widthA, int32 heightA,
                      int32 deltaXA, int32 deltaYA) {
  if (bitsPerPixel() % 8 != 0) {
    ert_warn(
        "void egr_Bitmap::move( int32 xMinA, int32 yMinA, int32 widthA, int32 "
        "heightA, int32 deltaXA, int32 deltaYA ): moving on %i bit bitmaps not "
        "supported",
        bitsPerPixel());
    return;
  }
  // Both the rectangle and where it goes are clipped.
  struct Range {
    int64 start, end;
  };
  // Cuts the source range to the bounds, shifts it and cuts it again. With bounds 0 to 3, start 1,
  // size 9 and delta -1, the range 1 to 3 becomes 0 to 2. Subtracting delta from the result leads
  // back to the source.
  const auto target = [](int64 start, int64 size, int64 delta, int64 min,
                         int64 max) {
    return Range{std::max(std::max(start, min) + delta, min),
                 std::min(std::min(start + size, max) + delta, max)};
  };
  const Range columns = target(xMinA, widthA, deltaXA, formE.xMin, formE.xMax);
  const Range rows = target(yMinA, heightA, deltaYA, formE.yMin, formE.yMax);
  const int64 bytesPerPixel = bitsPerPixel() / 8;
  const int64 size = (columns.end - columns.start) * bytesPerPixel;
  // The range can come out negative, which memmove would take for a huge size.
  if (size <= 0) return;
  // Rows that are read later must not be overwritten before.
  for (int64 i = 0; i < rows.end - rows.start; ++i) {
    const int64 y = deltaYA > 0 ? rows.end - 1 - i : rows.start + i;
    // With a deltaYA of 0 source and target can overlap within a row, which memcpy does not allow.
    std::memmove(row(y) + columns.start * bytesPerPixel,
                 row(y - deltaYA) + (columns.start - deltaXA) * bytesPerPixel,
                 size);
  }
}

FACE_NAMESPACE_END
