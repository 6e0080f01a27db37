#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kFailed = std::numeric_limits<float>::max();

void requireMatch(const vtp_Topology& topologyA,
                  const vtp_Detection& detectionA, const char* signatureA) {
  const char* fault = nullptr;
  if (!(topologyA.idArr == detectionA.idArr)) {
    fault = "id arrays do not match";
  } else if (topologyA.size() == 0) {
    fault = "id array is empty";
  }
  if (fault != nullptr) throw ert_Error("%s:\n%s", signatureA, fault);
}

// About their middle, where fits are solved. Shapes are much stiffer than
// detections are sure: far away, the rounding of floats would move a face by
// more than its size.
vtp_Detection centered(vtp_Detection detectionA) {
  detectionA.map({-detectionA.center(), {1, 0, 0, 1}});
  return detectionA;
}

// The inverse of the isotropic system of topology and detections. False if it
// is singular.
bool invertIsotropic(const vtp_Topology& topologyA,
                     const vtp_Detection& detectionA, ets_FloatMat& matA) {
  topologyA.isotropicMatrix(matA);
  detectionA.addIsotropicWeights(matA);
  // Without detections, the first node is held.
  if (detectionA.detections == 0) matA[0][0] += 1;
  bool success = false;
  matA.invert(&success);
  return success;
}

// Four equations for how to turn a shape a little, so that it comes closer to
// the detections.
class RigidStep {
 public:
  // The shape of each node, and how far its detection is from where the other
  // nodes want it, weighted.
  void add(float weightA, const ets_Float3DVec& shapeA, float restXA,
           float restYA) {
    const float u[] = {shapeA.x, shapeA.y, shapeA.z};
    for (int32 i = 0; i < 3; ++i) {
      for (int32 j = 0; j < 3; ++j) uu.m[i][j] += weightA * u[i] * u[j];
    }
    ux += shapeA * (weightA * restXA);
    uy += shapeA * (weightA * restYA);
    rest += weightA * (restXA * restXA + restYA * restYA);
  }

  // Solves them. False if they are singular.
  bool solve() {
    float c, s;
    // First about the vertical axis.
    setMatrix({ux.x, uy.x, -ux.z, -uy.z}, uu.m[0][0], -uu.m[0][2], uu.m[2][2]);
    setVector(-uy.y, ux.y, 0, 0);
    if (!solveEquations()) return false;
    toUnit(x[2], -x[3], &c, &s);
    const ets_Float3DMat pan(c, 0, s, 0, 1, 0, -s, 0, c);
    ets_Float3DMat tilt = ets_Float3DMat().setIdentity();
    if (std::abs(c) > 0.1f) {
      // Then about the horizontal one.
      const float t = -s;
      const float yy = uu.m[1][1];
      const float yz = uu.m[1][2];
      const float zz = uu.m[2][2];
      setMatrix(
          {uy.y - t * ux.z, -ux.y - t * uy.z, uy.z + t * ux.y, t * uy.y - ux.z},
          yy + t * t * zz, yz * (1 - t * t), zz + t * t * yy);
      setVector(-c * ux.x, -c * uy.x, t * c * uu.m[0][2], -t * c * uu.m[0][1]);
      if (!solveEquations()) return false;
      constant = c * c * uu.m[0][0];
      float cosine, sine;
      toUnit(x[2], -x[3], &cosine, &sine);
      tilt = ets_Float3DMat(1, 0, 0, 0, cosine, -sine, 0, sine, cosine);
    }
    const float length = std::hypot(x[2], x[3]);
    const float scale = length * toUnit(x[0], x[1], &c, &s);
    const ets_Float3DMat roll(c, -s, 0, s, c, 0, 0, 0, 1);
    turn = roll * pan * tilt * scale;
    return true;
  }

  // Goes on from the turned shape.
  void advance() {
    ux = turn.mapVec(ux);
    uy = turn.mapVec(uy);
    uu = turn * uu * turn.transposed();
  }

  // What the last equations leave.
  float residual() const {
    double sum = double{constant} + stiffness;
    for (int32 i = 0; i < 4; ++i) {
      for (int32 j = 0; j < 4; ++j) sum += double{x[i]} * x[j] * mat[i][j];
      sum -= 2.0 * x[i] * vec[i];
    }
    return static_cast<float>(sum);
  }

  ets_Float3DMat turn;

