#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TracerRevisor.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_spots.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

const auto* const spotLibrary = startBeforeTests(&vpe_initLib);

// A square of 56 pixels, which is four times as large as the tracer's.
eim_ByteImage squareAt(int32 xA, int32 yA) {
  eim_ByteImage image(320, 240);
  image.fill(0);
  for (int32 y = yA - 28; y < yA + 28; ++y) {
    std::fill_n(&image.pixel(xA - 28, y), 56, uint8{255});
  }
  return image;
}

egp_SpatialGraph faceAt(float xA, float yA) {
  egp_SpatialGraph graph;
  vpe_SpotTracer().getRefGraph(graph);
  graph.scale(4, {});
  graph.translate(ets_Float2DVec(xA, yA));
  return graph;
}

TEST(TracerRevisorTest, MovesTheFaceToWhereItIs) {
  vlf_TracerRevisor revisor;
  revisor.mainTracerRef.set(vpe_SpotTracer());
  for (const esm_IOType type : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vlf_TracerRevisor>(written(revisor, type), type);
    egp_SpatialGraph graph;
    EXPECT_EQ(copy.process(squareAt(160, 120), faceAt(168, 112), graph), 0.5f);
    ASSERT_EQ(graph.nodeCount(), 3);
    EXPECT_NEAR(graph.position(1).x, 180, 1);
    EXPECT_NEAR(graph.position(1).y, 120, 1);
  }
}

TEST(TracerRevisorTest, TellsHowTheHeadIsTilted) {
  vlf_TracerRevisor revisor;
  revisor.mainTracerRef.set(vpe_SpotTracer());
  for (const float roll : {0.0f, 0.5f, -2.0f}) {
    egp_SpatialGraph face = faceAt(0, 0);
    face.rotate(roll, {}, egp_SpatialGraph(face));
    face.translate(ets_Float2DVec(160, 120));
    egp_SpatialGraph graph;
    EXPECT_EQ(revisor.process(squareAt(160, 120), face, graph), 0.5f);
    EXPECT_NEAR(graph.roll(), roll, 0.02f);
    EXPECT_NEAR(graph.principalMat.det(), 1, 1e-4f);
  }
}

TEST(TracerRevisorTest, LeavesTheGraphWhereNoFaceIs) {
  vlf_TracerRevisor revisor;
  revisor.mainTracerRef.set(vpe_SpotTracer());
  egp_SpatialGraph graph;
  EXPECT_EQ(revisor.process(squareAt(60, 60), faceAt(200, 160), graph), -1);
  EXPECT_EQ(graph.nodeCount(), 0);
  revisor.minStage = 0;
  EXPECT_EQ(revisor.process(squareAt(60, 60), faceAt(200, 160), graph), 0);
  EXPECT_EQ(graph.nodeCount(), 3);
  EXPECT_THAT(
      errorOf([&] { revisor.process(eim_FloatImage(), faceAt(0, 0), graph); }),
      HasSubstr("(eim_FloatImage) must be eim_ByteImage"));
}

class SizedTracer : public TestObject<SizedTracer, vpe_SpotTracer> {
 public:
  explicit SizedTracer(const vlf_PatchSize& sizeA) : sizeE(sizeA) {}
  vlf_PatchSize sampleSize() const override { return sizeE; }

 private:
  const vlf_PatchSize sizeE;
};

TEST(TracerRevisorTest, RefusesSamplesThatNoPhotoFills) {
  for (const vlf_PatchSize& size : {vlf_PatchSize(0, 28), vlf_PatchSize(28, -1),
                                    vlf_PatchSize(1 << 15, 1 << 15)}) {
    vlf_TracerRevisor revisor;
    revisor.mainTracerRef.set(SizedTracer(size));
    egp_SpatialGraph graph;
    EXPECT_THAT(errorOf([&] {
                  revisor.process(squareAt(60, 60), faceAt(60, 60), graph);
                }),
                HasSubstr("no sample has"));
  }
}

}  // namespace

FACE_NAMESPACE_END
