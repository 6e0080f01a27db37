/*
 * Tests the landmark detector on a grey image with three dark dots, each of which is a landmark.
 * dotDetector() has a feature that answers to a dot in the middle of its window, and placedBy()
 * starts the nodes beside the dots and returns confidence and positions as text. Further tests
 * cover the scanner that visits the windows, storing and merging of detectors, and the map that
 * pulls shapes towards likely ones.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/EigenShapeMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

constexpr int32 kDots[][2] = {{20, 20}, {44, 20}, {32, 38}};

egp_SpatialGraph dotGraph() {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < 3; ++i) {
    graph.addNode(i, {static_cast<float>(kDots[i][0]),
                      static_cast<float>(kDots[i][1]), 0});
  }
  return graph;
}

eim_ByteImage dotImage() {
  eim_ByteImage image(64, 48);
  image.fill(140);
  for (const auto& [x, y] : kDots) {
    // A dot covers 4 x 4 pixels from x - 2 to x + 1, so that its centre lies on the node, at the
    // border between two pixels.
    for (int32 i = 0; i < 16; ++i)
      image.pixel(x - 2 + i % 4, y - 2 + i / 4) = 80;
  }
  return image;
}

vpf_LocalDetector dotDetector() {
  vpf_LocalDetector detector;
  detector.patchWidth = detector.patchHeight = 8;
  detector.scanWidth = detector.scanHeight = 8;
  detector.refGraph.set(dotGraph());
  ebs_ObjectArr features;
  for (const auto& [x, y] : kDots) {
    // Nodes, names, tags, notes and features have to get one entry each per landmark, as they are
    // matched by index.
    detector.scanNodes.add(ets_Float2DVec(x, y));
    for (ebs_StringList* const list :
         {&detector.names, &detector.tags, &detector.notes}) {
      list->append(ebs_String("dot"));
    }
    // The outer 64 pixels weigh 0.25 and the inner 16 weigh -1 more, so an even grey cancels out.
    // Centred on a dot, the sum is 0.25 * 8000 - 1280 = 720, or 27.7 after division by the
    // standard deviation of 26. One pixel aside it is 480, or 18.5, which is below the threshold
    // of 20. So just the centred window gets the 300.
    features.append().set(
        rectFeature(8, 8,
                    {{{{0, 0, 8, 8, 0.25f}, {2, 2, 4, 4, -1}},
                      20,
                      {-1, -1, -1, -1, -1, -1, -1, -1, 300}}}));
  }
  detector.featureArr.set(features);
  return detector;
}

// Places nodes that start beside the dots.
std::string placedBy(const vpf_LocalDetector& detectorA,
                     const eim_ByteImage& imageA) {
  egp_SpatialGraph graph = dotGraph();
  // Two pixels right and one down is well within reach of a scan size of 8. The same graph serves
  // as input and output.
  graph.translate(ets_Float2DVec(2, 1));
  const float confidence = detectorA.process(imageA, graph, graph);
  std::string text = ebs_format("%.6f", confidence).c_str();
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    text += ebs_format(" (%.3f %.3f)", graph.position(i).x, graph.position(i).y)
                .c_str();
  }
  return text;
}

// Each dot is found with tanh(0.005 * 300) = 0.905148, and the confidence is (3 - (1 - 0.905148))
// / 3.
constexpr char kPlaced[] =
    "0.968383 (20.000 20.000) (44.000 20.000) (32.000 38.000)";

TEST(LocalDetectorTest, BringsNodesBackOntoTheirDots) {
  vpf_LocalDetector detector = dotDetector();
  EXPECT_EQ(placedBy(detector, dotImage()), kPlaced);
  // Changes nothing here, because a single window per dot has a positive activity and the mean is
  // that window.
  detector.weightedPosition = true;
  EXPECT_EQ(placedBy(detector, dotImage()), kPlaced);
  // The windows on the dots have a standard deviation of about 26. Below the limit all windows
  // give the same activity, and the nodes stay where they started.
  detector.minContrast = 50;  // Sees nothing any more.
  EXPECT_EQ(placedBy(detector, dotImage()),
            "0.000000 (22.000 21.000) (46.000 21.000) (34.000 39.000)");
  detector.compactFeatures = true;
  detector.minContrast = 0.5f;
  EXPECT_THAT(errorOf([&] { placedBy(detector, dotImage()); }),
              HasSubstr("minContrastE < 1.0"));
}

// The landmarks of a finder that has others than these do not tell where the
// face is, and there may be another one in the corner.
TEST(LocalDetectorTest, RefusesFacesWithoutAnyOfItsNodes) {
  egp_SpatialGraph graph = dotGraph();
  // None of these ids occurs in the reference graph, whose nodes are 0 to 2.
  for (int32 i = 0; i < 3; ++i) graph.node(i).id += 100;
  const egp_SpatialGraph face = graph;
  EXPECT_THAT(errorOf([&] { dotDetector().process(dotImage(), graph, graph); }),
              EndsWith("the face has no node of the reference graph"));
  // The graph is also the output, and the error must leave it as it was.
  EXPECT_EQ(written(graph), written(face));
  // One shared node is enough to find the face.
  graph.node(0).id = 0;
  EXPECT_GT(dotDetector().process(dotImage(), graph, graph), 0.9f);
}

// Stored maps of the confidence were fitted to what the formula gives for
// landmarks that several windows see: more than 1.
TEST(LocalDetectorTest, IsSurerOfLandmarksThatManyWindowsSee) {
  vpf_LocalDetector detector = dotDetector();
  ebs_ObjectArr features;
  for (int32 i = 0; i < 3; ++i) {
    // With a single entry in its table, the feature gives 60 for any window, which counts as
    // tanh(0.3) = 0.29. A mean above 10 thus takes at least 35 windows per landmark.
    features.append().set(rectFeature(8, 8, {{{{0, 0, 8, 8, 1}}, 0, {60}}}));
  }
  detector.featureArr.set(features);
  egp_SpatialGraph graph = dotGraph();
  ebs_FloatArr activities;
  const float quality = detector.process(dotImage(), graph, graph, activities);
  EXPECT_GT(activities.mean(), 10);
  // A mean above 1 raises the quality above 1, too: 10 would give (3 + 9) / 3 = 4.
  EXPECT_FLOAT_EQ(quality, (3 - (1 - activities.mean())) / 3);
}

TEST(LocalDetectorTest, TellsHowSureItIsOfEachLandmark) {
  vpf_LocalDetector detector = dotDetector();
  eim_ByteImage image = dotImage();
  // Paints over the third dot, which covers the pixels from (30, 36) to (33, 39).
  for (int32 i = 0; i < 16; ++i) image.pixel(30 + i % 4, 36 + i / 4) = 140;
  egp_SpatialGraph graph = dotGraph();
  ebs_FloatArr activities;
  detector.process(image, graph, graph, activities);
  ASSERT_EQ(activities.size(), 3);
  EXPECT_NEAR(activities[0], 0.905148, 1e-5);
  EXPECT_EQ(activities[1], activities[0]);
  // No window sees the third landmark, so its value is the best of the negative activities.
  EXPECT_LT(activities[2], 0);
}

TEST(LocalScannerTest, VisitsTheWindowsOfARegion) {
  eim_ByteImage image(20, 12);
  for (int32 i = 0; i < image.pixelCount(); ++i) image.data[i] = i % 20 * 9;
  vpf_LocalScanner scanner;
  // The window is 24 x 24 unless told otherwise, more than this image of 20 x 12 can hold.
  EXPECT_THAT(errorOf([&] { scanner.assign(image); }),
              EndsWith("no room for a window of 24 x 24"));
  scanner.patchWidth = 8;
  scanner.patchHeight = 6;
  scanner.assign(image);
  const auto places = [&](const ets_IntRect& regionA) {
    scanner.region(regionA);
    std::string text;
    do {
      text += ebs_format("%i,%i ", scanner.position().x, scanner.position().y);
    } while (scanner.next());
    return text;
  };
  // A region 10 wide and 8 high has 10 - 8 = 2 columns and 8 - 6 = 2 rows of windows. They are
  // visited row by row.
  EXPECT_EQ(places({3, 1, 13, 9}), "3,1 4,1 3,2 4,2 ");
  // Regions are cut off at the border of the image. One that lies outside altogether still yields
  // a window, the nearest, as the last case shows.
  EXPECT_EQ(places({-9, -9, 9, 7}), "0,0 ");
  EXPECT_EQ(places({10, 5, 99, 99}), "10,5 11,5 ");
  EXPECT_EQ(places({50, 50, 99, 99}), "12,6 ");
  // The grey values rise by 9 from column to column.
  const vpf_RectFeature feature =
      rectFeature(8, 6, {{{{0, 0, 8, 6, 1}}, 0, {1}}});
  // Eight columns that rise by 9 have a standard deviation of 9 * sqrt(63 / 12) = 20.6. That
  // passes a least contrast of 20 but not one of 21, for which the activity is -1.
  EXPECT_EQ(scanner.activity(feature, 20), 1);
  EXPECT_EQ(scanner.activity(feature, 21), -1);
}

TEST(LocalDetectorTest, IsReadAsItWasWritten) {
  const vpf_LocalDetector detector = dotDetector();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy =
        readFrom<vpf_LocalDetector>(written(detector, type), type);
    // Both copies are compared as text, whichever way they were stored.
    EXPECT_EQ(written(copy), written(detector));
  }
  vpf_LocalDetector unnamed = dotDetector();
  unnamed.names[1] = ebs_String("-");
  const auto read = readFrom<vpf_LocalDetector>(written(unnamed));
  // The node named "-" is gone, and its feature with it, so that the others still match.
  EXPECT_EQ(read.scanNodes.size(), 2);
  EXPECT_EQ(read.featureArr.object<ebs_ObjectCollection>().size(), 2);
}

TEST(LocalDetectorTest, MergesWhatLooksInTheSameWay) {
  vpf_LocalDetector detector = dotDetector();
  detector.merge(dotDetector());
  EXPECT_EQ(detector.scanNodes.size(), 6);
  EXPECT_EQ(detector.names.size(), 6);
  detector.scanHeight = 9;
  EXPECT_THAT(errorOf([&] { detector.merge(dotDetector()); }),
              EndsWith("scanHeightE differs"));
  // A feature by itself is no collection, even though it is of the right kind.
  detector.featureArr.set(faceFeature());
  EXPECT_THAT(errorOf([&] { placedBy(detector, dotImage()); }),
              EndsWith("wrong object (vpf_RectFeature)"));
}

TEST(EigenShapeMapTest, KeepsLikelyShapesOnly) {
  vpf_EigenShapeMap map;
  map.refGraph = dotGraph();
  for (const auto& [x, y] : kDots) {
    // The mean holds x and y of each node in turn, six values for three nodes.
    map.mean.append(static_cast<float>(x));
    map.mean.append(static_cast<float>(y));
  }
  // A shape that is merely moved is as likely as the mean and has to come back where it was. The
  // pose, however, is taken from the reference graph.
  egp_SpatialGraph shifted = dotGraph();
  shifted.translate(ets_Float2DVec(5, 3));
  egp_SpatialGraph mapped;
  map.refGraph.principalMat.rotationZ(0.5f);
  map.map(shifted, mapped);
  EXPECT_EQ(mapped.principalMat, map.refGraph.principalMat);
  for (int32 i = 0; i < 3; ++i) {
    EXPECT_NEAR(mapped.position(i).x, shifted.position(i).x, 1e-3);
    EXPECT_NEAR(mapped.position(i).y, shifted.position(i).y, 1e-3);
  }
  // With all variations, each shape is likely.
  egp_SpatialGraph bent = dotGraph();
  bent.position(2).y += 6;
  map.map(bent, mapped);
  // Without variations the mean is the one likely shape, so the node that was moved by 6 is pulled
  // back.
  EXPECT_GT(std::abs(mapped.position(2).y - bent.position(2).y), 1);
  // Six independent directions span all positions of three nodes, so nothing is left to correct.
  map.variations.setIdentity(6);
  map.map(bent, mapped);
  EXPECT_NEAR(mapped.position(2).y, bent.position(2).y, 1e-3);
  map.mean.append(0);
  EXPECT_THAT(errorOf([&] { map.map(bent, mapped); }),
              EndsWith("7 values for 3 nodes"));
}

// Whatever module files hold, it ends in an error or a result.
TEST(LocalDetectorTest, SurvivesDamagedData) {
  const eim_ByteImage image = dotImage();
  forDamagedData(dotDetector(),
                 [&](const std::string& dataA, esm_IOType typeA) {
                   errorOf([&] {
                     placedBy(readFrom<vpf_LocalDetector>(dataA, typeA), image);
                   });
                 });
}

}  // namespace

FACE_NAMESPACE_END
