/*
 * Runs two converters in turn on one carrier and stores their cues as a single twin cue. The order
 * matters, as the second converter sees the changes of the first.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinConverter.h"

#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"

FACE_NAMESPACE_BEGIN

void vfh_TwinConverter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  carrier.imageID();  // Raises if there is none.
  vfh_TwinCue twins;
  twins.cue1Ref = vcv_convert(converter1.object<epi_Module>(), carrier);
  if (!twins.cue1Ref.ptr) {
    // Otherwise a cue from before could pass for the result.
    carrier.remove(epi_MAIN_VISUAL_CUE);
    return;
  }
  twins.cue2Ref = vcv_convert(converter2.object<epi_Module>(), carrier);
  vcv_storeCue(twins, carrier);
}

FACE_NAMESPACE_END
