#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_VIDEO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_VIDEO_H_

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GaborFlow.h"

FACE_NAMESPACE_BEGIN

// A frame of 320 x 240 pixels with a bright square, 56 wide, which has a
// texture.
inline eim_ByteImage squareAt(int32 xA, int32 yA) {
  eim_ByteImage image(320, 240);
  image.fill(20);
  for (int32 y = 0; y < 56; ++y) {
    for (int32 x = 0; x < 56; ++x) {
      double value = 0;
      for (int32 i = 1; i <= 12; ++i) {
        value += std::sin(0.06 * (i * 5 % 13 * x + (i * 7 % 12 - 6) * y) + i);
      }
      image.pixel(xA + x, yA + y) = static_cast<uint8>(190 + 5 * value);
    }
  }
  return image;
}

// Two eyes and the mouth of a face that the square stands for.
inline egp_SpatialGraph squareFace(float xA, float yA) {
  egp_SpatialGraph face;
  face.addNode(0, {xA + 8, yA + 28, 0});
  face.addNode(1, {xA + 48, yA + 28, 0});
  face.addNode(2, {xA + 28, yA + 60, 0});
  return face;
}

// Follows the square in 64 x 64 pixels, in which it is 28 wide.
inline vtr_GaborFlow makeSquareFlow() {
  vtr_GaborFlow flow;
  flow.gaborParam.init(2, 8, M_PI / 2, 0.5, 2 * M_PI, 3);
  flow.refGraph.set(squareFace(0, 0));
  flow.refDistance = vde_RefDistance(0, 1, 20);
  flow.workWidth = 64;
  flow.initCluster.grid(24, 20, 3, 3, 8);
  flow.dispIterations = 4;
  flow.simThr = 0.5f;
  flow.confOffset = -0.7f;
  return flow;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_TEST_VIDEO_H_
