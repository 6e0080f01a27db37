/*
 * Smooths a face by its pose. process() fits the centered reference graph to the face, breaks the
 * fit into place, logarithm of the scale and angles, runs each number through its own scalar
 * filter and moves the reference graph by the result, so what comes out has the shape of the
 * reference. predict() does the last step with what the filters foresee and leaves the state
 * alone. The two classes differ in poseOf() and altOf(), which have to undo each other: one turns
 * in space, the other only in the image.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/PoseFilter.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/Range.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScalarFilter.h"

FACE_NAMESPACE_BEGIN

namespace {

// Before it come x, y and the logarithm of the scale, in both classes. Only angles start again
// after a full turn.
constexpr int32 kFirstAngle = 3;  // Of a pose.

// Whether a fit turns and scales, and neither flattens nor mirrors: then no
// matrix with elements of that size has a larger determinant.
bool isTurn(const ets_Float3DMat& matA) {
  // For a turn scaled by 2 the squares sum to 12, so the bound is 0.5 * 4^1.5 = 4, and the
  // determinant 8 passes. Flattening brings it near 0 and mirroring makes it negative, so both
  // fail.
  const double squares =
      matA.row(0).norm2() + matA.row(1).norm2() + matA.row(2).norm2();
  return matA.det() > 0.5 * std::pow(squares / 3, 1.5);
}

// What takes the reference closest to a face. Landmarks that are few or lie in
// one plane, as detectors give that know no depth, only tell what the image
// shows of them.
ets_Float3DAlt fitInSpace(const egp_SpatialGraph& refGraphA,
                          const egp_SpatialGraph& graphA) {
  // Three nodes always lie in one plane, so a fit in space needs at least four in common.
  if (egp_CommonNodes(refGraphA, graphA).indices1.size() > 3) {
    const ets_Float3DAlt inSpace = egp_alt3D(refGraphA, graphA, ets_RIGID);
    if (isTurn(inSpace.mat)) return inSpace;
  }
  return egp_rigidAlt(refGraphA, graphA);
}

}  // namespace

template <typename Self, int32 kNumbers>
egp_SpatialGraph vtr_TmplPoseFilter<Self, kNumbers>::centeredRefGraph(
    const char* signatureA) const {
  if (!refGraph.ptr) {
    throw ert_Error("float %s::%s:\nreference graph missing",
                    Self::staticClassId().name, signatureA);
  }
  egp_SpatialGraph graph = refGraph.object<egp_SpatialGraph>();
  // With the center at the origin, the vector of a fit is the place of the face alone. Otherwise
  // each turn or change of size would also disturb the filters of x and y.
  graph.translate(-graph.center());
  return graph;
}

template <typename Self, int32 kNumbers>
float vtr_TmplPoseFilter<Self, kNumbers>::process(
    float confidenceA, double timeStampA, const egp_SpatialGraph& inGraphA,
    egp_SpatialGraph& outGraphA) {
  egp_SpatialGraph graph = centeredRefGraph(
      "process( float confidenceA, double timeStampA, const egp_SpatialGraph& "
      "inGraphA, egp_SpatialGraph& outGraphA ) const");
  Pose pose = poseOf(graph, inGraphA);
  // The weight grows as the confidence falls: a smoothness of 2 gives 2 at confidence 1 and 4 at
  // 0.5. From 0 down the plain smoothness is used, which avoids dividing by 0.
  const float weight = confidenceA > 0 ? smoothness / confidenceA : smoothness;
  for (int32 i = 0; i < kNumbers; ++i) {
    // A number without a filter passes as it was measured.
    if (!filtersE[i].ptr) continue;
    auto& filter = filtersE[i].template object<vtr_ScalarFilter>();
    if (!stateE.isSet) {
      // With no last pose, the filters must forget what they may hold from before, and there is no
      // angle to compare with.
      filter.reset();
    } else if (i >= kFirstAngle) {
      // The short way from the last one.
      const float turn = pose.numbers[i] - stateE.pose.numbers[i];
      // If a full turn is 360, going from 170 to -175 is a turn of -345, which rounds to -1, so
      // -175 becomes 185. Without this the filter would swing the face all the way round.
      pose.numbers[i] -= Self::kFullTurn * std::round(turn / Self::kFullTurn);
    }
    pose.numbers[i] = filter.process(timeStampA, pose.numbers[i], weight);
  }
  // Stored only after the loop, which still needs the last pose. It is the filtered one, and its
  // angles may exceed a full turn.
  stateE.isSet = true;
  stateE.confidence = confidenceA;
  stateE.pose = pose;
  graph.map(altOf(pose));
  // Written last, so both graphs of the caller may be the same object.
  outGraphA = graph;
  return confidenceA;
}

template <typename Self, int32 kNumbers>
float vtr_TmplPoseFilter<Self, kNumbers>::predict(
    double timeA, egp_SpatialGraph& outGraphA) const {
  outGraphA = centeredRefGraph(
      "predict( double timeA, egp_SpatialGraph& outGraphA ) const");
  // The caller then has the reference graph about the origin, with no confidence.
  if (!stateE.isSet) return 0;
  Pose pose = stateE.pose;
  for (int32 i = 0; i < kNumbers; ++i) {
    // Without a filter, the number of the last frame stands.
    if (!filtersE[i].ptr) continue;
    pose.numbers[i] =
        filtersE[i].template object<vtr_ScalarFilter>().predict(timeA);
  }
  outGraphA.map(altOf(pose));
  return stateE.confidence;
}

// The members are defined here and not in the header, so other files can only link to them if both
// classes are instantiated here.
template class vtr_TmplPoseFilter<vtr_RigidFilter, 6>;
template class vtr_TmplPoseFilter<vtr_RigidPlanarFilter, 4>;

esm_InStream& vtr_RigidFilter::read(esm_InStream& inA) {
  vtr_Filter::read(inA);
  vtr_readFields(*this, inA);
  return inA;
}

vtr_RigidFilter::Pose vtr_RigidFilter::poseOf(
    const egp_SpatialGraph& refGraphA, const egp_SpatialGraph& graphA) const {
  // The depth of the place is not kept: altOf() puts 0 there.
  const ets_Float3DAlt alt = fitInSpace(refGraphA, graphA);
  const ets_Float3DVec angles = vde_poseVec(alt.mat, vde_EULER_ZXY);
  // Not quite the third root, as trained filters expect.
  const float scale = std::pow(alt.mat.det(), 0.333f);
  // As a logarithm, doubling and halving are equal steps of 0.69 up and down, and exp() in altOf()
  // gives a positive scale whatever the filter returns.
  return {
      {alt.vec.x, alt.vec.y, std::log(scale), angles.x, angles.y, angles.z}};
}

ets_Float3DAlt vtr_RigidFilter::altOf(const Pose& poseA) const {
  const float* const p = poseA.numbers;
  return {{p[0], p[1], 0},
          vde_poseMat({p[3], p[4], p[5]}, vde_EULER_ZXY) * std::exp(p[2])};
}

vtr_RigidPlanarFilter::Pose vtr_RigidPlanarFilter::poseOf(
    const egp_SpatialGraph& refGraphA, const egp_SpatialGraph& graphA) const {
  // In the plane the determinant is the square of the scale, hence the root: 9 means a scale of 3.
  // The scale cancels out in atan2(), which gives radians.
  const ets_Float2DAlt alt = egp_alt(refGraphA, graphA, ets_RIGID);
  return {{alt.vec.x, alt.vec.y, std::log(std::sqrt(alt.mat.det())),
           std::atan2(alt.mat.m[1][0], alt.mat.m[0][0])}};
}

ets_Float3DAlt vtr_RigidPlanarFilter::altOf(const Pose& poseA) const {
  const float* const p = poseA.numbers;
  return {{p[0], p[1], 0}, ets_Float3DMat().rotationZ(p[3]) * std::exp(p[2])};
}

FACE_NAMESPACE_END
