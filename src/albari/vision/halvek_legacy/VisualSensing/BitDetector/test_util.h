/*
 * Builds a small face detector for tests by way of the text format, so that the reading code is
 * exercised as well. faceFeature writes a record with a single pattern of 8 x 8 pixels and parses
 * it; faceDetector puts that feature, default bit parameters and a graph of two nodes into a scan
 * detector.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEST_UTIL_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/ScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TemplateFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"

FACE_NAMESPACE_BEGIN

// Sees the test face where at most so many pixels differ.
inline vbf_FullFeature faceFeature(int32 thresholdA = 8) {
  std::string patterns;  // Each after the pixels that count.
  for (const int32 pattern : {0xF0, 0xF0, 0x3C, 0x24, 0x24, 0x3C, 0xF0, 0xF0}) {
    // Gives "255, 240, 255, 240, 255, 60" and so on; 255 makes all eight pixels of a column count.
    patterns +=
        (patterns.empty() ? "255, " : ", 255, ") + std::to_string(pattern);
  }
  // The size of 16 is 8 columns times a mask and a pattern, just what isComplete asks of one
  // weight.
  return readFrom<vbf_FullFeature>(
      "vbf_FullFeature 1.00 patch width = 8 patch height = 8 "
      "mp arr = ebs_IntArr size = 16 (" +
      patterns + " ) thr arr = ebs_ShortArr size = 1 ( " +
      std::to_string(thresholdA) + " ) ffc arr = ebs_FloatArr size = 1 ( 1 )");
}

// Its landmarks are the eyes.
inline vbf_ScanDetector faceDetector() {
  vbf_ScanDetector detector;
  detector.scaleStep = 2;
  detector.bitParam.set(vbf_BitParam());
  detector.feature.set(faceFeature());
  egp_SpatialGraph graph;
  graph.addNode(0, {1, 3, 0});
  graph.addNode(1, {7, 3, 0});
  detector.graph.set(graph);
  return detector;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TEST_UTIL_H_
