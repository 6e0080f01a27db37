#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this library known, and those of the kernel. Call it
// before reading detectors and their modules; further calls do nothing.
void vde_initLib();

// A new object of the class with that number. Raises for classes that files
// cannot hold by themselves. Only recognition has some of them.
ebs_Object* vde_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_LIBRARY_H_
