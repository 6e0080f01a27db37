/*
 * Checks the search by channels, the reading of pose features and their behaviour in a mirror.
 * sideFeature makes a small pose feature that asks for a mirror, sideDetector puts it into a
 * detector, which thereby gets two channels, and foundIn turns the detections of one channel into
 * text to compare. Broken features are written and read back, since reading is where their
 * contradictions are found.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/PyramidSatDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/test_face.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Sees heads that look to the side, by the test face.
vpf_PoseFeature sideFeature(float rollA = 0) {
  vpf_PyramidSatFeature upright;
  upright.mainFeatureRef.set(faceFeature());
  upright.poses.append(ets_Float3DVec(5, 30, rollA));
  upright.weights.append(1);
  vpf_PoseFeature feature;
  // The landmarks stand at x 1 and 7, which a mirror exchanges.
  feature.refGraph.addNode(0, {1, 3, 0});
  feature.refGraph.addNode(1, {7, 3, 8});
  upright.graphs.append(feature.refGraph);
  feature.features.append(upright);
  feature.hitLimit = 1;
  feature.needsMirror = true;
  return feature;
}

vpf_PyramidSatDetector sideDetector(float rollA = 0) {
  vpf_SatDetector detector;
  detector.scaleStep = 2;
  detector.feature.set(sideFeature(rollA));
  return vpf_PyramidSatDetector(detector);
}

std::string foundIn(const vpf_PyramidSatDetector& detectorA, int32 channelA,
                    const eim_ByteImage& imageA) {
  vde_DetInfoArr infos;
  detectorA.process(channelA, imageA, {}, infos);
  std::string text;
  for (const vde_DetInfo& info : infos) {
    text += ebs_format("(%g %g %g) pan %g roll %g graph %i  ", info.uls.x,
                       info.uls.y, info.uls.z, info.pan, info.roll, info.gdx)
                .c_str();
  }
  return text;
}

TEST(PyramidSatDetectorTest, LooksWithOneChannelAtATime) {
  vpf_PyramidSatDetector detector = sideDetector();
  ASSERT_EQ(detector.channels(), 2);
  EXPECT_EQ(foundIn(detector, 0, twoTestFaces()),
            "(8 8 1) pan 30 roll 0 graph 0  (32 16 2) pan 30 roll 0 graph 0  ");
  ebs_ObjectList graphs;
  // Both channels add to one list, so the graph of channel 0 gets place 0 and that of channel 1
  // place 1. Hence the detections of channel 1 name graph 1 from here on.
  for (const int32 channel : {0, 1}) detector.listGraphs(channel, graphs);
  EXPECT_EQ(graphs.size(), 2);
  EXPECT_THAT(errorOf([&] { vpf_PoseFeature().listGraphs(graphs); }),
              HasSubstr("empty pyramidFeatureList"));
  // Leaves out the smaller face, which was found at scale 1 above.
  detector.setRange(1, 12, 20);
  EXPECT_EQ(foundIn(detector, 1, twoTestFaces()),
            "(32 16 2) pan -30 roll 0 graph 1  ");
  // A full circle, so that heads are also found in a picture turned to the right. There the 32 of
  // the larger face moves from x to y, and its roll becomes 90.
  EXPECT_TRUE(detector.setRollRange(-180, 360));
  EXPECT_EQ(foundIn(detector, 1, turnedRight(twoTestFaces())),
            "(16 32 2) pan -30 roll 90 graph 1  ");
  // The two channels are 0 and 1, so 2 is the first number out of range.
  EXPECT_THAT(errorOf([&] { foundIn(detector, 2, twoTestFaces()); }),
              HasSubstr("only support vpf_PoseFeature"));
}

// Measured in pictures, the poses of upright heads are not exactly upright.
TEST(PyramidSatDetectorTest, MirrorsFeaturesForNearlyUprightHeads) {
  // Both signs are tried, as they lie on either side of upright. The mirrored channel has to find
  // the same windows for each. No graphs were listed here, so the graph stays 0.
  for (const float roll : {-0.5f, 0.5f}) {
    EXPECT_EQ(foundIn(sideDetector(roll), 1, twoTestFaces()),
              "(8 8 1) pan -30 roll 0 graph 0  "
              "(32 16 2) pan -30 roll 0 graph 0  ")
        << roll;
  }
}

TEST(PyramidSatDetectorTest, TakesARangeForAllChannels) {
  vpf_PyramidSatDetector detector = sideDetector();
  // The graph of the channel does not help here: the range for all channels is measured in the
  // detector's own graph, which is not set yet.
  EXPECT_THAT(
      errorOf([&] { detector.setRange(12, 20); }),
      HasSubstr("void vpf_PyramidSatDetector::setRange( float minDistA, "
                "float maxDistA ):\nCould not determine"));
  // The detector can only be read from outside, so a changed copy is wrapped anew.
  vpf_SatDetector withGraph = detector.detector();
  withGraph.graph.set(sideFeature().refGraph);
  detector = vpf_PyramidSatDetector(withGraph);
  detector.setRange(12, 20);
  EXPECT_EQ(foundIn(detector, 0, twoTestFaces()),
            "(32 16 2) pan 30 roll 0 graph 0  ");
}

TEST(PyramidSatFeatureTest, NeedsAPoseForEachFeature) {
  vpf_PyramidSatFeature feature;
  feature.mainFeatureRef.set(faceFeature());
  // Writing does not check anything here. The error comes when the text with one main feature and
  // no pose is read.
  const std::string text = written(feature);
  EXPECT_THAT(errorOf([&] { readFrom<vpf_PyramidSatFeature>(text); }),
              HasSubstr("mismatch in main feature size"));
  ebs_ObjectArr features;
  // A collection is refused as pre feature even with a single feature in it. The pose is still
  // missing, so this error has to come before the one above.
  features.append().set(faceFeature());
  feature.preFeatureRef.set(features);
  EXPECT_THAT(
      errorOf([&] { readFrom<vpf_PyramidSatFeature>(written(feature)); }),
      HasSubstr("there can only be one pre feature"));
}

TEST(PyramidSatFeatureTest, NeedsAFeatureForEachPose) {
  // No features and no poses agree with each other, so an empty record can be read.
  EXPECT_EQ(errorOf([] {
              readFrom<vpf_PyramidSatFeature>(written(vpf_PyramidSatFeature()));
            }),
            "");
  vpf_PyramidSatFeature feature =
      sideFeature().features.elementAs<vpf_PyramidSatFeature>(0);
  feature.mainFeatureRef = ebs_ObjectRef();
  EXPECT_THAT(
      errorOf([&] { readFrom<vpf_PyramidSatFeature>(written(feature)); }),
      HasSubstr("no main feature attached"));
}

TEST(PoseFeatureTest, ExchangesSidesInAMirror) {
  vpf_PoseFeature feature = sideFeature();
  feature.turn(vbs_MIRROR_X);
  // Otherwise a mirrored channel would ask for a mirror again.
  EXPECT_FALSE(feature.needsMirror);
  // The node keeps its place in the graph, but takes the id of the other side along with the
  // mirrored position, 7 in place of 1.
  EXPECT_EQ(feature.refGraph.node(0).id, 1);
  EXPECT_EQ(feature.refGraph.position(0).x, 7);
  feature.turn(vbs_MIRROR_X);
  feature.needsMirror = true;
  EXPECT_EQ(feature.refGraph.node(0).id, 0);
  EXPECT_EQ(feature.features.elementAs<vpf_PyramidSatFeature>(0).poses[0].y,
            30);
}

// In a mirror, it sees each roll as it saw the opposite one.
TEST(PoseFeatureTest, SeesTheOppositeRollInAMirror) {
  eim_ByteImage image(8, 8);
  // The picture must differ from its mirror image, or a feature that was not mirrored would pass.
  // Its first row starts with 0 and ends with 7 * 7 * 5 = 245.
  for (int32 i = 0; i < 64; ++i) image.data[i] = static_cast<uint8>(i * i * 5);
  eim_ByteImage mirroredImage = image;
  mirroredImage.mirrorX();

  vpf_PoseFeature feature;
  for (int32 i = 0; i < 3; ++i) {
    std::vector<float> activities;
    // The activity tells both the feature and the table entry: 1042 is entry 42 of the feature for
    // 30 degrees.
    for (int32 k = 0; k < 200; ++k) activities.push_back(k + 1000.0f * i);
    vpf_PyramidSatFeature step;
    step.mainFeatureRef.set(
        rectFeature(8, 8, {{{{i, 1, 3, 2, 1}}, 0, activities}}));
    step.poses.append(ets_Float3DVec(0, 30, 30.0f * i));
    step.graphs.append(egp_SpatialGraph());
    step.weights.append(1);
    feature.features.append(step);
  }
  vpf_PoseFeature opposite = feature;
  opposite.turn(vbs_MIRROR_X);

  const auto activity = [](const vpf_PoseFeature::Variant& variantA,
                           const eim_ByteImage& imageA) {
    vlf_IntegralImages sums;
    sums.build(imageA);
    // Rows of the sums are 9 apart, one more than the image is wide.
    return variantA.variant.main[0]->activity(
        vbs_Window{sums.sums.data, sums.sqSums.data, 1, 9}, 0.1f);
  };
  // From -150 to 150 degrees in steps of 30, which makes 300 / 30 + 1 = 11 variants.
  const auto variants = feature.variants(-150, 300, false);
  const auto opposites = opposite.variants(-150, 300, false);
  ASSERT_EQ(variants.size(), 11u);
  for (size_t i = 0; i < 11; ++i) {
    // The roll of variant i is -150 + 30 * i, and its opposite stands at 10 - i. For i = 2 these
    // are -90 and, at place 8, 90 degrees.
    EXPECT_EQ(activity(opposites[10 - i], mirroredImage),
              activity(variants[i], image))
        << variants[i].variant.roll;
  }
}

// Whatever module files hold, it ends in an error or a result.
TEST(PyramidSatDetectorTest, SurvivesDamagedData) {
  const eim_ByteImage image = twoTestFaces();
  forDamagedData(
      sideDetector(), [&](const std::string& dataA, esm_IOType typeA) {
        // Takes up whatever is raised, by reading or because no channel 0 is left. The text found
        // is not compared, as damaged data may still give a valid detector.
        errorOf([&] {
          foundIn(readFrom<vpf_PyramidSatDetector>(dataA, typeA), 0, image);
        });
      });
}

}  // namespace

FACE_NAMESPACE_END
