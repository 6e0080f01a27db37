/*
 * Compares and aligns two graphs through the nodes whose ids both have. egp_CommonNodes finds two
 * parallel lists of indices; the functions on graphs gather clusters by them, so that entry i of
 * both clusters is the same node, and hand these to a fit, a smooth map or the similarity.
 * egp_transformMat() instead takes plain positions, paired by index, and solves a least squares
 * fit about their centres.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Map, typename Cluster>
void fitMap(Map& mapA, const Cluster& srcA, const Cluster& dstA,
            ets_AltType altTypeA, ege_RBFType rbfTypeA) {
  mapA.setType(rbfTypeA);
  mapA.setAltType(altTypeA);
  mapA.setSrcCluster(srcA, true);
  mapA.setDstCluster(dstA, true);
  // Comes last, since the fit needs the types and both clusters.
  mapA.init();
}

ege_Cluster3D centered(const ets_Float3DVecArr& positionsA) {
  ege_Cluster3D cluster;
  for (const ets_Float3DVec& position : positionsA) cluster.add(position);
  // With both centres at the origin, a matrix alone can relate two clusters, without a
  // translation.
  cluster.translate(-cluster.center());
  return cluster;
}

// Adds the third row: at right angles to the others, and as long.
void completeRow(ets_Float3DMat& matA) {
  const ets_Float3DVec a = matA.row(0);
  const ets_Float3DVec b = matA.row(1);
  // The cross product gives the direction, the root mean square of both row lengths gives the
  // length: (2, 0, 0) and (0, 2, 0) are completed by (0, 0, 2).
  const ets_Float3DVec third =
      a.cross(b).normalized() *
      static_cast<float>(std::sqrt((a.norm2() + b.norm2()) / 2));
  matA.m[2][0] = third.x;
  matA.m[2][1] = third.y;
  matA.m[2][2] = third.z;
}

}  // namespace

egp_CommonNodes::egp_CommonNodes(const egp_RawGraph& graph1A,
                                 const egp_RawGraph& graph2A) {
  ebs_IntArr ids;
  ebs_IntArr common;
  ids.intersect(graph1A.nodeIds(), graph2A.nodeIds());
  for (const int32 id : ids) {
    // Negative ids do not pair nodes, even where both graphs have them.
    if (id >= 0) common.append(id);
  }
  // Both lookups use the same ids, which keeps the lists parallel. Ids 5, -1, 8 and ids 8, 5 have
  // 5 and 8 in common, so indices1 is 0, 2 and indices2 is 1, 0.
  indices1 = graph1A.nodeIndices(common);
  indices2 = graph2A.nodeIndices(common);
}

void egp_requireCommonNode(const egp_SpatialGraph& faceA,
                           const egp_SpatialGraph& referenceA,
                           const char* signatureA) {
  if (faceA.nodeCount() == 0) return;
  if (egp_CommonNodes(faceA, referenceA).indices1.size() > 0) return;
  // The signature starts the message, so that the error names the caller and not this helper.
  throw ert_Error("%s:\nthe face has no node of the reference graph",
                  signatureA);
}

ets_Float2DAlt egp_alt(const egp_SpatialGraph& graph1A,
                       const egp_SpatialGraph& graph2A, ets_AltType altTypeA) {
  const egp_CommonNodes common(graph1A, graph2A);
  return graph1A.cluster2D(common.indices1)
      .alt(graph2A.cluster2D(common.indices2), altTypeA);
}

ets_Float3DAlt egp_alt3D(const egp_SpatialGraph& graph1A,
                         const egp_SpatialGraph& graph2A,
                         ets_AltType altTypeA) {
  const egp_CommonNodes common(graph1A, graph2A);
  return graph1A.cluster3D(common.indices1)
      .alt(graph2A.cluster3D(common.indices2), altTypeA);
}

ets_Float3DAlt egp_rigidAlt(const egp_SpatialGraph& graph1A,
                            const egp_SpatialGraph& graph2A) {
  const egp_CommonNodes common(graph1A, graph2A);
  // Depths of the second graph are not used, so they need not be known.
  return ege_rigidAlt(graph1A.cluster3D(common.indices1),
                      graph2A.cluster2D(common.indices2));
}

void egp_rbfMap(const egp_SpatialGraph& graph1A,
                const egp_SpatialGraph& graph2A, ege_RBFMap2D& mapA,
                ets_AltType altTypeA, ege_RBFType rbfTypeA) {
  const egp_CommonNodes common(graph1A, graph2A);
  fitMap(mapA, graph1A.cluster2D(common.indices1),
         graph2A.cluster2D(common.indices2), altTypeA, rbfTypeA);
}

ege_RBFMap2D egp_rbfMap(const egp_SpatialGraph& graph1A,
                        const egp_SpatialGraph& graph2A, ets_AltType altTypeA,
                        ege_RBFType rbfTypeA) {
  ege_RBFMap2D map;
  egp_rbfMap(graph1A, graph2A, map, altTypeA, rbfTypeA);
  return map;
}

void egp_rbfMap3D(const egp_SpatialGraph& graph1A,
                  const egp_SpatialGraph& graph2A, ege_RBFMap3D& mapA,
                  ets_AltType altTypeA, ege_RBFType rbfTypeA) {
  const egp_CommonNodes common(graph1A, graph2A);
  fitMap(mapA, graph1A.cluster3D(common.indices1),
         graph2A.cluster3D(common.indices2), altTypeA, rbfTypeA);
}

float egp_sim(const egp_SpatialGraph& graph1A,
              const egp_SpatialGraph& graph2A) {
  const egp_CommonNodes common(graph1A, graph2A);
  const ege_Cluster2D cluster1 = graph1A.cluster2D(common.indices1);
  const ege_Cluster2D cluster2 = graph2A.cluster2D(common.indices2);
  // The smaller extent is the yardstick, so swapping the graphs does not change which size counts.
  const float radius = std::min(cluster1.rmsRadius(), cluster2.rmsRadius());
  // Fewer than two distinct places have no extent to measure by. Leaving here also avoids dividing
  // by the size of an empty cluster below.
  if (radius < 1e-10) return 0;
  float sum = 0;
  for (int32 i = 0; i < cluster1.size(); ++i) {
    sum += (cluster1[i] - cluster2[i]).norm2();
  }
  // The root mean square distance is set against the radius: radius 30 and distance 10 give 30 /
  // 40 = 0.75. The result falls towards 0 with distance but does not get negative.
  return radius / (radius + std::sqrt(sum / cluster1.size()));
}

void egp_transformMat(ets_Float3DMat& matA, const ets_Float3DVecArr& srcPosA,
                      const ets_Float3DVecArr& dstPosA, bool completeA) {
  if (srcPosA.size() != dstPosA.size()) {
    throw ert_Error("egp_transformMat(): position arrays have different size");
  }
  const ege_Cluster3D src = centered(srcPosA);
  const ege_Cluster3D dst = centered(dstPosA);
  // The inverse below needs positions that spread in three directions, so at least four of them:
  // three always share a plane.
  const ets_Float3DMat products = ege_productSum(src, src);
  // Of a plane, noise would tell what the matrix does across it.
  if (ege_isShallow(products)) {
    matA = ets_Float3DMat();
    return;
  }
  // Least squares: the sum of the products of target and source, times the inverse of the sum of
  // the products of the source with itself.
  matA = ege_productSum(dst, src) * products.inverted();
  // Targets without depth, all with z = 0, make the third row vanish. Only then is it filled in; a
  // row that was fitted from real depths is kept.
  const ets_Float3DVec third = matA.row(2);
  const bool isFlat = std::abs(third.x) < 1e-20f &&
                      std::abs(third.y) < 1e-20f && std::abs(third.z) < 1e-20f;
  if (completeA && isFlat) completeRow(matA);
}

FACE_NAMESPACE_END
