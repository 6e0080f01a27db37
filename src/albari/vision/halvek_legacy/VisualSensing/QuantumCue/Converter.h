#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PreCueMode.h"

FACE_NAMESPACE_BEGIN

// Makes a vqc_Cue of the face in a carrier, as a vqc_CueCreator does, or packs
// and unpacks pre-cues: see PreCueMode.h. Commands:
//
//   "get template id"       an int32
//   "set pretemplate mode"  takes "off", "out", "in" or "restore"
class vqc_Converter : public ebs_TmplRecord<vqc_Converter, epi_Module> {
 public:
  FACE_CLASS_ID(vqc_Converter)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =                     ", selfA.landmarker);
    visitA("feature vector creator ref = ", selfA.featureVectorCreator);
    visitA("qtz ref =                    ", selfA.quantizer);
    visitA("cue format id =              ", selfA.cueFormatId);
    visitA("norm relator ref =           ", selfA.normRelator);
    visitA("set confidence =             ", selfA.setsConfidence, 102);
    visitA("pre cue mode =               ", selfA.preCueMode, 101);
    visitA("pre cue creator =            ", selfA.preCueCreator, 101);
  }

  bool executes(const ebs_String& commandA) const override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;
  using epi_Module::execute;

  ebs_ObjectRef landmarker;  // An epi_Module that places landmarks anew.
  ebs_ObjectRef featureVectorCreator;  // A vcv_FeatureVectorCreator.
  ebs_ObjectRef quantizer;             // A vqc_Quantizer.
  int32 cueFormatId = 0;
  ebs_ObjectRef normRelator;    // A vqc_Relator. Without one, norms stay 1.
  bool setsConfidence = false;  // To how much the features count.
  int32 preCueMode = vcv_PRE_CUE_OFF;
  // Without one, the command "out" puts in one that cuts faces out.
  ebs_ObjectRef preCueCreator;

 protected:
  void inProcess() override;

 private:
  void createCue(const epi_CommonDCR& faceA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_CONVERTER_H_
