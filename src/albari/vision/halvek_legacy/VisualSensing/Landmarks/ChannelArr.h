/*
 * Binds the channel array template to vlf_Feature and adds a class id and two message texts, of
 * which kInit names a method of vlf_AdvancedDetector and not of this class.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ChannelArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

class vlf_ChannelArr : public vbs_TmplChannelArr<vlf_ChannelArr, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_ChannelArr)
  static constexpr char kNoFeature[] = "incorrect feature (%s)";
  static constexpr char kInit[] = "void vlf_AdvancedDetector::init() const";
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_CHANNELARR_H_
