// What places landmarks, and what helps it.

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/LocalDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalPoseDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchImageTrafo.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SelectiveGraphMerger.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/SingleLocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tree.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TwoPointPoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Ids count up from 0 in the order of the list, so index and id are the same in these graphs.
egp_SpatialGraph graphOf(std::initializer_list<ets_Float3DVec> positionsA) {
  egp_SpatialGraph graph;
  int32 id = 0;
  for (const ets_Float3DVec& position : positionsA) {
    graph.addNode(id++, position);
  }
  return graph;
}

// The ASSERT leaves only this helper. It keeps the reads below within both lists, while the
// calling test goes on. Depth is not compared.
void expectNodes(const egp_SpatialGraph& graphA,
                 std::initializer_list<ets_Float2DVec> positionsA,
                 float toleranceA = 0.01f) {
  ASSERT_EQ(graphA.nodeCount(), static_cast<int32>(positionsA.size()));
  int32 i = 0;
  for (const ets_Float2DVec& position : positionsA) {
    EXPECT_NEAR(graphA.position(i).x, position.x, toleranceA) << i;
    EXPECT_NEAR(graphA.position(i).y, position.y, toleranceA) << i;
    ++i;
  }
}

constexpr int32 kSize = 160;

// Marks by their centres.
eim_ByteImage marksAt(std::initializer_list<ets_Int2DVec> centersA) {
  eim_ByteImage image = ground(kSize, kSize);
  for (const ets_Int2DVec& center : centersA) {
    // drawMark gets the upper left corner: a centre at (72, 61) is drawn from (64, 53).
    drawMark(image, center.x - 8, center.y - 8);
  }
  return image;
}

// The start nodes (70, 60), (110, 60) and (90, 100) are off these marks by (2, 1), (-1, 3) and (0,
// -2). That is within the 6 pixels which a scan range of 12 allows to each side.
eim_ByteImage threeMarks() { return marksAt({{72, 61}, {109, 63}, {90, 98}}); }

egp_SpatialGraph threeNodes() {
  return graphOf({{20, 20, 0}, {60, 20, 0}, {40, 60, 0}});
}

egp_SpatialGraph startNodes() {
  egp_SpatialGraph graph = threeNodes();
  return graph.translate(ets_Float2DVec(50, 40));
}

vlf_LocalDetector markDetector() {
  vlf_LocalDetector detector;
  detector.patchSize = {16, 16};
  detector.scanWidth = detector.scanHeight = 12;
  detector.refGraph.set(threeNodes());
  ebs_ObjectList features;
  for (const char* const tag : {"left", "right", "chin"}) {
    // The number of tags is the index of the next node, so the node has to be added before its
    // tag.
    detector.scanNodes.add(
        ets_Float2DVec(threeNodes().position(detector.tags.size())));
    detector.tags.append(ebs_String(tag));
    features.append(markFeature());
  }
  detector.featureArr.set(features);
  return detector;
}

TEST(LocalDetectorTest, PutsTheNodesOnTheMarks) {
  vde_LandmarkerModule module;
  module.localDetector.set(markDetector());
  epi_CommonDCR carrier;
  carrier.set(epi_MAIN_BYTE_IMAGE).set(threeMarks());
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(startNodes());
  carrier.setTopFlag(true);
  const epi_CommonDCR face = module.process(carrier);
  // Each mark gives a confidence of 64, so the mean is 64 and the score tanh(0.001 * 64).
  EXPECT_NEAR(face.confidence(), 0.0639, 1e-4);
  expectNodes(face.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH),
              {{72, 61}, {109, 63}, {90, 98}});
}

TEST(LocalDetectorTest, TellsHowTheHeadIsTilted) {
  for (const float roll : {0.0f, 0.5f, -2.0f}) {
    egp_SpatialGraph face = startNodes();
    face.rotate(roll, face.center(), egp_SpatialGraph(face));
    egp_SpatialGraph found;
    // The image has no marks, so the roll must come from the nodes given and not from anything
    // found.
    markDetector().process(ground(kSize, kSize), face, found);
    EXPECT_NEAR(found.roll(), roll, 0.01f);
  }
}

