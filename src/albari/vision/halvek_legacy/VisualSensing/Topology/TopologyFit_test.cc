/*
 * Checks that vtp_TopologyFit recovers known poses and shapes. Most tests turn, scale and move a
 * topology, take some or all of its nodes as landmarks, and compare the fitted pose with the one
 * that was put in. Graphs go through the process that returns a pose without scale; detections go
 * through the one that also fits a shape and returns its energy. Other tests cover landmarks that
 * leave a pose open, and input that must be refused.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"

#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

vtp_Detection seen(const vtp_Topology& topologyA,
                   const egp_SpatialGraph& graphA) {
  vtp_Detection detection;
  detection.set(topologyA.idArr, graphA, 1);
  return detection;
}

// A rotation scaled by s has the determinant s * s * s: a scale of 2 gives 8, and the cube root
// leads back to 2.
float scaleOf(const ets_Float3DMat& matA) {
  return std::cbrt(static_cast<float>(matA.det()));
}

TEST(TopologyFitTest, FindsHowAFaceIsTurned) {
  const vtp_Topology topology = makeFaceShape();
  const vtp_Detection detection = seen(topology, makeTurnedFace());
  ets_Float3DMat mat;
  // The landmarks are exact and fitRigid starts from the estimate of ege_rigidAlt, so a single
  // step must already be as good as ten.
  for (const int32 steps : {1, 10}) {
    SCOPED_TRACE(steps);
    EXPECT_NEAR(vtp_TopologyFit::fitRigid(topology, detection, steps, mat), 0,
                0.1);
    EXPECT_NEAR(scaleOf(mat), 2, 1e-3);
    expectPose(mat, {10, 20, 15}, 2e-3f);
  }
  // Without steps, fitRigid returns 0 before it estimates anything. The matrix still holds the
  // last result here, so this also shows that it is reset to the identity.
  EXPECT_EQ(vtp_TopologyFit::fitRigid(topology, detection, 0, mat), 0);
  expectPose(mat, {}, 0);
}

TEST(TopologyFitTest, FindsTheShapeFromWhatIsSeen) {
  const vtp_Topology topology = makeFaceShape();
  const egp_SpatialGraph truth = makeTurnedFace();
  for (const bool isotropic : {false, true}) {
    SCOPED_TRACE(isotropic);
    vtp_TopologyFit fit;
    fit.topology.set(topology);
    // The isotropic fit uses one matrix for x, y and z. The weights of the detections are in it,
    // but no depth was seen, so they draw z towards 0. This costs energy, hence the wider limit
    // below.
    fit.isotropicFit = isotropic;
    vtp_Detection detection = seen(topology, truth);
    detection.remove(3);  // The others say where it is.
    ets_Float3DMat pose;
    egp_SpatialGraph face;
    // The isotropic one makes faces flatter.
    EXPECT_LT(fit.process(detection, pose, face), isotropic ? 1000 : 0.1);
    expectPose(pose, {10, 20, 15}, 0.05f);
    EXPECT_LT(distanceInImage(face, truth), 0.1);
  }
}

TEST(TopologyFitTest, LeavesFacesAloneThatNothingDetermines) {
  vtp_TopologyFit fit;
  vtp_Topology loose = makeFaceShape();
  loose.precVec.fill(0);
  fit.topology.set(loose);
  vtp_Detection detection(loose.idArr);
  // One landmark is fewer than the three that fitRigid needs. It returns the largest float, which
  // is above vtp_NO_FIT, and process leaves before it assigns pose or face.
  detection.add(0, 5, 5, 1, 0, 1);
  ets_Float3DMat pose;
  egp_SpatialGraph face = makeTurnedFace();
  const std::string before = written(face);
  EXPECT_GE(fit.process(detection, pose, face), vtp_NO_FIT);
  EXPECT_EQ(written(face), before);
}

TEST(TopologyFitTest, FitsNoFaceToTwoLandmarks) {
  vtp_TopologyFit fit;
  fit.topology.set(makeFaceShape());
  vtp_Topology tilted = makeFaceShape();
  tilted.transform(vde_poseMat({0, 0, 15}, vde_EULER_ZXY) * 2);
  const egp_SpatialGraph truth = tilted.graph();
  egp_SpatialGraph eyes;
  // The graph grows: one eye in the first round, both in the second.
  for (const int32 eye : {0, 1}) {
    SCOPED_TRACE(eye);
    eyes.addNode() = truth.node(eye);
    ets_Float3DMat pose;
    egp_SpatialGraph face;
    EXPECT_GE(fit.process(seen(tilted, eyes), pose, face), vtp_NO_FIT);
    // One eye alone shows no tilt.
    fit.process(eyes, pose);
    expectPose(pose, {0, 0, eye == 0 ? 0.f : 15.f}, 0.01f);
  }
}

// Landmarks in one plane fit several poses, wherever the face is in the image.
TEST(TopologyFitTest, TurnsNoPlaneAwayFromTheCamera) {
  // For landmarks that ege_isShallow reports as such, RigidStep adds a stiffness that draws each
  // step towards no turn. Without it, small errors could tip the plane to another pose that looks
  // the same. Every third value of posVec is a z, so this copy is entirely flat.
  vtp_Topology flat = makeFaceShape();
  for (int32 i = 2; i < flat.posVec.size(); i += 3) flat.posVec[i] = 0;
  const struct {
    vtp_Topology shape;
    std::vector<int32> landmarks;
  } kCases[] = {{makeFaceShape(), {0, 1, 2}},
                {makeFaceShape(), {0, 1, 5}},
                {makeFaceShape(), {0, 1, 3, 4}},
                {flat, {0, 1, 2, 3, 4, 5}}};
  for (const auto& c : kCases) {
    for (const float roll : {0.f, 30.f, 90.f}) {
      for (const float place : {0.f, 100.f, 700.f}) {
        SCOPED_TRACE(testing::Message()
                     << testing::PrintToString(c.landmarks) << " turned by "
                     << roll << " at " << place);
        vtp_Topology turned = c.shape;
        // Only the roll is put in, so any turn out of the image plane in the result is an error.
        turned.transform(vde_poseMat({0, 0, roll}, vde_EULER_ZXY) * 3);
        egp_SpatialGraph truth = turned.graph();
        truth.translate(ets_Float2DVec(place, place));
        egp_SpatialGraph landmarks;
        for (const int32 i : c.landmarks) landmarks.addNode() = truth.node(i);
        vtp_TopologyFit fit;
        fit.topology.set(c.shape);
        ets_Float3DMat pose;
        fit.process(landmarks, pose);
        expectPose(pose, {0, 0, roll}, 0.05f);
        egp_SpatialGraph face;
        // The shape is scaled and turned by the fitted matrix before its energy is taken, so
        // neither the factor 3 nor the roll adds to it.
        EXPECT_LT(fit.process(seen(c.shape, landmarks), pose, face), 0.01);
        EXPECT_LT(distanceInImage(face, truth), 0.1);
      }
    }
  }
}

// Models are never quite even, and landmarks never quite where they should be.
TEST(TopologyFitTest, KeepsUprightHeadsOfFourLandmarks) {
  // The depths 5 and 4.2 make the model slightly uneven, and almost flat.
  const vtp_Topology head =
      makeTopology({{-32, -20, 0}, {32, -20, 0}, {-22, 38, 5}, {22, 38, 4.2f}});
  vtp_TopologyFit fit;
  fit.topology.set(head);
  for (int32 i = 0; i < head.size(); ++i) {
    egp_SpatialGraph landmarks = head.graph();
    // Each round starts from a fresh graph, so just one landmark is off, by about one pixel.
    landmarks.position(i) += {0.7f, -0.7f, 0};
    SCOPED_TRACE(i);
    ets_Float3DMat pose;
    fit.process(landmarks, pose);
    expectPose(pose, {}, 2);
  }
}

// They lie on a line, which tells nothing but the tilt.
TEST(TopologyFitTest, TiltsHeadsByTheCornersOfTheirEyes) {
  // The first four nodes share y = -20 and z = 0. Being four, they go through fitRigid and not
  // through the shortcut for two landmarks.
  const vtp_Topology head = makeTopology({{-46, -20, 0},
                                          {-18, -20, 0},
                                          {18, -20, 0},
                                          {46, -20, 0},
                                          {0, 14, 24},
                                          {-24, 40, 4},
                                          {24, 40, 4}});
  vtp_TopologyFit fit;
  fit.topology.set(head);
  for (const float roll : {-20.f, 0.f, 10.f}) {
    vtp_Topology turned = head;
    turned.transform(vde_poseMat({5, 8, roll}, vde_EULER_ZXY) * 1.3f);
    egp_SpatialGraph truth = turned.graph();
    truth.translate(ets_Float2DVec(310.7f, 205.3f));
    egp_SpatialGraph eyes;
    for (int32 i = 0; i < 4; ++i) eyes.addNode() = truth.node(i);
    ets_Float3DMat pose;
    fit.process(eyes, pose);
    // The turns by 5 and 8 cannot be told from points on a line, so the fit has to stay straight
    // there and find the roll alone.
    expectPose(pose, {0, 0, roll}, 1.5f);
  }
}

// They look nearly the same on heads that are turned the other way.
TEST(TopologyFitTest, TurnsHeadsByTheCornersOfEyesAndMouth) {
  const vtp_Topology head = makeTopology({{-45, -19, -6},
                                          {-16, -19, 0},
                                          {16, -19, 0},
                                          {45, -19, -6},
                                          {-24, 42, 4},
                                          {24, 42, 4}});
  vtp_TopologyFit fit;
  fit.topology.set(head);
  // The second value has both signs, so a fit that prefers one side fails.
  for (const ets_Float3DVec& pose :
       {ets_Float3DVec(15, 30, 0), {15, -36, 90}, {-30, 25, 170}}) {
    SCOPED_TRACE(pose.y);
    vtp_Topology turned = head;
    turned.transform(vde_poseMat(pose, vde_EULER_ZXY) * 1.5f);
    ets_Float3DMat found;
    fit.process(turned.graph(), found);
    // A wide limit is enough: a head turned the wrong way, such as -30 for 30, is off by far more.
    expectPose(found, pose, 10);
  }
}

TEST(TopologyFitTest, EstimatesPosesOfGraphs) {
  vtp_TopologyFit fit;
  fit.topology.set(makeFaceShape());
  ets_Float3DMat pose;
  fit.process(makeTurnedFace(), pose);
  // The face is twice as large as the topology, so the determinant is 8 until process multiplies
  // the matrix by 8 to the power of -1/3, which is 0.5.
  EXPECT_NEAR(pose.det(), 1, 1e-3);
  expectPose(pose, {10, 20, 15}, 0.01f);
}

// Far from the corner of a large picture, with a shape that is much surer of
// itself than the landmarks are.
TEST(TopologyFitTest, FitsFacesAnywhere) {
  vtp_Topology shape = makeFaceShape();
  // Energies stay the same under transform, so precisions grow by 1 / (0.005 * 0.005) = 40000,
  // while those of the landmarks stay at 1. Fits are solved about the center of the landmarks; at
  // 3000 and 2000, rounding would otherwise swamp them.
  shape.transform(ets_Float3DMat().setIdentity() * 0.005f);
  vtp_TopologyFit fit;
  fit.topology.set(shape);
  egp_SpatialGraph face = makeTurnedFace();
  face.translate(ets_Float2DVec(3000, 2000));
  ets_Float3DMat pose;
  fit.process(face, pose);
  expectPose(pose, {10, 20, 15}, 0.5f);

  // This name hides the helper above, so the detection is filled directly.
  vtp_Detection seen;
  seen.set(shape.idArr, face, 1);
  for (const bool isIsotropic : {false, true}) {
    fit.isotropicFit = isIsotropic;
    egp_SpatialGraph found;
    EXPECT_LT(fit.process(seen, pose, found), vtp_NO_FIT);
    EXPECT_LT(distanceInImage(found, face), 1) << isIsotropic;
  }
}

TEST(TopologyFitTest, NeedsTheSameLandmarks) {
  const vtp_Topology topology = makeFaceShape();
  ets_FloatVec shape;
  EXPECT_THAT(
      errorOf([&] { vtp_TopologyFit::fit(topology, vtp_Detection(), shape); }),
      HasSubstr("id arrays do not match"));
  EXPECT_THAT(errorOf([&] {
                // Two empty id arrays are equal, so they pass the first check of requireMatch and
                // need the second.
                vtp_TopologyFit::fit(vtp_Topology(), vtp_Detection(), shape);
              }),
              HasSubstr("id array is empty"));
  // The topology is checked before the detection is looked at, so an empty detection will do.
  EXPECT_THAT(errorOf([] { vtp_TopologyFit().rigidMat(vtp_Detection()); }),
              HasSubstr("invalid topology"));
}

}  // namespace

FACE_NAMESPACE_END
