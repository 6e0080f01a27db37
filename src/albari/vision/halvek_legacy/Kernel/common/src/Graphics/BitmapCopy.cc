/*
 * Converts bitmaps to other pixel types and copies rectangles between bitmaps at a new size, by
 * nearest pixel or by interpolation. An import picks one conversion function, runs it over all
 * pixels into a new bitmap and then moves that into place. The two scaling copies share a path: a
 * source that is the target itself is duplicated, some copies of equal size and type go to a plain
 * row copy, and otherwise both rectangles are cut and the steps follow from what is left.
 * copyScaled() converts pixel by pixel, whereas copyInterpolated() imports the whole source first,
 * so that it blends in the target's own type.
 */
#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

// How bitmaps are converted, and copied to other sizes.

FACE_NAMESPACE_BEGIN

namespace {

using Conversion = uint32 (*)(uint32 pixelA);

constexpr uint32 kOpaque = 0xFF000000;

uint32 same(uint32 p) { return p; }
// Halves the gray range: 127 gives 0 and 128 gives 1.
uint32 isBright(uint32 g) { return g >= 128; }
uint32 isOpaque(uint32 p) { return isBright(p >> 24); }
// Puts the top five bits of the gray value into each channel, so 0xFF becomes 0x7FFF.
uint32 grayTo555(uint32 g) {
  return (g & 0xF8) << 7 | (g & 0xF8) << 2 | g >> 3;
}
uint32 grayTo565(uint32 g) {
  return (g & 0xF8) << 8 | (g & 0xFC) << 3 | g >> 3;
}
// Repeats the byte in three channels, 0x80 becoming 0x808080. This needs a value of at most 0xFF,
// or the channels would carry into each other.
uint32 grayToRgb(uint32 g) { return g * 0x010101; }
// Green gains a lowest bit that stays 0, so full green 0x3E0 becomes 0x7C0. The masks also drop
// the sign bits that pixel() leaves above 16-bit values.
uint32 from555To565(uint32 p) { return (p & 0x7FE0) << 1 | (p & 0x1F); }
// Moves each channel to the top of its byte and leaves the low three bits 0, so white 0x7FFF
// becomes 0xF8F8F8.
uint32 from555ToRgb(uint32 p) {
  return (p & 0x7C00) << 9 | (p & 0x3E0) << 6 | (p & 0x1F) << 3;
}
uint32 from565To555(uint32 p) { return (p >> 1 & 0xFFE0) | (p & 0x1F); }
uint32 from565ToRgb(uint32 p) {
  return (p & 0xF800) << 8 | (p & 0x7E0) << 5 | (p & 0x1F) << 3;
}
// The masks drop alpha too, which is why the table can use this for both 32-bit types.
uint32 rgbTo555(uint32 p) {
  return (p >> 9 & 0x7C00) | (p >> 6 & 0x3E0) | (p >> 3 & 0x1F);
}
uint32 rgbTo565(uint32 p) {
  return (p >> 8 & 0xF800) | (p >> 5 & 0x7E0) | (p >> 3 & 0x1F);
}
uint32 withoutAlpha(uint32 p) { return p & ~kOpaque; }

template <uint32 value>
uint32 ifSet(uint32 bit) {
  return bit != 0 ? value : 0;
}

template <Conversion toRgb>
uint32 opaque(uint32 p) {
  return toRgb(p) | kOpaque;
}

// From the pixel type of the row to that of the column, for copies to other
// sizes. A bit mask becomes the alpha channel and the other way round.
constexpr Conversion kConversions[6][6] = {
    {same, ifSet<0xFF>, ifSet<0x7FFF>, ifSet<0xFFFF>, ifSet<0xFFFFFF>,
     ifSet<kOpaque>},
    {isBright, same, grayTo555, grayTo565, grayToRgb, opaque<grayToRgb>},
    {nullptr, nullptr, same, from555To565, from555ToRgb, opaque<from555ToRgb>},
    {nullptr, nullptr, from565To555, same, from565ToRgb, opaque<from565ToRgb>},
    {nullptr, nullptr, rgbTo555, rgbTo565, same, opaque<same>},
    {isOpaque, nullptr, rgbTo555, rgbTo565, withoutAlpha, same},
};

// Null if bitmaps are not imported that way.
Conversion importConversion(egr_PixelType fromA, egr_PixelType toA) {
  switch (toA) {
    case egr_BIT_MASK:
      // setPixel() sets the bit for any value but 0, so on import a gray of 1 already counts as
      // set, while the table's isBright() asks for 128.
      return fromA == egr_BYTE_GRAY || fromA == egr_LONG_RGB ? withoutAlpha
                                                             : nullptr;
    case egr_SHORT_555_RGB:
      return fromA == egr_SHORT_555_RGB ? same : nullptr;
    case egr_SHORT_565_RGB:
      // Narrower than the table, which does have a conversion from 555 to 565.
      return fromA == egr_SHORT_555_RGB ? nullptr : kConversions[fromA][toA];
    case egr_LONG_RGB:  // Leaves alpha where it is.
      return fromA == egr_LONG_ARGB ? same : kConversions[fromA][toA];
    default:
      return nullptr;
  }
}

// The part of a range that lies in a bitmap.
struct Range {
  // Measures the end from the uncut start: a start of -3 with size 10 in a limit of 100 gives
  // start 0 and size 7. A range wholly outside gets a size of 0 or less, which callers have to
  // test for.
  Range(int64 startA, int64 sizeA, int64 limitA)
      : start(std::max<int64>(startA, 0)),
        size(std::min(startA + sizeA, limitA) - start) {}

