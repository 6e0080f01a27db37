/*
 * Passes a carrier through landmarkers and converters, each of which returns the carrier that
 * replaces the old one, and wraps cues with their image number.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

FACE_NAMESPACE_BEGIN

void vcv_placeLandmarks(ebs_ObjectRef& landmarkerA, epi_CommonDCR& carrierA) {
  if (!landmarkerA.ptr) return;
  carrierA = landmarkerA.object<epi_Module>().process(carrierA);
}

void vcv_storeCue(const ebs_Object& cueA, epi_CommonDCR& carrierA) {
  evc_IdCue idCue;
  idCue.id = carrierA.imageID();
  idCue.cueRef.set(cueA);
  carrierA.set(epi_MAIN_VISUAL_CUE).set(idCue);
}

ebs_ObjectRef vcv_convert(epi_Module& converterA, epi_CommonDCR& carrierA) {
  carrierA = converterA.process(carrierA);
  if (!carrierA.contains(epi_MAIN_VISUAL_CUE)) return {};
  const auto* const idCue = carrierA.find<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  // A cue in an evc_IdCue is taken out of it; one of another class is returned as it is.
  return idCue != nullptr ? idCue->cueRef : carrierA.set(epi_MAIN_VISUAL_CUE);
}

FACE_NAMESPACE_END
