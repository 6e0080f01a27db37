/*
 * Supplies what tests of classifiers need: an image transformation that just cuts out a corner,
 * and an image with a mark at a chosen distance from that corner. With an offset of 0, the cut
 * starts right on the mark.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_CLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_CLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

// Takes the upper left corner of the image for the face.
class CutTrafo : public TestObject<CutTrafo, vde_ImageTrafo> {
 public:
  // The caller sets the size of the cut by the size of outImageA. The graph is ignored.
  void process(const eim_Image& inImageA, const egp_SpatialGraph&,
               eim_Image& outImageA) const override {
    // Taken first, since copy writes to the same image.
    const ets_IntRect rect = outImageA.rect();
    outImageA.copy(inImageA, rect);
  }
  using vde_ImageTrafo::process;
};

// With the mark so far from the corner.
inline eim_ByteImage markImage(int32 offsetA) {
  eim_ByteImage image = ground(40, 40);
  drawMark(image, offsetA, offsetA);
  return image;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TEST_CLASSIFIER_H_
