#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FERMI_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FERMI_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// The logistic function 1 / ( 1 + exp( -x ) ), between the points of a table:
// 0.00001 below -10 and 0.99999 from 10 on. Networks and similarity maps were
// trained with these values, to the last bit.
float ert_fermi(float xA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_FERMI_H_
