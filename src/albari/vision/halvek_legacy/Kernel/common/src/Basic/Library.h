#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this folder known and connects the standard streams.
// Whatever looks classes up calls it first, or the initialiser of a library
// that does.
void ebs_initLib();

// The same for the common part of detectors and recognition, which has no
// classes of its own.
void vbs_initLib();

// Creates the objects of this folder.
ebs_Object* ebs_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_LIBRARY_H_
