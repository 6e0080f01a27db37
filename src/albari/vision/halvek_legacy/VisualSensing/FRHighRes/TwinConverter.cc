#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"

void vfh_TwinConverter::inProcess() {
  evc_IdCue idCue;
  idCue.id = commonDCR().imageID();
  auto& twins = static_cast<vfh_TwinCue&>(
      idCue.cueRef.create(vfh_TwinCue::staticClassId()));
  twins.cue1Ref = vcv_convert(converter1Ref.object<epi_Module>(), commonDCR());
  if (!twins.cue1Ref.ptr) {
    commonDCR().remove(epi_MAIN_VISUAL_CUE);
    return;
  }
  twins.cue2Ref = vcv_convert(converter2Ref.object<epi_Module>(), commonDCR());
  commonDCR().set(epi_MAIN_VISUAL_CUE).set(idCue);
}
