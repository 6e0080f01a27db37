#include "albari/vision/halvek_legacy/VisualSensing/Detection/StdGraphMerger.h"

#include <cstring>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vde_StdGraphMerger::read(esm_InStream& inA) {
  egp_GraphMerger::read(inA);
  ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, [&inA](const char* labelA, auto& fieldA) {
    // The label without the blanks that follow its "=".
    const std::string label(labelA, std::strchr(labelA, '=') + 1);
    if (!inA.isText() || inA.accept(label.c_str())) inA >> fieldA;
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
      merged.addNode(id, graph1A.position(i) * (1 - nodeBalance) +
                             graph2A.position(match) * nodeBalance);
    } else if (useUnmatched1) {
      merged.addNode(id, graph1A.position(i));
    }
  }
  for (int32 i = 0; useUnmatched2 && i < graph2A.nodeCount(); ++i) {
    const int32 id = graph2A.node(i).id;
    if (graph1A.nodeIndex(id) < 0) merged.addNode(id, graph2A.position(i));
  }
  outA = merged;
}

FACE_NAMESPACE_END
