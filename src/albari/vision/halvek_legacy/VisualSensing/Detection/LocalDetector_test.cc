// Local detectors that are made of others.

#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

#include <initializer_list>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorPrlArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalPoseDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

egp_SpatialGraph face(std::initializer_list<int32> idsA) {
  egp_SpatialGraph graph;
  for (const int32 id : idsA) graph.addNode(id, {10, 0, 0});
  return graph;
}

vap_TestLocalDetector detectorOf(float confidenceA) {
  vap_TestLocalDetector detector;
  detector.confidence = confidenceA;
  return detector;
}

template <typename... Confidences>
vde_LocalDetectorPrlArr parallel(const char* methodA,
                                 Confidences... confidencesA) {
  ebs_ObjectArr arr;
  for (const float confidence : {float(confidencesA)...}) {
    arr.append().set(detectorOf(confidence));
  }
  vde_LocalDetectorPrlArr detector;
  detector.arr.set(arr);
  detector.fusionMethod = methodA;
  return detector;
}

TEST(LocalDetectorSequenceTest, RefinesStepByStep) {
  vde_LocalDetectorSequence sequence;
  sequence.sequence.append(detectorOf(0.6f));
  sequence.sequence.append(detectorOf(0.2f));
  egp_SpatialGraph graph = face({7});
  EXPECT_FLOAT_EQ(sequence.process(eim_ByteImage(), graph, graph), 0.4f);
  EXPECT_EQ(graph.position(0).x, 12);
  sequence.sequence.append(ebs_IntArr());
  EXPECT_THAT(errorOf([&] { sequence.process(eim_ByteImage(), graph, graph); }),
              testing::EndsWith("sequenceE[2] is ebs_IntArr (must be "
                                "vde_LocalDetector)"));
}

TEST(LocalDetectorPrlArrTest, JoinsWhatItsDetectorsFind) {
  const egp_SpatialGraph in = face({7});
  egp_SpatialGraph out;
  EXPECT_EQ(parallel("", 0.5, 0.75).process(eim_ByteImage(), in, out), 0.75f);
  EXPECT_EQ(out.position(0).x, 11);
  EXPECT_EQ(
      parallel("append nodes", 0.5, 1.5).process(eim_ByteImage(), in, out), 1);
  EXPECT_EQ(out.nodeCount(), 2);
  EXPECT_EQ(
      parallel("fuse graphs", 0.5, 1.5, -9).process(eim_ByteImage(), in, out),
      1);
  ASSERT_EQ(out.nodeCount(), 1);
  EXPECT_FLOAT_EQ(out.position(0).x, 11);
  // Nobody is sure: the graph stays.
  EXPECT_EQ(parallel("max conf", -1, -2).process(eim_ByteImage(), in, out), 0);
  EXPECT_EQ(out.position(0).x, 10);
  // Then there is nothing to fuse.
  EXPECT_EQ(parallel("fuse graphs", 0, -2).process(eim_ByteImage(), in, out),
            0);
  EXPECT_EQ(out.nodeCount(), 0);
  EXPECT_THAT(
      errorOf([&] { parallel("vote", 1).process(eim_ByteImage(), in, out); }),
      testing::EndsWith("Unhandled fusion method 'vote'"));
  EXPECT_THAT(errorOf([&] {
                vde_LocalDetectorPrlArr().process(eim_ByteImage(), in, out);
              }),
              testing::EndsWith("array is empty"));
}

TEST(LocalPoseDetectorTest, ServesOnlyHeadsThatAreTurnedAsExpected) {
  vde_LocalPoseDetector detector;
  detector.detector.set(detectorOf(0.5f));
  detector.tiltDev = 10;
  detector.panDev = 5;
  egp_SpatialGraph in = face({3, 4});
  egp_SpatialGraph out;
  EXPECT_EQ(detector.process(eim_ByteImage(), in, out), 0.5f);
  in.principalMat = vde_poseMat({15, 0, 0}, vde_EULER_ZYX);
  EXPECT_EQ(detector.process(eim_ByteImage(), in, out), 0);
  EXPECT_EQ(out.position(0).x, 10);
}

TEST(LocalPoseDetectorTest, ExchangesLeftAndRight) {
  ebs_IntAssoc names;
  names.add("LeftEye", 3);
  names.add("RightEye", 4);
  names.add("Nose", 5);
  vde_LocalPoseDetector detector;
  detector.detector.set(detectorOf(0.5f));
  detector.nodeIdMap.set(names);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vde_LocalPoseDetector other;
    readFrom(written(detector, ioType), other, ioType);
    EXPECT_EQ(written(other.nodeIdMap.object<ebs_IntArr>()),
              "ebs_IntArr size = 2 ( 3, 4 )");
    egp_SpatialGraph graph = face({3, 4, 5});
    graph.principalMat = vde_poseMat({0, 20, 0}, vde_EULER_ZYX);
    vde_mirrorFace(graph, other.nodeIdMap);
    EXPECT_EQ(graph.node(0).id, 4);
    EXPECT_EQ(graph.node(1).id, 3);
    EXPECT_EQ(graph.node(2).id, 5);
    EXPECT_NEAR(vde_poseVec(graph.principalMat, vde_EULER_ZYX).y, -20, 1e-3);
  }
  ebs_IntArr odd;
  odd.append(3);
  detector.nodeIdMap.set(odd);
  egp_SpatialGraph graph = face({3});
  EXPECT_THAT(errorOf([&] { vde_mirrorFace(graph, detector.nodeIdMap); }),
              testing::EndsWith("invalid node id map"));
}

}  // namespace

FACE_NAMESPACE_END
