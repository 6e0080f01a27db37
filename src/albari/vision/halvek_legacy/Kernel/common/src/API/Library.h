#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this library known, and those of all other folders
// beside it. Call it before reading modules; further calls do nothing.
void epi_initLib();

// A new object of the class with that number. Raises for classes that files
// cannot hold by themselves. Only recognition has lists and converters.
ebs_Object* epi_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_LIBRARY_H_
