#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RELATIVERECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RELATIVERECT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

// A section of a rectangle, given by fractions of its sides: (0, 0, 1, 1) is
// all of it. In integers, each side moves by whole pixels towards the middle or
// away from it.
ets_IntRect eim_relativeRect(const ets_IntRect& rectA,
                             const ets_FloatRect& relA);
ets_FloatRect eim_relativeRect(const ets_FloatRect& rectA,
                               const ets_FloatRect& relA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RELATIVERECT_H_
