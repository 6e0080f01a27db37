/*
 * Places nodes of a graph at weighted sums of the positions of others. For each entry, process has
 * weightedSum find the place, then adds the node or moves it. It works on the graph itself, so an
 * error leaves the entries before it applied.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/InsertNodesGraphOp.h"

FACE_NAMESPACE_BEGIN

namespace {

// Keys have 64 bits, ids of nodes 32.
int32 nodeId(int64 keyA) {
  // A key of 2^32 + 5 would be cut to 5 and hit another node, so the comparison refuses it.
  const auto id = static_cast<int32>(keyA);
  if (id == keyA) return id;
  throw ert_Error("int32 nodeId( int64 keyA ):\nno node has the id %lli",
                  static_cast<long long>(keyA));
}

ets_Float3DVec weightedSum(const egp_SpatialGraph& graphA,
                           const ebs_ObjectISet& weightsA) {
  // Weights are not scaled to a sum of 1: 2 and -1 extend the line beyond the first node, and an
  // empty set gives the origin.
  double x = 0, y = 0, z = 0;
  for (int32 i = 0; i < weightsA.size(); ++i) {
    const int32 id = nodeId(weightsA.key(i));
    const int32 index = graphA.nodeIndex(id);
    if (index < 0) {
      throw ert_Error(
          "void vop_InsertNodesGraphOp::operate( egp_SpatialGraph& graphA ) "
          "const:\nthe graph has no node %i",
          id);
    }
    const ets_Float3DVec& position = graphA.position(index);
    const double weight = weightsA.indexedToDouble(i);
    x += weight * position.x;
    y += weight * position.y;
    z += weight * position.z;
  }
  return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)};
}

}  // namespace

void vop_InsertNodesGraphOp::process(egp_SpatialGraph& graphA) const {
  for (const auto& [key, weights] : nodeParam) {
    const int32 id = nodeId(key);
    // Comes before the node is moved, so its weights may include its own old place.
    const ets_Float3DVec position =
        weightedSum(graphA, weights.object<ebs_ObjectISet>());
    const int32 index = graphA.nodeIndex(id);
    if (index < 0) {
      graphA.addNode(id, position);
    } else {
      graphA.setPosition(index, position);
    }
  }
}

FACE_NAMESPACE_END
