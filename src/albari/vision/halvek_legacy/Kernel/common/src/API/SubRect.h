#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SUBRECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SUBRECT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

// A part of a rectangle, which tells where its sides are between those of the
// whole: (0, 0, 1, 0.5) is the upper half.
ets_FloatRect epi_subRect(const ets_FloatRect& rectA,
                          const ets_FloatRect& partA);
ets_IntRect epi_subRect(const ets_IntRect& rectA, const ets_FloatRect& partA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SUBRECT_H_
