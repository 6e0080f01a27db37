/*
 * Blends two graphs by node id, along with their matrices, in a local graph that is copied to the
 * output at the end. Nodes of the first graph keep its order, and those that only the second one
 * has follow, if wanted. Reading goes through the fields one by one.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdGraphMerger.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vde_StdGraphMerger::read(esm_InStream& inA) {
  egp_GraphMerger::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    // A field whose label is not there keeps the value it had before.
    if (ebs_hasField(inA, labelA)) reader(labelA, fieldA);
  });
  return inA;
}

void vde_StdGraphMerger::merge(const egp_SpatialGraph& graph1A,
                               const egp_SpatialGraph& graph2A,
                               egp_SpatialGraph& outA) const {
  egp_SpatialGraph merged;
  merged.principalMat = graph1A.principalMat * (1 - matBalance) +
                        graph2A.principalMat * matBalance;
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    const int32 id = graph1A.node(i).id;
    const int32 match = graph2A.nodeIndex(id);
    if (match >= 0) {
      // Positions 10 and 20 with a nodeBalance of 0.25 give 12.5.
      merged.addNode(id, graph1A.position(i) * (1 - nodeBalance) +
                             graph2A.position(match) * nodeBalance);
    } else if (useUnmatched1) {
      merged.addNode(id, graph1A.position(i));
    }
  }
  for (int32 i = 0; useUnmatched2 && i < graph2A.nodeCount(); ++i) {
    const int32 id = graph2A.node(i).id;
    // Ids that both graphs have were added above.
    if (graph1A.nodeIndex(id) < 0) merged.addNode(id, graph2A.position(i));
  }
  // Written last, so that outA may be one of the inputs.
  outA = merged;
}

FACE_NAMESPACE_END
