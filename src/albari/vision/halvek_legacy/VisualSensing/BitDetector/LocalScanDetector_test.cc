/*
 * Checks both scan detectors on a small drawn image with three faces, from placing nodes to
 * storing and damaged data, and then the score of vbf_LocalScanInfo. placeDetector() builds a
 * detector whose nodes match the places of the faces, and placedBy() runs it from a graph shifted
 * by (2, 1) and turns the outcome into text. Tests change settings of that detector and compare
 * the text, so kPlaces, the patch of 8 and the shift hang together.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/AdvancedLocalScanDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TiledFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;

// Small faces stand at the landmarks.
constexpr int32 kPlaces[][2] = {{20, 20}, {44, 20}, {32, 38}};

egp_SpatialGraph placeGraph() {
  egp_SpatialGraph graph;
  for (const auto& [x, y] : kPlaces) {
    graph.addNode(graph.nodeCount(),
                  {static_cast<float>(x), static_cast<float>(y), 0});
  }
  return graph;
}

eim_ByteImage placeImage(int32 cellSizeA = 2) {
  eim_ByteImage image(64, 56);
  image.fill(140);
  for (const auto& [x, y] : kPlaces) {
    // A face starts two cells before its landmark. With cells of 2 the one at (20, 20) starts at
    // (16, 16), just where a patch of 8 centred on the landmark does.
    drawTestFace(image, x - 2 * cellSizeA, y - 2 * cellSizeA, cellSizeA);
  }
  return image;
}

template <typename Detector = vbf_LocalScanDetector>
Detector placeDetector() {
  Detector detector;
  detector.patchWidth = detector.patchHeight = 8;
  detector.scanWidth = detector.scanHeight = 8;
  detector.refGraph.set(placeGraph());
  ebs_ObjectArr features;
  for (const auto& [x, y] : kPlaces) {
    detector.scanNodes.add(
        ets_Float2DVec(static_cast<float>(x), static_cast<float>(y)));
    detector.names.append(ebs_String("face"));
    detector.tags.append(ebs_String("-"));
    features.append().set(faceFeature());
  }
  detector.featureArr.set(features);
  detector.bitParam.set(vbf_BitParam());
  return detector;
}

// Places nodes that start beside the faces.
std::string placedBy(const vbf_LocalDetector& detectorA,
                     const eim_ByteImage& imageA = placeImage()) {
  egp_SpatialGraph graph = placeGraph();
  // Each face is now 2 to the left of its start and 1 above it, well within a scan of 8.
  graph.translate(ets_Float2DVec(2, 1));
  const float confidence = detectorA.process(imageA, graph, graph);
  // Three decimals make a confidence from 0 to 1 five characters long, which is what substr(0, 5)
  // cuts out in the tests.
  std::string text = ebs_format("%.3f", confidence);
  for (int32 i = 0; i < graph.nodeCount(); ++i) {
    text +=
        ebs_format(" (%.2f %.2f)", graph.position(i).x, graph.position(i).y);
  }
  return text;
}

TEST(LocalScanDetectorTest, BringsNodesBackOntoTheirFaces) {
  vbf_LocalScanDetector detector = placeDetector();
  EXPECT_EQ(placedBy(detector),
            "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)");
  EXPECT_THAT(detector.actArr(), testing::ElementsAre(1, 1, 1));
  // Looks at one place only, where nothing is.
  detector.scanWidth = detector.scanHeight = 0;
  EXPECT_EQ(placedBy(detector).substr(0, 5), "0.000");
}

// Counts the bright pixels of a window and of the rows below.
vbf_L00Tld1x1Ftr countingFeature() {
  return readFrom<vbf_L00Tld1x1Ftr>(
      "vbf_L00Tld1x1Ftr 1.00 patch width = 8 patch height = 8 data arr = "
      "ebs_IntArr size = 8 ( 0, 0, 0, 0, 0, 0, 0, 0 ) activity factor = 1");
}

TEST(LocalScanDetectorTest, LeavesNodesWhereItLooksNowhereElse) {
  vbf_LocalScanDetector detector = placeDetector();
  ebs_ObjectArr features;
  for (int32 i = 0; i < 3; ++i) features.append().set(countingFeature());
  detector.featureArr.set(features);
  detector.scanWidth = detector.scanHeight = 0;
  // Half of 8 is a whole number of pixels and half of 9 is not, yet nodes must come back exactly
  // where they started. The confidence is left out of the comparison.
  for (const int32 patch : {8, 9}) {
    detector.patchWidth = detector.patchHeight = patch;
    EXPECT_THAT(placedBy(detector),
                EndsWith(" (22.00 21.00) (46.00 21.00) (34.00 39.00)"))
        << patch;
  }
}

// In an image of one grey no window is better than another, so placeNodes() skips the search:
// nodes keep their start, and activities of -1 count as a confidence of 0.
TEST(LocalScanDetectorTest, LeavesNodesInTheDark) {
  eim_ByteImage dark(64, 56);
  dark.fill(0);
  constexpr char kStarts[] = "0.000 (22.00 21.00) (46.00 21.00) (34.00 39.00)";
  EXPECT_EQ(placedBy(placeDetector(), dark), kStarts);
  auto advanced = placeDetector<vbf_AdvancedLocalScanDetector>();
  EXPECT_EQ(placedBy(advanced, dark), kStarts);
  advanced.sequentialFilter = true;
  EXPECT_EQ(placedBy(advanced, dark), kStarts);
}

// Features are trained with the bits of vbf_Scanner, also at the border.
TEST(LocalScanDetectorTest, SeesTheBitsOfAScanner) {
  const vbf_L00Tld1x1Ftr count = countingFeature();
  vbf_BitParam param;
  param.outerRadius = 5;
  vbf_LocalScanDetector detector = placeDetector();
  detector.scanWidth = detector.scanHeight = 0;
  detector.bitParam.set(param);
  ebs_ObjectArr features;
  for (int32 i = 0; i < 3; ++i) features.append().set(count);
  detector.featureArr.set(features);
  // Not quite on a pixel, so that rounding does not decide.
  detector.scanNodes.clear();
  for (const auto& [x, y] : kPlaces) {
    detector.scanNodes.add(
        ets_Float2DVec(x + (x - 20) * 0.01f, y + (y - 20) * 0.01f));
  }
  eim_ByteImage image(64, 56);
  for (int32 y = 0; y < 56; ++y) {
    for (int32 x = 0; x < 64; ++x) {
      image.pixel(x, y) = x / 4 % 2 == y / 4 % 2 ? 80 : 200;
    }
  }
  egp_SpatialGraph graph = placeGraph();
  detector.process(image, graph, graph);

  eim_ByteImage face;
  face.copy(image, ets_IntRect(15, 15, 49, 43));
  vbf_Scanner scanner;
  scanner.patchWidth = scanner.patchHeight = 8;
  scanner.assign(face, param);
  for (int32 i = 0; i < 3; ++i) {
    // 19 is the start of the face at 15 plus half the patch of 8. The node at 20 has its window
    // from 1 to 9, one pixel from the edge, so an outer radius of 5 reaches beyond the face.
    const int32 x = kPlaces[i][0] - 19;
    const int32 y = kPlaces[i][1] - 19;
    scanner.region({x, y, x + 8, y + 8});
    EXPECT_EQ(detector.actArr()[i], count.activity(scanner.columnWords())) << i;
  }
}

TEST(LocalScanDetectorTest, MakesShapesLikely) {
  vbf_LocalScanDetector detector = placeDetector();
  egp_SpatialGraph mean = placeGraph();
  // The mean shape has its last node 6 pixels lower than the image does, so a result drawn towards
  // it cannot match the faces.
  mean.position(2).y = 44;
  ebs_ObjectSet shapes;
  shapes.set(2, mean);
  ets_FloatVec shape;
  for (int32 i = 0; i < 3; ++i) {
    shape.append(mean.position(i).x);
    shape.append(mean.position(i).y);
  }
  shapes.set(516, shape);
  // Three nodes have six coordinates, and the identity gives each a direction of its own.
  shapes.set(515, ets_FloatMat().setIdentity(6));
  detector.shapes.set(shapes);
  EXPECT_NE(placedBy(detector),
            "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)");
  // With all six directions any shape can be expressed, so the nodes stay where the features put
  // them.
  detector.variationCount = 6;
  EXPECT_EQ(placedBy(detector),
            "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)");
}

TEST(LocalScanDetectorTest, RefusesWhatDoesNotFit) {
  vbf_LocalScanDetector detector = placeDetector();
  // Each change stays in place for the next check. That works because the later ones are noticed
  // earlier: features are counted before their widths are compared, and nodes before features.
  detector.patchWidth = 7;
  EXPECT_THAT(errorOf([&] { placedBy(detector); }),
              EndsWith("a feature needs a larger patch"));
  detector.featureArr.set(ebs_ObjectArr());
  EXPECT_THAT(errorOf([&] { placedBy(detector); }),
              EndsWith("features are missing"));
  detector.scanNodes.clear();
  EXPECT_THAT(errorOf([&] { placedBy(detector); }),
              EndsWith("there are no nodes"));
}

TEST(LocalScanDetectorTest, IsReadAsItWasWritten) {
  const vbf_LocalScanDetector detector = placeDetector();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(
        written(readFrom<vbf_LocalScanDetector>(written(detector, type), type)),
        written(detector));
  }
}

// Whatever module files hold, it ends in an error or a result.
TEST(LocalScanDetectorTest, SurvivesDamagedData) {
  forDamagedData(placeDetector(), [](const std::string& dataA,
                                     esm_IOType typeA) {
    errorOf([&] { placedBy(readFrom<vbf_LocalScanDetector>(dataA, typeA)); });
  });
}

using Advanced = vbf_AdvancedLocalScanDetector;

constexpr char kPlaced[] = "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)";

TEST(AdvancedLocalScanDetectorTest, LetsFeaturesAgreeInSequence) {
  auto detector = placeDetector<Advanced>();
  EXPECT_EQ(placedBy(detector), kPlaced);
  // On the second level, no window passes for the last node.
  const ebs_ObjectArr seeing = detector.featureArr.object<ebs_ObjectArr>();
  ebs_ObjectArr partlyBlind = seeing;
  partlyBlind[2].set(faceFeature(-1));
  ebs_ObjectArr levels, params;
  for (const ebs_ObjectArr& level : {seeing, partlyBlind}) {
    levels.append().set(level);
    params.append().set(vbf_BitParam());
  }
  detector.featureArr.set(levels);
  detector.bitParam.set(params);
  EXPECT_EQ(placedBy(detector), kPlaced);  // The best level decides.
  detector.sequentialFilter = true;
  // Two nodes have 1 and the third is below 0, which adds nothing: 2 / 3. A plain mean with -0.5
  // would give 0.5.
  EXPECT_EQ(placedBy(detector).substr(0, 5), "0.667");
  // This is what vbf_LocalScanInfo::score() gives for a last window rejected with -1 on the second
  // of two levels: (-1 + 1 + 1) / 2 - 1.
  EXPECT_THAT(detector.actArr(), testing::ElementsAre(1, 1, -0.5f));
  detector.weightedPosition = true;
  EXPECT_EQ(placedBy(detector).substr(0, 5), "0.667");
  detector.scaleExp = 1;
  EXPECT_THAT(errorOf([&] { placedBy(detector); }),
              EndsWith("scannerE.scaleExp() != 0"));
}

// Faces of twice the size, in an image of half the size.
TEST(AdvancedLocalScanDetectorTest, FindsEveryPixelInHalvedImages) {
  auto detector = placeDetector<Advanced>();
  ebs_ObjectArr features;
  for (int32 i = 0; i < 3; ++i) features.append().set(faceFeature(0));
  detector.featureArr.set(features);
  detector.scaleExp = 1;
  // Cells of 4 make faces of 16 pixels, which are 8 wide once halved and so fill the patch. One
  // phase alone would try only every second pixel.
  EXPECT_EQ(placedBy(detector, placeImage(4)), kPlaced);
}

TEST(AdvancedLocalScanDetectorTest, LeavesOutUnnamedNodes) {
  auto detector = placeDetector<Advanced>();
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(written(readFrom<Advanced>(written(detector, type), type)),
              written(detector));
  }
  // A node named "-" is gone after writing and reading, and its feature goes with it, so that the
  // remaining features still match their nodes by index.
  detector.names[1] = ebs_String("-");
  const auto read = readFrom<Advanced>(written(detector));
  EXPECT_EQ(read.scanNodes.size(), 2);
  EXPECT_EQ(read.featureArr.object<ebs_ObjectArr>().size(), 2);
}

TEST(AdvancedLocalScanDetectorTest, SurvivesDamagedData) {
  auto detector = placeDetector<Advanced>();
  detector.sequentialFilter = true;
  forDamagedData(detector, [](const std::string& dataA, esm_IOType typeA) {
    errorOf([&] { placedBy(readFrom<Advanced>(dataA, typeA)); });
  });
}

TEST(LocalScanInfoTest, ScoresByTheLastLevel) {
  vbf_LocalScanInfo info;
  info.reset();
  info.add(3, 0.5f);
  info.add(4, 0.5f);
  // Not above 0, so it is not kept: only windows 3 and 4 go on to the next level. Of these equal
  // ones, the first stays the best.
  info.add(5, -1);
  info.finish(0);
  EXPECT_EQ(info.score(), 0.5f);
  EXPECT_EQ(info.jointActivity(), 0.75f);
  // The level counts before the activity: -0.25 replaces the 0.5 of the first level, and -0.5 then
  // does not replace -0.25.
  info.update(1, 0, -0.25f);
  info.update(1, 1, -0.5f);
  info.finish(1);
  info.finish(2);
  EXPECT_EQ(info.bestIndex, 3);
  EXPECT_EQ(info.indexes.size(), 0);
  // The last window was rejected on level 1 of three, which gives about -0.417.
  EXPECT_FLOAT_EQ(info.score(), (-0.25f + 1 + 1) / 3 - 1);
}

}  // namespace

FACE_NAMESPACE_END