  // Has to be declared before size, whose initializer reads it.
  int64 start;
  int64 size;
};

// A position between two pixels of the source.
struct Sample {
  // The two pixels to blend, as absolute positions in the source, and the share of the second.
  int32 first;
  int32 second;
  float fraction;
};

enum class Positions {
  kCorners,  // The first and the last pixel stay the first and the last.
  kDown,     // Counts down to the pixel before.
  kNearest,  // To the pixel before too, but with some tolerance.
};

// For each pixel of the target.
std::vector<Sample> makeSamples(const Range& srcA, const Range& targetA,
                                Positions positionsA) {
  // Both ranges must hold at least one pixel, or the clamp below gets bounds in the wrong order
  // and back() has no element.
  const int64 last = srcA.size - 1;
  // From 5 source pixels to 3, kCorners steps by 4 / 2 and hits 0, 2 and 4; the other modes step
  // by 4 / 3 and stop short of the last pixel. A single target pixel under kCorners leaves no
  // steps, hence the test for 0.
  const int64 steps =
      positionsA == Positions::kCorners ? targetA.size - 1 : targetA.size;
  const float step = steps > 0 ? static_cast<float>(last) / steps : 0;
  std::vector<Sample> samples;
  float position = 0;
  for (int64 i = 0; i < targetA.size; ++i, position += step) {
    // The tolerance absorbs the error of the running sum: a position of 1.999995 that should have
    // been 2 is rounded from 1.500005 and still gives 2.
    const int64 found = positionsA == Positions::kNearest
                            ? ebs_roundToInt32(position - 0.49999)
                            : ebs_toInt32(position);
    const int64 index = std::clamp<int64>(found, 0, last);
    // At the last pixel both positions are the same, so blending never reads beyond the cut range.
    samples.push_back(
        {static_cast<int32>(srcA.start + index),
         static_cast<int32>(srcA.start + std::min(index + 1, last)),
         position - index});
  }
  // Sets the end outright, since the summed position may have drifted off it. A target of one
  // pixel therefore takes the last source pixel.
  if (positionsA == Positions::kCorners) {
    const int32 end = static_cast<int32>(srcA.start + last);
    samples.back() = {end, end, 0};
  }
  return samples;
}

float exactly(float value) { return value; }
float truncated(float value) {
  return static_cast<float>(static_cast<int32>(value));
}
float rounded(float value) {
  return static_cast<float>(ebs_roundToInt32(value));
}

// How pixels of a type are interpolated: each channel first along the rows,
// then between them.
struct Interpolation {
  struct Channel {
    int32 shift;
    uint32 mask;
  };

  // With 10 and 20 above, 30 and 30 below, and fractions of 0.25 across and 0.5 down, the upper
  // row gives 12.5, truncated to 12, and the result is 21. Bits that belong to no channel come out
  // as 0.
  uint32 operator()(const egr_Bitmap& srcA, const Sample& xA,
                    const Sample& yA) const {
    const uint32 corners[] = {
        srcA.pixel(xA.first, yA.first), srcA.pixel(xA.second, yA.first),
        srcA.pixel(xA.first, yA.second), srcA.pixel(xA.second, yA.second)};
    uint32 pixel = 0;
    for (const Channel& channel : channels) {
      const auto value = [&](int32 i) {
        return static_cast<float>(corners[i] >> channel.shift & channel.mask);
      };
      const float upper = alongRow(between(value(0), value(1), xA.fraction));
      const float lower = alongRow(between(value(2), value(3), xA.fraction));
      const float result = betweenRows(between(upper, lower, yA.fraction));
      // The mask keeps a channel from spilling into its neighbours when the parts are joined.
      pixel |= (static_cast<uint32>(result) & channel.mask) << channel.shift;
    }
    return pixel;
  }

  static float between(float aA, float bA, float fractionA) {
    return fractionA * bA + (1 - fractionA) * aA;
  }

