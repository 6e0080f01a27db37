#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this library known, and those of Tensor and Basic. Call
// it before reading anything that may hold them; further calls do nothing.
void est_initLib();

// A new object of the class with that number. Raises for classes that files
// cannot hold by themselves.
ebs_Object* est_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_STATISTICS_LIBRARY_H_
