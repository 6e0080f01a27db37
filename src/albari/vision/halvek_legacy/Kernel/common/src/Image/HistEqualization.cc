/*
 * Spreads the grey values of a byte image over the full range. Each equalize checks the image
 * types, counts the values in the whole image, a rectangle or a polygon, and hands the histogram
 * to apply. The region decides only the mapping; the mapping is then used on all pixels of the
 * source. Source and destination may be the same image.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"

#include <algorithm>
#include <array>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// How many pixels have each value.
using Histogram = std::array<int64, 256>;

// Image is deduced with its const, so one function serves both the source and the destination. The
// signature names the caller in the error.
template <typename Image>
auto& toByteImage(Image& imageA, const char* signatureA) {
  if (auto* const byteImage = ebs_cast<eim_ByteImage>(imageA)) {
    return *byteImage;
  }
  throw ert_Error("%s: image type \"%s\" not supported", signatureA,
                  eim_string(imageA.type()).c_str());
}

Histogram count(const eim_ByteImage& imageA, const ets_IntRect& sectionA) {
  Histogram histogram{};
  for (int32 y = sectionA.vecMin.y; y < sectionA.vecMax.y; ++y) {
    for (int32 x = sectionA.vecMin.x; x < sectionA.vecMax.x; ++x) {
      ++histogram[imageA.pixel(x, y)];
    }
  }
  return histogram;
}

Histogram count(const eim_ByteImage& imageA, const ets_FloatPolygon& polygonA) {
  // Cutting the bounds to the image keeps each pixel read inside it.
  const ets_IntRect section =
      ets_IntRect(polygonA.boundingRect()).intersect(imageA.rect());
  Histogram histogram{};
  for (int32 y = section.vecMin.y; y < section.vecMax.y; ++y) {
    const std::vector<float> xs = polygonA.crossings(static_cast<float>(y));
    auto next = xs.begin();
    for (int32 x = section.vecMin.x; x < section.vecMax.x; ++x) {
      while (next != xs.end() && *next < static_cast<float>(x)) ++next;
      // An odd number of crossings from x onwards means inside. The walk relies on ascending
      // crossings. With 2 and 5, columns 3 to 5 count: at 2 both are still ahead, at 5 one is, at
      // 6 none.
      if ((xs.end() - next) % 2 == 1) ++histogram[imageA.pixel(x, y)];
    }
  }
  return histogram;
}

void apply(const Histogram& histogramA, const eim_ByteImage& srcA,
           eim_ByteImage& dstA) {
  int64 total = 0;
  for (const int64 pixels : histogramA) total += pixels;
  std::array<uint8, 256> table{};
  int64 noBrighter = 0;
  // Each value maps to the share of counted pixels that are no brighter. For 10, 10, 20, 30 the
  // table gives 10 -> 2 * 255 / 4 = 127, 20 -> 191, 30 -> 255. Values outside the counted range
  // become 0 below it and 255 above. If nothing was counted the loop is skipped, which avoids
  // dividing by 0, and the table stays 0.
  for (size_t value = 0; value < table.size() && total > 0; ++value) {
    noBrighter += histogramA[value];
    table[value] = static_cast<uint8>(noBrighter * 255 / total);
  }
  // The table is complete by now, so pixels can be replaced in place.
  if (&dstA != &srcA) dstA.size(srcA.width(), srcA.height());
  std::transform(srcA.begin(), srcA.end(), dstA.begin(),
                 [&table](uint8 value) { return table[value]; });
}

}  // namespace

bool eim_HistEqualization::supports(const ebs_ClassId& inClassA,
                                    const ebs_ClassId& outClassA) const {
  return inClassA.isDerivedFrom(eim_ByteImage::staticClassId()) &&
         outClassA.isDerivedFrom(eim_ByteImage::staticClassId());
}

void eim_HistEqualization::equalize(const eim_Image& srcA,
                                    eim_Image& dstA) const {
  constexpr char kSignature[] =
      "eim_HistEqualization::equalize( const eim_Image&, eim_Image& )";
  const eim_ByteImage& src = toByteImage(srcA, kSignature);
  eim_ByteImage& dst = toByteImage(dstA, kSignature);
  apply(count(src, src.rect()), src, dst);
}

void eim_HistEqualization::equalize(const eim_Image& srcA,
                                    const ets_IntRect& rectA,
                                    eim_Image& dstA) const {
  constexpr char kSignature[] =
      "eim_HistEqualization::equalize( const eim_Image&, const ets_IntRect&, "
      "eim_Image& )";
  const eim_ByteImage& src = toByteImage(srcA, kSignature);
  eim_ByteImage& dst = toByteImage(dstA, kSignature);
  const ets_IntRect section = rectA.intersect(src.rect());
  // A rectangle that misses the image gives no histogram to work from, so the source is copied
  // unchanged.
  if (section.isEmpty()) {
    dst = src;
    return;
  }
  apply(count(src, section), src, dst);
}

void eim_HistEqualization::equalize(const eim_Image& srcA,
                                    const ets_FloatPolygon& polygonA,
                                    eim_Image& dstA) const {
  constexpr char kSignature[] =
      "eim_HistEqualization::equalize( const eim_Image&, const "
      "ets_FloatPolygon&, eim_Image& )";
  const eim_ByteImage& src = toByteImage(srcA, kSignature);
  eim_ByteImage& dst = toByteImage(dstA, kSignature);
  // A polygon without area is treated likewise: the pixels are passed on as they are.
  if (polygonA.area() == 0) {
    dst = src;
    return;
  }
  apply(count(src, polygonA), src, dst);
}

FACE_NAMESPACE_END
