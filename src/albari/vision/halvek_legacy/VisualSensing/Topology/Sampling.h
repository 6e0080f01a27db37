#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SAMPLING_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SAMPLING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

// The colour of a pixel: red, green and blue.
inline ets_Float3DVec vtp_rgbVec(const ebs_RGBByte& pixelA) {
  return {static_cast<float>(pixelA.r), static_cast<float>(pixelA.g),
          static_cast<float>(pixelA.b)};
}
inline ets_Float3DVec vtp_rgbVec(uint8 pixelA) {
  const float gray = pixelA;
  return {gray, gray, gray};
}

// The colour, or the brightness, at any place of a byte or RGB image: between
// the middles of the four pixels around it, or at the border those there.
// Images with fewer than two pixels along a side are black.
ets_Float3DVec vtp_rgbVec(const eim_Image& imageA, const ets_Float2DVec& posA);
float vtp_floatPixel(const eim_Image& imageA, const ets_Float2DVec& posA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_SAMPLING_H_
