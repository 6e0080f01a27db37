/*
 * Runs the converters in list order on one shared carrier, collects the cue of each as a part, and
 * stores the fused cue at the end.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedConverter.h"

#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FusedCue.h"

FACE_NAMESPACE_BEGIN

void vfr_FusedConverter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  vfr_FusedCue fusedCue;
  for (ebs_ObjectRef& converter : converters) {
    auto& module = converter.object<epi_Module>();
    ebs_ObjectRef& part = fusedCue.parts.append();
    part = vcv_convert(module, carrier);
    // A missing cue throws before vcv_storeCue is reached, so an incomplete fused cue is not
    // stored.
    if (part.ptr) continue;
    throw ert_Error(
        "void vfr_FusedConverter::inProcess() const:\nconverter '%s' made no "
        "cue",
        module.classId().name);
  }
  vcv_storeCue(fusedCue, carrier);
}

FACE_NAMESPACE_END
