/*
 * Gives the merge into an output graph a form that returns its result, by passing it a fresh local
 * graph.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphMerger.h"

FACE_NAMESPACE_BEGIN

egp_SpatialGraph egp_GraphMerger::merge(const egp_SpatialGraph& graph1A,
                                        const egp_SpatialGraph& graph2A) const {
  egp_SpatialGraph merged;
  merge(graph1A, graph2A, merged);
  return merged;
}

FACE_NAMESPACE_END
