#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_GRIDSIZE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_GRIDSIZE_H_

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// How many points a grid has with so many along each axis. Raises when that is
// none or more than a cluster holds.
int32 ege_gridSize(std::initializer_list<int32> countsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_GRIDSIZE_H_
