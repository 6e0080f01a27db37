/*
 * Scales an image in two stages: it halves each side while the result is still at least as large
 * as the target, then interpolates linearly over what remains. Halving lets all pixels of a block
 * count, where interpolation alone would look at two neighbours per direction. It works inside the
 * memory of the source, which is therefore destroyed. Interpolation mixes along the rows first,
 * with positions and fractions worked out beforehand, and then between two mixed rows.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Resampling.h"

#include <algorithm>
#include <type_traits>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"

FACE_NAMESPACE_BEGIN

namespace {

// Half the sum. Halves are rounded up, of integers towards zero.
uint8 mean(uint8 aA, uint8 bA) { return (aA + bA + 1) >> 1; }
// The sum is formed in int and cannot overflow. The shift rounds upwards for negative numbers too:
// -3 and -2 give -2.
int16 mean(int16 aA, int16 bA) { return (aA + bA + 1) >> 1; }
// Needs 64 bits for the sum of two large numbers. The division drops the half: 2 and 3 give 2,
// where the bytes above give 3.
int32 mean(int32 aA, int32 bA) {
  return static_cast<int32>((int64{aA} + bA) / 2);
}
float mean(float aA, float bA) { return 0.5f * (aA + bA); }
ebs_RGBByte mean(const ebs_RGBByte& aA, const ebs_RGBByte& bA) {
  return {mean(aA.r, bA.r), mean(aA.g, bA.g), mean(aA.b, bA.b)};
}
ebs_UVByte mean(const ebs_UVByte& aA, const ebs_UVByte& bA) {
  return {mean(aA.u, bA.u), mean(aA.v, bA.v)};
}

// The section while it is being halved, at the start of its own memory.
template <typename Pixel>
struct Section {
  // Not owned. The rows lie without gaps, width pixels apart, and are packed again after each
  // halving.
  Pixel* pixels;
  int32 width;
  int32 height;
};

// These return how many of the first columns or rows were dropped.

template <typename Pixel>
int32 halveWidth(Section<Pixel>& sectionA, int32 minWidthA) {
  int32 dropped = 0;
  // The factor is the number of original columns in one present column. The minimum must be at
  // least 1, or the loop would not end.
  for (int32 factor = 1; sectionA.width / 2 >= minWidthA; factor *= 2) {
    const bool isOdd = sectionA.width % 2 != 0;
    // From 11 columns with a minimum of 2, the first pass drops 1 and leaves 5, the second drops 1
    // worth 2 and leaves 2. That makes 3 dropped, and 2 * 4 = 8 used.
    if (isOdd) dropped += factor;
    sectionA.width /= 2;
    const Pixel* source = sectionA.pixels;
    // Source and target may share memory because each pixel written uses up two that were read, so
    // writing never overtakes reading.
    Pixel* target = sectionA.pixels;
    for (int32 y = 0; y < sectionA.height; ++y) {
      for (int32 x = 0; x < sectionA.width; ++x, source += 2) {
        *target++ = mean(source[0], source[1]);
      }
      // Steps over the last column of an odd row, which has no partner.
      source += isOdd;
    }
  }
  return dropped;
}

template <typename Pixel>
int32 halveHeight(Section<Pixel>& sectionA, int32 minHeightA) {
  int32 dropped = 0;
  for (int32 factor = 1; sectionA.height / 2 >= minHeightA; factor *= 2) {
    if (sectionA.height % 2 != 0) dropped += factor;
    sectionA.height /= 2;
    const Pixel* source = sectionA.pixels;
    Pixel* target = sectionA.pixels;
    // The inner loop moves the source over the upper row of a pair; the step here skips the lower
    // one. An odd last row is never reached.
    for (int32 y = 0; y < sectionA.height; ++y, source += sectionA.width) {
      for (int32 x = 0; x < sectionA.width; ++x, ++source) {
        *target++ = mean(source[0], source[sectionA.width]);
      }
    }
  }
  return dropped;
}

// A position between two pixels of a row or a column.
struct Position {
  int32 first;
  int32 second;
  float fraction;  // Of the way to the second.
};

// Growing images keep their corners, shrinking ones only the first pixel.
std::vector<Position> positions(int32 sourceSizeA, int32 targetSizeA) {
  float step = 1;
  // From 5 to 4 pixels the step is 1.25, with positions 0, 1.25, 2.5 and 3.75. From 3 to 5 it is 2
  // / 4 = 0.5, which ends exactly on the last pixel, 2.
  if (targetSizeA < sourceSizeA) {
    step = 1 / (static_cast<float>(targetSizeA) / sourceSizeA);
  } else if (targetSizeA > sourceSizeA) {
    step = static_cast<float>(sourceSizeA - 1) / (targetSizeA - 1);
  }
  std::vector<Position> positions(targetSizeA);
  float position = 0;
  for (Position& target : positions) {
    const float next = position + 1;
    // Position 1.25 gives second = 2, first = 1 and the fraction 0.25.
    const int32 second = static_cast<int32>(next);
    if (second < sourceSizeA) {
      target = {second - 1, second, next - second};
    } else {
      // At or behind the last pixel there is no second one. Using the last twice keeps the reads
      // inside the row, also when the added steps have gathered rounding errors.
      target = {sourceSizeA - 1, sourceSizeA - 1, 0};
    }
    position += step;
  }
  return positions;
}

float between(float firstA, float secondA, float fractionA) {
  return fractionA * secondA + (1 - fractionA) * firstA;
}

// The numbers of a pixel.
template <typename Pixel>
struct Channels {
  static constexpr int32 kCount = 1;
  using Number = Pixel;
};
template <>
struct Channels<ebs_RGBByte> {
  static constexpr int32 kCount = 3;
  using Number = uint8;
};
template <>
struct Channels<ebs_UVByte> {
  static constexpr int32 kCount = 2;
  using Number = uint8;
};

// What the columns of the image are made of: the pixels of a row left and right
// of each, and for each of their numbers the fraction of the way to the right.
template <typename Pixel>
struct Columns {
  static constexpr int32 kCount = Channels<Pixel>::kCount;
  using Number = typename Channels<Pixel>::Number;

  explicit Columns(const std::vector<Position>& positionsA)
      : positions(positionsA), left(positions.size()), right(left.size()) {
    for (const Position& position : positions) {
      // Repeated for each number of the pixel, so that fractions and numbers run in step.
      fractions.insert(fractions.end(), kCount, position.fraction);
    }
  }
  // First all pixels, so that the loop over their numbers is one for vectors.
  void mix(const Pixel* rowA, std::vector<float>& mixedA) {
    for (size_t x = 0; x < positions.size(); ++x) {
      left[x] = rowA[positions[x].first];
      right[x] = rowA[positions[x].second];
    }
    // Views pixels as plain numbers, which needs a Pixel made of exactly kCount Numbers without
    // padding.
    const auto* const first = reinterpret_cast<const Number*>(left.data());
    const auto* const second = reinterpret_cast<const Number*>(right.data());
    const float* const fraction = fractions.data();
    float* const mixed = mixedA.data();
    const size_t count = fractions.size();
    for (size_t i = 0; i < count; ++i) {
      // Both products are truncated on their own: two neighbours of 11 at the fraction 0.25 give 8
      // + 2 = 10.
      if constexpr (std::is_same_v<Pixel, ebs_RGBByte>) {
        // Colours lose a fraction in each of the two steps.
        mixed[i] = static_cast<float>(
            std::min(255, static_cast<int32>(first[i] * (1 - fraction[i])) +
                              static_cast<int32>(second[i] * fraction[i])));
      } else {
        mixed[i] = between(first[i], second[i], fraction[i]);
      }
    }
  }

  // Has to stay ahead of left and right: members are initialised in the order of declaration, and
  // those two take their length from here.
  std::vector<Position> positions;
  std::vector<Pixel> left, right;
  std::vector<float> fractions;
};

template <typename Number>
void mixRows(const float* upperA, const float* lowerA, float fractionA,
             size_t countA, Number* targetA) {
  for (size_t i = 0; i < countA; ++i) {
    const float value = between(upperA[i], lowerA[i], fractionA);
    // A value between two bytes needs no limiting, so the fraction is simply dropped: 12.9 becomes
    // 12.
    if constexpr (std::is_same_v<Number, uint8>) {
      targetA[i] = static_cast<uint8>(static_cast<int32>(value));
    } else {
      targetA[i] = eim_cut<Number>(value);
    }
  }
}

// Rows that follow each other often lie between the same two.
template <typename Pixel>
void interpolate(const Section<Pixel>& sectionA, eim_TmplImage<Pixel>& imageA) {
  Columns<Pixel> columns(positions(sectionA.width, imageA.width()));
  const std::vector<Position> rows =
      positions(sectionA.height, imageA.height());
  struct Row {
    // The source row whose mix is held, or -1 for none yet.
    int32 number = -1;
    std::vector<float> mixed;
  };
  Row upper, lower;
  const size_t count = columns.fractions.size();
  upper.mixed.resize(count);
  lower.mixed.resize(count);
  const auto provide = [&](int32 numberA, Row& rowA) {
    if (rowA.number == numberA) return;
    // The offset is computed in 64 bits, as row times width could exceed int32.
    columns.mix(sectionA.pixels + int64{numberA} * sectionA.width, rowA.mixed);
    rowA.number = numberA;
  };
  auto* target =
      reinterpret_cast<typename Channels<Pixel>::Number*>(imageA.data);
  for (const Position& y : rows) {
    // Going down, the old lower row often becomes the upper one, and swapping saves mixing it
    // again. From 3 to 5 rows the pairs are 0-1, 0-1, 1-2, 1-2 and 2-2, which takes four mixes
    // instead of ten.
    if (lower.number == y.first) std::swap(upper, lower);
    provide(y.first, upper);
    provide(y.second, lower);
    mixRows(upper.mixed.data(), lower.mixed.data(), y.fraction, count, target);
    target += count;
  }
}

}  // namespace

// The target must already have its size, with both sides at least 1, and must not share memory
// with the section. Returns the columns and rows dropped, counted in those of the original
// section.
template <typename Pixel>
ets_Int2DVec eim_resample(eim_TmplImage<Pixel>& sectionA,
                          eim_TmplImage<Pixel>& imageA) {
  Section<Pixel> section = {sectionA.data, sectionA.width(), sectionA.height()};
  const int32 droppedX = halveWidth(section, imageA.width());
  const int32 droppedY = halveHeight(section, imageA.height());
  // Halving alone is enough for 640 by 480 to 160 by 120. From 100 to 30 it stops at 50, and the
  // rest is interpolated.
  if (section.width == imageA.width() && section.height == imageA.height()) {
    std::copy_n(section.pixels, imageA.pixelCount(), imageA.data);
  } else {
    interpolate(section, imageA);
  }
  return {droppedX, droppedY};
}

// The template is defined here, so other sources can use only the pixel types listed. A further
// type needs its own mean() and, if it has several numbers, its own Channels.
template ets_Int2DVec eim_resample(eim_TmplImage<ebs_RGBByte>&,
                                   eim_TmplImage<ebs_RGBByte>&);
template ets_Int2DVec eim_resample(eim_TmplImage<ebs_UVByte>&,
                                   eim_TmplImage<ebs_UVByte>&);
template ets_Int2DVec eim_resample(eim_TmplImage<float>&,
                                   eim_TmplImage<float>&);
template ets_Int2DVec eim_resample(eim_TmplImage<int16>&,
                                   eim_TmplImage<int16>&);
template ets_Int2DVec eim_resample(eim_TmplImage<int32>&,
                                   eim_TmplImage<int32>&);
template ets_Int2DVec eim_resample(eim_TmplImage<uint8>&,
                                   eim_TmplImage<uint8>&);

FACE_NAMESPACE_END
