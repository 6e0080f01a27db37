#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_DIRECTFEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_DIRECTFEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// Describes a face by its pixels, without their mean.
class vfr_DirectFeatureVectorCreator
    : public ebs_TmplRecord<vfr_DirectFeatureVectorCreator,
                            vfr_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vfr_DirectFeatureVectorCreator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =           ", selfA.refGraph);
    visitA("eye distance =        ", selfA.eyeDistance);
    visitA("image width =         ", selfA.imageWidth);
    visitA("normalize landmarks = ", selfA.normalizeLandmarks);
    visitA("separate symmetric halves = ", selfA.separateSymmetricHalves, 101);
    visitA("normalize vector = ", selfA.normalizeVector);
    visitA("vector map =      ", selfA.vectorMap);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  float eyeDistance = 100;
  int32 imageWidth = 128;  // Of the square that shows the face, in pixels.
  // Whether the face is bent to the reference, or only turned and scaled.
  bool normalizeLandmarks = false;
  // First all rows of the left half, then those of the right half from its
  // border inwards. Both halves of an even face give the same numbers then.
  bool separateSymmetricHalves = false;
  bool normalizeVector = true;  // To length 1.
  ebs_ObjectRef vectorMap;      // An ets_VectorMap, or none.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_DIRECTFEATUREVECTORCREATOR_H_
