#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_VISUALCUECNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_VISUALCUECNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"

FACE_NAMESPACE_BEGIN

// Turns a face into its cue: transforms the image, and takes the cues at all
// nodes of the graph. With the image's id they become an evc_IdCue.
class epi_VisualCueCnv : public ebs_TmplRecord<epi_VisualCueCnv, epi_Module> {
 public:
  FACE_CLASS_ID(epi_VisualCueCnv)
  static constexpr ebs_RecordTraits kRecord{102, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("trafo ref = ", selfA.trafoRef);
    visitA("out cue ref = ", selfA.outCueRef, 102);
  }
  // Version 1.01 has only the class of the last field.
  esm_InStream& read(esm_InStream& inA) override;

  ebs_ObjectRef trafoRef;  // An evc_Trafo.
  // A cue that takes the cues of all nodes over. Without it, they stay the
  // collection that they are.
  ebs_ObjectRef outCueRef;

 protected:
  void inProcess() override;

 private:
  ebs_Temporary<evc_CueImagePtr> cueImageE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_VISUALCUECNV_H_
