/*
 * Gives the classifier tests a library started before they run, a classifier and a map whose
 * results are easy to foresee, and a face to try them on. carrierWithFace puts a landmark on the
 * one bright pixel of an image, and PixelClassifier reads the pixel under that landmark. So a test
 * chooses the score with the brightness: 51 gives 51 / 255 = 0.2.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_TEST_UTIL_H_

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/MultiClassifier.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const classifierLibrary =
    startBeforeTests(&vcl_initLib);

// Gives the brightness of the pixel under the first landmark, from 0 to 1.
class PixelClassifier : public TestObject<PixelClassifier, vcl_BinClassifier> {
 public:
  // Keeps the pointer and not the text, so the tag must outlive the classifier, as a literal does.
  explicit PixelClassifier(const char* tagA) : tagE(tagA) {}
  const char* classTag() const override { return tagE; }
  float process(const eim_Image& imageA,
                const egp_SpatialGraph& graphA) const override {
    const auto& image = ebs_convert<eim_ByteImage>(imageA);
    // The graph needs a landmark with index 0. Fractions of its place are cut off, so 5.9 reads
    // column 5.
    const ets_Float3DVec& place = graphA.position(0);
    return static_cast<float>(image.pixel(static_cast<int32>(place.x),
                                          static_cast<int32>(place.y))) /
           255;
  }

 private:
  const char* tagE;
};

class SumMap : public TestObject<SumMap, ets_ScalarMap> {
 public:
  float map(const ets_FloatVec& vecA) const override { return vecA.sum(); }
};

// A dark image with one pixel of the given brightness, and a landmark there.
inline epi_CommonDCR carrierWithFace(uint8 brightnessA) {
  epi_CommonDCR carrier;
  auto& image = carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  image.size(8, 6);
  image.fill(0);
  // Column 5 and row 3 lie inside the 8 x 6 image. The landmark below must have the same place, or
  // PixelClassifier reads 0.
  image.pixel(5, 3) = brightnessA;
  carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).addNode(0, {5, 3, 0});
  carrier.setTopFlag(true);
  return carrier;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_TEST_UTIL_H_
