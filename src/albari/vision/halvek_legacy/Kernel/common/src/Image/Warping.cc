/*
 * Fills an image by taking each of its pixels to a place in the source and interpolating there.
 * eim_warp follows an affine map by adding steps, while eim_warpThrough asks a general map for
 * each pixel. Both read through pixelAt, which makes one Place per axis and lets the overload of
 * interpolate for the pixel type mix the four neighbours. Target pixels are written from data
 * onwards without a gap between rows.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Warping.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

// A place between two pixels of a row or column whose ends repeat for ever.
struct Place {
  // Taking off almost one half before rounding to the nearest integer gives the pixel at or before
  // the position. With a size of 4, 1.25 gives the pixels 1 and 2 with a fraction of 0.25, while
  // 3.4 gives pixel 3 twice.
  Place(float positionA, int32 sizeA) {
    // Further out it looks the same, and integers would wrap. Not-a-number goes
    // to the start.
    const float position =
        positionA > -1 ? std::min(positionA, static_cast<float>(sizeA)) : -1;
    // What lies just before a pixel counts as on it.
    first = std::lrint(static_cast<float>(position - 0.49999));
    if (first >= 0 && first < sizeA - 1) {
      second = first + 1;
      fraction = position - first;
    } else {
      // Using one pixel twice keeps second within the image. A size of 1 always ends here.
      first = second = first < 0 ? 0 : sizeA - 1;
      fraction = 0;
    }
  }

  // Both are valid indices if the size is at least 1. The fraction is the share of second.
  int32 first, second;
  float fraction;
};

float between(float firstA, float secondA, float fractionA) {
  return fractionA * secondA + (1 - fractionA) * firstA;
}

// The upper row, then the lower one.

float interpolate(float p00A, float p01A, float p10A, float p11A, float xA,
                  float yA) {
  return between(between(p00A, p01A, xA), between(p10A, p11A, xA), yA);
}

uint8 interpolate(uint8 p00A, uint8 p01A, uint8 p10A, uint8 p11A, float xA,
                  float yA) {
  const float value = between(between(p00A, p01A, xA),  //
                              between(p10A, p11A, xA), yA);
  // Rounded once, after all mixing: 10 and 20 at 0.25 give 12.5 and so 12. A fraction a hair below
  // 0 can take the value just outside 0 to 255, and rounding brings it back.
  return static_cast<uint8>(std::lrint(value));
}

ebs_RGBByte interpolate(const ebs_RGBByte& p00A, const ebs_RGBByte& p01A,
                        const ebs_RGBByte& p10A, const ebs_RGBByte& p11A,
                        float xA, float yA) {
  return {interpolate(p00A.r, p01A.r, p10A.r, p11A.r, xA, yA),
          interpolate(p00A.g, p01A.g, p10A.g, p11A.g, xA, yA),
          interpolate(p00A.b, p01A.b, p10A.b, p11A.b, xA, yA)};
}

// The overloads of interpolate must stand above, as later ones for plain numbers would not be
// found.
template <typename Pixel>
Pixel pixelAt(const eim_TmplImage<Pixel>& imageA, float xA, float yA) {
  const Place x(xA, imageA.width());
  const Place y(yA, imageA.height());
  const Pixel* const upper = imageA.row(y.first);
  const Pixel* const lower = imageA.row(y.second);
  return interpolate(upper[x.first], upper[x.second], lower[x.first],
                     lower[x.second], x.fraction, y.fraction);
}

}  // namespace

template <typename Pixel>
void eim_warp(const eim_TmplImage<Pixel>& sourceA, const ets_Float2DAlt& mapA,
              eim_TmplImage<Pixel>& imageA) {
  // A step to the right adds the first column of the matrix.
  const float stepX = mapA.mat.m[0][0];
  const float stepY = mapA.mat.m[1][0];
  Pixel* pixel = imageA.data;
  for (int32 y = 0; y < imageA.height(); ++y) {
    // Each row starts afresh, so rounding errors of the sums do not pass from row to row.
    float sourceX = mapA.vec.x + y * mapA.mat.m[0][1];
    float sourceY = mapA.vec.y + y * mapA.mat.m[1][1];
    for (int32 x = 0; x < imageA.width(); ++x) {
      *pixel++ = pixelAt(sourceA, sourceX, sourceY);
      sourceX += stepX;
      sourceY += stepY;
    }
  }
}

// Another pixel type needs an instantiation here and an overload of interpolate.
template void eim_warp(const eim_TmplImage<ebs_RGBByte>&, const ets_Float2DAlt&,
                       eim_TmplImage<ebs_RGBByte>&);
template void eim_warp(const eim_TmplImage<float>&, const ets_Float2DAlt&,
                       eim_TmplImage<float>&);
template void eim_warp(const eim_TmplImage<uint8>&, const ets_Float2DAlt&,
                       eim_TmplImage<uint8>&);

void eim_warpThrough(const eim_TmplImage<uint8>& sourceA,
                     const ets_VectorMap2D& mapA,
                     eim_TmplImage<uint8>& imageA) {
  uint8* pixel = imageA.data;
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      ets_Float2DVec source;
      mapA.map(ets_Float2DVec(ets_Int2DVec(x, y)), source);
      *pixel++ = pixelAt(sourceA, source.x, source.y);
    }
  }
}

FACE_NAMESPACE_END
