/*
 * Scales and rotates images of numbers. Scaling cuts the section into an image of its own, which
 * eim_resample() may use up, and takes what halving dropped off the returned section. Rotating
 * goes through the target row by row, turns each pixel back to a place in the source and mixes the
 * four pixels around it, where both axes begin again at their ends.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ScalarImage.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Resampling.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Pixel>
constexpr bool kMovesCenter =
    std::is_same_v<Pixel, uint8> || std::is_same_v<Pixel, float>;

// A place between two pixels of a row or column that begins again at its end.
struct Place {
  Place(float positionA, int32 sizeA) {
    float position = positionA;
    // Written so that NaN fails the test as well. An infinite position becomes NaN in std::fmod,
    // and both end at 0. The remainder keeps its sign: with size 4, -1 stays -1 and then becomes
    // 3.
    if (!(position >= 0 && position < sizeA)) {
      position = std::fmod(position, static_cast<float>(sizeA));
      if (position < 0) position += sizeA;
      if (std::isnan(position)) position = 0;
    }
    first = static_cast<int32>(position);
    fraction = position - first;
    // A tiny negative position plus the size can round to the size itself, one past the last
    // pixel. Its fraction is 0 then.
    if (first == sizeA) first = 0;
    second = first + 1 == sizeA ? 0 : first + 1;
  }

  int32 first, second;
  float fraction;
};

template <typename Pixel>
void rotatePixels(const eim_TmplImage<Pixel>& sourceA, float angleA, int32 xA,
                  int32 yA, eim_TmplImage<Pixel>& targetA) {
  // The last sum is formed in double precision, but not for floats.
  using Sum = std::conditional_t<std::is_same_v<Pixel, float>, float, double>;
  const float cosine = std::cos(angleA);
  const float sine = std::sin(angleA);
  // The place that target pixel (0, 0) is read from. Other places are multiplied out from here,
  // not added up, so that rounding errors do not gather along a row.
  const float startX = sine * yA + (1 - cosine) * xA;
  const float startY = (1 - cosine) * yA - sine * xA;
  Pixel* target = targetA.data;
  for (int32 y = 0; y < targetA.height(); ++y) {
    const float rowX = startX - sine * y;
    const float rowY = startY + cosine * y;
    for (int32 x = 0; x < targetA.width(); ++x) {
      const Place column(rowX + cosine * x, sourceA.width());
      const Place row(rowY + sine * x, sourceA.height());
      const auto between = [&column](const Pixel* rowA) {
        return column.fraction * rowA[column.second] +
               (1 - column.fraction) * rowA[column.first];
      };
      const float upper = between(sourceA.row(row.first));
      const float lower = between(sourceA.row(row.second));
      *target++ = eim_cut<Pixel>(row.fraction * lower +
                                 (Sum{1} - row.fraction) * upper);
    }
  }
}

}  // namespace

template <typename Self, typename Pixel>
ets_IntRect eim_ScalarImage<Self, Pixel>::rescale(const eim_Image& imageA,
                                                  const ets_IntRect& sectionA,
                                                  int32 widthA, int32 heightA) {
  if (sectionA.isEmpty()) {
    this->size(widthA, heightA);
    this->fill(0);
    return sectionA;
  }
  if (widthA == 0 || heightA == 0) {
    this->size(0, 0);
    return sectionA;
  }
  // Copied before the target gets its size, so that imageA may be this image.
  Self section;
  section.copy(imageA, sectionA);
  this->size(widthA, heightA);
  ets_IntRect shown = sectionA;
  shown.vecMax -= eim_resample<Pixel>(section, *this);
  return shown;
}

template <typename Self, typename Pixel>
void eim_ScalarImage<Self, Pixel>::rotate(const eim_Image& imageA, float angleA,
                                          int32 xA, int32 yA) {
  const Self* const sourcePtr = ebs_cast<Self>(imageA);
  if (sourcePtr == nullptr) {
    throw ert_Error("rotate: only %s allowed as first argument",
                    Self::staticClassId().name);
  }
  const int32 width = imageA.width();
  const int32 height = imageA.height();
  if (kMovesCenter<Pixel>) {
    // The lower bound is applied last, so that an image without pixels gives 0 and not -1.
    xA = std::max(std::min(xA, width - 1), 0);
    yA = std::max(std::min(yA, height - 1), 0);
  } else if (xA < 0 || xA > width || yA < 0 || yA > height) {
    throw ert_NotImplementedError(
        "rotate: rotation center not within image : not implemented ");
  }
  if (&imageA == this) {
    // Places are read after other pixels have been written, so the source must be a copy here.
    const eim_TmplImage<Pixel> copy(*sourcePtr);
    rotatePixels(copy, angleA, xA, yA, *this);
    return;
  }
  this->size(width, height);
  rotatePixels<Pixel>(*sourcePtr, angleA, xA, yA, *this);
}

// The bodies above are not in the header, so a further pixel type needs its own line here.
template class eim_ScalarImage<eim_ByteImage, uint8>;
template class eim_ScalarImage<eim_FloatImage, float>;
template class eim_ScalarImage<eim_IntImage, int32>;
template class eim_ScalarImage<eim_ShortImage, int16>;

FACE_NAMESPACE_END
