#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_ADVANCEDCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_ADVANCEDCONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Turns a face into an evc_FloatCue of the pixels around its landmarks.
class vfh_AdvancedConverter
    : public ebs_TmplRecord<vfh_AdvancedConverter, epi_Module> {
 public:
  FACE_CLASS_ID(vfh_AdvancedConverter)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lm ref =       ", selfA.landmarker);
    visitA("ref graph =    ", selfA.refGraph);
    visitA("eye distance = ", selfA.eyeDistance);
    visitA("patch width =  ", selfA.patchWidth);
    visitA("patch bit =    ", selfA.patchBit);
    visitA("warp image =   ", selfA.warpImage);
    visitA("local vec map =  ", selfA.localMap);
    visitA("global vec map = ", selfA.globalMap);
  }

  ebs_ObjectRef landmarker;  // An epi_Module that runs first, if any.
  // See vfh_PatchParam.
  ebs_ObjectRef refGraph;
  float eyeDistance = 0;
  int32 patchWidth = 0;
  int32 patchBit = -1;
  bool warpImage = false;
  // Each an ets_VectorMap, if any: of single patches, and of all together.
  ebs_ObjectRef localMap;
  ebs_ObjectRef globalMap;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_ADVANCEDCONVERTER_H_
