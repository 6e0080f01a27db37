#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_LIBRARY_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_LIBRARY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Makes the classes of this folder known, and those that it builds on.
void vfh_initLib();

// A new object of the class with that number. Raises for classes that files
// cannot hold.
ebs_Object* vfh_create(uint32 classIdA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_LIBRARY_H_
