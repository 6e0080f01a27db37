#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_CREATETRAFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_CREATETRAFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"

FACE_NAMESPACE_BEGIN

// A new transform of this library that makes cues of a class. For precisionA:
//
//                0                1                2                else
//   egc_AbsCue   nearest pixels   all pixels       between pixels   on demand
//   egc_APhCue   nearest pixels   all pixels       on demand        on demand
//
// The face tracker's build has no transforms, and gives null.
ebs_ObjectPtr egc_createTrafo(const ebs_ClassId& cueCidA,
                              const egc_GaborParam& gaborParamA,
                              int32 precisionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_CREATETRAFO_H_
