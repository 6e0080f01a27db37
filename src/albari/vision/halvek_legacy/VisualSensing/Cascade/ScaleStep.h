#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCALESTEP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCALESTEP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// The least step from one size of faces to the next. Models have 1.05 and more;
// a damaged file with a step barely above 1 would take hours for an image.
constexpr float vbs_MIN_SCALE_STEP = 1.01f;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SCALESTEP_H_
