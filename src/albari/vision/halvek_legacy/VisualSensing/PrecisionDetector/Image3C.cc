/*
 * Fills an image of three interleaved byte channels and sums it up for the features. Assignment
 * copies another image pixel by pixel, while create() lays a region of a source on grey and scales
 * one channel at a time with shrink() or enlarge(), which count in integer steps of 1/65536 pixel.
 * size() comes before the pixels are written and keeps width, height and bytes in agreement;
 * read() demands the same of stored images. integrate() turns the bytes into running sums, and has
 * to be called again once the pixels change.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Image3C.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Border.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint8 kGrey = 128;
// Three bytes for each of these 67108864 pixels are 201326592, which an int32 still holds; size()
// relies on that.
constexpr int64 kMaxPixels = 1 << 26;
// Sums of more pixels would not fit.
constexpr float kMaxShrinking = 64;
constexpr int64 kOne = 65536;  // A pixel, in the steps below.

// One channel of what is scaled.
struct Source {
  const uint8* row(int32 yA) const { return data + yA * yStep; }

  const uint8* data;
  int64 xStep;
  int64 yStep;
  int32 width;
  int32 height;
};

// Splits a pixel between the two that it belongs to: how much of it, in 256ths,
// lies beyond the place.
int32 restOf(int32 pixelA, int64 placeA) {
  // Rounds to the nearest 256th, with ties going down. At a place of 98304, which is 1.5 pixels,
  // pixel 1 gives (32768 + 127) >> 8 = 128, and a place at its far end gives 256, all of it.
  return static_cast<int32>((placeA - 128 - pixelA * kOne + 255) >> 8);
}

// Adds up so many pixels of a row for each one of the target, in 256ths.
void shrinkRow(const uint8* rowA, int64 xStepA, int32 widthA, int64 stepA,
               std::vector<int32>& sumsA) {
  int64 place = 0;
  int32 x = 0;
  int32 taken = 0;  // Of the pixel at x, by the sum before.
  for (int32& sum : sumsA) {
    place += stepA;
    // At the end of a row of 3 pixels the place is 3.0, and there is no pixel 3, so the last one
    // is used up to its end instead.
    const int32 last =
        static_cast<int32>(std::min<int64>(widthA - 1, place / kOne));
    // With pixels 0, 30, 60 and a step of 1.5, the first sum is 256 * 0 + 128 * 30 = 3840. The
    // second takes pixel 1 whole, adds 256 * 60 and takes off the 3840 that were counted before:
    // 19200, which is 75 in 256ths.
    int32 whole = 0;
    for (; x < last; ++x) whole += rowA[x * xStepA];
    const int32 part = restOf(last, place) * rowA[last * xStepA];
    sum = 256 * whole + part - taken;
    taken = part;
  }
}

// Each pixel becomes the mean of those that it covers.
void shrink(const Source& sourceA, float scaleA, const vbs_BytePlane& targetA) {
  const int64 step = std::lrint(scaleA * kOne);
  // The share of one source pixel in the mean, in 65536ths. The sums are in 256ths, hence the
  // shift by 24 below. A scale of 1.5 gives 29127, so that a sum of 23040, which is 90, becomes
  // 40.
  const int64 norm = std::lrint(kOne / double{scaleA * scaleA});
  std::vector<int32> row(targetA.width), sums(targetA.width);
  const auto readRow = [&](int32 yA) {
    shrinkRow(sourceA.row(yA), sourceA.xStep, sourceA.width, step, row);
  };
  readRow(0);
  int64 place = 0;
  int32 y = 0;
  for (int32 targetY = 0; targetY < targetA.height; ++targetY) {
    place += step;
    const int32 last =
        static_cast<int32>(std::min<int64>(sourceA.height - 1, place / kOne));
    while (y < last) {
      for (int32 x = 0; x < targetA.width; ++x) sums[x] += row[x];
      readRow(++y);
    }
    const int32 rest = restOf(last, place);
    for (int32 x = 0; x < targetA.width; ++x) {
      // At the largest scale row[x] reaches 64 * 256 * 255, and 256 times that is about 1.07e9, so
      // an int32 is enough.
      const int32 part = (row[x] * rest + 127) >> 8;  // Ties go down.
      const int64 mean = ((sums[x] + part) * norm + (1 << 23)) >> 24;
      *targetA.at(x, targetY) = static_cast<uint8>(std::min<int64>(mean, 255));
      // Source row y is still to be added whole when a later target row moves past it. Starting
      // below zero takes off the share that was used here.
      sums[x] = -part;
    }
  }
}

// Between the middles of pixels. Beyond the outer ones they repeat.
void enlarge(const Source& sourceA, float scaleA,
             const vbs_BytePlane& targetA) {
  struct Place {
    // Before the middle of the first pixel the place is negative, and so would be its remainder.
    // The weight is then 0, which leaves the first pixel alone.
    Place(int64 placeA, int32 sizeA)
        : first(static_cast<int32>(
              std::clamp<int64>(placeA >> 16, 0, sizeA - 1))),
          second(std::min(first + 1, sizeA - 1)),
          weight(placeA < 0 ? 0
                            : static_cast<int32>((placeA % kOne + 128) >> 8)) {}

    int32 first, second;
    int32 weight;  // Of the second, in 256ths.
  };
  const int64 step = std::lrint(scaleA * kOne);
  // Middles have to meet middles. At a scale of 0.5 the places are -0.25, 0.25, 0.75 and 1.25, so
  // that 0 and 100 become 0, 25, 75 and 100. At a scale of 1 they are whole numbers, and pixels
  // are simply copied.
  const int64 start = (step - kOne) >> 1;
  std::vector<Place> columns;
  for (int32 x = 0; x < targetA.width; ++x) {
    columns.emplace_back(start + x * step, sourceA.width);
  }
  std::vector<int32> row(sourceA.width);
  for (int32 y = 0; y < targetA.height; ++y) {
    const Place place(start + y * step, sourceA.height);
    const uint8* const above = sourceA.row(place.first);
    const uint8* const below = sourceA.row(place.second);
    // Blends the two rows at the width of the source, in 256ths. The columns bring this to
    // 65536ths, at most 255 * 65536, before it is rounded once.
    for (int32 x = 0; x < sourceA.width; ++x) {
      row[x] = (256 - place.weight) * above[x * sourceA.xStep] +
               place.weight * below[x * sourceA.xStep];
    }
    uint8* target = targetA.at(0, y);
    for (const Place& column : columns) {
      *target =
          static_cast<uint8>(((256 - column.weight) * row[column.first] +
                              column.weight * row[column.second] + 32768) >>
                             16);
      target += targetA.xStep;
    }
  }
}

}  // namespace

void vcf_requireFullColor(const eim_SegmLCByteImage& imageA,
                          const char* functionA) {
  imageA.requireFittingColor(functionA);
  // With a ratio of 0 there is one colour for each pixel. The loops that walk through brightness
  // and colour side by side rely on it.
  if (imageA.log2SizeRatio() == 0) return;
  throw ert_Error("%s:\neim_SegmLCByteImage::log2SizeRatio != 0", functionA);
}

ebs_Object& vcf_Image3C::operator=(const ebs_Object& objectA) {
  if (const auto* const rgb = ebs_cast<eim_RGBByteImage>(objectA)) {
    size(rgb->width(), rgb->height());
    uint8* next = data.begin();
    for (const ebs_RGBByte& pixel : *rgb) {
      for (const uint8 byte : {pixel.r, pixel.g, pixel.b}) *next++ = byte;
    }
    return *this;
  }
  if (const auto* const image = ebs_cast<eim_SegmLCByteImage>(objectA)) {
    vcf_requireFullColor(
        *image,
        "ebs_Object& vcf_Image3C::operator=( const ebs_Object& objectA )");
    size(image->width(), image->height());
    uint8* next = data.begin();
    const ebs_UVByte* color = image->uvImage().begin();
    for (const uint8 y : image->yImage()) {
      for (const uint8 byte : {y, color->u, color->v}) *next++ = byte;
      ++color;
    }
    return *this;
  }
  return ebs_TmplRecord::operator=(objectA);
}

esm_InStream& vcf_Image3C::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  if (width < 0 || height < 0 || int64{width} * height * 3 != data.size()) {
    // Taken before free() empties the array. Since that happens before the error is raised,
    // whoever catches it finds an empty image, not a size without its bytes.
    const int32 count = data.size();
    free();
    inA.raiseParseError("%i bytes do not fit the image", count);
  }
  return inA;
}

void vcf_Image3C::free() {
  data.clear();
  width = 0;
  height = 0;
}

void vcf_Image3C::size(int32 widthA, int32 heightA) {
  if (widthA < 0 || heightA < 0 || int64{widthA} * heightA > kMaxPixels) {
    throw ert_RangeError("vcf_Image3C: no room for %i x %i pixels", widthA,
                         heightA);
  }
  data.size(3 * widthA * heightA, false);
  width = widthA;
  height = heightA;
}

ets_Float3DVec vcf_Image3C::create(const vcf_Source& sourceA,
                                   const ets_IntRect& regionA, float scaleA,
                                   float softeningA) {
  constexpr char kFunction[] = "void vcf_Image3C::create( .... )";
  const eim_SegmLCByteImage& image = *sourceA.image;
  vcf_requireFullColor(image, kFunction);
  const float scale = std::ldexp(scaleA, -sourceA.halvings);
  // Asked this way round, the test refuses NaN as well.
  if (!(scale > 0 && scale <= kMaxShrinking)) {
    throw ert_RangeError("%s:\ncannot scale by %g", kFunction, scale);
  }

  // In the pixels of the halved image.
  const auto halved = [&](const ets_Int2DVec& placeA) {
    // A shift rounds down on both sides of the origin: -3 >> 1 is -2, where a division would give
    // -1.
    const ets_Int2DVec place = placeA - sourceA.origin;
    return ets_Int2DVec(place.x >> sourceA.halvings,
                        place.y >> sourceA.halvings);
  };
  const ets_IntRect region(halved(regionA.vecMin), halved(regionA.vecMax));
  ets_IntRect part = region.intersect(image.rect());
  // A region beside the image keeps an empty part at its own corner. The borders then make up its
  // full size, all of it stays grey, and the returned corner is still right.
  if (part.isEmpty()) part = {region.vecMin, region.vecMin};
  // Detectors were trained with the sizes that this gives, not a division.
  const float factor = 1 / scale;
  const auto scaled = [factor](int32 sizeA) {
    return ebs_roundToInt32(sizeA * factor);
  };
  const int32 left = scaled(part.vecMin.x - region.vecMin.x);
  const int32 top = scaled(part.vecMin.y - region.vecMin.y);
  const ets_IntRect inner(left, top,
                          left + static_cast<int32>(part.width() * factor),
                          top + static_cast<int32>(part.height() * factor));
  size(inner.vecMax.x + scaled(region.vecMax.x - part.vecMax.x),
       inner.vecMax.y + scaled(region.vecMax.y - part.vecMax.y));
  colorFormat = 3;
  // Has to come first, because the channels are drawn only inside the inner rectangle.
  data.fill(kGrey);

  const auto showChannel = [&](int32 channelA, const uint8* pixelsA,
                               int32 xStepA) {
    const int64 yStep = int64{image.width()} * xStepA;
    const Source source = {
        pixelsA + part.vecMin.y * yStep + part.vecMin.x * xStepA, xStepA, yStep,
        part.width(), part.height()};
    const vbs_BytePlane plane = {data.begin() + channelA, 3, int64{3} * width,
                                 width, height};
    // Keeps the steps of the whole plane, so that its rows stay 3 * width bytes apart although
    // fewer pixels are written.
    vbs_BytePlane target = plane;
    target.data = plane.at(left, top);
    target.width = inner.width();
    target.height = inner.height();
    (scale > 1 ? shrink : enlarge)(source, scale, target);
    if (softeningA > 0 && inner.width() > 1 && inner.height() > 1) {
      vbs_softenBorder(plane, inner, softeningA);
    }
  };
  if (!inner.isEmpty()) {
    // U and V lie in turns, so both are read with a step of 2, and V starts one byte later.
    const auto* const color =
        reinterpret_cast<const uint8*>(image.uvImage().begin());
    showChannel(0, image.yImage().begin(), 1);
    showChannel(1, color, 2);
    showChannel(2, color + 1, 2);
  }
  // Starts from the part and not from the region, because the borders were rounded. A region that
  // begins 10 pixels left of the image gets a border of 3 at a scale of 3, so its corner is at -9,
  // not at -10.
  const auto place = [&](int32 originA, int32 partA, int32 borderA) {
    return originA + std::ldexp(static_cast<float>(partA), sourceA.halvings) -
           borderA * scaleA;
  };
  return {place(sourceA.origin.x, part.vecMin.x, left),
          place(sourceA.origin.y, part.vecMin.y, top), scaleA};
}

void vcf_Image3C::integrate(vcf_PatchBuf& sumsA) const {
  const int32 rowSize = 4 * (width + 1);
  for (ebs_IntArr* const arr : {&sumsA.lin, &sumsA.sqr}) {
    arr->size(rowSize * (height + 1), false);
    std::fill_n(arr->begin(), rowSize, 0);
  }
  // Unsigned numbers wrap around by rule, where signed ones must not overflow. The squares get
  // there soon: 66052 pixels of 255 pass 2^32.
  auto* sums = reinterpret_cast<uint32*>(sumsA.lin.begin());
  auto* sqSums = reinterpret_cast<uint32*>(sumsA.sqr.begin());
  const uint8* pixel = data.begin();
  for (int32 y = 0; y < height; ++y) {
    uint32 row[4] = {}, sqRow[4] = {};
    // Adds the row so far to the sums above, and writes one row further down. The call before the
    // first pixel makes the column of zeros at the left; after width + 1 calls both pointers stand
    // at the next row.
    const auto write = [&] {
      for (int32 i = 0; i < 4; ++i) sums[rowSize + i] = sums[i] + row[i];
      for (int32 i = 0; i < 4; ++i) sqSums[rowSize + i] = sqSums[i] + sqRow[i];
      sums += 4;
      sqSums += 4;
    };
    write();
    for (int32 x = 0; x < width; ++x, pixel += 3) {
      const uint32 values[4] = {pixel[0], pixel[1], pixel[2], 0};
      for (int32 i = 0; i < 4; ++i) row[i] += values[i];
      for (int32 i = 0; i < 4; ++i) sqRow[i] += values[i] * values[i];
      write();
    }
  }
}

FACE_NAMESPACE_END
