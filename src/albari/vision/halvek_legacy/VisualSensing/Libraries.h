#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LIBRARIES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LIBRARIES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Makes every class known that data files may hold. Only the first call does
// something.
void vbs_initAllLibs();

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LIBRARIES_H_