// The two ids that change places in a mirror.
ebs_IntArr eyePair() {
  ebs_IntArr ids;
  for (const int32 id : {0, 1}) ids.append(id);
  return ids;
}

// By their eyes alone, which fit upside down as well.
TEST(LocalDetectorTest, SeesHeadsThatLookToTheOtherSideInAMirror) {
  vde_LocalPoseDetector detector;
  detector.detector.set(markDetector());
  detector.nodeIdMap.set(eyePair());
  detector.enforcePanSymmetry = true;
  detector.panDev = 30;
  eim_ByteImage image = threeMarks();
  image.mirrorX();
  egp_SpatialGraph face = graphOf({{50, 61, 0}, {90, 61, 0}});
  face.principalMat = vde_poseMat({0, -20, 0}, vde_EULER_ZYX);
  detector.process(image, face, face);
  // In the mirror x becomes 160 - x, which turns 72, 109 and 90 into 88, 51 and 70. The nodes keep
  // the detector's order, but the first now lies on the right and so has id 1, like the node given
  // at (90, 61).
  expectNodes(face, {{88, 61}, {51, 63}, {70, 98}}, 1.1f);
  EXPECT_EQ(face.node(0).id, 1);
}

// Also if it knows nothing but the eyes.
TEST(LocalDetectorTest, TellsHowHeadsInAMirrorAreTilted) {
  vlf_LocalDetector eyes = markDetector();
  // Assigning through the reference changes the graph inside eyes, which must happen before eyes
  // is handed to the pose detector. The three tags and features stay.
  egp_SpatialGraph& reference = eyes.refGraph.object<egp_SpatialGraph>();
  reference = graphOf({{20, 20, 0}, {60, 20, 0}});
  vde_LocalPoseDetector detector;
  detector.detector.set(eyes);
  detector.nodeIdMap.set(eyePair());
  detector.enforcePanSymmetry = true;
  detector.panDev = 30;
  egp_SpatialGraph face = graphOf({{50, 61, 0}, {90, 61, 0}});
  face.principalMat = vde_poseMat({0, -20, 0}, vde_EULER_ZYX);
  eim_ByteImage image = threeMarks();
  image.mirrorX();
  detector.process(image, face, face);
  EXPECT_EQ(face.node(0).id, 1);
  // A fit that is upside down would give about 180 here.
  EXPECT_NEAR(vde_poseVec(face.principalMat, vde_EULER_ZYX).z, 0, 5);
}

TEST(LocalDetectorTest, LeavesNodesWithoutFeatureWhereTheOthersSay) {
  vlf_LocalDetector detector = markDetector();
  // Empties the entry of "chin" but does not remove it, so the array still has one entry for each
  // landmark.
  detector.featureArr.object<ebs_ObjectList>()[2] = ebs_ObjectRef();
  // Both seen nodes have moved by (3, 2).
  const eim_ByteImage image = marksAt({{73, 62}, {113, 62}});
  egp_SpatialGraph graph;
  ebs_FloatArr confidences;
  // Two landmarks with 64 each are shared among all three nodes.
  EXPECT_NEAR(detector.process(image, startNodes(), graph, confidences),
              std::tanh(0.064 * 2 / 3), 1e-4);
  EXPECT_EQ(written(confidences), "ebs_FloatArr size = 3 ( 64, 64, 0 )");
  // The third node starts at (90, 100) and goes with the others by (3, 2) to (93, 102). With
  // resetUndetectedPositions it is back at y = 100.
  expectNodes(graph, {{73, 62}, {113, 62}, {93, 102}});
  detector.resetUndetectedPositions = true;
  detector.process(image, startNodes(), graph);
  EXPECT_NEAR(graph.position(2).y, 100, 0.01);
}

