/*
 * Sets up the 3 x 3 kernel, whose weights cancel out: 1 - 8 * 0.125 = 0.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoundaryExtractor.h"

FACE_NAMESPACE_BEGIN

eim_BoundaryExtractor::eim_BoundaryExtractor() {
  highPass.size(3, 3);
  highPass.fill(-0.125f);
  highPass.pixel(1, 1) = 1;
}

FACE_NAMESPACE_END
