/*
 * Finds the turn and scale that lay a reference graph over the graph of an image, and stores them
 * as that graph's principalMat; its nodes stay where they are. inProcess pairs the nodes by id in
 * landmarksOf, and forPoses derives two poses from each usable triangle. deviation rates each pose
 * over the landmarks to be evaluated. With a positive maxDeviation the good poses are averaged,
 * otherwise the best one wins. If none is left, fittedMat uses all landmarks at once.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PoseEst.h"

#include <unistd.h>

#include <cmath>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] = "void epi_PoseEst::inProcess() const";
constexpr double kTiny = 1e-20;
constexpr double kRoundingError = 1e-12;  // Of squared lengths.

// The rotation that lays two edges into the plane, the first one along x.
ets_Float3DMat frontalMat(const ets_Float3DVec& edge1A,
                          const ets_Float3DVec& edge2A) {
  // The squared cross product is the squared lengths times the squared sine, so the limit is a
  // sine of about 1e-6 at any size. Being "<=", it also catches an edge of length zero.
  if (edge1A.cross(edge2A).norm2() <=
      kRoundingError * edge1A.norm2() * edge2A.norm2()) {
    throw ert_Error(
        "epi_PosEstCnv::computeFrontalMatrix( ets_Float3DMat&, const "
        "ets_Float3DVec&, const ets_Float3DVec& ): cannot compute "
        "transformation into image plane because vectors are colinear");
  }
  const ets_Float3DVec x = edge1A.normalized();
  // Takes away the part along x, which leaves y at a right angle to it. With x, y and z as rows,
  // both edges get a depth of 0.
  ets_Float3DVec y = edge2A - x * x.dotPrd(edge2A);
  y.normalize();
  const ets_Float3DVec z = x.cross(y);
  return {x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z};
}

// A turn in space, times a scale, whose upper left part is the given matrix.
// The mirror image of its depth fits as well.
ets_Float3DMat lifted(const ets_Float2DMat& matA) {
  // Looks for depths z1 and z2 that make the columns (a, c, z1) and (b, d, z2) equally long and
  // perpendicular. That means z1 * z1 - z2 * z2 = s and z1 * z2 = -k, which has h = z1 * z1 as its
  // solution.
  const float a = matA.m[0][0], b = matA.m[0][1];
  const float c = matA.m[1][0], d = matA.m[1][1];
  const float s = d * d + b * b - a * a - c * c;
  const float k = a * b + c * d;
  const double h = 0.5 * (std::sqrt(double{s} * s + 4.0 * (double{k} * k)) + s);
  // Rounding can push h just below zero, where the root would not be a number.
  const float z1 = h < 0 ? 0 : static_cast<float>(std::sqrt(h));
  // If z1 is 0, so is k, and z2 follows from s alone. For a = 1, b = c = 0 and d = 0.5, s is -0.75
  // and z2 is 0.866: the second column is 1 long again, tipped out of the image by 60 degrees.
  const float z2 = std::abs(z1) >= kTiny ? -k / z1 : s > 0 ? 0 : std::sqrt(-s);
  const float scale = std::sqrt(a * a + c * c + z1 * z1);
  // All points fall together. The caller knows the zero matrix by its determinant.
  if (scale == 0) return {};
  // The third column is the cross product of the other two, divided by their length to be as long
  // as they are.
  return {a,  b,  (z2 * c - z1 * d) / scale, c, d, (z1 * b - z2 * a) / scale,
          z1, z2, (a * d - b * c) / scale};
}

ets_Float3DMat mirrored(ets_Float3DMat matA) {
  // Changes the sign of depth before and after the turn. It remains a rotation, and points at
  // depth 0 keep their x and y.
  for (const auto& [row, column] : {std::pair(0, 2), {1, 2}, {2, 0}, {2, 1}}) {
    matA.m[row][column] = -matA.m[row][column];
  }
  return matA;
}

// The same angle, at most half a turn from the other one.
float nextTo(float angleA, float otherA) {
  constexpr float kTurn = static_cast<float>(2 * M_PI);
  // For -3.1 next to 3.1 the quotient is about -0.99 and rounds to -1, so the result is -3.1 +
  // 6.283 = 3.183.
  return angleA - kTurn * std::round((angleA - otherA) / kTurn);
}

// Yaw, pitch and roll in radians, and the size.
struct Pose {
  // Takes apart what mat() puts together: roll about x first, then pitch about y, then yaw about
  // z, times the scale. The scale is read off the first column, so the matrix must scale all
  // directions alike.
  explicit Pose(const ets_Float3DMat& matA)
      : scale(static_cast<float>(matA.column(0).norm())) {
    ets_Float3DMat turn = matA;
    turn.normalizeColumns();
    const auto& m = turn.m;
    // With pitch at a right angle, yaw and roll turn about the same axis and cannot be told apart.
    // Yaw stays 0 and roll takes all of it.
    if (std::abs(m[2][1]) < kTiny && std::abs(m[2][2]) < kTiny) {
      pitch = static_cast<float>(M_PI / 2);
      roll = std::atan2(m[0][1], m[1][1]);
      return;
    }
    yaw = std::atan2(m[1][0], m[0][0]);
    pitch = static_cast<float>(std::atan2(
        -double{m[2][0]},
        std::sqrt(double{m[1][0]} * m[1][0] + double{m[0][0]} * m[0][0])));
    roll = std::atan2(m[2][1], m[2][2]);
  }
  Pose() = default;

  // Used both to sum up weighted poses and, with 1 / weights, to turn the sum into the mean.
  // Angles must be brought close together with nextTo before.
  void add(const Pose& poseA, float weightA) {
    scale += weightA * poseA.scale;
    yaw += weightA * poseA.yaw;
    pitch += weightA * poseA.pitch;
    roll += weightA * poseA.roll;
  }
  ets_Float3DMat mat() const {
    const float cy = std::cos(yaw), sy = std::sin(yaw);
    const float cp = std::cos(pitch), sp = std::sin(pitch);
    const float cr = std::cos(roll), sr = std::sin(roll);
    return ets_Float3DMat(cy * cp, cy * sp * sr - sy * cr,
                          sy * sr + cy * sp * cr, sy * cp,
                          sy * sp * sr + cy * cr, sy * sp * cr - cy * sr, -sp,
                          cp * sr, cp * cr) *
           scale;
  }

  float scale = 0;
  float yaw = 0;
  float pitch = 0;
  float roll = 0;
};

// A node of the reference graph that is in the image, too.
struct Landmark {
  ets_Float3DVec model;
  ets_Float2DVec image;
  bool isSelected;
  bool isEvaluated;
};

// Of the reference graph's nodes, in their order. Null for those that are not
// in the image.
using Landmarks = std::vector<std::optional<Landmark>>;

Landmarks landmarksOf(const epi_PoseEst& moduleA,
                      const egp_SpatialGraph& referenceA,
                      const egp_SpatialGraph& graphA) {
  Landmarks landmarks(referenceA.nodeCount());
  for (int32 i = 0; i < referenceA.nodeCount(); ++i) {
    // Nodes are matched by id, as the two graphs may order them differently or lack some.
    const int32 index = graphA.nodeIndex(referenceA.node(i).id);
    if (index < 0) continue;
    const ebs_BitField group = graphA.node(index).groups;
    const bool isSelected = (group & moduleA.selectGroupMask).bits != 0;
    landmarks[i] =
        Landmark{referenceA.position(i), ets_Float2DVec(graphA.position(index)),
                 isSelected,
                 isSelected && (group & moduleA.evaluationGroupMask).bits != 0};
  }
  return landmarks;
}

// How far the landmarks are from where a pose puts them, if one of them is in
// its place.
float deviation(const ets_Float3DMat& poseA, const Landmark& anchorA,
                const Landmarks& landmarksA) {
  float sum = 0;
  int32 count = 0;
  for (const auto& landmark : landmarksA) {
    if (!landmark || !landmark->isEvaluated) continue;
    // Measured from the anchor, so no shift has to be estimated. Depth is dropped without any
    // perspective.
    const ets_Float2DVec expected =
        ets_Float2DVec(poseA.mapVec(landmark->model - anchorA.model)) +
        anchorA.image;
    sum += static_cast<float>((expected - landmark->image).norm2());
    ++count;
  }
  // The root of the mean square: distances of 3 and 4 give the root of 25 / 2, about 3.54. With
  // nothing to evaluate the result is so large that no pose is taken for it.
  return count == 0 ? std::numeric_limits<float>::max()
                    : std::sqrt(sum / static_cast<float>(count));
}

// Every pose that a triangle allows, with the landmark that stays in place.
template <typename Function>
void forPoses(const ets_Int3DVecArr& trianglesA, const Landmarks& landmarksA,
              const egp_SpatialGraph& referenceA, const Function& functionA) {
  for (const ets_Int3DVec& triangle : trianglesA) {
    for (const int32 node : {triangle.x, triangle.y, triangle.z}) {
      if (node < 0 || node >= referenceA.nodeCount()) {
        throw ert_Error("%s: triangle names node %i of a graph with %i nodes",
                        kFunction, node, referenceA.nodeCount());
      }
    }
    const ets_Float3DVec edge1 =
        referenceA.position(triangle.y) - referenceA.position(triangle.x);
    const ets_Float3DVec edge2 =
        referenceA.position(triangle.z) - referenceA.position(triangle.x);
    // Comes before the landmarks are looked at, so a triangle with its nodes on one line throws
    // even if the image lacks them.
    const ets_Float3DMat frontal = frontalMat(edge1, edge2);
    const auto& a = landmarksA[triangle.x];
    const auto& b = landmarksA[triangle.y];
    const auto& c = landmarksA[triangle.z];
    if (!a || !b || !c || !a->isSelected || !b->isSelected || !c->isSelected) {
      continue;
    }
    const ets_Float3DVec e1 = frontal.mapVec(edge1);
    const ets_Float3DVec e2 = frontal.mapVec(edge2);
    const ets_Float2DVec d1 = b->image - a->image;
    const ets_Float2DVec d2 = c->image - a->image;
    // The 2x2 matrix that takes the flat edges to those in the image. Edges (2, 0) and (0, 2) seen
    // as (2, 0) and (0, 1) give a diagonal of 1 and 0.5. The inverse exists because frontalMat has
    // refused colinear edges.
    const ets_Float3DMat turn =
        lifted(ets_Float2DMat(d1.x, d2.x, d1.y, d2.y) *
               ets_Float2DMat(e1.x, e2.x, e1.y, e2.y).inverted());
    if (turn.det() == 0) continue;  // All of it is seen in one point.
    functionA(turn * frontal, *a);
    // Both poses put the triangle's own nodes in the same places. Only landmarks outside its plane
    // can decide between them.
    functionA(mirrored(turn) * frontal, *a);
  }
}

// Without triangles: all landmarks together.
ets_Float3DMat fittedMat(const Landmarks& landmarksA,
                         const egp_SpatialGraph& referenceA,
                         const egp_SpatialGraph& graphA) {
  ets_Float3DVecArr model, image;
  for (const auto& landmark : landmarksA) {
    if (!landmark) continue;
    model.append(landmark->model);
    image.append(landmark->image);
  }
  ets_Float3DMat mat;
  // The masks do not matter here: every node found in the image takes part.
  egp_transformMat(mat, model, image, true);
  // Those of a plane, as two eyes are, still tell how they lie in the image.
  if (mat.det() == 0) mat = egp_rigidAlt(referenceA, graphA).mat;
  // The last resort, so that the caller never gets a matrix without an inverse.
  if (mat.det() == 0) mat.setIdentity();
  return mat;
}

}  // namespace

esm_InStream& epi_PoseEst::read(esm_InStream& inA) {
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const epi_FileFieldReader reader{{inA, version}, 200};
  forFields(*this, [&](const char* labelA, auto& fieldA) {
    const void* const field = &fieldA;
    // Older files have one more field before this one. It has to be read to reach the next label.
    if (field == &maxDeviation && version < 202) {
      float unused;
      ebs_readField(inA, "trafo threshold =", unused);
    }
    reader(labelA, fieldA);
  });
  return inA;
}

void epi_PoseEst::collectivate() {
  // Tested beforehand so that the error can name the file.
  if (!referenceGraph.frPtr.isAccessible(R_OK)) {
    throw ert_Error(
        "void epi_PoseEst::collectivate(): file '%s' not accessible",
        referenceGraph.frPtr.fileName().c_str());
  }
  referenceGraph.frPtr.collectivate();
}

void epi_PoseEst::free() {
  referenceGraph = ebs_ObjectFRef();
  triangles.free();
}

const egp_SpatialGraph& epi_PoseEst::reference() const {
  const ebs_Object* const object = epi_accessibleObject(referenceGraph);
  if (object == nullptr) {
    throw ert_Error(
        "%s: no reference graph specified, or file '%s' not accessible",
        kFunction, referenceGraph.frPtr.fileName().c_str());
  }
  const auto* const graph = ebs_cast<egp_SpatialGraph>(*object);
  if (graph == nullptr) {
    throw ert_Error(
        "%s: reference graph is RawGraph, cannot compute node transformation",
        kFunction);
  }
  return *graph;
}

void epi_PoseEst::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const egp_SpatialGraph& input = epi_inputGraph(carrier, inGraphId, kFunction);
  if (outGraphId != inGraphId && outGraphId != epi_MAIN_SPATIAL_GRAPH) {
    throw ert_Error("%s: cannot write result to graph object of type '%s'",
                    kFunction, epi_name(outGraphId));
  }
  const egp_SpatialGraph& model = reference();
  if (poseEstMode != epi_LINEAR_RANSAC) {
    throw ert_Error("%s: cannot process pose estimation mode '%s'", kFunction,
                    epi_name(poseEstMode));
  }
  if (triangles.size() == 0) {
    throw ert_Error(
        "void epi_PoseEst::linearRansacInit() const: cannot apply RANSAC "
        "algorithm because triangle array is empty");
  }
  const Landmarks landmarks = landmarksOf(*this, model, input);

  std::optional<ets_Float3DMat> best;
  float least = std::numeric_limits<float>::max();
  Pose first;
  Pose sum;
  float weights = 0;
  forPoses(triangles, landmarks, model,
           [&](const ets_Float3DMat& poseA, const Landmark& anchorA) {
             const float off = deviation(poseA, anchorA, landmarks);
             if (maxDeviation > 0) {
               // Written as a negation so that a deviation that is not a number is turned away,
               // too.
               if (!(off <= maxDeviation)) return;
               // Falls to 0 at the limit, so poses do not jump in or out of the mean. With a limit
               // of 4, deviations of 1 and 3 weigh 9 and 1.
               const float weight = (maxDeviation - off) * (maxDeviation - off);
               Pose pose(poseA);
               // The first pose sets the half turn around which later angles are placed. Pitch
               // needs no such care, as it stays within a quarter turn of 0.
               if (weights == 0) first = pose;
               // Angles about half a turn have either sign, and no mean.
               pose.yaw = nextTo(pose.yaw, first.yaw);
               pose.roll = nextTo(pose.roll, first.roll);
               sum.add(pose, weight);
               weights += weight;
             } else if (off < least) {
               best = poseA;
               least = off;
             }
           });
  // Still 0 if no pose passed or all lay right on the limit, and then there is nothing to divide
  // by.
  if (weights > 0) {
    Pose mean;
    mean.add(sum, 1 / weights);
    best = mean.mat();
  }

  // Also reached when no triangle has all its nodes selected and in the image.
  if (!best) best = fittedMat(landmarks, model, input);
  // A new graph, because others may share the old one.
  carrier.set(outGraphId).set(input);
  auto& result = carrier.object<egp_SpatialGraph>(outGraphId);
  result.principalMat = *best;
  if (graphics()) result.paint(*graphics(), 0, 0);
}

FACE_NAMESPACE_END
