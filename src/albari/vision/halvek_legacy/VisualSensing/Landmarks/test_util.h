/*
 * Builds small pictures and one-element features for tests. The features are not set up field by
 * field but read from text in their stored form, so names, order and spacing must be what their
 * readers expect. oneStage() gives the part that the kinds of feature share, and each function
 * puts its own header before it and its element behind it. drawMark() and markFeature() belong
 * together: the one draws what the other finds.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"

FACE_NAMESPACE_BEGIN

// What a stream has of a cascade behind "min variance", with one element.
inline std::string oneStage(const std::string& beforeThresholdsA,
                            const std::string& elementA) {
  // The leading space parts this from the value before it. beforeThresholdsA needs a space at its
  // own end unless it is empty, as the next name follows at once.
  return " stage size arr = ebs_ShortArr size = 1 ( 1 ) " + beforeThresholdsA +
         "rej thr arr = ebs_FloatArr size = 1 ( 0 ) fpr arr = ebs_FloatArr "
         "size = 0 ( ) specs = " +
         written(vlf_Specs()) + " active stages = 1 " + elementA;
}

// A mark of 16 x 16 pixels, on a ground of 150: two opposite quarters are
// brighter, the others darker.
inline void drawMark(eim_ByteImage& imageA, int32 xA, int32 yA) {
  // Half of the 256 pixels are 200 and half are 100, so the mark has the mean 150, just like the
  // ground. No bounds are checked here, so xA + 15 and yA + 15 must lie in the image.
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
  // There are 15 thresholds and 16 activations, of which only the last is above 0.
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

// Features of one element for windows of 22 x 18 pixels.
constexpr char kTestThresholds[] =
    " thr arr = (10,20,30,40,50,60,70,80,90,100,110,120,130,140,150)";
// One activation more than there are thresholds, rising from -8 to 8 without a 0.
constexpr char kTestActivations[] =
    " act arr = (-8,-7,-6,-5,-4,-3,-2,-1,1,2,3,4,5,6,7,8) act shift = 16 ";

inline vlf_CompactQuadFeature quadFeature(int32 signatureA) {
  return readFrom<vlf_CompactQuadFeature>(
      "vlf_CompactQuadFeature 1.00 patch width = 22 patch height = 18 "
      "min variance = 1" +
      oneStage("",
               "x = 1 y = 2 w = 5 h = 3 sig = " + std::to_string(signatureA) +
                   " arg weight = 200 arg offset = 0.4" + kTestThresholds +
                   kTestActivations));
}

// The inverse area is 1 / (22 * 18) = 1 / 396, so it must change with the patch size. Unlike the
// other two, this element has no thresholds in its text.
inline vlf_CompactRectFeature rectFeature(int32 typeA) {
  return readFrom<vlf_CompactRectFeature>(
      "vlf_CompactRectFeature 1.01 patch width = 22 patch height = 18 "
      "inv area = 0.0025252525 ground variance = 2 min variance = 1" +
      oneStage("", "x = 1 y = 2 w = 5 h = 3 type = " + std::to_string(typeA) +
                       " arg offset = 130000000 arg weight = 120" +
                       kTestActivations));
}

// The only feature here with a field before the rejection thresholds, an empty array.
inline vlf_CompactWaveFeature waveFeature(int32 columnsA, int32 gaussStepA) {
  return readFrom<vlf_CompactWaveFeature>(
      "vlf_CompactWaveFeature 1.00 patch width = 22 patch height = 18 "
      "min variance = 1 cols = " +
      std::to_string(columnsA) +
      oneStage("acc thr arr = ebs_FloatArr size = 0 ( ) ",
               "x = 1 y = 2 w = 4 h = 3 kx = 40 ky = -23 gauss start = 64 "
               "gauss step = " +
                   std::to_string(gaussStepA) +
                   " arg weight = 800 arg offset = 0" + kTestThresholds +
                   kTestActivations));
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_UTIL_H_
