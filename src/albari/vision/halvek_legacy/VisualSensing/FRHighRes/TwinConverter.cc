#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"

void vfh_TwinConverter::inProcess() {
  evc_IdCue idCue;
  idCue.id = commonDCR().imageID();
  auto& twins = static_cast<vfh_TwinCue&>(
      idCue.cueRef.create(vfh_TwinCue::staticClassId()));
  twins.cue1Ref = convert(converter1Ref);
  if (!twins.cue1Ref.ptr) {
    commonDCR().remove(epi_MAIN_VISUAL_CUE);
    return;
  }
  twins.cue2Ref = convert(converter2Ref);
  commonDCR().set(epi_MAIN_VISUAL_CUE).set(idCue);
}

// A copy of the cue that the converter leaves on the carrier, if there is one.
ebs_ObjectRef vfh_TwinConverter::convert(ebs_ObjectRef& converterRefA) {
  epi_CommonDCR& carrier = commonDCR();
  carrier = converterRefA.object<epi_Module>().process(carrier);
  if (!carrier.contains(epi_MAIN_VISUAL_CUE)) return {};
  const auto* const idCue = carrier.find<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  return idCue != nullptr ? idCue->cueRef : carrier.set(epi_MAIN_VISUAL_CUE);
}
