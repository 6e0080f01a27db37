#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SETTINGS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SETTINGS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// What the files of this folder choose by name.

// How the similarities of several parts of a face become one.
enum vfr_SimNorm : int32 {
  vfr_SIM_NORM_MAX = 0,
  vfr_SIM_NORM_AVG = 1,
  vfr_SIM_NORM_RMS = 2,
};

// What of complex responses stands in a feature vector.
enum vfr_CmplVecDataType : int32 {
  vfr_ABS_ONLY = 0,
  vfr_PHS_ONLY = 1,
  vfr_ABS_PHS_CONCAT = 2,
  vfr_ABS_PHS_INTERL = 3,
};

// How the similarities of the members of a group become one: by their mean,
// root mean square or cube, maximum or median.
enum vfr_GroupSimType : int32 {
  vfr_GS_AVG = 0,
  vfr_GS_RMS = 1,
  vfr_GS_RMC = 2,
  vfr_GS_MAX = 3,
  vfr_GS_MED = 4,
};

// Other values and names raise.
const char* vfr_name(vfr_SimNorm simNormA);
const char* vfr_name(vfr_CmplVecDataType cmplVecDataTypeA);
const char* vfr_name(vfr_GroupSimType typeA);
vfr_SimNorm vfr_simNorm(const char* nameA);
vfr_CmplVecDataType vfr_cmplVecDataType(const char* nameA);
vfr_GroupSimType vfr_groupSimType(const char* nameA);

// Text has the names, without quotes, binary data the numbers. These are not
// checked before they are used.
esm_OutStream& operator<<(esm_OutStream& outA, vfr_SimNorm simNormA);
esm_OutStream& operator<<(esm_OutStream& outA, vfr_CmplVecDataType typeA);
esm_OutStream& operator<<(esm_OutStream& outA, vfr_GroupSimType typeA);
esm_InStream& operator>>(esm_InStream& inA, vfr_SimNorm& simNormA);
esm_InStream& operator>>(esm_InStream& inA, vfr_CmplVecDataType& typeA);
esm_InStream& operator>>(esm_InStream& inA, vfr_GroupSimType& typeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_SETTINGS_H_
