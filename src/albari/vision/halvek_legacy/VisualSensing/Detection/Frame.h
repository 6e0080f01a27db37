#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FRAME_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FRAME_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImagePtr.h"

FACE_NAMESPACE_BEGIN

// What modules remember of a frame while they hand out, one by one, the faces
// in it. Every result has entries and objects of its own, so that those handed
// out before keep their values; only the images are shared.
class vde_Frame {
 public:
  // Without what was found out about faces before.
  void take(const epi_CommonDCR& carrierA);
  // With all that it holds.
  void takeAll(const epi_CommonDCR& carrierA);
  // In colour if asked to, and if there is any.
  eim_ImagePtr image(bool inColorA) const;

  // A carrier for one face. The top flag tells whether it counts.
  epi_CommonDCR result(const egp_SpatialGraph& graphA,
                       const ets_FloatRect& boxA, float confidenceA,
                       bool topFlagA) const;
  epi_CommonDCR result(const egp_SpatialGraph& graphA,
                       const ets_FloatRect& boxA, const ets_Float3DVec& poseA,
                       float confidenceA, bool topFlagA) const;
  const epi_CommonDCR& carrier() const { return carrierE; }

 private:
  epi_CommonDCR carrierE;
};

// Raises if the carrier holds no image.
eim_ImagePtr vde_imageOf(const epi_CommonDCR& carrierA, bool inColorA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_FRAME_H_