 private:
  // The couplings of the first two unknowns, which turn the rests, with the
  // last two, which turn the shape; and the system of the latter.
  void setMatrix(const float (&couplingsA)[4], float aA, float bA, float cA) {
    mat.fill(0);
    mat[0][0] = mat[1][1] = rest;
    for (int32 i = 0; i < 4; ++i) {
      mat[i % 2][2 + i / 2] = couplingsA[i];
      mat[2 + i / 2][i % 2] = couplingsA[i];
    }
    mat[2][2] = aA;
    mat[2][3] = mat[3][2] = bA;
    mat[3][3] = cA;
  }
  void setVector(float aA, float bA, float cA, float dA) {
    vec.size(4, false);
    vec[0] = aA;
    vec[1] = bA;
    vec[2] = cA;
    vec[3] = dA;
  }
  bool solveEquations() {
    // What landmarks near one plane leave open stays nearly as it is.
    stiffness =
        ege_isShallow(uu) ? 0.3f * (uu.m[0][0] + uu.m[1][1] + uu.m[2][2]) : 0;
    mat[2][2] += stiffness;
    mat[3][3] += stiffness;
    vec[2] += stiffness;
    bool success = false;
    x = mat.solve(vec, &success);
    return success;
  }
  // Returns 1 / length.
  static float toUnit(float xA, float yA, float* cosineA, float* sineA) {
    const float length = std::hypot(xA, yA);
    const float factor = length > 1e-8 ? 1 / length : 1;
    *cosineA = xA * factor;
    *sineA = yA * factor;
    return factor;
  }

  ets_Float3DMat uu;
  ets_Float3DVec ux;
  ets_Float3DVec uy;
  float rest = 0;
  float constant = 0;
  float stiffness = 0;

  ets_FloatMat mat{4, 4};
  ets_FloatVec vec;
  ets_FloatVec x;
};

}  // namespace

void vtp_TopologyFit::setTopology(const vtp_Topology& topologyA,
                                  const egp_SpatialGraph& graphA) {
  const ets_Float3DAlt alt = egp_rigidAlt(topologyA.graph(), graphA);
  vtp_Topology scaled = topologyA;
  scaled.transform(ets_Float3DMat().setIdentity() *
                   static_cast<float>(alt.mat.row(0).norm()));
  topology.set(scaled);
}

ets_Float3DMat vtp_TopologyFit::rigidMat(
    const vtp_Detection& detectionA) const {
  const auto& shape = ebs_require<vtp_Topology>(
      topology.ptr,
      "ets_Float3DMat vtp_TopologyFit::rigidMat( const vtp_Detection& "
      "detectionA ) const",
      "invalid topology");
  ets_Float3DMat mat;
  fitRigid(shape, centered(detectionA), rigidIterations, mat);
  return mat;
}

ets_Float3DMat vtp_TopologyFit::rigidMat(const egp_SpatialGraph& graphA) const {
  const auto& shape = ebs_require<vtp_Topology>(
      topology.ptr,
      "ets_Float3DMat vtp_TopologyFit::rigidMat( const egp_SpatialGraph& "
      "graphA ) const",
      "invalid topology");
  vtp_Detection detection;
  detection.set(shape.idArr, graphA, defaultStdDev);
  // Two landmarks still show how the head is tilted.
  if (detection.positions == 2) return egp_rigidAlt(shape.graph(), graphA).mat;
  return rigidMat(detection);
}

void vtp_TopologyFit::process(const egp_SpatialGraph& graphA,
                              ets_Float3DMat& outPoseMatA) const {
  outPoseMatA = rigidMat(graphA);
  const float det = outPoseMatA.det();
  if (det > 0) outPoseMatA *= std::pow(det, -0.333333f);
}

float vtp_TopologyFit::process(const vtp_Detection& detectionA,
                               ets_Float3DMat& rigidA,
                               egp_SpatialGraph& graphA) const {
  vtp_Topology turned = topology.object<vtp_Topology>();
  const vtp_Detection detection = centered(detectionA);
  ets_Float3DMat rigid;
  const float rest = fitRigid(turned, detection, rigidIterations, rigid);
  if (!(rest <= vtp_NO_FIT)) return kFailed;
  turned.transform(rigid);
  ets_FloatVec shape;
  const float energy = isotropicFit ? fitIsotropic(turned, detection, shape)
                                    : fit(turned, detection, shape);
  if (!(energy <= vtp_NO_FIT)) return kFailed;
  rigidA = rigid;
  graphA = turned.graph(shape).translate(detectionA.center());
  return energy;
}

