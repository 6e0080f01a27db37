#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCONVERTER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCONVERTER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Has several converters make a cue each, one after the other, and stores all
// of them as one vfr_FusedCue. Each works on what the ones before it leave.
class vfr_FusedConverter
    : public ebs_TmplRecord<vfr_FusedConverter, epi_Module> {
 public:
  FACE_CLASS_ID(vfr_FusedConverter)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("converter list = ", selfA.converters);
  }
  void collectivate() override { converters.collectivate(); }
  void free() override { converters.free(); }

  ebs_ObjectList converters;  // Every one an epi_Module.

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCONVERTER_H_
