#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Has two converters make a cue each, and stores both as a vfh_TwinCue. The
// second one works on what the first one leaves; without a cue from the first
// one there is none at all.
class vfh_TwinConverter : public ebs_TmplRecord<vfh_TwinConverter, epi_Module> {
 public:
  FACE_CLASS_ID(vfh_TwinConverter)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cnv 1 ref = ", selfA.converter1);
    visitA("cnv 2 ref = ", selfA.converter2);
  }

  ebs_ObjectRef converter1;  // An epi_Module, like the other one.
  ebs_ObjectRef converter2;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINCONVERTER_H_
