// Whole files of trackers and detectors on pictures of spots and squares.

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TracerRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/test_spots.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LocalTopologyDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/PoseFilter.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_video.h"

FACE_NAMESPACE_BEGIN

namespace {

[[maybe_unused]] testing::Environment* const spotLibrary =
    startBeforeTests(&vpe_initLib);

vtr_MultiTracker makeSquareTracker() {
  vlf_TiledDetector detector;
  detector.scanTracer.set(vpe_SpotTracer());
  detector.localTracer.set(vpe_SpotTracer());
  detector.tileSize = {10, 10};

  vlf_TracerRevisor revisor;
  revisor.mainTracerRef.set(vpe_SpotTracer());
  vtr_RigidPlanarFilter filter;
  filter.refGraph.set(squareFace(0, 0));
  vtr_StdTrack track;
  track.revisor.set(revisor);
  track.flow.set(makeSquareFlow());
  track.filter.set(filter);
  track.graphSimThr = {0.8f, 0.8f};
  track.revisionInterval = {0.5f, 0.5f};

  vtr_MultiTracker tracker;
  tracker.detector.set(detector);
  tracker.track.set(track);
  tracker.scaleRange = {40, 40};
  tracker.rollRange = {0, 0};
  tracker.matchGraphSimThr = 0.5f;
  tracker.identityGraphSimThr = 0.5f;
  tracker.detectionInterval = {0.5f, 0.5f};
  vde_BoxParam box;
  box.scale = 5.04f;  // 112 pixels.
  tracker.blindRegion.set(box);
  return tracker;
}

TEST(ScenesTest, FollowsASquareOverFrames) {
  vde_TrackerModule module;
  module.tracker.set(readFrom<vtr_MultiTracker>(written(makeSquareTracker())));
  const auto process = [&](const eim_ByteImage& frameA, float xA, float yA,
                           int32 facesA) {
    const float hwResult[] = {
        0, 8.0f * facesA, xA - 28, yA - 28, xA + 84, yA + 84, 0, 0, 0, 0};
    if (module.executes("set hw result")) {
      module.execute("set hw result", hwResult);
    }
    epi_CommonDCR carrier;
    carrier.set(epi_MAIN_BYTE_IMAGE).set(frameA);
    carrier.setTopFlag(true);
    return module.in(carrier).out();
  };
  for (int32 frame = 0; frame < 40; ++frame) {
    SCOPED_TRACE(frame);
    const auto x = static_cast<float>(60 + 2 * frame);
    const epi_CommonDCR face = process(squareAt(60 + 2 * frame, 90), x, 90, 1);
    ASSERT_TRUE(face.topFlag());
    EXPECT_EQ(face.trackIdOrMinusOne(), 0);
    const auto& graph = face.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH);
    EXPECT_NEAR((graph.position(0).x + graph.position(1).x) / 2, x + 28, 3);
    EXPECT_FALSE(module.out().topFlag());
  }
  eim_ByteImage empty(320, 240);
  empty.fill(20);
  for (int32 frame = 0; frame < 3; ++frame) process(empty, 0, 0, 0);
  EXPECT_FALSE(process(empty, 0, 0, 0).topFlag());
}

vtp_LocalTopologyDetector makeSpotFitter() {
  vtp_LocalTopologyDetector detector;
  detector.topology.set(makeFaceShape());
  detector.cropDistance.set(vde_RefDistance(0, 1, 200));
  detector.cropWidth = detector.cropHeight = 400;
  ebs_ObjectArr steps;
  steps.append().set(vpe_SpotDetector());
  steps.append().set(vtp_TopologyFit());
  detector.sequence.set(steps);
  return detector;
}

egp_SpatialGraph movedFace(float xA, float yA) {
  egp_SpatialGraph face = makeTurnedFace();
  face.translate({xA, yA, 0});
  return face;
}

TEST(ScenesTest, FitsAFaceToSpots) {
  const egp_SpatialGraph truth = movedFace(300, 220);
  eim_ByteImage image(640, 480);
  image.fill(20);
  for (int32 i = 0; i < truth.nodeCount(); ++i) {
    const ets_Int2DVec spot(ets_Float2DVec(truth.position(i)));
    for (int32 j = 0; j < 25; ++j) {
      image.pixel(spot.x + j % 5 - 2, spot.y + j / 5 - 2) = 250;
    }
  }
  const auto read =
      readFrom<vtp_LocalTopologyDetector>(written(makeSpotFitter()));
  egp_SpatialGraph face;
  EXPECT_EQ(read.process(image, movedFace(308, 220), face), 1);
  ASSERT_EQ(face.nodeCount(), 6);
  for (int32 i = 0; i < 6; ++i) {
    EXPECT_NEAR(face.position(i).x, truth.position(i).x, 1.5) << i;
    EXPECT_NEAR(face.position(i).y, truth.position(i).y, 1.5) << i;
  }
  expectPose(face.principalMat, {10, 20, 15}, 1);
}

// Reads a file that may be broken. It raises, or gives an object.
template <typename T>
void tryToRead(const std::string& dataA, esm_IOType ioTypeA) {
  errorOf([&] { written(readFrom<T>(dataA, ioTypeA)); });
}

TEST(ScenesTest, SurvivesDamagedFiles) {
  forDamagedData(makeSquareTracker(), &tryToRead<vtr_MultiTracker>);
  forDamagedData(makeSpotFitter(), &tryToRead<vtp_LocalTopologyDetector>);
}

}  // namespace

FACE_NAMESPACE_END
