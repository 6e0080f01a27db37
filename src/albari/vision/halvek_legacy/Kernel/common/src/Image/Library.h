#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this folder known, and those of the folders that it
// builds on. Images need it before they can convert into one another.
void eim_initLib();

// Creates the objects of this folder.
ebs_Object* eim_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_LIBRARY_H_
