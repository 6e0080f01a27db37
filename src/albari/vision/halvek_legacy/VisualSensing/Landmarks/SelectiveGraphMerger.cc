/*
 * Reads a merger's fields from text and builds one graph from the landmarks that idArr1 and idArr2
 * pick. Nodes of the first graph go in first and lead the order; the second graph then fills in
 * chosen ids that are still absent.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SelectiveGraphMerger.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/OptionalField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vlf_SelectiveGraphMerger::read(esm_InStream& inA) {
  egp_GraphMerger::read(inA);
  const ebs_FieldReader reader{inA, ebs_version(inA, staticClassId(), kRecord)};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    if (ebs_hasField(inA, labelA)) reader(labelA, fieldA);
  });
  return inA;
}

void vlf_SelectiveGraphMerger::merge(const egp_SpatialGraph& graph1A,
                                     const egp_SpatialGraph& graph2A,
                                     egp_SpatialGraph& outA) const {
  // Built aside and assigned at the end, so outA may be one of the two inputs.
  egp_SpatialGraph merged;
  merged.principalMat = graph1A.principalMat * (1 - matBalance) +
                        graph2A.principalMat * matBalance;
  for (int32 i = 0; i < graph1A.nodeCount(); ++i) {
    const int32 id = graph1A.node(i).id;
    if (!idArr1.contains(id)) continue;
    // An id that graph2A lacks gives -1 and keeps its first position unblended. With nodeBalance
    // 0.25, x values of 10 and 20 give 12.5.
    const int32 match = idArr2.contains(id) ? graph2A.nodeIndex(id) : -1;
    const ets_Float3DVec& position = graph1A.position(i);
    merged.addNode(id, match < 0 ? position
                                 : position * (1 - nodeBalance) +
                                       graph2A.position(match) * nodeBalance);
  }
  for (int32 i = 0; i < graph2A.nodeCount(); ++i) {
    const int32 id = graph2A.node(i).id;
    if (idArr2.contains(id) && merged.nodeIndex(id) < 0) {
      merged.addNode(id, graph2A.position(i));
    }
  }
  outA = merged;
}

FACE_NAMESPACE_END
