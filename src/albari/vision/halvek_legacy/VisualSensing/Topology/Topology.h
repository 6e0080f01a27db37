#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGY_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGY_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

// The shape of faces in space: where the nodes are on average, and how much the
// way from each node to each other one may differ from that.
//
// A shape is x, y and z of all nodes, one after the other. Its energy is 0 for
// the average, wherever that is, and rises with the square of all differences.
class vtp_Topology : public ebs_TmplRecord<vtp_Topology> {
 public:
  FACE_CLASS_ID(vtp_Topology)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id arr =   ", selfA.idArr);
    visitA("pos vec =  ", selfA.posVec);
    visitA("prec vec = ", selfA.precVec);
  }
  // Raises unless the lengths fit.
  esm_InStream& read(esm_InStream& inA) override;

  int32 size() const { return idArr.size(); }

  // Turn and scale it about the origin.
  void transform(const ets_Float3DMat& matA);
  // To the distance that is wanted between two nodes. Raises if there is no
  // such distance.
  void scale(const vde_RefDistance& refDistanceA);

  // The energy of a shape is (shape - average) * matrix * (shape - average).
  // The vector is matrix * average.
  void precisionMatrix(ets_FloatMat& matA) const;
  void precisionVector(ets_FloatVec& vecA) const;
  // The same as if differences counted alike in all directions, so that each
  // coordinate can be solved by itself.
  void isotropicMatrix(ets_FloatMat& matA) const;
  void isotropicVectors(ets_FloatVec& xVecA, ets_FloatVec& yVecA,
                        ets_FloatVec& zVecA) const;
  // The energy. Raises for another number of nodes.
  float error(const ets_FloatVec& shapeA) const;

  // The average, or another shape, as a graph.
  egp_SpatialGraph graph() const { return graph(posVec); }
  egp_SpatialGraph graph(const ets_FloatVec& shapeA) const;

  ebs_IntArr idArr;
  ets_FloatVec posVec;  // The average.
  // Inverse covariances of node i - node j for i = 1.. and j = 0..i - 1: the
  // upper triangle of each matrix, row by row.
  ets_FloatVec precVec;

 private:
  // Calls functionA( i, j, precision ).
  template <typename Function>
  void forPairs(const Function& functionA) const;
  ets_Float3DVec position(int32 indexA) const {
    return positionOf(posVec, indexA);
  }
  static ets_Float3DVec positionOf(const ets_FloatVec& shapeA, int32 indexA) {
    const float* const p = shapeA.data + 3 * indexA;
    return {p[0], p[1], p[2]};
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGY_H_