  std::vector<Channel> channels;
  float (*alongRow)(float);
  float (*betweenRows)(float);
};

Interpolation makeInterpolation(egr_PixelType pixelTypeA) {
  switch (pixelTypeA) {
    case egr_BYTE_GRAY:
      return {{{0, 0xFF}}, exactly, truncated};
    case egr_SHORT_565_RGB:
      return {{{11, 0x1F}, {5, 0x3F}, {0, 0x1F}}, rounded, rounded};
    case egr_LONG_RGB:
      return {{{16, 0xFF}, {8, 0xFF}, {0, 0xFF}}, truncated, truncated};
    default:
      // Alpha is blended like a colour here. A bit mask gets this value too, but
      // copyInterpolated() does not call it for one.
      return {
          {{24, 0xFF}, {16, 0xFF}, {8, 0xFF}, {0, 0xFF}}, truncated, truncated};
  }
}

// Copies between bitmaps of one type, and cuts what lies outside of either at
// the same place in both.
void copyUnscaled(egr_Bitmap& targetA, int64 xA, int64 yA, int64 widthA,
                  int64 heightA, const egr_Bitmap& srcA, int64 srcXA,
                  int64 srcYA) {
  // These bounds count from the corner of the rectangle, so one cut serves both bitmaps. With xA =
  // -3, srcXA = 2 and a width of 10 in wide bitmaps, left is 3 and right is 10: source column 5
  // lands in column 0.
  const int64 left = std::max({int64{0}, -xA, -srcXA});
  const int64 top = std::max({int64{0}, -yA, -srcYA});
  const int64 right =
      std::min({widthA, targetA.width() - xA, srcA.width() - srcXA});
  const int64 bottom =
      std::min({heightA, targetA.height() - yA, srcA.height() - srcYA});
  // A negative width would turn into a huge byte count in memmove. The height needs no such test,
  // as the loop then does not run.
  if (left >= right) return;
  // Would be 0 for a bit mask, which is why both callers keep that type away from here.
  const int64 bytesPerPixel = targetA.bitsPerPixel() / 8;
  for (int64 y = top; y < bottom; ++y) {
    std::memmove(targetA.row(yA + y) + (xA + left) * bytesPerPixel,
                 srcA.row(srcYA + y) + (srcXA + left) * bytesPerPixel,
                 (right - left) * bytesPerPixel);
  }
}

}  // namespace

void egr_Bitmap::import(const egr_Bitmap& srcA, egr_PixelType pixelTypeA,
                        int32 alignmentExponentA, bool alphaA) {
  // Comes before alphaA is looked at, so with equal type and alignment the flag has no effect.
  if (srcA.pixelType() == pixelTypeA &&
      srcA.alignmentExponent() == alignmentExponentA) {
    *this = srcA;
    return;
  }
  // An alpha channel is converted like the gray picture that it is.
  const bool takesAlpha = alphaA && srcA.pixelType() == egr_LONG_ARGB;
  const Conversion convert = importConversion(
      takesAlpha ? egr_BYTE_GRAY : srcA.pixelType(), pixelTypeA);
  if (convert == nullptr) {
    throw ert_NotImplementedError(
        "import( const egr_Bitmap&, egr_PixelType, int32, bool ): conversion "
        "of bitmap from type '%s' to '%s' not implemented",
        egr_string(srcA.pixelType()).c_str(), egr_string(pixelTypeA).c_str());
  }
  // Filled on the side, so that srcA may be this bitmap and a failing create() leaves the old
  // picture in place.
  egr_Bitmap bitmap;
  bitmap.create(pixelTypeA, srcA.width(), srcA.height(), alignmentExponentA);
  for (int32 y = 0; y < srcA.height(); ++y) {
    for (int32 x = 0; x < srcA.width(); ++x) {
      const uint32 pixel = srcA.pixel(x, y);
      bitmap.setPixel(x, y, convert(takesAlpha ? pixel >> 24 : pixel));
    }
  }
  *this = std::move(bitmap);
}

