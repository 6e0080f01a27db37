#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_STATUS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_STATUS_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// What features and tracers say of a place in an image. Files hold the numbers.
enum vbs_Status : int32 {
  vbs_REJECTED = -1,
  vbs_PASSED = 0,
  vbs_ACCEPTED = 1,  // So clearly that the other stages were left out.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_STATUS_H_
