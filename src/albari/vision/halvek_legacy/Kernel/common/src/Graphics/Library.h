#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this folder known.
void egr_initLib();

// Creates the objects of this folder.
ebs_Object* egr_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_LIBRARY_H_
