#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ToolkitGraphCreator.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kInProcess[] = "void vfr_ToolkitGraphCreator::inProcess() const";

void requireAll(int32 extractedA, int32 requestedA) {
  if (extractedA >= requestedA) return;
  throw ert_Error("%s: extracted %i of %i requested nodes", kInProcess,
                  extractedA, requestedA);
}

}  // namespace

void vfr_ToolkitGraphCreator::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  if (!carrier.contains(epi_MAIN_SPATIAL_GRAPH)) {
    throw ert_Error("%s: epi_MAIN_SPATIAL_GRAPH missing", kInProcess);
  }
  const egp_SpatialGraph face =
      carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  carrier.set(epi_TOOLKIT_BOUNDING_BOX).set(face.boundingBox());

  egp_SpatialGraph graph;
  if (outGraph.ptr) {
    graph = outGraph.object<egp_SpatialGraph>();
    vfs_bendGraph(face, graph);
    carrier.set(epi_TOOLKIT_GRAPH).set(graph);
    return;
  }
  const ebs_IntArr order = arrange(face);
  const int32 count = std::clamp(maxNodes, 0, order.size());
  for (int32 i = 0; i < count; ++i) graph.addNode() = face.node(order[i]);
  carrier.set(epi_TOOLKIT_GRAPH).set(graph);
  requireAll(count, idArr.size());
}

ebs_IntArr vfr_ToolkitGraphCreator::arrange(
    const egp_SpatialGraph& faceA) const {
  ebs_IntArr order;
  order.size(faceA.nodeCount(), false);
  order.setIndexes(0);
  for (int32 i = 0; i < idArr.size(); ++i) {
    const int32 node = find(faceA, idArr[i]);
    if (i >= order.size()) continue;  // Some were asked for twice.
    int32* const place = std::find(order.begin() + i, order.end(), node);
    if (place != order.end()) {
      std::swap(order[i], *place);
    } else {
      order[i] = node;  // Asked for twice.
    }
  }
  return order;
}

int32 vfr_ToolkitGraphCreator::find(const egp_SpatialGraph& faceA,
                                    int32 idA) const {
  for (int32 i = 0; i < faceA.nodeCount(); ++i) {
    const egp_SpatialNode& node = faceA.node(i);
    if (node.id == idA && (node.groups & groupMask) == groupMask) return i;
  }
  throw ert_Error("%s: id '%i' not found in graph", kInProcess, idA);
}

FACE_NAMESPACE_END
