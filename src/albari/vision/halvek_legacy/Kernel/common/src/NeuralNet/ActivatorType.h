#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_ACTIVATORTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_ACTIVATORTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// What neurons once could choose as their activation. Old files still name it;
// now all are logistic.
enum enn_ActivatorType : int32 {
  enn_S_ACTIVATOR = 1,
  enn_Z_ACTIVATOR = 2,
};

// By its name. Raises for all others.
enn_ActivatorType enn_activatorType(const ebs_String& stringA);

// Reads the field of old files that holds one.
void enn_skipActivatorType(esm_InStream& inA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_NEURALNET_ACTIVATORTYPE_H_
