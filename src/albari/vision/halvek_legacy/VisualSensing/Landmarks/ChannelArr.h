#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

// Features for upright heads, from which those for other rolls, and for heads
// turned to the other side, are made.
class vlf_ChannelArr : public ebs_TmplRecord<vlf_ChannelArr> {
 public:
  FACE_CLASS_ID(vlf_ChannelArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature list = ", selfA.featureList);
  }

  // Raises unless all are features.
  esm_InStream& read(esm_InStream& inA) override;

  // Those that share rolls with the range, at least a degree of it: each
  // feature as it is and turned by 90, 180 and 270 degrees, then the same
  // mirrored if it has a pan. Raises unless all are for windows of that size.
  std::vector<vlf_FeaturePtr> channels(float rollStartA, float rollExtentA,
                                       int32 widthA, int32 heightA) const;

  ebs_ObjectList featureList;  // Of vlf_Feature.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_
