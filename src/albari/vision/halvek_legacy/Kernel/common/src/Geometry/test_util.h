#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TEST_UTIL_H_

#include <gmock/gmock.h>

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const geometryLibrary =
    startBeforeTests(&ege_initLib);

inline ege_Cluster2D cluster2D(std::initializer_list<ets_Float2DVec> pointsA) {
  ege_Cluster2D cluster;
  for (const ets_Float2DVec& point : pointsA) cluster.add(point);
  return cluster;
}

inline ege_Cluster3D cluster3D(std::initializer_list<ets_Float3DVec> pointsA) {
  ege_Cluster3D cluster;
  for (const ets_Float3DVec& point : pointsA) cluster.add(point);
  return cluster;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GEOMETRY_TEST_UTIL_H_
