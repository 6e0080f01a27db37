// How spatial graphs are moved.
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Puts the selected nodes of srcA into this graph, moved, and the others as
// they are, unless this graph keeps its own. Returns whether all were moved.
template <typename Move>
bool egp_SpatialGraph::moveNodes(const egp_SpatialGraph& srcA,
                                 ebs_BitField groupsA, const Move& move,
                                 bool keepsOthersA) {
  // Nodes are paired by index and not by id, so the counts must agree.
  if (srcA.nodeCount() != nodeCount()) {
    throw ert_RangeError(
        "egp_SpatialGraph: '%i' nodes cannot take the positions of '%i'",
        nodeCount(), srcA.nodeCount());
  }
  // Stays true for a graph without nodes, so callers still update principalMat then.
  bool allMoved = true;
  for (int32 i = 0; i < nodeCount(); ++i) {
    // The groups of this graph's nodes decide, not those of srcA.
    if (node(i).isIn(groupsA)) {
      // srcA may be this graph. That works because each new place depends only on the old place of
      // the same node, which is read before it is written.
      position(i) = move(ets_Float3DVec(srcA.position(i)));
      continue;
    }
    allMoved = false;
    if (!keepsOthersA) position(i) = srcA.position(i);
  }
  return allMoved;
}

// The columns are directions, so translations are left out.
template <typename Map>
void egp_SpatialGraph::mapPrincipalMat(const Map& map) {
  // What the map makes of the origin is its shift. A map that doubles and adds 5 takes 1 to 7 and
  // 0 to 5, so the direction becomes 7 - 5 = 2.
  const ets_Float3DVec origin = map(ets_Float3DVec());
  for (int32 i = 0; i < 3; ++i) {
    const ets_Float3DVec column = map(principalMat.column(i)) - origin;
    principalMat.m[0][i] = column.x;
    principalMat.m[1][i] = column.y;
    principalMat.m[2][i] = column.z;
  }
}

