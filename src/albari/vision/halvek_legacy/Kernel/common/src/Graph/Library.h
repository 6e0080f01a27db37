#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this library known, and those of the libraries that it
// builds on. Call it before graphs get nodes; further calls do nothing.
void egp_initLib();

ebs_Object* egp_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_LIBRARY_H_
