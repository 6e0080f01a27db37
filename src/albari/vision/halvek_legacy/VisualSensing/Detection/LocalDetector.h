#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Places the landmarks of a face more exactly:
//
//   const float confidence = detector.process(image, graph, graph);
class vde_LocalDetector : public ebs_TmplInterface<vde_LocalDetector> {
 public:
  FACE_CLASS_ID(vde_LocalDetector)

  // The tilt and pan of the heads that it was made for, in degrees.
  virtual ets_Float2DVec pose() const;

  // Override one of them. Return a confidence between -1 and 1. Both graphs may
  // be the same.
  virtual float process(const eim_Image& imageA,
                        const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const;
  virtual float process(const eim_ByteImage& imageA,
                        const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LOCALDETECTOR_H_
