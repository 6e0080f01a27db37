/*
 * Checks the detector from the reading of a single map up to a landmark found in an image.
 * vin_findSpot() is tested with numbers that can be worked out by hand. For process(),
 * spotDetector() builds a network that hands its input on, so a bright spot in the image is a peak
 * in the map. Other tests assign settings and feed the detector damaged files.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Int8NetDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/WeightedLayer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

ebs_IntArr ids(int32 idA) {
  ebs_IntArr arr;
  arr.append(idA);
  return arr;
}

ets_Float2DAlt identity() {
  ets_Float2DAlt alt;
  alt.setIdentity();
  return alt;
}

TEST(Int8NetDetectorTest, TellsWhereAMapIsLarge) {
  vin_Int8NetDetector detector;
  detector.zeroAct = 0;
  detector.oneAct = 1;
  detector.idArr = ids(7);
  vin_Int8Image map({3, 3}, 0, -6);
  // The map is empty, so only the expected place counts, with weight 1 and variance 1.
  const vin_Spot expected = vin_findSpot(detector, map, 0, {1, 1});
  EXPECT_EQ(expected.mean.x, 1);
  EXPECT_EQ(expected.precision.m[0][0], 1) << "as the settings say";
  EXPECT_EQ(expected.evidence, 1);

  // Byte 64 at -6 is 1, which weighs 9/16, so the sum is 1.5625. The mean is (1 + 2 * 0.5625) /
  // 1.5625 = 1.36. The variance in x is 4.25 / 1.5625 - 1.36 * 1.36 = 0.8704, whose inverse is
  // 1.1489; in y it is 0.64, with the inverse 1.5625.
  map.pixel(2, 1) = 64;
  const vin_Spot spot = vin_findSpot(detector, map, 0, {1, 1});
  EXPECT_FLOAT_EQ(spot.mean.x, 1.36f);
  EXPECT_FLOAT_EQ(spot.mean.y, 1);
  EXPECT_NEAR(spot.precision.m[0][0], 1.1489, 0.0001);
  EXPECT_FLOAT_EQ(spot.precision.m[1][1], 1.5625f);
  EXPECT_EQ(spot.precision.m[0][1], 0);
  detector.oneAct = 0;
  EXPECT_THAT(errorOf([&] { vin_findSpot(detector, map, 0, {}); }),
              HasSubstr("the same"));
}

// A face of three nodes, as large as in the image below. The network gives the
// image itself as the map of node 7.
vin_Int8NetDetector spotDetector() {
  vin_BundledConvInt8Layer net;
  net.rExp = -7;
  net.fBundle = net.rBundle = 1;
  net.kernelSize = {1, 1};
  net.rSize = net.fAreaE = net.rAreaE = {16, 16};
  // A single weight of 64 / 64 = 1, which passes each number on.
  net.weightImageArr.append(vin_Int8Image({1, 1}, 64, -6));
  egp_SpatialGraph model;
  model.addNode(0, {-1, 0, 0});
  model.addNode(1, {1, 0, 0});
  model.addNode(7, {0, 1, 0});
  vin_Int8NetDetector detector;
  detector.net.set(net);
  detector.refGraph.set(model);
  // Nodes 0 and 1 are 2 apart in the model and 20 in the sample, so the model is scaled by 10.
  detector.refDistance = {0, 1, 20};
  detector.idArr = ids(7);
  detector.altArr.append().set(identity());
  // The expected place gets no weight, so the position comes from the map alone.
  detector.inputActivity = 0;
  return detector;
}

TEST(Int8NetDetectorTest, FindsALandmarkInTheImage) {
  egp_SpatialGraph graph;
  graph.addNode(0, {20, 30, 0});
  graph.addNode(1, {40, 30, 0});
  graph.addNode(7, {30, 40, 0});
  eim_ByteImage image(60, 60);
  image.fill(0);
  // The middle of this square is (32, 41), while the graph has node 7 at (30, 40). A detector that
  // only repeated the graph would fail below.
  for (int32 i = 0; i < 9; ++i) image.pixel(31 + i % 3, 40 + i / 3) = 255;

  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    // The detector is written and read back first, so the result depends on its network, graph and
    // transforms being stored whole.
    const auto detector =
        readFrom<vin_Int8NetDetector>(written(spotDetector(), type), type);
    vtp_Detection detection(ids(7));
    EXPECT_GT(detector.process(image, graph, detection), 0);
    ASSERT_EQ(detection.detections, 1);
    EXPECT_NEAR(detection.detArr[0][0], 32, 0.01);
    EXPECT_NEAR(detection.detArr[0][1], 41, 0.01);
  }
  vtp_Detection detection(ids(8));
  EXPECT_THAT(errorOf([&] { spotDetector().process(image, graph, detection); }),
              HasSubstr("node id '7' not part of topology"));
}

TEST(Int8NetDetectorTest, TakesSettings) {
  vin_Int8NetDetector detector;
  ebs_ObjectSSet settings;
  settings.set("precision", ebs_makeObj<ebs_FloatObj>(0.5f));
  // Assigned through the base class, as by a caller that does not know the type of the object.
  static_cast<ebs_Object&>(detector) = settings;
  EXPECT_EQ(detector.precision, 0.5f);
  EXPECT_EQ(detector.inputStdDev, 1);
  settings.set("allow mirroring", ebs_makeObj<ebs_BoolObj>(true));
  static_cast<ebs_Object&>(detector) = settings;
  EXPECT_TRUE(detector.allowMirroring());
}

// Whatever module files hold, it ends in an error or a result.
TEST(Int8NetDetectorTest, SurvivesDamagedData) {
  // Node 7 is left out, so its expected place has to come from the reference graph.
  egp_SpatialGraph graph;
  graph.addNode(0, {20, 30, 0});
  graph.addNode(1, {40, 30, 0});
  eim_ByteImage image(60, 60);
  image.fill(0);
  forDamagedData(spotDetector(),
                 [&](const std::string& dataA, esm_IOType typeA) {
                   // The text of the error is dropped: raising is as good as a result here, and
                   // only a crash or a hang fails the test.
                   errorOf([&] {
                     vtp_Detection detection(ids(7));
                     readFrom<vin_Int8NetDetector>(dataA, typeA)
                         .process(image, graph, detection);
                   });
                 });
}

}  // namespace

FACE_NAMESPACE_END
