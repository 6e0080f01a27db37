#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALDETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Places the landmarks of a face more exactly.
class vbf_LocalDetector : public ebs_TmplInterface<vbf_LocalDetector> {
 public:
  FACE_CLASS_ID(vbf_LocalDetector)

  // How sure it was of each landmark the last time.
  virtual const ebs_FloatArr& actArr() const {
    throw ert_Error(
        "const ebs_FloatArr& vbf_LocalDetector::actArr() const:\nFunction is "
        "not implemented");
  }
  // Returns a confidence of at most 1. Both graphs may be the same.
  virtual float process(const eim_ByteImage& imageA,
                        const egp_SpatialGraph& inGraphA,
                        egp_SpatialGraph& outGraphA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_LOCALDETECTOR_H_
