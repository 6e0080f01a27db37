#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERTERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERTERMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/CueCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/PreCueMode.h"

FACE_NAMESPACE_BEGIN

// Makes a template of the face in a carrier, as its cue creator does, and gives
// it a score. It can also pack and unpack pre-cues: see PreCueMode.h. Commands:
//
//   "get template id"       a uint32, 0xFFFFFFFF until it has a cue creator
//   "set pretemplate mode"  takes "off", "out", "in" or "restore"
class vcv_ConverterModule
    : public ebs_TmplRecord<vcv_ConverterModule, epi_Module> {
 public:
  FACE_CLASS_ID(vcv_ConverterModule)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("preset score =    ", selfA.presetScore, 101);
    visitA("lm ref =          ", selfA.landmarker);
    visitA("scorer ref =      ", selfA.scorer, 101);
    visitA("score tag = ", selfA.scoreTag, 101);
    visitA("cue creator =     ", selfA.cueCreator);
    visitA("pre cue creator = ", selfA.preCueCreator);
    visitA("process mode =    ", selfA.processMode);
  }

  bool executes(const ebs_String& commandA) const override;
  const void* execute(const ebs_String& commandA,
                      const void* argumentA) override;
  using epi_Module::execute;

  // The score of a face is, in this order: what the scorer says, an attribute
  // of the face, what the landmarker says, the preset one.
  float presetScore = 0.7f;
  ebs_ObjectRef landmarker;  // An epi_Module that places landmarks anew.
  ebs_ObjectRef scorer;      // An epi_Module.
  ebs_String scoreTag;       // The name of the attribute.
  ebs_ObjectRef cueCreator;
  ebs_ObjectRef preCueCreator;
  int32 processMode = vcv_PRE_CUE_OFF;

 protected:
  void inProcess() override;

 private:
  struct TemplateId {
    uint32 value = 0xFFFFFFFF;
  };

  void checkCreators(const char* signatureA) const;
  float refine(epi_CommonDCR& faceA, bool hasFinalLandmarksA,
               bool hasAttributesA);
  void createCue(const epi_CommonDCR& faceA, float scoreA);

  ebs_Temporary<TemplateId> templateIdE;  // What the command returned last.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERTERMODULE_H_
