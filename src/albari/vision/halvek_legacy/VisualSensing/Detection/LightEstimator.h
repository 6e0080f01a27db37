#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIGHTESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIGHTESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Tells how a face is lit.
class vde_LightEstimator : public ebs_TmplInterface<vde_LightEstimator> {
 public:
  FACE_CLASS_ID(vde_LightEstimator)

  virtual ets_FloatVec estimate(const eim_Image& imageA,
                                const egp_SpatialGraph& graphA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIGHTESTIMATOR_H_
