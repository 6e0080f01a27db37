#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanDetector.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"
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

eim_ByteImage placeImage() {
  eim_ByteImage image(64, 56);
  image.fill(140);
  for (const auto& [x, y] : kPlaces) drawTestFace(image, x - 4, y - 4, 2);
  return image;
}

vbf_LocalScanDetector placeDetector() {
  vbf_LocalScanDetector detector;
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
std::string placedBy(const vbf_LocalScanDetector& detectorA) {
  egp_SpatialGraph graph = placeGraph();
  graph.translate(ets_Float2DVec(2, 1));
  const float confidence = detectorA.process(placeImage(), graph, graph);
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

TEST(LocalScanDetectorTest, MakesShapesLikely) {
  vbf_LocalScanDetector detector = placeDetector();
  egp_SpatialGraph mean = placeGraph();
  mean.position(2).y = 44;
  ebs_ObjectSet shapes;
  shapes.set(2, mean);
  ets_FloatVec shape;
  for (int32 i = 0; i < 3; ++i) {
    shape.append(mean.position(i).x);
    shape.append(mean.position(i).y);
  }
  shapes.set(516, shape);
  shapes.set(515, ets_FloatMat().setIdentity(6));
  detector.shapes.set(shapes);
  EXPECT_NE(placedBy(detector),
            "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)");
  detector.variationCount = 6;
  EXPECT_EQ(placedBy(detector),
            "1.000 (20.00 20.00) (44.00 20.00) (32.00 38.00)");
}

TEST(LocalScanDetectorTest, RefusesWhatDoesNotFit) {
  vbf_LocalScanDetector detector = placeDetector();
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

}  // namespace

FACE_NAMESPACE_END