void egr_Bitmap::copyScaled(int32 xA, int32 yA, int32 widthA, int32 heightA,
                            const egr_Bitmap& srcA, int32 srcXA, int32 srcYA,
                            int32 srcWidthA, int32 srcHeightA) {
  // Writing would otherwise change source pixels that are still to be read. The second call sees a
  // different object and goes on below.
  if (&srcA == this) {
    copyScaled(xA, yA, widthA, heightA, egr_Bitmap(srcA), srcXA, srcYA,
               srcWidthA, srcHeightA);
    return;
  }
  // The plain copy cuts both rectangles alike and keeps the scale at 1. Below, each is cut by
  // itself: 10 columns placed at x = -3 would be squeezed into 7.
  if (srcWidthA == widthA && srcHeightA == heightA &&
      srcA.pixelType() == pixelType() && pixelType() != egr_BIT_MASK) {
    copyUnscaled(*this, xA, yA, widthA, heightA, srcA, srcXA, srcYA);
    return;
  }
  const Range columns(xA, widthA, width());
  const Range rows(yA, heightA, height());
  const Range srcColumns(srcXA, srcWidthA, srcA.width());
  const Range srcRows(srcYA, srcHeightA, srcA.height());
  if (columns.size <= 0 || rows.size <= 0 || srcColumns.size <= 0 ||
      srcRows.size <= 0) {
    return;
  }
  // The values of the pixel types index the table directly, so its rows and columns have to follow
  // their order.
  const Conversion convert = kConversions[srcA.pixelType()][pixelType()];
  if (convert == nullptr) {
    throw ert_Error("Cannot convert from %s to %s",
                    egr_string(srcA.pixelType()).c_str(),
                    egr_string(pixelType()).c_str());
  }
  // Going from 4 columns to 8 steps by 0.5 and takes source columns 0, 0, 1, 1 and so on.
  const double xStep = static_cast<double>(srcColumns.size) / columns.size;
  const double yStep = static_cast<double>(srcRows.size) / rows.size;
  double srcY = 0;
  for (int64 y = 0; y < rows.size; ++y, srcY += yStep) {
    // Rows are cut down without the tolerance that columns get. The minimum guards against a sum
    // that has drifted past the last row.
    const int64 srcRow = std::min<int64>(ebs_toInt32(srcY), srcRows.size - 1);
    double srcX = 0;
    for (int64 x = 0; x < columns.size; ++x, srcX += xStep) {
      const int64 srcColumn = std::clamp<int64>(
          ebs_roundToInt32(srcX - 0.49999), 0, srcColumns.size - 1);
      setPixel(columns.start + x, rows.start + y,
               convert(srcA.pixel(srcColumns.start + srcColumn,
                                  srcRows.start + srcRow)));
    }
  }
}

void egr_Bitmap::copyInterpolated(int32 xA, int32 yA, int32 widthA,
                                  int32 heightA, const egr_Bitmap& srcA,
                                  int32 srcXA, int32 srcYA, int32 srcWidthA,
                                  int32 srcHeightA) {
  if (&srcA == this) {
    copyInterpolated(xA, yA, widthA, heightA, egr_Bitmap(srcA), srcXA, srcYA,
                     srcWidthA, srcHeightA);
    return;
  }
  // Narrower than in copyScaled(): away from the origin, even a copy of equal size is cut
  // separately and sampled.
  if (srcWidthA == widthA && srcHeightA == heightA && xA == 0 && yA == 0 &&
      srcA.pixelType() == pixelType() && pixelType() != egr_BIT_MASK) {
    copyUnscaled(*this, xA, yA, widthA, heightA, srcA, srcXA, srcYA);
    return;
  }
  const Range columns(xA, widthA, width());
  const Range rows(yA, heightA, height());
  const Range srcColumns(srcXA, srcWidthA, srcA.width());
  const Range srcRows(srcYA, srcHeightA, srcA.height());
  if (columns.size <= 0 || rows.size <= 0 || srcColumns.size <= 0 ||
      srcRows.size <= 0) {
    return;
  }
  egr_Bitmap converted;
  const bool isConverted = srcA.pixelType() != pixelType();
  // The import keeps the size of the source, so the ranges worked out above still fit. It throws
  // for conversions that import() lacks, among them those to gray and ARGB; for a bit mask it
  // takes the alpha of an ARGB source.
  if (isConverted) {
    converted.import(srcA, pixelType(), alignmentExponent(),
                     pixelType() == egr_BIT_MASK);
  }
  const egr_Bitmap& src = isConverted ? converted : srcA;
  // Stands after the import, so a source that cannot be converted still raises, while others leave
  // the target as it was.
  if (pixelType() == egr_SHORT_555_RGB) return;  // Not supported.

  const bool isGray = pixelType() == egr_BYTE_GRAY;
  // Gray pictures keep their edge pixels in both directions. The other types use the tolerance
  // across but not down, as copyScaled() does.
  const std::vector<Sample> xSamples = makeSamples(
      srcColumns, columns, isGray ? Positions::kCorners : Positions::kNearest);
  const std::vector<Sample> ySamples = makeSamples(
      srcRows, rows, isGray ? Positions::kCorners : Positions::kDown);
  const Interpolation interpolate = makeInterpolation(pixelType());
  for (int64 y = 0; y < rows.size; ++y) {
    for (int64 x = 0; x < columns.size; ++x) {
      // One bit cannot be blended, so a mask takes the first pixel of each sample and ignores the
      // fractions.
      setPixel(columns.start + x, rows.start + y,
               pixelType() == egr_BIT_MASK
                   ? src.pixel(xSamples[x].first, ySamples[y].first)
                   : interpolate(src, xSamples[x], ySamples[y]));
    }
  }
}

FACE_NAMESPACE_END
