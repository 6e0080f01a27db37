// What only the face tracker's build does.

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_video.h"

FACE_NAMESPACE_BEGIN

namespace {

// Runs the tracker with scripted parts in place of a real detector, revisor and flow: a test sets
// their answers in script, calls process() once for each frame and reads back which parts were
// asked, and how.
class TrackerBuildTest : public testing::Test {
 protected:
  TrackerBuildTest() {
    track.revisor.set(ScriptedRevisor(script));
    track.flow.set(ScriptedFlow(script));
    track.graphSimThr = {0.8f, 0.8f};
    tracker.track.set(track);
    tracker.detector.set(ScriptedDetector(script));
    tracker.identityGraphSimThr = 0.6f;
  }

  // Tells the tracker that hardware has seen faces, 60 pixels wide.
  void setHwFaces(const std::vector<float>& placesA) {
    // The first number is not read. The second counts the floats that follow, so two faces give
    // 16.
    std::vector<float> result = {0, 8 * static_cast<float>(placesA.size())};
    for (const float x : placesA) {
      // Left, top, right, bottom and roll, then three numbers that setHwResult() skips.
      result.insert(result.end(), {x - 30, 27, x + 30, 87, 0, 0, 0, 0});
    }
    tracker.setHwResult(result.data());
  }
  // Returns how many faces it sees.
  int32 process() {
    tracker.process(eim_ByteImage(320, 240), -1, infos, vde_BoxParam());
    // A lost track has a confidence of -1, so it does not count even if it is still listed.
    return static_cast<int32>(std::count_if(
        infos.begin(), infos.end(),
        [](const vde_TrackInfo& infoA) { return infoA.conf > 0; }));
  }

  Script script;
  vtr_StdTrack track;
  vtr_MultiTracker tracker;
  vde_TrackInfoArr infos;
};

TEST_F(TrackerBuildTest, LooksWhereHardwareHasSeenAFace) {
  process();
  EXPECT_EQ(script.takeEvents(), "");
  setHwFaces({50, 200});
  setHwFaces({50});  // One that is missing once may still be there.
  // The first of these frames detects at once: 50 is in the latest result, which makes it new,
  // while 200 is only carried over from the one before.
  for (int32 frame = 1; frame <= 4; ++frame) process();
  EXPECT_THAT(script.takeEvents(), testing::StartsWith("detect"));
  EXPECT_EQ(script.proposals, 2);
  // 60 / 3 and, below, 60 / 2, from the width of the hardware faces.
  EXPECT_EQ(script.minScale, 20);
  EXPECT_EQ(script.maxScale, 30);
  EXPECT_TRUE(script.ensembleMode);
  setHwFaces({});
  // The first empty result still carries 50 over; the second one clears it.
  setHwFaces({});
  for (int32 frame = 0; frame < 8; ++frame) process();
  EXPECT_EQ(script.takeEvents(), "");
}

TEST_F(TrackerBuildTest, TakesFacesThatAreLargerThanAnyImage) {
  const float result[] = {0, 8, -4e9f, 27, 4e9f, 87, 0, 0, 0, 0};
  tracker.setHwResult(result);
  process();
  EXPECT_EQ(script.takeEvents(), "detect");
  // Both sides are clamped to eim_MAX_SIDE, so the width stays finite, and a third of it is less
  // than a half.
  EXPECT_LT(script.minScale, script.maxScale);
}

TEST_F(TrackerBuildTest, HasUnsureFacesLookedAtAgain) {
  tracker.setEnsembleSsdDetector(true);
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.4f));
  // Not small, as 100 x 100 is more than 48 x 48: a confidence of 0.5 would do without the
  // revisor, but 0.4 needs it.
  script.faces[0].extent = {100, 100};
  setHwFaces({50});
  script.revisorConfidence = 0.4f;
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(script.takeEvents(), "detect revise");
  script.revisorConfidence = 0.6f;
  tracker.reset();
  EXPECT_EQ(process(), 1);
  EXPECT_EQ(script.takeEvents(), "detect revise start");
  script.faces[0].act = 0.6f;
  tracker.reset();
  EXPECT_EQ(process(), 1);
  EXPECT_EQ(script.takeEvents(), "detect start");
}

// Raises without what all of them share, as tracers do with networks.
class SharingRevisor : public ScriptedPart<SharingRevisor, vtr_Revisor> {
 public:
  using ScriptedPart::ScriptedPart;

  void setSharedData(ebs_Object* dataA) override { dataE.ptr = dataA; }
  float process(const eim_Image&, const egp_SpatialGraph& inGraphA,
                egp_SpatialGraph& outGraphA) const override {
    if (dataE.ptr == nullptr) throw ert_Error("missing network");
    outGraphA = inGraphA;
    return 0.8f;
  }

 private:
  struct Data {
    ebs_Object* ptr = nullptr;
  };
  ebs_Temporary<Data> dataE;
};

TEST_F(TrackerBuildTest, LooksAtUnsureFacesWithWhatTracksShare) {
  // Has to come before setSharedData(), which reaches only the parts that are there by then.
  tracker.track.object<vtr_StdTrack>().revisor.set(SharingRevisor(script));
  vde_TrackInfo data;
  tracker.setSharedData(&data);
  tracker.setEnsembleSsdDetector(true);
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.4f));
  setHwFaces({50});
  EXPECT_EQ(process(), 1);
  // The revisor's 0.8 only lets the face pass; what is reported is the detector's own confidence.
  EXPECT_EQ(infos[0].conf, 0.4f);
  // The data ends with this test, before the tracker does, so the tracker has to let go of it
  // here.
  tracker.releaseSharedData(&data);
}

