// What landmarkers and the creator of users' graphs make of a face.

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ToolkitGraphCreator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfLandmarker.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeLandmarker.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// Moves all landmarks to the right.
template <typename Self, typename Base>
class Mover : public TestObject<Self, Base> {
 public:
  Mover(float stepA, float confidenceA)
      : stepE(stepA), confidenceE(confidenceA) {}
  float process(const eim_ByteImage&, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override {
    // Moves a copy and leaves the graph it was given alone, so a test that finds the input changed
    // can blame the landmarker.
    outGraphA = egp_SpatialGraph(inGraphA).translate({stepE, 0});
    return confidenceE;
  }
  using Base::process;

 private:
  const float stepE;
  const float confidenceE;
};

// There is one mover for each base, because the two landmarkers use different kinds of detectors.
class VdeMover : public Mover<VdeMover, vde_LocalDetector> {
  using Mover::Mover;
};
class VbfMover : public Mover<VbfMover, vbf_LocalDetector> {
  using Mover::Mover;
};

egp_SpatialGraph triangle() {
  egp_SpatialGraph graph;
  // Node 0 is at the origin, so its x after processing is the distance it was moved.
  graph.addNode(0, {0, 0, 0});
  graph.addNode(1, {10, 0, 0});
  graph.addNode(2, {0, 20, 0});
  return graph;
}

epi_CommonDCR carrierWithFace() {
  epi_CommonDCR carrier;
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).size(64, 64);
  carrier.set(epi_MAIN_SPATIAL_GRAPH, triangle());
  // Set here so that a test can see whether the flag survives the processing.
  carrier.setTopFlag(true);
  return carrier;
}

// Takes the first node in the order of adding, whatever its id. In graphs made from usersGraph
// that is the node with id 40.
float leftOf(const epi_CommonDCR& carrierA, epi_DCRID idA) {
  return carrierA.object<egp_SpatialGraph>(idA).position(0).x;
}

// What the users of these tests get: twice as large, with one more node in the
// middle of the first two.
egp_SpatialGraph usersGraph() {
  egp_SpatialGraph graph;
  // The face has no node with this id, so its place must follow from those of the other three.
  graph.addNode(40, {10, 0, 0});
  for (int32 i = 0; i < 3; ++i) {
    const ets_Float3DVec place = triangle().position(i);
    graph.addNode(i, {2 * place.x, 2 * place.y, 5});
  }
  return graph;
}

template <typename Landmarker>
class LandmarkerTest : public testing::Test {};
using Landmarkers = testing::Types<vfr_VdeLandmarker, vfr_VbfLandmarker>;
// Runs each of these tests once for each landmarker.
TYPED_TEST_SUITE(LandmarkerTest, Landmarkers);

TYPED_TEST(LandmarkerTest, MovesLandmarksAndThoseOfUsers) {
  using UsedMover =
      std::conditional_t<std::is_same_v<TypeParam, vfr_VdeLandmarker>, VdeMover,
                         VbfMover>;
  TypeParam module;
  // The errors are checked from no detector to a wrong one, before a fitting one is set for the
  // rest of the test.
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace()); }),
              EndsWith("detector is missing"));
  module.detector.set(eim_ByteImage());
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace()); }),
              EndsWith("Incorrect detector attached 'eim_ByteImage'"));
  module.detector.set(UsedMover(3, 0.5f));
  const epi_CommonDCR input = carrierWithFace();
  // Holds on to the graph from before the processing, beyond the life of this temporary carrier.
  // Its first node must still be at 0 afterwards, so the landmarker has to put a new graph into
  // the result instead of moving this one.
  const ebs_ObjectPtr before(
      &epi_CommonDCR(input).object(epi_MAIN_SPATIAL_GRAPH));
  epi_CommonDCR result = module.process(input);
  EXPECT_EQ(leftOf(result, epi_MAIN_SPATIAL_GRAPH), 3);
  EXPECT_EQ(ebs_convert<egp_SpatialGraph>(*before, "").position(0).x, 0);
  // Without sdkGraph there is nothing to fit to the face, so no graph for users appears.
  EXPECT_FALSE(result.contains(epi_TOOLKIT_GRAPH));
  EXPECT_EQ(result.confidence(), 0.5f);
  EXPECT_TRUE(result.topFlag());

  module.sdkGraph.set(usersGraph());
  result = module.process(carrierWithFace());
  // The users' graph is twice as large as the face, so its first node goes from 10 to 5, and the
  // detector's step of 3 makes that 8.
  EXPECT_NEAR(leftOf(result, epi_TOOLKIT_GRAPH), 8, 1e-3);
}

