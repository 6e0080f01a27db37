/*
 * Tests the layer and its detector on drawn images: marks that lie off the start, plain ground
 * where the shape alone decides, faces in a mirror, and settings or data that must end in an
 * error. Most tests build on face(), whose nodes are also the ids of the features. The detector of
 * markDetector() has no features gathered yet, so a test either calls initFeatures() or sends it
 * through readFrom(), where read() does so.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalTopologyLayer.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntAssoc.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/TopologyFit.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_topology.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Four landmarks, each of which is a mark in the image.
vtp_Topology face() {
  // The last node lies 15 out of the plane of the others, so that it shifts against them when the
  // head turns.
  return makeTopology({{-20, -20, 0}, {20, -20, 0}, {0, 20, 0}, {0, 0, 15}});
}

vlf_LocalTopologyLayerDetector markDetector() {
  vlf_LocalTopologyLayer layer;
  layer.topologyFit.set(vtp_TopologyFit());
  // Nodes 0 and 1 of face() are 40 apart, from -20 to 20, so the shape keeps its size and numbers
  // in the tests can be compared directly.
  layer.refDistance = {0, 1, 40};
  // A weak prior, so that the marks decide and not the places where the shape starts.
  layer.inputActivity = 0.01f;
  for (const int32 id : face().idArr) {
    layer.featureSet.set(id).set(markFeature());
  }
  vlf_LocalTopologyLayerDetector detector;
  detector.topology.set(face());
  // Empty, but it must be there: initFeatures() raises without it as soon as there is a layer.
  detector.idAssoc.set(ebs_IntAssoc());
  detector.layerArr.append().set(layer);
  return detector;
}

TEST(LocalTopologyLayerTest, PutsTheShapeOnTheMarks) {
  eim_ByteImage image = ground(160, 160);
  // These are the nodes of face() moved by (80, 82), such as -20 + 80 = 60 and -20 + 82 = 62. The
  // start below is moved by (77, 80), so each mark is 3 and 2 pixels off, within the reach of 6.
  for (const ets_Int2DVec& place :
       {ets_Int2DVec(60, 62), {100, 62}, {80, 102}, {80, 82}}) {
    // Marks are given by their corner, 8 pixels from the middle.
    drawMark(image, place.x - 8, place.y - 8);
  }
  egp_SpatialGraph start = face().graph();
  start.translate(ets_Float2DVec(77, 80));
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto detector = readFrom<vlf_LocalTopologyLayerDetector>(
        written(markDetector(), type), type);
    egp_SpatialGraph found;
    EXPECT_GT(detector.process(image, start, found), 0);
    ASSERT_EQ(found.nodeCount(), 4);
    EXPECT_NEAR(found.position(0).x, 60, 0.5);
    EXPECT_NEAR(found.position(0).y, 62, 0.5);
    EXPECT_NEAR(found.position(2).y, 102, 0.5);
  }
}

// The other way around, left and right have changed places.
TEST(LocalTopologyLayerTest, TellsHowTheHeadIsTilted) {
  vlf_LocalTopologyLayerDetector detector = markDetector();
  detector.initFeatures();
  for (const float roll : {0.0f, 0.5f, -2.0f}) {
    for (const bool isMirrored : {false, true}) {
      egp_SpatialGraph start = face().graph();
      start.rotate(roll, {}, egp_SpatialGraph(start));
      start.translate(ets_Float2DVec(80, 80));
      // With the two ids exchanged, the graph fits the shape only as a mirror image, which leads
      // poseIn() to its second case.
      if (isMirrored) std::swap(start.node(0).id, start.node(1).id);
      egp_SpatialGraph found;
      detector.process(ground(160, 160), start, found);
      // As an index, isMirrored is 0 or 1: after the exchange, node 1 of the start has the id 0.
      EXPECT_NEAR(found.position(0).x, start.position(isMirrored).x, 0.5);
      EXPECT_NEAR(found.roll(), roll, 0.02f);
    }
  }
}

// As a vde_LocalPoseDetector asks for those that look to the other side.
TEST(LocalTopologyLayerTest, TellsHowHeadsInAMirrorAreTurned) {
  vlf_LocalTopologyLayerDetector detector = markDetector();
  detector.initFeatures();
  ebs_ObjectRef eyes;
  eyes.create(ebs_IntArr::staticClassId());
  for (const int32 id : {0, 1}) eyes.object<ebs_IntArr>().append(id);
  const ets_Float3DVec pose(15, -40, 10);
  egp_SpatialGraph head = face().graph();
  head.transform(vde_poseMat(pose, vde_EULER_ZXY), {});
  head.translate(ets_Float2DVec(80, 80));
  // Mirrored before and after, so that the pose found can be compared with the one at the start.
  // In between, the graph is both input and output.
  vde_mirrorFace(head, eyes);
  detector.process(ground(160, 160), head, head);
  vde_mirrorFace(head, eyes);
  const ets_Float3DVec found = vde_poseVec(head.principalMat, vde_EULER_ZXY);
  EXPECT_NEAR(found.x, pose.x, 1);
  EXPECT_NEAR(found.y, pose.y, 1);
  EXPECT_NEAR(found.z, pose.z, 1);
}

TEST(LocalTopologyLayerTest, ExpectsNodesWhereTheShapeHasThem) {
  vlf_LocalTopologyLayer layer;
  layer.topologyFit.set(vtp_TopologyFit());
  layer.refDistance = {0, 1, 40};
  layer.featureSet.set(2).set(markFeature());
  egp_SpatialGraph graph = face().graph();
  graph.translate(ets_Float2DVec(80, 80));
  // It has no ids yet. process() gives it those of the shape.
  vtp_Detection detection;
  layer.process(ground(160, 160), face(), layer.features(nullptr), graph,
                detection);
  ASSERT_EQ(detection.detections, 1);
  const ets_FloatVec& seen = detection.detArr[2];
  EXPECT_NEAR(seen[0], 80, 0.01);
  EXPECT_NEAR(seen[1], 100, 0.01);
  // Nothing is seen on plain ground, so only the prior counts: 0.5 * 100 * 100 * 1 = 5000, divided
  // by the weight of 1 and the precision of 200, is a variance of 25. The detection holds its
  // inverse, 1 / 25 = 0.04.
  EXPECT_NEAR(seen[2], 0.04, 0.0001);
  EXPECT_NEAR(seen[3], 0, 0.0001);
  EXPECT_NEAR(seen[4], 0.04, 0.0001);
}

// Whichever is the first. The mark is as far off as they look.
TEST(LocalTopologyLayerTest, HasRoomForFeaturesOfAllSizes) {
  std::string small = written(markFeature());
  for (const auto& [text, smaller] :
       {std::pair<std::string, const char*>("width =    16", "width = 8"),
        {"height =   16", "height = 8"},
        {"w = 4 h = 4", "w = 2 h = 2"}}) {
    // The texts must match the written form to the blank. If one is not found, replace() throws
    // std::out_of_range.
    small.replace(small.find(text), text.size(), smaller);
  }
  vlf_LocalTopologyLayer layer;
  layer.topologyFit.set(vtp_TopologyFit());
  layer.refDistance = {0, 1, 40};
  layer.inputActivity = 0.01f;
  layer.featureSet.set(0).set(readFrom<vlf_CompactQuadFeature>(small));
  layer.featureSet.set(2).set(markFeature());
  // The reach is 12 / 2 = 6. The frame has 40 + 16 + 12 + 2 = 70 rows with node 2 at 55, so the
  // lowest window ends at 55 + 6 + 8 = 69. Sized for the small patch, it would have 62 rows with
  // the node at 51, and that window would end at 65, outside.
  for (const int32 shift : {-6, 6}) {
    eim_ByteImage image = ground(160, 160);
    drawMark(image, 80 - 8, 100 + shift - 8);
    egp_SpatialGraph graph = face().graph();
    graph.translate(ets_Float2DVec(80, 80));
    vtp_Detection detection;
    layer.process(image, face(), layer.features(nullptr), graph, detection);
    EXPECT_NEAR(detection.detArr[2][1], 100 + shift, 0.1);
  }
}

// Is sure of the mark before the first of its many stages ends.
class HastyFeature : public vlf_Feature {
 public:
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr copy;
    copy.adopt(new HastyFeature(*this));
    return copy;
  }
  // Far more than the limit of maxMissedStages() for a base of 0.3, about 9. If stages after an
  // early acceptance counted as missed, the mark would be lost.
  int32 activeStages() const override { return 20; }
  const vlf_Specs& specs() const override { return mark.specs(); }
  int32 patchWidth() const override { return mark.patchWidth(); }
  int32 patchHeight() const override { return mark.patchHeight(); }
  float activity(const vlf_Patch& patchA) const override {
    return mark.activity(patchA);
  }
  int32 evaluate(const vlf_Patch& patchA,
                 vlf_Opinion& opinionA) const override {
    mark.evaluate(patchA, opinionA);
    // The status is changed after the mark has judged, so windows it rejects stay rejected, but
    // all appear to end at the first stage.
    opinionA.stage = 0;
    if (opinionA.status == vbs_PASSED) opinionA.status = vbs_ACCEPTED;
    return opinionA.status;
  }
  void roll(float) override {}
  void mirror(float) override {}

 private:
  vlf_CompactQuadFeature mark = markFeature();
};

TEST(LocalTopologyLayerTest, CountsWhatIsAcceptedEarly) {
  vlf_LocalTopologyLayer layer;
  layer.topologyFit.set(vtp_TopologyFit());
  layer.refDistance = {0, 1, 40};
  layer.featureSet.set(2).set(HastyFeature());
  egp_SpatialGraph graph = face().graph();
  graph.translate(ets_Float2DVec(80, 80));
  eim_ByteImage image = ground(160, 160);
  drawMark(image, 83 - 8, 98 - 8);
  // The bases cover each way through maxMissedStages(): a plain quotient, the lower limit of 1 for
  // 0 and 1e-6, and no limit for 1 and 2.
  for (const float stageBase : {0.3f, 0.0f, 1e-6f, 1.0f, 2.0f}) {
    SCOPED_TRACE(stageBase);
    layer.stageBase = stageBase;
    // Graph and detection are new each time, as process() changes both.
    egp_SpatialGraph found = graph;
    vtp_Detection detection;
    layer.process(image, face(), layer.features(nullptr), found, detection);
    ASSERT_EQ(detection.detections, 1);
    EXPECT_NEAR(detection.detArr[2][0], 83, 0.1);
    EXPECT_NEAR(detection.detArr[2][1], 98, 0.1);
  }
}

TEST(LocalTopologyLayerTest, LetsFeaturesServeTheOtherSide) {
  ebs_IntAssoc names;
  names.add("Left Eye", 0);
  names.add("Right Eye", 1);
  vlf_CompactQuadFeature turned = markFeature();
  vlf_Specs specs;
  specs.pan = 30;
  turned.specs(specs);
  vlf_LocalTopologyLayer layer;
  layer.featureSet.set(0).set(turned);
  layer.featureSet.set(1).set(markFeature());
  EXPECT_EQ(layer.features(nullptr).at(1).size(), 1u);
  const vlf_NodeFeatures features = layer.features(&names);
  // The feature of node 1 has a pan of 0 and gets no mirrored copy, so node 0 keeps just its own.
  EXPECT_EQ(features.at(0).size(), 1u);
  ASSERT_EQ(features.at(1).size(), 2u);
  // Node 0 comes first in the set, so its mirrored copy reaches node 1 before the feature that
  // belongs there.
  EXPECT_EQ(features.at(1)[0]->specs().pan, -30);
}

TEST(LocalTopologyLayerTest, RefusesWhatLeadsNowhere) {
  vlf_LocalTopologyLayerDetector detector = markDetector();
  detector.initFeatures();
  auto& layer = detector.layerArr[0].object<vlf_LocalTopologyLayer>();
  egp_SpatialGraph graph = face().graph();
  // A height of 1 fails the check of the settings. One of 1 << 14 passes it and is stopped by the
  // check of the frame's size, before an image is made.
  for (const auto& [height, error] :
       {std::pair(1, "leads nowhere"), {1 << 14, "pixels is too large"}}) {
    layer.scanHeight = height;
    EXPECT_THAT(errorOf([&] { detector.process(ground(9, 9), graph, graph); }),
                HasSubstr(error));
  }
  for (int32 i = 0; i < graph.nodeCount(); ++i) graph.node(i).id += 100;
  // A valid height again, so that the missing nodes are what raises the error.
  layer.scanHeight = 16;
  EXPECT_THAT(errorOf([&] { detector.process(ground(9, 9), graph, graph); }),
              HasSubstr("the face has no node of the reference graph"));
  detector.idAssoc = ebs_ObjectRef();
  EXPECT_THAT(errorOf([&] { detector.initFeatures(); }),
              HasSubstr("missing or incorrect idAssocE"));
}

// Whatever module files hold, it ends in an error or a result.
TEST(LocalTopologyLayerTest, SurvivesDamagedData) {
  const eim_ByteImage image = ground(80, 80);
  egp_SpatialGraph start = face().graph();
  start.translate(ets_Float2DVec(40, 40));
  forDamagedData(markDetector(),
                 [&](const std::string& dataA, esm_IOType typeA) {
                   errorOf([&] {
                     // Each run gets its own copy, as the graph is also the output.
                     egp_SpatialGraph graph = start;
                     readFrom<vlf_LocalTopologyLayerDetector>(dataA, typeA)
                         .process(image, graph, graph);
                   });
                 });
}

}  // namespace

FACE_NAMESPACE_END