TEST(LocalDetectorTest, LooksMoreCloselyAboutPromisingPlaces) {
  vlf_LocalDetector detector = markDetector();
  // A grid of 3 pixels can miss the best window of a mark. The neighbours weighed about promising
  // windows must make up for that and lead to the same places as a stride of 1.
  detector.stride = 3;
  egp_SpatialGraph graph;
  detector.process(threeMarks(), startNodes(), graph);
  expectNodes(graph, {{72, 61}, {109, 63}, {90, 98}});
  detector.stride = 0;
  EXPECT_THAT(
      errorOf([&] { detector.process(threeMarks(), startNodes(), graph); }),
      EndsWith("stride is below 1"));
}

TEST(LocalDetectorTest, KeepsNodesThatItDoesNotKnow) {
  vlf_LocalDetector detector = markDetector();
  detector.keepInputNodes = true;
  egp_SpatialGraph graph = startNodes();
  // The detector's reference graph has no id 9. The node must come through with its depth,
  // although input and output are the same object.
  graph.addNode(9, {1, 2, 30});
  detector.process(threeMarks(), graph, graph);
  expectNodes(graph, {{72, 61}, {109, 63}, {90, 98}, {1, 2}});
  EXPECT_EQ(graph.position(3).z, 30);
}

TEST(LocalDetectorTest, ReadsBothFormsOfItsNodes) {
  const vlf_LocalDetector detector = markDetector();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vlf_LocalDetector>(written(detector, ioType), ioType);
    // Both copies are compared as text, whichever form they were read from, so a tag or feature
    // lost in the binary form would show.
    EXPECT_EQ(written(copy), written(detector));
  }
  std::string text = written(detector);
  // Replaces everything from the nodes up to "stage base", thus also the feature array, by the
  // form with features in its rows. The feature of "chin" is given as a whole detector, whose own
  // feature for "chin" is to be taken, and "nose" has none.
  const size_t start = text.find("scan nodes:");
  text.replace(start, text.find("stage base") - start,
               "scan data: \"chin\" ( 40, 60 ) feature = " +
                   written(ebs_ObjectRef(detector)) +
                   " \"nose\" ( 1, 2 ) end_of_data ");
  const auto other = readFrom<vlf_LocalDetector>(text);
  EXPECT_EQ(other.feature("chin").patchWidth(), 16);
  EXPECT_THAT(errorOf([&] { other.feature("nose"); }),
              HasSubstr("no feature for tag 'nose'"));
  EXPECT_THAT(errorOf([&] { other.feature("ear"); }),
              HasSubstr("could not find tag 'ear'"));
  auto wrong = detector;
  // The tag "chin" is known, so both errors below come from the array: first there is none, then
  // it is a lone feature instead of a collection.
  wrong.featureArr = ebs_ObjectRef();
  EXPECT_THAT(errorOf([&] { wrong.feature("chin"); }),
              EndsWith("no features specified"));
  wrong.featureArr.set(markFeature());
  EXPECT_THAT(errorOf([&] { wrong.feature("chin"); }),
              EndsWith("wrong object (vlf_CompactQuadFeature)"));
}

// Two eyes and a mouth, 20 pixels between the eyes.
egp_SpatialGraph meanFace() {
  return graphOf({{-10, 0, 0}, {10, 0, 0}, {0, 20, 5}, {0, 8, 15}});
}

// The reference distance of 20 between nodes 0 and 1 is just what meanFace has, so the patch shows
// the face at the size of its reference graph.
vlf_PatchImageTrafo patchTrafo() {
  vlf_PatchImageTrafo trafo;
  trafo.refGraph.set(meanFace());
  trafo.refDistance = {0, 1, 20};
  trafo.width = trafo.height = 60;
  return trafo;
}

// The centre of the reference is at (0, 7) between its nodes.
constexpr float kEyes = 30 - 7;

