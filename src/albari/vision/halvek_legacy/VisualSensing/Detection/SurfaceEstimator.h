#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_SURFACEESTIMATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_SURFACEESTIMATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

// Derives a denser graph from the landmarks of a face.
class vde_SurfaceEstimator : public ebs_TmplInterface<vde_SurfaceEstimator> {
 public:
  FACE_CLASS_ID(vde_SurfaceEstimator)

  egp_SpatialGraph surface(const egp_SpatialGraph& graphA) const;
  egp_SpatialGraph surface(const eim_Image& imageA,
                           const egp_SpatialGraph& graphA) const;

  // The second one does without the image if only the first one is overridden.
  virtual void process(const egp_SpatialGraph& graphA,
                       egp_SpatialGraph& surfaceA) const;
  virtual void process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                       egp_SpatialGraph& surfaceA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_SURFACEESTIMATOR_H_
