#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

namespace {

// Where a place was and where it is now, each from the centre of all places.
struct Pair {
  ets_Float2DVec from;
  ets_Float2DVec to;
};

// The least squares map: for two pairs a turn with a scale, for more any linear
// one.
ets_Double2DMat fittedMat(const std::vector<Pair>& pairsA) {
  // Sums of products; the second letter of the last four is of the new place.
  double xx = 0, yy = 0, xy = 0, xX = 0, yX = 0, xY = 0, yY = 0;
  for (const Pair& pair : pairsA) {
    const ets_Double2DVec from = pair.from;
    const ets_Double2DVec to = pair.to;
    xx += from.x * from.x;
    yy += from.y * from.y;
    xy += from.x * from.y;
    xX += from.x * to.x;
    yX += from.y * to.x;
    xY += from.x * to.y;
    yY += from.y * to.y;
  }
  const bool isTurn = pairsA.size() == 2;
  const double spread = xx + yy;
  if (isTurn ? !(spread > 1e-30) : ege_isFlat(ets_Float2DMat(xx, xy, xy, yy))) {
    throw ert_Error("egp_SpatialGraph::warpSimilar(): refGraph is degenerate");
  }
  if (isTurn) {
    const double cos = (xX + yY) / spread;
    const double sin = (xY - yX) / spread;
    return {cos, -sin, sin, cos};
  }
  const double det = xx * yy - xy * xy;
  return {(yy * xX - xy * yX) / det, (xx * yX - xy * xX) / det,
          (yy * xY - xy * yY) / det, (xx * yY - xy * xY) / det};
}

}  // namespace

egp_SpatialGraph& egp_SpatialGraph::warpSimilarXY(
    const egp_SpatialGraph& srcA, const egp_SpatialGraph& refGraphA,
    const egp_SpatialGraph& warpedRefGraphA, ebs_BitField groupsA) {
  if (refGraphA.nodeCount() != warpedRefGraphA.nodeCount()) {
    throw ert_Error(
        "egp_SpatialGraph::warpSimilarXY(): refGraph and warpedRefGraph have "
        "different topologies");
  }
  const ebs_IntArr indices = refGraphA.nodeIndices(groupsA);
  const ege_Cluster2D from = refGraphA.cluster2D(indices);
  const ege_Cluster2D to = warpedRefGraphA.cluster2D(indices);
  const ets_Float2DVec fromCenter = from.center();
  const ets_Float2DVec toCenter = to.center();
  *this = srcA;
  if (from.size() == 0) return *this;
  if (from.size() == 1) return translate(toCenter - fromCenter);

  std::vector<Pair> pairs;
  for (int32 i = 0; i < from.size(); ++i) {
    pairs.push_back({from[i] - fromCenter, to[i] - toCenter});
  }
  const ets_Double2DMat mat = fittedMat(pairs);
  // What the map misses at each place is added around it, less with distance.
  for (int32 i = 0; i < nodeCount(); ++i) {
    const ets_Float2DVec place = ets_Float2DVec(position(i)) - fromCenter;
    ets_Double2DVec missed;
    double weights = 0;
    for (const Pair& pair : pairs) {
      const double weight = 1 / std::max((place - pair.from).norm(), 1e-10);
      const ets_Double2DVec gap =
          ets_Double2DVec(pair.to) + (mat * pair.from) * -1;
      missed += gap * weight;
      weights += weight;
    }
    const ets_Double2DVec moved =
        mat * place + toCenter + missed * (1 / weights);
    position(i) = ets_Float2DVec(moved);
  }
  return *this;
}

FACE_NAMESPACE_END