struct TrafoCase {
  const char* name;
  bool depthFit, fullWarp;
  float size;  // Of the face in the image, against that in the patch.
};

class PatchImageTrafoTest : public testing::TestWithParam<TrafoCase> {};

TEST_P(PatchImageTrafoTest, PutsTheFaceOnItsReference) {
  const TrafoCase& c = GetParam();
  vlf_PatchImageTrafo trafo = patchTrafo();
  trafo.depthFit = c.depthFit;
  trafo.fullWarp = c.fullWarp;
  // The face lies on its side in the image.
  egp_SpatialGraph face = meanFace();
  face.rotate(M_PI / 2, ets_Float3DVec(), egp_SpatialGraph(face));
  face.scale(c.size, ets_Float3DVec());
  face.translate(ets_Float2DVec(80, 80));
  eim_ByteImage image = ground(kSize, kSize);
  // Only the eye of node 0 is made dark. In the patch it must be at (20, 23) while the other eye
  // at (40, 23) stays bright, so a patch that is mirrored or upside down fails.
  const ets_Int2DVec eye(ets_Float2DVec(face.position(0)));
  for (int32 y = -6; y < 6; ++y) {
    for (int32 x = -6; x < 6; ++x) image.pixel(eye.x + x, eye.y + y) = 10;
  }
  eim_ByteImage patch;
  egp_SpatialGraph graph;
  trafo.process(image, face, patch, graph);
  ASSERT_EQ(patch.width(), 60);
  expectNodes(graph,
              {{20, kEyes}, {40, kEyes}, {30, kEyes + 20}, {30, kEyes + 8}},
              0.1f);
  EXPECT_LT(patch.pixel(20, 23), 60);
  EXPECT_GT(patch.pixel(40, 23), 140);
  EXPECT_NEAR(graph.roll(), 0, 0.01);
}

INSTANTIATE_TEST_SUITE_P(
    PatchImageTrafo, PatchImageTrafoTest,
    testing::Values(TrafoCase{"Flat", false, false, 1.5f},
                    TrafoCase{"InDepth", true, false, 1.5f},
                    TrafoCase{"Bent", false, true, 1.5f},
                    TrafoCase{"LargeAndBent", false, true, 2.5f}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PatchImageTrafoTest, ReadsOldData) {
  const vlf_PatchImageTrafo trafo = patchTrafo();
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vlf_PatchImageTrafo>(written(trafo, ioType), ioType);
    EXPECT_EQ(written(copy), written(trafo));
  }
  // Version 1.00 has a single number as reference distance, and an offset. This text gives no
  // patch size, so width must come out as -1.
  const auto old = readFrom<vlf_PatchImageTrafo>(
      "vlf_PatchImageTrafo 1.00 ref graph = " +
      written(ebs_ObjectRef(meanFace())) +
      " full warp = false ref distance = 7.5 offset = ( 1, 2 )");
  EXPECT_EQ(old.refDistance.value, 7.5f);
  EXPECT_EQ(old.width, -1);
}

TEST(PatchImageTrafoTest, RefusesWhatItCannotDo) {
  vlf_PatchImageTrafo trafo = patchTrafo();
  eim_ByteImage patch;
  eim_FloatImage floats;
  EXPECT_THAT(errorOf([&] { trafo.process(ground(9, 9), meanFace(), floats); }),
              EndsWith("is not yet supported"));
  egp_SpatialGraph stranger;
  // The reference graph has the ids 0 to 3 only.
  stranger.addNode(223, {4, 4, 0});
  EXPECT_THAT(errorOf([&] { trafo.process(ground(9, 9), stranger, patch); }),
              EndsWith("the face has no node of the reference graph"));
  // With no node 7 there is no distance to measure, and so nothing to take the scale from.
  trafo.refDistance.id2 = 7;
  EXPECT_THAT(errorOf([&] { trafo.process(ground(9, 9), meanFace(), patch); }),
              EndsWith("no reference distance"));
}

