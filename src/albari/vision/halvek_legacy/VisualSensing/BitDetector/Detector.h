#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DETECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

// A detector that reports windows: the upper left corner of each and its scale,
// and how sure it is. An activity of 0 or less means that there is no face.
class vbf_Detector : public ebs_TmplInterface<vbf_Detector, vde_Detector> {
 public:
  FACE_CLASS_ID(vbf_Detector)

  void setRange(float minDistA, float maxDistA) override = 0;
  // Return how many windows they report.
  virtual int32 process(const eim_ByteImage& imageA, ets_Float3DVecArr& ulsArrA,
                        ebs_FloatArr& actArrA) const;
  // Looks at the given windows only, which are sorted by scale.
  virtual int32 process(const eim_ByteImage& imageA,
                        const ets_Float3DVecArr& inUlsArrA,
                        ets_Float3DVecArr& outUlsArrA,
                        ebs_FloatArr& outActArrA) const;
  using vde_Detector::process;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DETECTOR_H_
