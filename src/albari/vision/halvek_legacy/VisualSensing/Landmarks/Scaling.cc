/*
 * Resamples byte images by bilinear interpolation in integers, with places and steps in 1 / 65536
 * of a pixel. The target is sized first, with a limit on its pixels, and then filled row by row:
 * two source rows are mixed into a buffer, and pairs of its columns into the target. The pyramid
 * does the same from a base that it halves in place as scales grow.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"

FACE_NAMESPACE_BEGIN

namespace {

// Where a place lies between two pixels.
struct Place {
  // Expects a position of 0 or more. In a row of 4 pixels, 2.5 gives pixels 2 and 3 with half a
  // pixel as fraction; 3.5 gives 3 twice, so the border repeats whatever the fraction.
  Place(int64 positionA, int32 sizeA)
      : first(static_cast<int32>(
            std::min<int64>(positionA / vlf_SCALE_ONE, sizeA - 1))),
        second(std::min(first + 1, sizeA - 1)),
        fraction(static_cast<uint32>(positionA % vlf_SCALE_ONE)) {}

  // The weights add up to 65536. Bytes give at most 255 * 65536, which shifted by 10 is 16320 and
  // fits the uint16 buffer; mixing that again stays below 2^32, and shifting by 22 leads back to
  // 255.
  uint32 mix(uint32 firstA, uint32 secondA) const {
    return (65536 - fraction) * firstA + fraction * secondA;
  }

  int32 first, second;
  uint32 fraction;
};

bool setSize(int64 widthA, int64 heightA, eim_ByteImage& imageA) {
  constexpr int64 kMaxPixels = 1 << 28;
  // Dividing avoids a product that might overflow.
  if (heightA > 0 && widthA > kMaxPixels / heightA) return false;
  imageA.size(static_cast<int32>(widthA), static_cast<int32>(heightA));
  return true;
}

[[noreturn]] void raiseTooLarge(const char* functionA, double scaleA) {
  throw ert_Error("%s:\nscale %g makes the image too large", functionA, scaleA);
}

}  // namespace

bool vlf_sizeToScale(const eim_ByteImage& sourceA, int64 stepA,
                     eim_ByteImage& imageA) {
  const int64 step = std::max<int64>(stepA, 1);
  return setSize(sourceA.width() * vlf_SCALE_ONE / step,
                 sourceA.height() * vlf_SCALE_ONE / step, imageA);
}

void vlf_scale(const eim_ByteImage& sourceA, int64 stepA,
               eim_ByteImage& imageA) {
  if (!vlf_sizeToScale(sourceA, stepA, imageA)) {
    raiseTooLarge(
        "void vlf_scale( const eim_ByteImage& sourceA, int64 stepA, "
        "eim_ByteImage& imageA )",
        static_cast<double>(stepA) / vlf_SCALE_ONE);
  }
  vlf_scale(sourceA, stepA, imageA.rect(), imageA);
}

void vlf_scale(const eim_ByteImage& sourceA, int64 stepA,
               const ets_IntRect& partA, eim_ByteImage& imageA) {
  const ets_IntRect part = partA.intersect(imageA.rect());
  if (part.isEmpty() || sourceA.pixelCount() == 0) return;
  // Only source columns that the part touches are mixed; end is inclusive.
  const int32 begin = Place(part.vecMin.x * stepA, sourceA.width()).first;
  const int32 end = Place((part.vecMax.x - 1) * stepA, sourceA.width()).second;
  std::vector<uint16> mixed(sourceA.width());  // Of two rows, times 64.
  for (int32 y = part.vecMin.y; y < part.vecMax.y; ++y) {
    const Place row(y * stepA, sourceA.height());
    const uint8* const upper = sourceA.row(row.first);
    const uint8* const lower = sourceA.row(row.second);
    for (int32 x = begin; x <= end; ++x) {
      mixed[x] = static_cast<uint16>(row.mix(upper[x], lower[x]) >> 10);
    }
    uint8* const pixels = imageA.row(y);
    for (int32 x = part.vecMin.x; x < part.vecMax.x; ++x) {
      const Place column(x * stepA, sourceA.width());
      pixels[x] = static_cast<uint8>(
          column.mix(mixed[column.first], mixed[column.second]) >> 22);
    }
  }
}

void vlf_ImagePyramid::scale(float scaleA, eim_ByteImage& imageA) {
  // Scale 5 halves twice, as 4 < 5 but 8 is not, and leaves a step of 1.25. Halving cannot be
  // undone, hence the rising scales.
  for (; std::ldexp(1.0, halvingsE + 1) < scaleA; ++halvingsE) eim_halve(baseE);
  const int64 step = std::max<int64>(
      static_cast<int64>(std::ldexp(scaleA, -halvingsE) * vlf_SCALE_ONE), 1);
  // The last pixel needs a neighbour.
  const auto sizeOf = [step](int32 sizeA) {
    // At scale 1, 4 pixels become 3, and the last one at place 2 has pixel 3 beside it.
    return std::max<int64>(sizeA * vlf_SCALE_ONE - 1, 0) / step;
  };
  if (!setSize(sizeOf(baseE.width()), sizeOf(baseE.height()), imageA)) {
    raiseTooLarge(
        "void vlf_ImagePyramid::scale( float scaleA, eim_ByteImage& imageA )",
        scaleA);
  }
  vlf_scale(baseE, step, imageA.rect(), imageA);
}

FACE_NAMESPACE_END
