/*
 * Cuts the part of an image around a way point and turns its pixels into the numbers that a
 * network takes. An unscaled, unwarped window inside the image is read directly by vin_cutTile.
 * Other windows are first warped or scaled into a borrowed image of the size of the sample, which
 * vin_cutTile then converts. Both sample types share this path; only prepare and convert differ
 * between them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kScaleThreshold = 2;  // See eim_filterWarp.

// Trained networks expect just this factor.
void convert(uint8 pixelA, float& numberA) {
  // Pixel 0 becomes -0.9984 and 255 becomes 0.9906.
  numberA = static_cast<float>(pixelA - 128) * 0.0078f;
}

void convert(uint8 pixelA, int8& numberA) {
  numberA = static_cast<int8>(pixelA - 128);
}

void prepare(const vin_ImageSize& sizeA, vin_Image& sampleA) {
  sampleA.init(sizeA, 0);
}

void prepare(const vin_ImageSize& sizeA, vin_Int8Image& sampleA) {
  // The exponent belongs to convert above: pixel 192 becomes the byte 64, which stands for 0.5,
  // close to the 0.4992 of the float sample.
  sampleA.init(sizeA, 0, -7);
}

// Where a window begins. What is far away stays there, without an overflow.
int32 corner(float centreA, int32 sizeA) {
  // Leaves room in int32 for adding the width or height of the window to the corner.
  constexpr int32 kFar = 1 << 30;
  return std::clamp(ebs_roundToInt32(centreA - 0.5 * sizeA), -kFar, kFar);
}

// Where the image lies in the sample.
ets_Float2DAlt toSample(const vlf_WayPoint& wayPointA,
                        const vin_SampleView& viewA, double scaleA) {
  ets_Float2DAlt alt;
  alt.setIdentity();
  if (viewA.warped) {
    const double angle = wayPointA.roll * M_PI / -180;
    // For a logarithm of 0.3 the power is about 0.5, so what is twice as large in the image gets
    // its usual size in the sample.
    const double scale = scaleA * std::pow(10.0f, -wayPointA.lScale);
    const auto cosine = static_cast<float>(scale * std::cos(angle));
    const auto sine = static_cast<float>(scale * std::sin(angle));
    alt.mat = ets_Float2DMat(cosine, -sine, sine, cosine);
  }
  const ets_Float2DVec centre(0.5f * viewA.size.w, 0.5f * viewA.size.h);
  // Chosen so that the position of the way point lands on the centre after turning and scaling.
  alt.vec = centre - alt.mat.mapVec(wayPointA.pos);
  return alt;
}

}  // namespace

template <typename Image>
void vin_cutSample(const eim_ByteImage& imageA, vlf_WayPoint& wayPointA,
                   const vin_SampleView& viewA, Image& sampleA) {
  const vin_ImageSize& size = viewA.size;
  // Comes before the checks and the division by the area, so an empty sample is no error, whatever
  // the area is.
  if (size.w == 0 || size.h == 0) {
    prepare(size, sampleA);
    return;
  }
  const vin_ImageSize area(viewA.area.w == 0 ? size.w : viewA.area.w,
                           viewA.area.h == 0 ? size.h : viewA.area.h);
  vin_requireSizes({size.w, size.h, area.w, area.h}, wayPointA);
  vin_requireMapSize(size);
  vin_requireMapSize(area);
  const bool isScaled = !area.is(size.w, size.h);
  const int32 x = corner(wayPointA.pos.x, area.w);
  const int32 y = corner(wayPointA.pos.y, area.h);
  const ets_IntRect rect({x, y}, {x + area.w, y + area.h});
  // The intersection equals the window only if all of it is inside the image.
  if (!viewA.warped && !isScaled && imageA.rect().intersect(rect) == rect) {
    vin_cutTile(imageA, x, y, size, sampleA);
    return;
  }
  const vin_Borrowed<eim_ByteImage> pixels(wayPointA.objectStack);
  const double scale = static_cast<double>(size.w) / area.w;
  if (viewA.warped || !isScaled) {
    eim_filterWarp(*pixels, imageA, toSample(wayPointA, viewA, scale), size.w,
                   size.h, kScaleThreshold, true, viewA.coordAdjust);
  } else {
    const vin_Borrowed<eim_ByteImage> window(wayPointA.objectStack);
    window->copy(imageA, rect);
    pixels->size(size.w, size.h);
    // vlf_scale gets the inverse: a window 4 wide for a sample 2 wide has the scale 0.5 and passes
    // twice vlf_SCALE_ONE.
    vlf_scale(*window, static_cast<int64>(vlf_SCALE_ONE / scale),
              pixels->rect(), *pixels);
  }
  vin_cutTile(*pixels, 0, 0, size, sampleA);
}

template <typename Image>
void vin_cutTile(const eim_ByteImage& imageA, int64 xA, int64 yA,
                 const vin_ImageSize& sizeA, Image& tileA) {
  // Fills with zeros first, which is what remains if the image has no pixels. Clamping to -1 as
  // the upper bound would be undefined then.
  prepare(sizeA, tileA);
  if (imageA.pixelCount() == 0) return;
  for (int32 y = 0; y < sizeA.h; ++y) {
    const uint8* const pixels = imageA.row(
        static_cast<int32>(std::clamp<int64>(yA + y, 0, imageA.height() - 1)));
    auto* const numbers = tileA.row(y);
    for (int32 x = 0; x < sizeA.w; ++x) {
      // In an image 10 wide, columns 9, 10 and 11 all read column 9.
      convert(pixels[std::clamp<int64>(xA + x, 0, imageA.width() - 1)],
              numbers[x]);
    }
  }
}

template void vin_cutSample(const eim_ByteImage&, vlf_WayPoint&,
                            const vin_SampleView&, vin_Image&);
template void vin_cutSample(const eim_ByteImage&, vlf_WayPoint&,
                            const vin_SampleView&, vin_Int8Image&);
template void vin_cutTile(const eim_ByteImage&, int64, int64,
                          const vin_ImageSize&, vin_Image&);
template void vin_cutTile(const eim_ByteImage&, int64, int64,
                          const vin_ImageSize&, vin_Int8Image&);

FACE_NAMESPACE_END
