#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SHIFTEDWINDOWS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SHIFTEDWINDOWS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// A face, cut out of an image for features that may miss it by a few pixels: as
// many as the border is wide, in each direction.
class vlf_ShiftedWindows {
 public:
  // The transform is a vde_ImageTrafo. Raises in the name of the function.
  vlf_ShiftedWindows(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                     const ebs_ObjectRef& trafoA, const vlf_PatchSize& sizeA,
                     int32 borderA, const char* functionA);
  vlf_ShiftedWindows(const vlf_ShiftedWindows&) = delete;

  // What all windows count for the feature, on average. See vlf_weigh.
  float mean(const vlf_Feature& featureA, float stageBaseA) const;

 private:
  eim_ByteImage imageE;
  vlf_IntegralImages sumsE;
  vlf_Patch patchE;  // At the upper left corner.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SHIFTEDWINDOWS_H_