TEST(VdeLandmarkerTest, FilesConfidenceAndPose) {
  class Estimator : public TestObject<Estimator, vde_PoseEstimator> {
   public:
    void process(const egp_SpatialGraph&,
                 ets_Float3DMat& outPoseMatA) const override {
      // The angles are turned into a matrix here and back into angles by the landmarker, which is
      // why they are compared with a tolerance below.
      outPoseMatA = vde_poseMat({10, 20, 30}, vde_EULER_ZXY);
    }
    using vde_PoseEstimator::process;
  };
  vfr_VdeLandmarker module;
  module.poseEstimator.set(Estimator());
  module.confExp = 2;
  // 0.5 to the power of 2 is 0.25. A negative certainty stays as it is, since squaring -0.5 would
  // turn it into a positive confidence.
  for (const auto& [certainty, confidence] :
       {std::pair(0.5f, 0.25f), {-0.5f, -0.5f}}) {
    module.detector.set(VdeMover(0, certainty));
    const epi_CommonDCR result = module.process(carrierWithFace());
    EXPECT_EQ(result.confidence(), confidence);
    // The same number is also filed among the attributes, under a name.
    EXPECT_EQ(result.object<ebs_ObjectSSet>(epi_ATTRIBUTES).toFloat("lm-conf"),
              confidence);
    const auto& pose = result.object<ets_FloatVec>(epi_POSE_INFO);
    EXPECT_THAT(std::vector<float>(pose.begin(), pose.end()),
                testing::Pointwise(testing::FloatNear(1e-3f), {10, 20, 30}));
  }
  // The detector from the loop is still in place, so only the estimator can cause this error.
  module.poseEstimator.set(eim_ByteImage());
  EXPECT_THAT(errorOf([&] { module.in(carrierWithFace()); }),
              EndsWith("Incorrect pose estimator attached 'eim_ByteImage'"));
}

TEST(VdeLandmarkerTest, MakesASequenceOfOldCollections) {
  // Writes a file of version 1.01 around the given collection, so that reading has to convert it.
  const auto read = [](const ebs_Object& detectorsA) {
    return readFrom<vfr_VdeLandmarker>(
        "vfr_VdeLandmarker 1.01 detector = " +
        written(ebs_ObjectRef(detectorsA)) +
        " sdk graph = ebs_ObjectRef to NULL conf exp = 2");
  };
  // One detector is in a list within the list, the other is itself a sequence.
  ebs_ObjectList inner;
  inner.append(vpf_LocalDetector());
  ebs_ObjectList detectors;
  detectors.append(inner);
  detectors.append(vde_LocalDetectorSequence());
  const vfr_VdeLandmarker module = read(detectors);
  EXPECT_EQ(module.confExp, 2);
  const auto& sequence =
      module.detector.object<vde_LocalDetectorSequence>().sequence;
  // The inner list is dissolved, so its detector comes first as an element of its own. The
  // sequence counts as one element.
  EXPECT_EQ(sequence.size(), 2);
  EXPECT_NE(ebs_cast<vpf_LocalDetector>(*sequence.element(0)), nullptr);
  // An image is no detector. The error has to name its class, although the elements before it are
  // valid.
  detectors.append(eim_ByteImage());
  EXPECT_THAT(errorOf([&] { read(detectors); }),
              HasSubstr("Invalid detector object (eim_ByteImage)"));
}

TEST(VbfLandmarkerTest, RefinesByOneDetectorAfterTheOther) {
  ebs_ObjectArr detectors;
  detectors.append().set(VbfMover(3, 0.5f));
  detectors.append().set(VbfMover(4, 0.25f));
  vfr_VbfLandmarker module;
  module.detector.set(detectors);
  const epi_CommonDCR result = module.process(carrierWithFace());
  // The second detector starts from what the first one found: 3 + 4 = 7.
  EXPECT_EQ(leftOf(result, epi_MAIN_SPATIAL_GRAPH), 7);
  // The mean of both: ( 0.5 + 0.25 ) / 2.
  EXPECT_EQ(result.confidence(), 0.375f);
}

