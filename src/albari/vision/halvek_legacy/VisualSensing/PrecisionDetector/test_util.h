/*
 * Builds the fixtures for detector tests and benchmark: a colour image from a grey one, a feature
 * that knows the drawn test face, and a detector that combines this feature with a graph of two
 * landmarks.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/PrecisionDetector.h"

FACE_NAMESPACE_BEGIN

// A picture without colour.
inline eim_SegmLCByteImage colorImage(const eim_ByteImage& imageA) {
  eim_SegmLCByteImage image;
  image.size(imageA.width(), imageA.height());
  image.yImage() = imageA;
  // 128 is the neutral value of both colour channels.
  image.uvImage().fill({128, 128});
  return image;
}

// Sees the test face where it is to the pixel.
inline vcf_QuadFeature faceFeature() {
  vcf_Specs specs;
  // The finest step that the detector accepts; below 0.5 it raises an error.
  specs.transDev = 0.5f;
  specs.rollDev = 10;
  specs.colorFormat.number = vcf_ColorFormat::YUV0;
  // Fifteen thresholds separate sixteen activities, of which only the last is positive. With a
  // rejection threshold of 0, a window that stays below 195 is rejected.
  return readFrom<vcf_QuadFeature>(
      "vcf_QuadFeature 1.00 patch width = 8 patch height = 8 min variance = 0 "
      "stage size arr = ebs_ShortArr size = 1 ( 1 ) "
      "rej thr arr = ebs_FloatArr size = 1 ( 0 ) "
      "fpr arr = ebs_FloatArr size = 0 ( ) specs = " +
      written(specs) +
      "active stages = 1 x = 0 y = 0 w = 2 h = 2 sig = 40800 color = 0 "
      "arg weight = 100 arg offset = 1 "
      "thr arr = (0,0,0,0,0,0,0,0,0,0,0,0,0,0,195) "
      "act arr = (-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,-1,127) "
      "act shift = 24");
}

// Its landmarks are the eyes.
inline vcf_PrecisionDetector faceDetector() {
  vcf_PrecisionDetector detector;
  detector.patchSize = {8, 8};
  detector.minDistance = 6;
  detector.refDistance = 6;
  detector.scaleStep = 2;
  egp_SpatialGraph graph;
  // The nodes are 7 - 1 = 6 pixels apart, the same as refDistance, so a distance of 6 means scale
  // 1.
  graph.addNode(0, {1, 3, 0});
  graph.addNode(1, {7, 3, 0});
  detector.graph.set(graph);
  detector.mainChannels.featureList.append(faceFeature());
  return detector;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_TEST_UTIL_H_
