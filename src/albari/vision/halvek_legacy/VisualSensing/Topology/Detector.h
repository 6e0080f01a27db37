#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;
class vtp_Detection;

// Looks for the landmarks of a face in an image that shows little else.
class vtp_Detector : public ebs_TmplInterface<vtp_Detector> {
 public:
  FACE_CLASS_ID(vtp_Detector)

  // Whether it may look at the mirrored image, too, for a second opinion.
  virtual bool allowMirroring() const { return false; }
  // Adds what it sees to the detection, which has its ids already. The graph is
  // where the landmarks should be, and how the head is turned. Returns how sure
  // it is; callers add that up over several detectors.
  virtual float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                        vtp_Detection& detectionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTOR_H_
