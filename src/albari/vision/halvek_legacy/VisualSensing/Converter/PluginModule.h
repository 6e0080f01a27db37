#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"

FACE_NAMESPACE_BEGIN

// Has an engine outside of this library make the templates. Each in() hands it
// a carrier, which may have been prepared, and each out() fetches one template:
//
//   vcv_ConverterPluginModule module;
//   module.parent = &engine;
//   module.process = &feedEngine;
//   module.cue = &fetchTemplate;
//
// Copies have the same engine; files do not hold it.
class vcv_ConverterPluginModule
    : public ebs_TmplRecord<vcv_ConverterPluginModule, epi_Module> {
 public:
  FACE_CLASS_ID(vcv_ConverterPluginModule)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("image trafo ref = ", selfA.imageTrafo);
    visitA("compact header = ", selfA.compactHeader);
  }

  // With the result, whose entries are its own.
  epi_CommonDCR& commonDCR() override { return outputE.carrier; }
  using epi_Module::commonDCR;

  // With a header as its class says. Raises if a compact one would not fit.
  vcv_SdkCue createCue(int32 idA, const ebs_ByteArr& dataA) const;

  ebs_ObjectRef imageTrafo;  // A vde_ImageTrafo, or none.
  bool compactHeader = false;

  // The engine, and what it does.
  void* parent = nullptr;
  void (*process)(void* parentA, const epi_CommonDCR& carrierA) = nullptr;
  // Returns the score.
  float (*cue)(void* parentA, int32& templateIdA, ebs_ByteArr& bodyA) = nullptr;

 protected:
  void inProcess() override;
  void outProcess() override;

 private:
  struct Output {
    epi_CommonDCR carrier;
    epi_CommonDCR last;  // What the engine got last.
    int32 pending = 0;   // What it got and nobody fetched yet.
  };

  epi_CommonDCR prepared();

  ebs_Temporary<Output> outputE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_PLUGINMODULE_H_
