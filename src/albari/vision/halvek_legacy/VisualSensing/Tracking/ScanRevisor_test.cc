/*
 * Checks vtr_ScanRevisor with a scripted detector, which reports the faces of the script and shows
 * there what settings it was given. Further down, vtr_plainSim() is checked with graphs of two
 * nodes.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/GraphSim.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(ScanRevisorTest, LooksForFacesAsLargeAsTheLast) {
  Script script;
  ScriptedDetector detector(script);
  vtr_ScanRevisor revisor;
  revisor.sizeRatio = 4;
  egp_SpatialGraph found;
  const auto process = [&] {
    return revisor.process(eim_ByteImage(100, 100), faceAt(50, 50), found);
  };
  EXPECT_THAT(errorOf(process), HasSubstr("no detector specified"));
  revisor.setDetector(&detector);
  // Switched on so that the test can see the revisor switch it off.
  script.ensembleMode = true;
  EXPECT_EQ(process(), 0);
  // The reference distance of the face is 20. A size ratio of 4 allows half and double of it, from
  // 10 to 40, so that the largest is 4 times the smallest.
  EXPECT_FLOAT_EQ(script.minScale, 10);
  EXPECT_FLOAT_EQ(script.maxScale, 40);
  EXPECT_FALSE(script.ensembleMode);

  script.faces.append(vde_DetInfo({40, 50, 1}, 0.2f));
  script.faces.append(vde_DetInfo({52, 50, 1}, 0.6f));
  EXPECT_FLOAT_EQ(process(), 0.6f);
  EXPECT_EQ(distance(found, faceAt(52, 50)), 0);
  // A negative first detection rules out all of them, even the second one with its 0.6.
  script.faces[0].act = -0.1f;  // It was closest to these, but found none.
  EXPECT_EQ(process(), -1);
  // The graph has no such node, so the distance is unknown and the revisor must leave the
  // detector's scale range alone.
  revisor.refDistance.id1 = 99;  // Detectors place what they like.
  detector.setScaleRange(30, 70);
  process();
  EXPECT_EQ(script.minScale, 30);
  EXPECT_EQ(script.maxScale, 70);
  // Where vde_isForTracking holds, the error goes on to the caller; elsewhere it becomes -1.
  script.detectorRaises = true;
  if (vde_isForTracking) {
    EXPECT_THAT(errorOf(process), HasSubstr("no detection"));
  } else {  // For want of a feature for such a face.
    EXPECT_EQ(process(), -1);
  }
}

// The detector would report a face for any region. At x = 95 the region still overlaps the image;
// at x = 300 or y = -200 it does not, and the revisor must return -1 without asking the detector.
TEST(ScanRevisorTest, TakesNobodyElseForAFaceThatHasLeft) {
  Script script;
  script.faces.append(vde_DetInfo({40, 50, 1}, 0.6f));
  ScriptedDetector detector(script);
  vtr_ScanRevisor revisor;
  revisor.setDetector(&detector);
  egp_SpatialGraph found;
  const eim_ByteImage image(100, 100);
  EXPECT_GT(revisor.process(image, faceAt(95, 50), found), 0);
  for (const auto& [x, y] : {std::pair(300.0f, 50.0f), {50, -200}}) {
    EXPECT_EQ(revisor.process(image, faceAt(x, y), found), -1);
  }
}

TEST(GraphSimTest, ComparesWhereNodesLie) {
  egp_SpatialGraph graph;
  graph.addNode(0, {0, 0, 0});
  graph.addNode(1, {2, 0, 0});
  egp_SpatialGraph moved = graph;
  EXPECT_EQ(vtr_plainSim(graph, moved), 1);
  moved.translate({1, 0, 0});
  // The nodes lie 2 apart and are moved by 1.
  EXPECT_FLOAT_EQ(vtr_plainSim(graph, moved), 0.5f);
  moved.addNode(2, {0, 0, 0});
  EXPECT_THAT(errorOf([&] { vtr_plainSim(graph, moved); }),
              HasSubstr("graphs differ in size"));
}

}  // namespace

FACE_NAMESPACE_END
