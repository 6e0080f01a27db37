#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ADVANCEDCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ADVANCEDCONVERTER_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VectorConverter.h"

FACE_NAMESPACE_BEGIN

// Describes a face by what a vfr_FeatureVectorCreator says.
class vfr_AdvancedConverter
    : public ebs_TmplRecord<vfr_AdvancedConverter, vfr_VectorConverter> {
 public:
  FACE_CLASS_ID(vfr_AdvancedConverter)
  static constexpr ebs_RecordTraits kRecord{103};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =                 ", selfA.landmarker);
    visitA("feature vector creator = ", selfA.creator);
    visitA("cue mapper ref =         ", selfA.cueMapper);
    visitA("out dim =                ", selfA.outDim);
    visitA("cue bits =               ", selfA.cueBits);
    visitA("cue format id =          ", selfA.cueFormatId);
    visitA("fermi center =           ", selfA.fermiCenter);
    visitA("fermi factor =           ", selfA.fermiFactor);
    visitA("set confidence =         ", selfA.setConfidence, 101);
    visitA("normalize vec =          ", selfA.normalizeVec, 103);
    visitA("create object cue =      ", selfA.createObjectCue, 103);
    visitA("create conf cue =        ", selfA.createConfCue, 102);
  }

  vfr_AdvancedConverter() { cueBits = 8; }

  ebs_ObjectRef creator;
  int32 outDim = -1;  // How many features to keep; -1 for all.
  int32 cueFormatId = 0;
  // Of the cue's logistic function. -1 leaves them to the cue mapper.
  float fermiCenter = -1;
  float fermiFactor = -1;
  bool setConfidence = false;  // To the weight that the creator gives.
  bool normalizeVec = true;    // To length 1.
  // Stores an evc_ObjectCue instead: under 0 the vector, under 1 its length.
  bool createObjectCue = false;
  bool createConfCue = false;  // Not supported any more: raises.

 protected:
  void inProcess() override;
  uint32 templateId() const override {
    return static_cast<uint32>(cueFormatId);
  }

 private:
  void storeObjectCue(const ets_FloatVec& featuresA, float lengthA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_ADVANCEDCONVERTER_H_