TEST(SelectiveGraphMergerTest, TakesChosenNodes) {
  vlf_SelectiveGraphMerger merger;
  for (const int32 id : {0, 1}) merger.idArr1.append(id);
  for (const int32 id : {1, 2}) merger.idArr2.append(id);
  egp_SpatialGraph graph = graphOf({{0, 0, 0}, {10, 0, 0}, {20, 0, 0}});
  // Node 0 is taken from the first graph and node 2 from the second. Node 1 is chosen from both,
  // so (10, 0) and (5, 5) give their mean (7.5, 2.5). The first graph is also the output.
  merger.merge(graph, graphOf({{5, 5, 0}, {5, 5, 0}, {6, 6, 0}}), graph);
  expectNodes(graph, {{0, 0}, {7.5f, 2.5f}, {6, 6}});
  EXPECT_EQ(written(readFrom<vlf_SelectiveGraphMerger>(written(merger))),
            written(merger));
  EXPECT_EQ(readFrom<vlf_SelectiveGraphMerger>(
                "vlf_SelectiveGraphMerger 1.00 node balance = 1")
                .nodeBalance,
            1);
}

TEST(TwoPointPoseEstimatorTest, LooksAlongItsLine) {
  const egp_SpatialGraph head =
      graphOf({{-3, -2, 0}, {3, -2, 0}, {0, 1, 3}, {0, 6, 0}, {0, 1, -5}});
  vlf_TwoPointPoseEstimator estimator;
  estimator.graph1.set(head);
  estimator.graph2.set(head);
  // Nodes 4 and 2 are at (0, 1, -5) and (0, 1, 3), so the line between them runs along the z axis
  // of the head.
  estimator.id1 = 4;
  estimator.id2 = 2;
  for (const bool correction : {false, true}) {
    estimator.sphericZCorrection = correction;
    for (const ets_Float3DVec& pose :
         {ets_Float3DVec(0, 0, 0), ets_Float3DVec(10, 20, 0)}) {
      const ets_Float3DMat turn = vde_poseMat(pose, vde_EULER_ZXY);
      egp_SpatialGraph seen = head;
      // The head is seen at twice its size, but the estimate is compared with the plain turn, so
      // the scale must not show in it.
      seen.transform(turn * 2, ets_Float3DVec());
      ets_Float3DMat estimate;
      estimator.process(seen, estimate);
      const ets_Float3DVec line = turn.mapVec({0, 0, 1});
      EXPECT_NEAR(estimate.m[2][0], line.x, 0.01);
      EXPECT_NEAR(estimate.m[2][1], line.y, 0.01);
      EXPECT_NEAR(estimate.m[0][0], line.z, 0.01);
    }
  }
  estimator.id2 = 9;
  ets_Float3DMat estimate;
  EXPECT_THAT(errorOf([&] { estimator.process(head, estimate); }),
              EndsWith("missing or incorrect graph 2"));
}

vlf_SingleLocalDetector partDetector() {
  vlf_SingleLocalDetector detector;
  vlf_PatchImageTrafo trafo = patchTrafo();
  trafo.depthFit = false;
  detector.imageTrafo.set(trafo);
  detector.feature.set(markFeature());
  // One step of 1.2 from scale 1 already passes the upper limit of 1.1, so a single scale is
  // looked at.
  detector.minScale = 1;
  detector.maxScale = 1.1f;
  detector.scaleStep = 1.2f;
  detector.stride = 1;
  return detector;
}

