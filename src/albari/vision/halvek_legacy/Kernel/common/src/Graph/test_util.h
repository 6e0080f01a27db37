#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_UTIL_H_

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const graphLibrary =
    startBeforeTests(&egp_initLib);

constexpr ebs_BitField kEyes{1};
constexpr ebs_BitField kMouth{2};

// Two eyes, the nose, the corners of the mouth and the chin, with depth. Their
// ids are 10 to 15. Edges join the eyes with the nose.
inline egp_SpatialGraph makeFace() {
  const ets_Float3DVec positions[] = {{30, 40, 5},  {70, 40, 5},  {50, 60, 20},
                                      {38, 75, 10}, {62, 75, 10}, {50, 95, 8}};
  const ebs_BitField groups[] = {kEyes,  kEyes,  ebs_BitField(),
                                 kMouth, kMouth, ebs_BitField()};
  egp_SpatialGraph face;
  for (int32 i = 0; i < 6; ++i) {
    egp_SpatialNode& node = face.addNode();
    node.id = 10 + i;
    node.position = positions[i];
    node.setGroups(groups[i]);
  }
  face.connect(0, 2);
  face.connect(1, 2);
  return face;
}

// How far the nodes of one graph are at most from those of another.
inline double distance(const egp_SpatialGraph& graph1A,
                       const egp_SpatialGraph& graph2A) {
  if (graph1A.nodeCount() != graph2A.nodeCount()) return 1e9;
  double distance = 0;
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    distance =
        std::max(distance, (graph1A.position(i) - graph2A.position(i)).norm());
  }
  return distance;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_UTIL_H_
