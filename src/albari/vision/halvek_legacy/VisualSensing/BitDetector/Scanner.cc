/*
 * Turns an image into bits at one scale after another and steers a window over them. The image is
 * kept, sharpened on request; for a larger scale it is halved in place, resampled the rest of the
 * way into scaledE, and bitsE is built from that. As halving can't be undone, scales only grow
 * until the next assign(). Window indexes count the columns and rows of bitsE, border included, so
 * they belong to one scale; position() and index() translate them to and from image coordinates.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Scanner.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ScaleStep.h"

FACE_NAMESPACE_BEGIN

namespace {

// Sharpens one line of pixels, which are some way apart.
void filterLine(const uint8* lineA, int32 countA, size_t strideA,
                uint8* filteredA) {
  const auto at = [&](int32 indexA) -> int32 {
    return lineA[indexA * strideA];
  };
  for (int32 i = 0; i < countA; ++i) {
    // The first and last two are like those next to them.
    const int32 k = std::max(std::min(i, countA - 3), 2);
    // The weights -1, 2, 6, 2, -1 add up to 8, so the shift by 3 keeps even areas as they are. A
    // spot of 180 on 100 gives 1280 >> 3 = 160, its neighbours 120 and the next ones 90. Sums
    // below 0 or results above 255 are cut off.
    const int32 sum =
        6 * at(k) + 2 * (at(k - 1) + at(k + 1)) - at(k - 2) - at(k + 2);
    filteredA[i * strideA] =
        static_cast<uint8>(std::min(std::max(sum, 0) >> 3, 255));
  }
}

eim_ByteImage filtered(const eim_ByteImage& imageA) {
  constexpr int32 kMinSide = 5;
  const int32 width = imageA.width();
  const int32 height = imageA.height();
  // filterLine() reads two pixels to either side of a middle one, so a line needs at least five.
  // Smaller images stay unsharpened.
  if (std::min(width, height) < kMinSide) return imageA;
  // Rows are filtered first, then the columns of that result. Both passes need a target of their
  // own, since filterLine() still reads pixels that it would already have overwritten.
  eim_ByteImage rows(width, height);
  for (int32 y = 0; y < height; ++y) {
    filterLine(imageA.row(y), width, 1, rows.row(y));
  }
  eim_ByteImage image(width, height);
  for (int32 x = 0; x < width; ++x) {
    filterLine(rows.data + x, height, width, image.data + x);
  }
  return image;
}

// Where the pixels of a shrunk line come from, in parts of 1 / 65536.
class Sampling {
 public:
  Sampling(int32 sizeA, uint32 stepA) : lastE(sizeA - 1), stepE(stepA) {}

  // In 64 bits, as a tiny step makes this too large for 32. 100 pixels at a step of 98304 (1.5)
  // give 66.
  int64 size() const { return (int64{lastE} + 1) * 65536 / stepE; }
  // There is nothing behind the last pixel to mix it with.
  int32 usableSize() const {
    // True just when the division in size() leaves no remainder. 50 pixels at a step of 65536 give
    // 50, of which 49 are usable; 100 pixels at 98304 keep all 66, the last of which mixes pixels
    // 97 and 98.
    const bool endsOnPixel = size() * stepE >= (int64{lastE} + 1) * 65536;
    return static_cast<int32>(size() - (endsOnPixel ? 1 : 0));
  }
  int32 before(int32 indexA) const {
    return static_cast<int32>(indexA * int64{stepE} >> 16);
  }
  int32 behind(int32 indexA) const {
    // When enlarging, a sample can lie beyond the last pixel, which is then mixed with itself.
    return std::min(before(indexA) + 1, lastE);
  }
  // The product may wrap around in 32 bits, but that leaves its low 16 bits right.
  uint32 fraction(int32 indexA) const { return indexA * stepE & 0xFFFF; }

 private:
  const int32 lastE;
  const uint32 stepE;
};

void resample(const eim_ByteImage& imageA, const Sampling& columnsA,
              const Sampling& rowsA, eim_ByteImage& scaledA) {
  scaledA.size(columnsA.usableSize(), rowsA.usableSize());
  // Source rows are mixed over their full width first, so that neighbouring target pixels can
  // share the results.
  std::vector<uint32> mixed(imageA.width());
  for (int32 y = 0; y < scaledA.height(); ++y) {
    const uint8* const upper = imageA.row(rowsA.before(y));
    const uint8* const lower = imageA.row(rowsA.behind(y));
    const uint32 below = rowsA.fraction(y);
    for (size_t x = 0; x < mixed.size(); ++x) {
      // Six of the 16 fraction bits are kept. The largest value is 255 * 64 = 16320, and times
      // 65536 that still fits into 32 bits below; the shift by 22 there removes the 6 and the 16
      // bits.
      mixed[x] = ((65536 - below) * upper[x] + below * lower[x]) >> 10;
    }
    uint8* const row = scaledA.row(y);
    for (int32 x = 0; x < scaledA.width(); ++x) {
      const uint32 beside = columnsA.fraction(x);
      row[x] =
          static_cast<uint8>(((65536 - beside) * mixed[columnsA.before(x)] +
                              beside * mixed[columnsA.behind(x)]) >>
                             22);
    }
  }
}

}  // namespace

void vbf_Scanner::assign(const eim_ByteImage& imageA,
                         const vbf_BitParam& bitParamA) {
  constexpr char kFunction[] =
      "void vbf_Scanner::assign( const eim_ByteImage& imageA, const "
      "vbf_BitParam& bitParamA )";
  requirePatch(kFunction);
  // Written as a negation so that NaN is refused as well.
  if (!(minScale > 0)) throw ert_Error("%s:\n min scale <= 0", kFunction);
  imageE = preFilter ? filtered(imageA) : imageA;
  bitParamE = bitParamA;
  halvingsE = 0;
  const auto limit = [](int32 sizeA, int32 minSizeA, int32 patchSizeA) {
    // At least one pixel more than the patch must remain, because windows are counted as size
    // minus patch size. An image 100 wide with a patch of 8 may shrink by 100 / 9, about 11.1.
    return static_cast<float>(sizeA) /
           static_cast<float>(std::max(minSizeA, patchSizeA + 1));
  };
  scaleLimitE = std::min(limit(imageA.width(), minWidth, patchWidth),
                         limit(imageA.height(), minHeight, patchHeight));
  if (maxScale >= 0) scaleLimitE = std::min(scaleLimitE, maxScale);
  setScale(minScale);
}

void vbf_Scanner::bitParam(const vbf_BitParam& bitParamA) {
  // Equal radii would give the same bits, so only the window goes back to the start.
  if (bitParamE != bitParamA) {
    bitParamE = bitParamA;
    createBitImage();
  }
  reset();
}

void vbf_Scanner::setScale(float scaleA) {
  scaleE = scaleA;
  // Halves until at most a factor of 2 is left for resample(), which mixes just two neighbours per
  // direction and would skip pixels at larger steps. Scale 2 needs no halving, 2.25 one and 5.0625
  // two. For a huge scale the loop ends when no pixels are left.
  while (scaleE > std::ldexp(1.0f, halvingsE + 1) && imageE.pixelCount() > 0) {
    eim_halve(imageE);
    ++halvingsE;
  }
  createBitImage();
  reset();
}

void vbf_Scanner::createBitImage() {
  if (borderHeight >= 32) {
    throw ert_Error(
        "void %s_Scanner::create%sImage() const:\n borderHeightE >= 32", family,
        ert_strEqual(family, "vbf") ? "Bit" : "Work");
  }
  const ebs_String signature =
      ebs_format("void %s_Scanner::createBitImage() const", family);
  const char* const function = signature.c_str();
  if (borderWidth < 0 || borderHeight < 0) {
    throw ert_Error("%s:\n border is negative", function);
  }
  // What is left of the scale after halving, in parts of 1 / 65536: 2.25 after one halving is
  // 1.125, or 73728.
  const float step = std::ldexp(scaleE, 16 - halvingsE);
  // Images without pixels are too small at any scale.
  const uint32 fixedStep = step < 1e9f ? static_cast<uint32>(step) : 1u << 30;
  // Sampling divides by the step.
  if (fixedStep == 0) throw ert_Error("%s:\n scale is too small", function);
  const Sampling columns(imageE.width(), fixedStep);
  const Sampling rows(imageE.height(), fixedStep);
  // Checked while the sizes still have 64 bits, before they are narrowed to int32 and before
  // memory is taken for them.
  if (std::max(columns.size() + 2 * int64{borderWidth}, rows.size()) >=
      eim_MAX_SIDE) {
    throw ert_Error("%s:\n scaled image is too large", function);
  }
  bitParamE.requireFits(static_cast<int32>(columns.size()),
                        static_cast<int32>(rows.size()), function,
                        "scaled image is too small");
  resample(imageE, columns, rows, scaledE);
  bitsE.create(scaledE, bitParamE, borderWidth, borderHeight);
  useWholeImage();
}

void vbf_Scanner::window(int32 indexA, int32 widthA, int32 heightA) {
  const int32 x = indexA % bitsE.width();
  const int32 y = indexA / bitsE.width();
  region({x - widthA / 2, y - heightA / 2, x + widthA + patchWidth - 1,
          y + heightA + patchHeight - 1});
}

bool vbf_Scanner::goTo(int32 xA, int32 yA) {
  // The checks below measure against the whole of bitsE and know nothing of a smaller area.
  if (!(areaE == ets_IntRect(0, 0, bitsE.width(), bitsE.height()))) {
    throw ert_Error(
        "void vbf_Scanner::goTo( int32 xA, int32 yA ) const:\nThis function "
        "may not be used when a (sub-) scan region was specified");
  }
  if (xA < 0 || xA > bitsE.width() - patchWidth) return false;
  // The row is checked only if it changes.
  if (yA != yE && (yA < 0 || yA >= bitsE.height() - patchHeight)) return false;
  moveTo(xA, yA);
  return true;
}

bool vbf_Scanner::goTo(int32 indexA) {
  // Takes the -1 that index() returns for positions outside, and answers false.
  return indexA >= 0 && goTo(indexA % bitsE.width(), indexA / bitsE.width());
}

bool vbf_Scanner::nextScale() {
  const float scale = scaleE * scaleStep;
  // The limit itself is excluded here, while goToScale() accepts it. When this returns false, the
  // scale and its bits stay as they are.
  if (!(scale < scaleLimitE)) return false;
  // A step of 1 or less would never reach the limit, and the caller's loop would not end.
  if (!(scaleStep >= vbs_MIN_SCALE_STEP)) {
    throw ert_Error("bool vbf_Scanner::nextScale():\n scale step %s",
                    scaleStep > 1 ? "< 1.01" : "<= 1");
  }
  setScale(scale);
  return true;
}

bool vbf_Scanner::goToScale(float scaleA) {
  // Nothing is rebuilt in this case, and the window stays where it is.
  if (scaleA == scaleE) return true;
  if (!(scaleA > scaleE)) {
    throw ert_Error(
        "void goToScale( float scaleA ) const:\nscaleA < scaleE: This function "
        "can only handle increasing scales");
  }
  if (scaleA > scaleLimitE) return false;
  setScale(scaleA);
  return true;
}

ets_Float3DVec vbf_Scanner::position(int32 indexA) const {
  // Windows that begin in the border get negative coordinates.
  const int32 x = indexA % bitsE.width() - borderWidth;
  const int32 y = indexA / bitsE.width() - borderHeight;
  return {scaleE * static_cast<float>(x), scaleE * static_cast<float>(y),
          scaleE};
}

int32 vbf_Scanner::index(const ets_Float3DVec& positionA) const {
  // Rounding makes up for small errors of position(): at scale 1.5 with a border of 3, column 13
  // lies at 15, and 15 / 1.5 + 3 is 13 again. A position from another scale leads to the nearest
  // window of this one.
  const float x = std::round(positionA.x / scaleE) + borderWidth;
  const float y = std::round(positionA.y / scaleE) + borderHeight;
  // Compared as floats, since converting a value beyond the range of int32 is undefined. NaN fails
  // the comparisons too.
  const bool isInside = x >= 0 && x < static_cast<float>(bitsE.width()) &&
                        y >= 0 && y < static_cast<float>(bitsE.height());
  if (!isInside) return -1;
  return static_cast<int32>(x) + static_cast<int32>(y) * bitsE.width();
}

void vbf_Scanner::freePhoto() {
  // Smaller images keep their memory for the next frame. Later scales and other radii are built
  // from imageE, so after a photo was freed, assign() has to come first.
  constexpr int32 kLargestFrame = 1 << 23;
  for (eim_ByteImage* const image : {&imageE, &scaledE}) {
    if (image->allocatedSize() > kLargestFrame) image->free();
  }
}

eim_ByteImage vbf_Scanner::workImage() const {
  // bitsE is larger than scaledE by the border on each side; that margin stays 0.
  eim_ByteImage image(bitsE.width(), bitsE.height());
  image.fill(0);
  for (int32 y = 0; y < scaledE.height(); ++y) {
    std::copy_n(scaledE.row(y), scaledE.width(),
                image.row(borderHeight + y) + borderWidth);
  }
  return image;
}

// Both arrays must be equally long and belong to the current scale, whose width splits the
// indexes. In each round the strongest of the rest moves to place k, and those overlapping it too
// much are dropped, so the survivors end up sorted by falling activity.
int32 vbf_Scanner::removeOverlaps(float overlapA, ebs_IntArr& indexArrA,
                                  ebs_FloatArr& actArrA) const {
  int32 count = indexArrA.size();
  // No two windows share more than their full area, so nothing is dropped; the arrays aren't
  // sorted either.
  if (overlapA >= 1) return count;
  const auto limit = ebs_toInt64(static_cast<float>(patchWidth) * overlapA *
                                 static_cast<float>(patchHeight));
  const auto shared = [&](int32 aA, int32 bA) {
    const int32 width = bitsE.width();
    const int32 x = patchWidth - std::abs(aA % width - bA % width);
    const int32 y = patchHeight - std::abs(aA / width - bA / width);
    return int64{std::max(x, 0)} * std::max(y, 0);
  };
  for (int32 k = 0; k + 1 < count; ++k) {
    const auto strongest = static_cast<int32>(
        std::max_element(actArrA.begin() + k, actArrA.begin() + count) -
        actArrA.begin());
    std::swap(indexArrA[k], indexArrA[strongest]);
    std::swap(actArrA[k], actArrA[strongest]);
    // Backwards, because the gap is filled with the last entry, which has then already been
    // compared with window k.
    for (int32 j = count - 1; j > k; --j) {
      if (shared(indexArrA[k], indexArrA[j]) <= limit) continue;
      --count;
      indexArrA[j] = indexArrA[count];
      actArrA[j] = actArrA[count];
    }
  }
  indexArrA.size(count, true);
  actArrA.size(count, true);
  return count;
}

FACE_NAMESPACE_END