// One mark, which the upright face has at (20, 30).
TEST(SingleLocalDetectorTest, PutsItsGraphOnThePart) {
  vlf_SingleLocalDetector detector = partDetector();
  // The only node is at the centre of the feature's window of 16 by 16 pixels, so it should land
  // on the centre of the mark.
  detector.refGraph.set(graphOf({{8, 8, 0}}));
  egp_SpatialGraph face = meanFace();
  // Moves the mean of the nodes from (0, 7) to (80, 80). The upright face of 60 by 60 pixels then
  // begins at (50, 50).
  face.translate(ets_Float2DVec(80, 80 - 7));
  egp_SpatialGraph graph = face;
  const float confidence = detector.process(marksAt({{70, 80}}), graph, graph);
  expectNodes(graph, {{70, 80}}, 0.05f);
  // The 64 of the one mark is spread over 44 * 44 places, where 44 is the patch side of 60 less
  // the window side of 16.
  EXPECT_NEAR(confidence, 64.0 / (44 * 44), 1e-4);
  const eim_ByteImage dark = ground(kSize, kSize);
  graph = face;
  const ets_Float3DMat pose = ets_Float3DMat().rotationZ(0.5f);
  graph.principalMat = pose;
  EXPECT_EQ(detector.process(dark, graph, graph), 0);
  // With nothing found, the node goes to where the face has its node 0, and the pose that came in
  // is kept.
  expectNodes(graph, {{70, 73}});
  EXPECT_TRUE(graph.principalMat == pose);

  vlf_SelectiveGraphMerger merger;
  // Now node 1 is taken from the face and node 0 from the part, in this order, so the part's node
  // is second in the lists below.
  merger.idArr1.append(1);
  merger.idArr2.append(0);
  detector.graphMerger.set(merger);
  detector.stride = 2;
  detector.denseStageDrop = 1;
  graph = face;
  detector.process(marksAt({{70, 80}}), graph, graph);
  expectNodes(graph, {{90, 73}, {70, 80}}, 0.05f);
  graph = face;
  EXPECT_EQ(detector.process(dark, graph, graph), 0);
  expectNodes(graph, {{90, 73}, {70, 73}});

  EXPECT_EQ(written(readFrom<vlf_SingleLocalDetector>(written(detector))),
            written(detector));
  detector.minScale = 0.001f;
  EXPECT_THAT(errorOf([&] { detector.process(ground(9, 9), face, graph); }),
              EndsWith("makes the image too large"));
  // minScale is still too small here, so getting this error shows that the step is refused before
  // the image size is.
  detector.scaleStep = 1.001f;
  EXPECT_THAT(errorOf([&] { detector.process(ground(9, 9), face, graph); }),
              EndsWith("lead nowhere"));
}

TEST(SingleLocalDetectorTest, FindsPartsByTrees) {
  vlf_SingleLocalDetector detector = partDetector();
  detector.refGraph.set(graphOf({{8, 8, 0}}));
  detector.stageBase = 1e-6f;
  // All windows pass the first stage.
  std::string first = written(markFeature());
  // Each "-64" becomes "1", which cannot form another "-64", so the search comes to an end.
  for (size_t i; (i = first.find("-64")) != std::string::npos;) {
    first.replace(i, 3, "1");
  }
  vlf_Sequence stages;
  stages.append(readFrom<vlf_CompactQuadFeature>(first));
  stages.append(markFeature());
  vlf_Tree tree;
  tree.root.set(stages);
  detector.feature.set(tree);
  egp_SpatialGraph graph = meanFace();
  graph.translate(ets_Float2DVec(80, 80 - 7));
  // Windows that pass the first stage alone must not pull the mean away from the mark. The tiny
  // stage base is in effect here.
  detector.process(marksAt({{70, 80}}), graph, graph);
  expectNodes(graph, {{70, 80}}, 0.1f);
}

