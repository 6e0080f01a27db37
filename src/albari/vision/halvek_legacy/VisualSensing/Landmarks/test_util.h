#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_

#include <string>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"

FACE_NAMESPACE_BEGIN

// What a stream has of a cascade behind "min variance", with one element.
inline std::string oneStage(const std::string& beforeThresholdsA,
                            const std::string& elementA) {
  return " stage size arr = ebs_ShortArr size = 1 ( 1 ) " + beforeThresholdsA +
         "rej thr arr = ebs_FloatArr size = 1 ( 0 ) fpr arr = ebs_FloatArr "
         "size = 0 ( ) specs = " +
         written(vlf_Specs()) + " active stages = 1 " + elementA;
}

// A mark of 16 x 16 pixels, on a ground of 150: two opposite quarters are
// brighter, the others darker.
inline void drawMark(eim_ByteImage& imageA, int32 xA, int32 yA) {
  for (int32 i = 0; i < 256; ++i) {
    const int32 x = i % 16;
    const int32 y = i / 16;
    imageA.pixel(xA + x, yA + y) = (x < 8) == (y < 8) ? 200 : 100;
  }
}

inline eim_ByteImage ground(int32 widthA, int32 heightA) {
  eim_ByteImage image(widthA, heightA);
  image.fill(150);
  return image;
}

// Sees the mark only where it is to the pixel: there the activity is 64, else
// -64.
inline vlf_CompactQuadFeature markFeature() {
  return readFrom<vlf_CompactQuadFeature>(
      "vlf_CompactQuadFeature 1.00 patch width = 16 patch height = 16 "
      "min variance = 0" +
      oneStage(
          "",
          "x = 0 y = 0 w = 4 h = 4 sig = 52275 arg weight = 100 "
          "arg offset = 0 thr arr = (6,12,18,24,30,36,42,48,54,60,66,72,78,"
          "84,90) act arr = (-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,-64,"
          "-64,-64,-64,-64,64) act shift = 16"));
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_
