#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_TEST_UTIL_H_

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/RectFeature.h"

FACE_NAMESPACE_BEGIN

struct TestRect {
  int32 x, y, w, h;
  float weight;
};

// A classifier with one threshold. Without a rejection it ends no stage.
struct TestClassifier {
  std::vector<TestRect> rects;
  float threshold;
  std::vector<float> activities;
  float rejection = -1e20f;
};

inline vpf_RectFeature rectFeature(
    int32 widthA, int32 heightA,
    const std::vector<TestClassifier>& classifiersA) {
  ebs_ShortArr corners, counts;
  ebs_FloatArr weights, thresholds, activities, rejections;
  for (const TestClassifier& classifier : classifiersA) {
    counts.append(static_cast<int16>(classifier.rects.size()));
    for (const TestRect& rect : classifier.rects) {
      for (const int32 y : {rect.y, rect.y + rect.h}) {
        for (const int32 x : {rect.x, rect.x + rect.w}) {
          corners.append(static_cast<int16>(y * (widthA + 1) + x));
        }
      }
      weights.append(rect.weight);
    }
    thresholds.append(classifier.threshold);
    for (const float activity : classifier.activities) {
      activities.append(activity);
    }
    rejections.append(classifier.rejection);
  }
  return readFrom<vpf_RectFeature>(
      "vpf_RectFeature 1.00 patch width = " + std::to_string(widthA) +
      " patch height = " + std::to_string(heightA) +
      " tbl size = " + std::to_string(classifiersA[0].activities.size()) +
      " idx arr = " + written(corners) + "cnt arr = " + written(counts) +
      "wgt arr = " + written(weights) + "thr arr = " + written(thresholds) +
      "act arr = " + written(activities) + "rej arr = " + written(rejections));
}

// Sees the test face where it is to the pixel.
inline vpf_RectFeature faceFeature(float rejectionA = -1e20f) {
  return rectFeature(8, 8,
                     {{{{0, 0, 8, 8, 0.5f},
                        {0, 0, 8, 2, -1},
                        {0, 2, 2, 2, -1},
                        {6, 2, 2, 2, -1},
                        {2, 6, 4, 2, -1}},
                       24,
                       {-1, -1, -1, -1, -1, -1, -1, -1, 300},
                       rejectionA}});
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_TEST_UTIL_H_
