#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Resampling.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"

FACE_NAMESPACE_BEGIN

namespace {

// Half the sum. Halves are rounded up, of integers towards zero.
uint8 mean(uint8 aA, uint8 bA) { return (aA + bA + 1) >> 1; }
int16 mean(int16 aA, int16 bA) { return (aA + bA + 1) >> 1; }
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
  Pixel* pixels;
  int32 width;
  int32 height;
};

// These return how many of the first columns or rows were dropped.

template <typename Pixel>
int32 halveWidth(Section<Pixel>& sectionA, int32 minWidthA) {
  int32 dropped = 0;
  for (int32 factor = 1; sectionA.width / 2 >= minWidthA; factor *= 2) {
    const bool isOdd = sectionA.width % 2 != 0;
    if (isOdd) dropped += factor;
    sectionA.width /= 2;
    const Pixel* source = sectionA.pixels;
    Pixel* target = sectionA.pixels;
    for (int32 y = 0; y < sectionA.height; ++y) {
      for (int32 x = 0; x < sectionA.width; ++x, source += 2) {
        *target++ = mean(source[0], source[1]);
      }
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
  if (targetSizeA < sourceSizeA) {
    step = 1 / (static_cast<float>(targetSizeA) / sourceSizeA);
  } else if (targetSizeA > sourceSizeA) {
    step = static_cast<float>(sourceSizeA - 1) / (targetSizeA - 1);
  }
  std::vector<Position> positions(targetSizeA);
  float position = 0;
  for (Position& target : positions) {
    const float next = position + 1;
    const int32 second = static_cast<int32>(next);
    if (second < sourceSizeA) {
      target = {second - 1, second, next - second};
    } else {
      target = {sourceSizeA - 1, sourceSizeA - 1, 0};
    }
    position += step;
  }
  return positions;
}

float between(float firstA, float secondA, float fractionA) {
  return fractionA * secondA + (1 - fractionA) * firstA;
}

// Between four neighbours: those of the upper row, those of the lower row.

template <typename Number>
Number interpolate(Number p00A, Number p01A, Number p10A, Number p11A, float xA,
                   float yA) {
  return eim_cut<Number>(
      between(between(p00A, p01A, xA), between(p10A, p11A, xA), yA));
}

ebs_UVByte interpolate(const ebs_UVByte& p00A, const ebs_UVByte& p01A,
                       const ebs_UVByte& p10A, const ebs_UVByte& p11A, float xA,
                       float yA) {
  return {interpolate(p00A.u, p01A.u, p10A.u, p11A.u, xA, yA),
          interpolate(p00A.v, p01A.v, p10A.v, p11A.v, xA, yA)};
}

// Colours lose a fraction in each of the two steps.
uint8 interpolateColor(uint8 p00A, uint8 p01A, uint8 p10A, uint8 p11A, float xA,
                       float yA) {
  const auto row = [xA](uint8 firstA, uint8 secondA) {
    return std::min(255, static_cast<int32>(firstA * (1 - xA)) +
                             static_cast<int32>(secondA * xA));
  };
  return eim_cut<uint8>(between(row(p00A, p01A), row(p10A, p11A), yA));
}

ebs_RGBByte interpolate(const ebs_RGBByte& p00A, const ebs_RGBByte& p01A,
                        const ebs_RGBByte& p10A, const ebs_RGBByte& p11A,
                        float xA, float yA) {
  return {interpolateColor(p00A.r, p01A.r, p10A.r, p11A.r, xA, yA),
          interpolateColor(p00A.g, p01A.g, p10A.g, p11A.g, xA, yA),
          interpolateColor(p00A.b, p01A.b, p10A.b, p11A.b, xA, yA)};
}

template <typename Pixel>
void interpolate(const Section<Pixel>& sectionA, eim_TmplImage<Pixel>& imageA) {
  const std::vector<Position> columns =
      positions(sectionA.width, imageA.width());
  const std::vector<Position> rows =
      positions(sectionA.height, imageA.height());
  Pixel* target = imageA.data;
  for (const Position& y : rows) {
    const Pixel* const upper =
        sectionA.pixels + int64{y.first} * sectionA.width;
    const Pixel* const lower =
        sectionA.pixels + int64{y.second} * sectionA.width;
    for (const Position& x : columns) {
      *target++ = interpolate(upper[x.first], upper[x.second], lower[x.first],
                              lower[x.second], x.fraction, y.fraction);
    }
  }
}

}  // namespace

template <typename Pixel>
ets_Int2DVec eim_resample(eim_TmplImage<Pixel>& sectionA,
                          eim_TmplImage<Pixel>& imageA) {
  Section<Pixel> section = {sectionA.data, sectionA.width(), sectionA.height()};
  const int32 droppedX = halveWidth(section, imageA.width());
  const int32 droppedY = halveHeight(section, imageA.height());
  if (section.width == imageA.width() && section.height == imageA.height()) {
    std::copy_n(section.pixels, imageA.pixelCount(), imageA.data);
  } else {
    interpolate(section, imageA);
  }
  return {droppedX, droppedY};
}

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
