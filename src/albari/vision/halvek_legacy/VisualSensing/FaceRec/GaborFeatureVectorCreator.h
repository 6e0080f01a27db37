#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GABORFEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GABORFEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/JetCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

FACE_NAMESPACE_BEGIN

// Describes a face by the jets at its nodes, one after the other: a magnitude
// and a phase in radians for each wavelet, or only one of both.
class vfr_GaborFeatureVectorCreator
    : public ebs_TmplRecord<vfr_GaborFeatureVectorCreator, vfr_JetCreator> {
 public:
  FACE_CLASS_ID(vfr_GaborFeatureVectorCreator)
  static constexpr ebs_RecordTraits kRecord{104};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gabor param =           ", selfA.gaborParam);
    visitA("ref graph =             ", selfA.refGraph);
    visitA("filter bit =            ", selfA.filterBit, 102);
    visitA("mirror bit =            ", selfA.mirrorBit, 103);
    visitA("eye distance =          ", selfA.eyeDistance);
    visitA("work width =            ", selfA.workWidth);
    visitA("background suppression = ", selfA.backgroundSuppression, 104);
    visitA("hist equalization =     ", selfA.histEqualization);
    visitA("cmpl vec data type =    ", selfA.dataType, 101);
    visitA("normalize vector =      ", selfA.normalizeVector);
    visitA("vector map =            ", selfA.vectorMap);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  vfr_CmplVecDataType dataType = vfr_ABS_ONLY;
  bool normalizeVector = true;  // To length 1.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GABORFEATUREVECTORCREATOR_H_
