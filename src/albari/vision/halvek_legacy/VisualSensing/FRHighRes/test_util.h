/*
 * Makes repeatable noise images for tests, and has the library initialised before they run. A
 * pixel depends on nothing but its place plus the shift, so images with different shifts show the
 * same pattern moved, where they overlap.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const bitImageLibrary =
    startBeforeTests(&vfh_initLib);

// Fills a part of an image with noise in which no two places look alike, moved
// to the left and up.
inline void drawNoise(eim_ByteImage& imageA, const ets_IntRect& partA,
                      int32 dxA = 0, int32 dyA = 0) {
  for (int32 y = partA.vecMin.y; y < partA.vecMax.y; ++y) {
    for (int32 x = partA.vecMin.x; x < partA.vecMax.x; ++x) {
      // Unsigned numbers wrap around on overflow, so that negative places have a definite hash
      // too. With dxA = 3, the pixel at x = 0 gets what x = 3 has without a shift.
      uint32 hash = static_cast<uint32>(x + dxA) * 374761393u +
                    static_cast<uint32>(y + dyA) * 668265263u;
      hash = (hash ^ hash >> 13) * 1274126177u;
      imageA.pixel(x, y) = static_cast<uint8>(hash >> 24);
    }
  }
}

inline eim_ByteImage noise(int32 widthA, int32 heightA, int32 dxA = 0,
                           int32 dyA = 0) {
  eim_ByteImage image(widthA, heightA);
  drawNoise(image, image.rect(), dxA, dyA);
  return image;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TEST_UTIL_H_