egp_SpatialGraph& egp_SpatialGraph::translate(const ets_Float3DVec& offsetA,
                                              ebs_BitField groupsA) {
  const ets_Float3DVec offset = offsetA;  // May be one of the positions.
  // The result is not needed: a shift leaves directions as they are, so principalMat stays.
  moveNodes(*this, groupsA,
            [&](const ets_Float3DVec& position) { return position + offset; });
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::scale(float factorA,
                                          const ets_Float3DVec& centerA,
                                          const egp_SpatialGraph& srcA,
                                          ebs_BitField groupsA) {
  // Goes through transform(), so that principalMat is scaled along if all nodes move.
  return transform(ets_Float3DMat().setIdentity() * factorA, centerA, srcA,
                   groupsA);
}

egp_SpatialGraph& egp_SpatialGraph::transform(const ets_Float3DMat& matA,
                                              const ets_Float3DVec& centerA,
                                              const egp_SpatialGraph& srcA,
                                              ebs_BitField groupsA) {
  // A copy, as centerA may be one of the positions that are overwritten below.
  const ets_Float3DVec center = centerA;
  const bool allMoved =
      moveNodes(srcA, groupsA, [&](const ets_Float3DVec& position) {
        // The centre stays in place: with a centre of 10 and a scale of 2, 12 goes to 10 + 2 * 2 =
        // 14.
        return center + matA.mapVec(position - center);
      });
  // One matrix describes the whole face, so it changes only if every node moved. Otherwise this
  // graph keeps its own, not that of srcA.
  if (allMoved) principalMat = matA * srcA.principalMat;
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::rotate(double angleA,
                                           const ets_Float3DVec& centerA,
                                           const egp_SpatialGraph& srcA,
                                           ebs_BitField groupsA) {
  // Copied as in transform(), and in double precision, so that a small turn about a distant centre
  // loses fewer digits.
  const ets_Double3DVec center = centerA;
  const double sin = std::sin(angleA);
  const double cos = std::cos(angleA);
  const auto turn = [&](const ets_Float3DVec& position) {
    const double dx = position.x - center.x;
    const double dy = position.y - center.y;
    // A quarter turn about the origin takes (1, 0) to (0, 1), which is clockwise where y points
    // down. Depths stay as they are in srcA.
    return ets_Float3DVec(static_cast<float>(center.x + cos * dx - sin * dy),
                          static_cast<float>(center.y + sin * dx + cos * dy),
                          position.z);
  };
  // Unlike in transform(), nodes outside the groups keep the places they have in this graph and do
  // not take those of srcA.
  if (moveNodes(srcA, groupsA, turn, /*keepsOthersA=*/true)) {
    principalMat = ets_Float3DMat().rotationZ(static_cast<float>(angleA)) *
                   srcA.principalMat;
  }
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::map(const ets_Float3DAlt& altA,
                                        const egp_SpatialGraph& srcA,
                                        ebs_BitField groupsA) {
  // transform() and rotate() need equal node counts from the start; here srcA is copied first
  // where the graphs differ, so it may have other nodes.
  if (!equalsRaw(srcA)) *this = srcA;
  const bool allMoved = moveNodes(
      srcA, groupsA,
      [&](const ets_Float3DVec& position) { return altA.mapVec(position); });
  // Only the matrix applies to directions; the translation of altA is left out.
  if (allMoved) principalMat = altA.mat * srcA.principalMat;
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::map(const ets_VectorMap3D& mapA,
                                        ebs_BitField groupsA) {
  const auto move = [&](const ets_Float3DVec& vec) { return mapA.map(vec); };
  // A general map has no matrix to multiply by, so the columns are sent through it one by one.
  if (moveNodes(*this, groupsA, move)) mapPrincipalMat(move);
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::mapXY(const ets_VectorMap2D& mapA,
                                          ebs_BitField groupsA) {
  const auto move = [&](const ets_Float3DVec& vec) {
    // The way through two coordinates sets z to 0, so moved nodes lose their depth.
    return ets_Float3DVec(mapA.map(ets_Float2DVec(vec)));
  };
  const auto moveColumn = [&](const ets_Float3DVec& vec) {
    // Puts back the z that move() drops, or the third direction would vanish: (0, 0, 1) stays (0,
    // 0, 1) once the shift is taken off.
    return move(vec) + ets_Float3DVec(0, 0, vec.z);
  };
  if (moveNodes(*this, groupsA, move)) mapPrincipalMat(moveColumn);
  return *this;
}

egp_SpatialGraph& egp_SpatialGraph::rescale(const egp_SpatialGraph& srcA,
                                            const ets_IntRect& sectionA,
                                            int32 widthA, int32 heightA) {
  if (!equalsRaw(srcA)) *this = srcA;
  // Needed where no copy was made above. The matrix is taken as it is, without the scale that the
  // nodes get.
  principalMat = srcA.principalMat;
  // The section must not be empty, since its size is the divisor. The cast keeps fractions: 100
  // pixels for a section of 200 give 0.5.
  const float scaleX = static_cast<float>(widthA) / sectionA.width();
  const float scaleY = static_cast<float>(heightA) / sectionA.height();
  // Depth has no side of the section to go by, so it takes the mean: 0.5 and 1.5 give 1.
  const float scaleZ = (scaleX + scaleY) / 2;
  const ets_Float2DVec corner = sectionA.vecMin;
  // The corner of the section becomes the origin: with a corner at x = 40 and a scale of 0.5, 100
  // goes to 30. Depths are scaled but not shifted.
  moveNodes(srcA, egp_ALL_GROUPS, [&](const ets_Float3DVec& position) {
    return ets_Float3DVec(scaleX * (position.x - corner.x),
                          scaleY * (position.y - corner.y),
                          scaleZ * position.z);
  });
  return *this;
}

FACE_NAMESPACE_END
