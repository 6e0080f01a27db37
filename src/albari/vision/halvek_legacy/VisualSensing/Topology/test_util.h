#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_topology.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const topologyLibrary =
    startBeforeTests(&vtp_initLib);

// Two eyes, the nose, the corners of the mouth and the chin.
inline vtp_Topology makeFaceShape() {
  return makeTopology({{-30, -20, 0},
                       {30, -20, 0},
                       {0, 10, 25},
                       {-20, 35, 5},
                       {20, 35, 5},
                       {0, 60, 0}});
}

// That face, turned by 10, 20 and 15 degrees and twice as large.
inline egp_SpatialGraph makeTurnedFace() {
  vtp_Topology topology = makeFaceShape();
  topology.transform(vde_poseMat({10, 20, 15}, vde_EULER_ZXY) * 2);
  return topology.graph();
}

// How far nodes are from where they should be, in the image.
inline double distanceInImage(egp_SpatialGraph graph1A,
                              egp_SpatialGraph graph2A) {
  const ets_Float3DMat flat(1, 0, 0, 0, 1, 0, 0, 0, 0);
  return distance(graph1A.transform(flat, {}), graph2A.transform(flat, {}));
}

inline void expectPose(const ets_Float3DMat& matA, const ets_Float3DVec& poseA,
                       float toleranceA) {
  const ets_Float3DVec pose = vde_poseVec(matA, vde_EULER_ZXY);
  EXPECT_NEAR(pose.x, poseA.x, toleranceA);
  EXPECT_NEAR(pose.y, poseA.y, toleranceA);
  EXPECT_NEAR(pose.z, poseA.z, toleranceA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TEST_UTIL_H_