// As a vde_LocalPoseDetector asks for heads that look to the other side.
TEST(SingleLocalDetectorTest, FindsPartsInAMirror) {
  vlf_SingleLocalDetector detector = partDetector();
  detector.refGraph.set(graphOf({{8, 8, 0}}));
  egp_SpatialGraph face = meanFace();
  face.translate(ets_Float2DVec(80, 80 - 7));
  // The nodes are mirrored like the image but keep their ids: node 0 goes from x = 70 to 90, and
  // so does the mark.
  for (int32 i = 0; i < face.nodeCount(); ++i) {
    face.position(i).x = kSize - face.position(i).x;
  }
  face.principalMat = vde_poseMat({0, 20, 0}, vde_EULER_ZYX);
  eim_ByteImage image = marksAt({{70, 80}});
  image.mirrorX();
  detector.process(image, face, face);
  expectNodes(face, {{90, 80}}, 1.1f);
}

// A part may have landmarks that the face has not, such as the corners of an
// eye. Here the face has its nodes 0 and 1 at (70, 73) and (90, 73), and the
// upright face begins at (50, 50).
TEST(SingleLocalDetectorTest, KeepsAllLandmarksWhereItSeesNothing) {
  // With one node in common the part is only moved: (8, 8) goes to (70, 73), so (8, 12) goes to
  // (70, 77). With two, 10 pixels apart in the part and 20 in the face, it is doubled as well:
  // node 7, at (5, 4) from node 0, lands at (10, 8) from it, on (80, 81). With none, (8, 8) goes
  // to the corner of the upright face at (50, 50).
  const struct {
    const char* name;
    std::vector<std::pair<int32, ets_Float2DVec>> part;
    std::vector<ets_Float2DVec> expected;
  } kCases[] = {
      {"one in common",
       {{0, {8, 8}}, {7, {8, 12}}, {8, {12, 8}}},
       {{70, 73}, {70, 77}, {74, 73}}},
      {"two in common, half as far apart",
       {{7, {8, 12}}, {0, {3, 8}}, {1, {13, 8}}},
       {{80, 81}, {70, 73}, {90, 73}}},
      {"none in common", {{7, {8, 8}}, {8, {12, 8}}}, {{50, 50}, {54, 50}}},
  };
  vlf_SingleLocalDetector detector = partDetector();
  egp_SpatialGraph face = meanFace();
  face.translate(ets_Float2DVec(80, 80 - 7));
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.name);
    egp_SpatialGraph part;
    for (const auto& [id, place] : c.part) part.addNode(id, place);
    detector.refGraph.set(part);
    egp_SpatialGraph found;
    EXPECT_EQ(detector.process(ground(kSize, kSize), face, found), 0);
    ASSERT_EQ(found.nodeCount(), part.nodeCount());
    for (int32 i = 0; i < part.nodeCount(); ++i) {
      // The result must keep the order of the part's graph, even where id 7 comes before 0.
      EXPECT_EQ(found.nodeIndex(c.part[i].first), i);
      const ets_Float2DVec place(found.position(i));
      EXPECT_LT((place - c.expected[i]).norm(), 0.01f)
          << place.x << " " << place.y;
    }
  }
}

template <typename Detector>
void runDamaged(const Detector& detectorA) {
  const eim_ByteImage image = threeMarks();
  forDamagedData(detectorA, [&](const std::string& dataA, esm_IOType typeA) {
    // Reading and processing are both in here, as damage may show in either. The error text and
    // the graph are dropped, since any error and any result will do; what fails the test is a
    // crash.
    errorOf([&] {
      egp_SpatialGraph graph = startNodes();
      readFrom<Detector>(dataA, typeA).process(image, graph, graph);
    });
  });
}

// Whatever module files hold, it ends in an error or a result.
TEST(LocalDetectorTest, SurvivesDamagedData) {
  runDamaged(markDetector());
  vlf_SingleLocalDetector detector;
  detector.imageTrafo.set(patchTrafo());
  detector.feature.set(markFeature());
  detector.refGraph.set(graphOf({{8, 8, 0}}));
  detector.minScale = 1;
  detector.maxScale = 1.1f;
  detector.scaleStep = 1.2f;
  detector.stride = 4;
  runDamaged(detector);
}

}  // namespace

FACE_NAMESPACE_END
