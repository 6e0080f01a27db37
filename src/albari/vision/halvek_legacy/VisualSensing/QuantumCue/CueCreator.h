#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUECREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUECREATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"

FACE_NAMESPACE_BEGIN

class vcv_FeatureVectorCreator;
class vqc_Quantizer;

// Makes quantised cues of faces: one object describes a face by numbers, the
// next one quantises these, and the last one brings the similarity of the cue
// with itself to 1.
class vqc_CueCreator : public ebs_TmplRecord<vqc_CueCreator, vcv_CueCreator> {
 public:
  FACE_CLASS_ID(vqc_CueCreator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("fvc =           ", selfA.featureVectorCreator);
    visitA("qtz =           ", selfA.quantizer);
    visitA("rel =           ", selfA.relator);
    visitA("cue format id = ", selfA.cueFormatId);
    visitA("cue pid = ", selfA.cueClass, 101);
  }

  const ebs_ClassId& cueClassId() const override { return cueClass; }
  const ebs_ClassId& imageClassId() const override {
    return eim_ByteImage::staticClassId();
  }
  uint32 templateId() const override {
    return static_cast<uint32>(cueFormatId);
  }
  // Only a vqc_AdvancedCue keeps the score.
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                float scoreA, evc_Cue& cueA) const override;

  ebs_ObjectRef featureVectorCreator;  // A vcv_FeatureVectorCreator.
  ebs_ObjectRef quantizer;             // A vqc_Quantizer.
  // Compares cues of that class. Without one, they are not normalised.
  ebs_ObjectRef relator;
  int32 cueFormatId = 0;
  ebs_ClassId cueClass = vqc_Cue::staticClassId();  // Or vqc_AdvancedCue.
};

// The steps of making a vqc_Cue, for the converter, too.

// Without format and norm. Tells how much the features count, if asked to.
vqc_Cue vqc_quantize(const vcv_FeatureVectorCreator& creatorA,
                     const vqc_Quantizer& quantizerA, const eim_Image& imageA,
                     const egp_SpatialGraph& graphA, float* weightA = nullptr);

// A number that pictures have in common only if they are the same, never 0.
// Looks at no more than about so many pixels.
uint32 vqc_imageStamp(const eim_ByteImage& imageA, int32 samplesA = 32000);

// What brings the similarity of a cue with itself, which was this much, to 1.
float vqc_invNorm(float rawSimA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CUECREATOR_H_