struct Extraction {
  const char* name;
  // The nodes that are asked for, in the order the result should have.
  std::vector<int32> ids;
  int32 maxNodes;
  std::vector<int32> expected;
  // How the message ends. A result may be expected along with an error.
  const char* error;
};

class ToolkitGraphCreatorTest : public testing::TestWithParam<Extraction> {};

TEST_P(ToolkitGraphCreatorTest, PicksNodes) {
  const Extraction& c = GetParam();
  epi_CommonDCR carrier;
  auto& face = carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
  for (int32 id = 0; id < 4; ++id) {
    // The x of a node equals its id, so a node that got the place of another one is noticed below.
    egp_SpatialNode& node = face.addNode(id, {static_cast<float>(id), 1, 0});
    // Nodes 0 to 2 are in groups 0 and 1, but node 3 is only in group 0. The mask below selects
    // group 1, so node 3 cannot be found by its id.
    node.setGroups(ebs_BitField(id == 3 ? 1 : 3));
  }
  carrier.setTopFlag(true);
  vfr_ToolkitGraphCreator module;
  module.groupMask = ebs_BitField(2);
  module.maxNodes = c.maxNodes;
  for (const int32 id : c.ids) module.idArr.append(id);
  EXPECT_THAT(errorOf([&] { module.in(carrier); }), EndsWith(c.error));
  // The box has to be there even after an error, and it includes node 3, which is outside the
  // mask.
  EXPECT_EQ(carrier.object<ets_FloatRect>(epi_TOOLKIT_BOUNDING_BOX).vecMax.x,
            3);
  std::vector<int32> ids;
  // Where no graph is made, ids stays empty, as such cases expect.
  if (const auto* const graph =
          carrier.find<egp_SpatialGraph>(epi_TOOLKIT_GRAPH)) {
    for (int32 i = 0; i < graph->nodeCount(); ++i) {
      ids.push_back(graph->node(i).id);
      EXPECT_EQ(graph->position(i).x, ids.back());
    }
  }
  EXPECT_EQ(ids, c.expected);
}

// Requested nodes come first and may repeat. If maxNodes leaves room, the others follow, even node
// 3 from outside the mask. No result has more nodes than the face, so five requests give four
// nodes and an error, as does a limit of 2 for three requests. An id that is not found prevents
// the graph altogether, even as the fifth request, which would not have fitted in anyway.
INSTANTIATE_TEST_SUITE_P(
    ToolkitGraph, ToolkitGraphCreatorTest,
    testing::Values(
        Extraction{"InOrder", {1, 2, 0}, 3, {1, 2, 0}, ""},
        Extraction{"WithOthers", {2}, 9, {2, 1, 0, 3}, ""},
        Extraction{"Twice", {1, 1}, 2, {1, 1}, ""},
        Extraction{
            "TooFew", {1, 2, 0}, 2, {1, 2}, "extracted 2 of 3 requested nodes"},
        Extraction{"MoreThanThereAre",
                   {0, 1, 2, 0, 1},
                   9,
                   {0, 1, 2, 0},
                   "extracted 4 of 5 requested nodes"},
        Extraction{"OneIsMissing",
                   {0, 1, 2, 0, 7},
                   9,
                   {},
                   "id '7' not found in graph"},
        Extraction{"InAnotherGroup", {3}, 3, {}, "id '3' not found in graph"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ToolkitGraphCreatorTest, BendsTheGraphOfUsers) {
  vfr_ToolkitGraphCreator module;
  egp_SpatialGraph graph = usersGraph();
  // Now four times as large as the face, so the first node is at 20 and has to end up at 20 / 4 =
  // 5.
  graph.scale(2, {});
  const ets_Float3DMat pose = graph.principalMat;
  module.outGraph.set(graph);
  const epi_CommonDCR result = module.process(carrierWithFace());
  EXPECT_NEAR(leftOf(result, epi_TOOLKIT_GRAPH), 5, 1e-3);
  // The nodes are fitted to the face, but the matrix stays that of the users' graph.
  EXPECT_TRUE(result.object<egp_SpatialGraph>(epi_TOOLKIT_GRAPH).principalMat ==
              pose);
}

}  // namespace

FACE_NAMESPACE_END