float vtp_TopologyFit::fit(const vtp_Topology& topologyA,
                           const vtp_Detection& detectionA,
                           ets_FloatVec& shapeA) {
  requireMatch(topologyA, detectionA,
               "float vtp_TopologyFit::fit( const vtp_Topology& topologyA, "
               "const vtp_Detection& detectionA, ets_FloatVec& pA )");
  ets_FloatMat mat;
  ets_FloatVec vec;
  topologyA.precisionMatrix(mat);
  detectionA.addPrecision(mat);
  // Nothing else says where the face is: not without detections, and never how
  // far away.
  if (detectionA.detections == 0) {
    mat[0][0] += 1;
    mat[1][1] += 1;
  }
  mat[2][2] += 1;
  topologyA.precisionVector(vec);
  detectionA.addWeightedPositions(vec);
  bool success = false;
  const ets_FloatVec shape = mat.solve(vec, &success);
  if (!success) return kFailed;
  shapeA = shape;
  return topologyA.error(shapeA);
}

float vtp_TopologyFit::fitIsotropic(const vtp_Topology& topologyA,
                                    const vtp_Detection& detectionA,
                                    ets_FloatVec& shapeA) {
  requireMatch(
      topologyA, detectionA,
      "float vtp_TopologyFit::isotropicFit( const vtp_Topology& "
      "topologyA, const vtp_Detection& detectionA, ets_FloatVec& pA )");
  ets_FloatMat inverse;
  if (!invertIsotropic(topologyA, detectionA, inverse)) return kFailed;
  ets_FloatVec x, y, z, seenX, seenY;
  topologyA.isotropicVectors(x, y, z);
  detectionA.isotropicPositions(seenX, seenY);
  x = inverse * (x += seenX);
  y = inverse * (y += seenY);
  z = inverse * z;
  shapeA.size(3 * x.size(), false);
  for (int32 i = 0; i < x.size(); ++i) {
    shapeA[3 * i] = x[i];
    shapeA[3 * i + 1] = y[i];
    shapeA[3 * i + 2] = z[i];
  }
  return topologyA.error(shapeA);
}

float vtp_TopologyFit::fitRigid(const vtp_Topology& topologyA,
                                const vtp_Detection& detectionA,
                                int32 iterationsA, ets_Float3DMat& rigidA) {
  requireMatch(topologyA, detectionA,
               "float vtp_TopologyFit::fit( const vtp_Topology& topologyA, "
               "const vtp_Detection& detectionA, int32 iterationsA, "
               "ets_Float3DMat& rigidA )");
  rigidA.setIdentity();
  // Any shape fits fewer landmarks.
  if (detectionA.positions < 3) return kFailed;
  ets_FloatMat inverse;
  if (!invertIsotropic(topologyA, detectionA, inverse)) return kFailed;
  ets_FloatVec x, y, z, seenX, seenY;
  topologyA.isotropicVectors(x, y, z);
  detectionA.isotropicPositions(seenX, seenY);
  x = inverse * x;
  y = inverse * y;
  z = inverse * z;
  seenX = inverse * seenX;
  seenY = inverse * seenY;

  RigidStep step;
  ege_Cluster3D nodes;  // Weighted, as the next ones.
  ege_Cluster2D places;
  constexpr int32 kNumbers = 5;  // x, y and the precision.
  for (int32 i = 0; i < detectionA.detArr.size(); ++i) {
    const ets_FloatVec& seen = detectionA.detArr[i];
    for (int32 j = 0; j < seen.size(); j += kNumbers) {
      const float* const d = seen.data + j;
      const float weight = (d[2] + d[4]) / 2;
      const ets_Float3DVec node(x[i], y[i], z[i]);
      const ets_Float2DVec place(d[0] - seenX[i], d[1] - seenY[i]);
      step.add(weight, node, -place.x, -place.y);
      const float factor = std::sqrt(std::max(weight, 0.0f));
      nodes.add(node * factor);
      places.add(place * factor);
    }
  }
  if (iterationsA <= 0) return 0;
  // Files may ask for any number, but soon nothing changes.
  const int32 iterations = std::min(iterationsA, 1000);
  // From a head that looks ahead, steps may end at one that is turned the wrong
  // way, on which the corners of eyes and mouth look nearly the same.
  ets_Float3DMat rigid = ege_rigidAlt(nodes, places).mat;
  step.turn = rigid;
  step.advance();
  for (int32 i = 0; i < iterations; ++i) {
    if (!step.solve()) return kFailed;
    rigid = step.turn * rigid;
    step.advance();
  }
  rigidA = rigid;
  return step.residual();
}

FACE_NAMESPACE_END
