#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"

FACE_NAMESPACE_BEGIN

// What converters of faces have in common.

// Has a landmarker work on a carrier, if there is one.
void vcv_placeLandmarks(ebs_ObjectRef& landmarkerA, epi_CommonDCR& carrierA);

// Puts a copy of a cue on the carrier, with the number of the image.
void vcv_storeCue(const ebs_Object& cueA, epi_CommonDCR& carrierA);

// Has a converter work on a carrier, and returns a copy of the cue that is
// there then, without the number of the image. Empty if there is none.
ebs_ObjectRef vcv_convert(epi_Module& converterA, epi_CommonDCR& carrierA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_CONVERT_H_