TEST_F(TrackerBuildTest, FindsALostFaceWithoutNewsFromHardware) {
  vde_BoxParam box;
  box.scale = 4;
  tracker.blindRegion.set(box);
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  setHwFaces({50});
  for (int32 frame = 0; frame < 5; ++frame) EXPECT_EQ(process(), 1);
  // The flow fails and then the revisor too, which leaves the track lost. From then on the lost
  // track itself calls for the detector, whatever hardware says.
  script.flowConfidence = 0;
  script.revisorConfidence = -1;
  script.faces.size(0, false);
  process();
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  script.flowConfidence = 0.5f;
  script.revisorConfidence = 0.8f;
  for (int32 frame = 0; frame < 5; ++frame) process();
  ASSERT_EQ(process(), 1);
  EXPECT_GT(infos[0].conf, 0);
}

TEST_F(TrackerBuildTest, ForgetsWhereToLookWhenTheDetectorFails) {
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  setHwFaces({50});
  EXPECT_EQ(process(), 1);
  script.flowConfidence = 0;
  script.revisorConfidence = -1;
  script.detectorRaises = true;
  EXPECT_THAT(errorOf([&] { process(); }), testing::HasSubstr("no detection"));
  EXPECT_EQ(script.proposals, 1);
  script.detectorRaises = false;
  setHwFaces({});
  setHwFaces({});
  script.takeEvents();
  // The lost track alone calls for the detector here, as hardware has nothing left to propose.
  process();
  EXPECT_THAT(script.takeEvents(), testing::HasSubstr("detect"));
  EXPECT_EQ(script.proposals, 0);
}

// Hardware misses it first, and five others keep the detector from looking.
TEST_F(TrackerBuildTest, ForgetsAFaceThatHasLeftACrowd) {
  vde_BoxParam box;
  box.scale = 4;
  tracker.blindRegion.set(box);
  script.hasVision = true;
  script.revisorConfidence = -1;
  std::vector<float> places;
  for (int32 i = 0; i < 6; ++i) {
    places.push_back(static_cast<float>(30 + 100 * i));
    script.faces.append(vde_DetInfo({places.back(), 50, 1}, 0.9f));
  }
  for (int32 frame = 0; frame < 5; ++frame) {
    setHwFaces(places);
    process();
  }
  EXPECT_EQ(process(), 6);
  // With five hardware faces followed, a lost sixth track no longer calls for the detector.
  places.pop_back();
  for (int32 frame = 0; frame < 15; ++frame) {
    if (frame == 3) script.faces.size(5, true);
    setHwFaces(places);
    process();
  }
  EXPECT_EQ(process(), 5);
}

TEST_F(TrackerBuildTest, ReportsTheTenLargestFaces) {
  std::vector<float> places;
  for (int32 i = 0; i < 12; ++i) {
    const auto x = static_cast<float>(30 + 100 * i);
    places.push_back(x);
    script.faces.append(
        vde_DetInfo({x, 50, i == 3 || i == 7 ? 1 : 1.5f}, 0.9f));
  }
  setHwFaces(places);
  // Faces 3 and 7 are the smaller ones, so the tenth largest area is that of all the others, and
  // just these two go.
  EXPECT_EQ(process(), 10);
  for (const vde_TrackInfo& info : infos) {
    EXPECT_EQ(info.graph.boundingBox().width(), 30);
  }
}

// Where it jumps, the first try fails.
TEST(TrackerFlowTest, StaysWithAFaceThatJumps) {
  vtr_GaborFlow flow = makeSquareFlow();
  flow.confOffset = -0.8f;
  flow.init(squareAt(60, 90), squareFace(60, 90));
  egp_SpatialGraph face;
  // The 12 pixels from 64 to 76 are the jump. Standing still there checks that following goes on
  // from the anchors that the second try has set.
  for (const int32 x : {60, 64, 76, 76, 76, 78}) {
    EXPECT_GT(flow.process(squareAt(x, 90), face), 0) << x;
    EXPECT_LT(distance(face, squareFace(static_cast<float>(x), 90)), 1) << x;
  }
}

TEST_F(TrackerBuildTest, LooksAgainWhenAFaceHasChanged) {
  // The warm-up of 2 covers time 1 but not time 3, a flow of 0.1 is below kUnsure, and a step of
  // 10 is more than a fifth of the box's side. In the last frame the face is still 10 away from
  // revisionGraph, which does not move when the revisor finds the face where the flow has put it.
  const struct {
    const char* why;
    double time;
    float flowConfidence, step;
    const char* events;
  } kFrames[] = {{"it is new", 1, 0.5f, 0, "flow revise"},
                 {"it is not", 3, 0.5f, 0, "flow"},
                 {"the flow is unsure", 4, 0.1f, 0, "flow revise"},
                 {"it has moved", 5, 0.5f, 10, "flow revise"},
                 {"it is not where it was", 6, 0.5f, 0, "flow revise"}};
  const eim_ByteImage image;
  ScriptedDetector detector(script);
  track.init(&detector, image, faceAt(50, 50), 0.8f, 0, 0);
  script.takeEvents();
  for (const auto& frame : kFrames) {
    SCOPED_TRACE(frame.why);
    script.flowConfidence = frame.flowConfidence;
    script.flowStep.x = frame.step;
    track.process(image, frame.time, 2, vde_BoxParam());
    EXPECT_EQ(script.takeEvents(), frame.events);
  }
}

}  // namespace

FACE_NAMESPACE_END
