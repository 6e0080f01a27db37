#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedCue.h"

FACE_NAMESPACE_BEGIN

void vfr_FusedConverter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  evc_IdCue idCue;
  idCue.id = carrier.imageID();
  vfr_FusedCue fusedCue;
  for (ebs_ObjectRef& converter : converters) {
    auto& module = converter.object<epi_Module>();
    ebs_ObjectRef& part = fusedCue.parts.append();
    part = vcv_convert(module, carrier);
    if (part.ptr) continue;
    throw ert_Error(
        "void vfr_FusedConverter::inProcess() const:\nconverter '%s' made no "
        "cue",
        module.classId().name);
  }
  idCue.cueRef.set(fusedCue);
  carrier.set(epi_MAIN_VISUAL_CUE).set(idCue);
}

FACE_NAMESPACE_END
