/*
 * Builds a graph of five nodes with ids 0 to 4 as a small fixed input, mirrored left to right
 * about x = 0, with y growing from eyes to chin and no edges joined here.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_HEAD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_HEAD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Eyes, nose, mouth and chin, with depth.
inline egp_SpatialGraph head() {
  egp_SpatialGraph graph;
  int32 id = 0;
  for (const ets_Float3DVec& position :
       {ets_Float3DVec(-3, -2, 0), ets_Float3DVec(3, -2, 0),
        ets_Float3DVec(0, 1, 3), ets_Float3DVec(0, 3, 1),
        ets_Float3DVec(0, 6, 0)}) {
    graph.addNode(id++, position);
  }
  return graph;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_TEST_HEAD_H_
