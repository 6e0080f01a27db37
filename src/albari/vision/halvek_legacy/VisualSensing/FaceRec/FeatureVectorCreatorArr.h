#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATORARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATORARR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// Joins the vectors of several creators into one. It counts as much as their
// numbers do on average, so that long vectors decide more than short ones.
class vfr_FeatureVectorCreatorArr
    : public ebs_TmplRecord<vfr_FeatureVectorCreatorArr,
                            vfr_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vfr_FeatureVectorCreatorArr)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("arr = ", selfA.creators);
    visitA("weight by confidence = ", selfA.weightByConfidence, 101);
    visitA("normalize vector = ", selfA.normalizeVector);
    visitA("vector map =       ", selfA.vectorMap);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ebs_ObjectArr creators;           // Each a vcv_FeatureVectorCreator.
  bool weightByConfidence = false;  // Multiplies each by how much it counts.
  bool normalizeVector = true;      // To length 1.
  ebs_ObjectRef vectorMap;          // An ets_VectorMap, or none.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FEATUREVECTORCREATORARR_H_
