#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHPAIR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHPAIR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Two graphs of the same face, or of two faces. They are compared by the nodes
// whose ids both have, whatever groups these are in.

// Indices of the nodes that belong together, in the order of the first graph.
struct egp_CommonNodes {
  egp_CommonNodes(const egp_RawGraph& graph1A, const egp_RawGraph& graph2A);

  ebs_IntArr indices1;
  ebs_IntArr indices2;
};

// Throws if a face only has nodes that the reference graph lacks: these do not
// tell where it is, and maps between the two would take it to the corner of the
// image. Faces without any nodes lie like the reference.
void egp_requireCommonNode(const egp_SpatialGraph& faceA,
                           const egp_SpatialGraph& referenceA,
                           const char* signatureA);

// The map of a kind that takes the first graph closest to the second: in the
// image, or in space.
ets_Float2DAlt egp_alt(const egp_SpatialGraph& graph1A,
                       const egp_SpatialGraph& graph2A, ets_AltType altTypeA);
ets_Float3DAlt egp_alt3D(const egp_SpatialGraph& graph1A,
                         const egp_SpatialGraph& graph2A, ets_AltType altTypeA);
// Of the first in space to the second in the image. See ege_rigidAlt.
ets_Float3DAlt egp_rigidAlt(const egp_SpatialGraph& graph1A,
                            const egp_SpatialGraph& graph2A);

// The smooth map that takes each node of the first graph to that of the second.
void egp_rbfMap(const egp_SpatialGraph& graph1A,
                const egp_SpatialGraph& graph2A, ege_RBFMap2D& mapA,
                ets_AltType altTypeA, ege_RBFType rbfTypeA);
ege_RBFMap2D egp_rbfMap(const egp_SpatialGraph& graph1A,
                        const egp_SpatialGraph& graph2A, ets_AltType altTypeA,
                        ege_RBFType rbfTypeA);
void egp_rbfMap3D(const egp_SpatialGraph& graph1A,
                  const egp_SpatialGraph& graph2A, ege_RBFMap3D& mapA,
                  ets_AltType altTypeA, ege_RBFType rbfTypeA);

// How close two graphs are in the image, as they lie, for their size: 1 when
// they are the same, 0 when they have fewer than two common places.
float egp_sim(const egp_SpatialGraph& graph1A, const egp_SpatialGraph& graph2A);

// The matrix that takes one set of positions closest to another, each about its
// centre. If asked to, completes what maps to a plane to a turn in space with a
// scale. Positions of one plane give the zero matrix.
void egp_transformMat(ets_Float3DMat& matA, const ets_Float3DVecArr& srcPosA,
                      const ets_Float3DVecArr& dstPosA, bool completeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_GRAPHPAIR_H_
