/*
 * Runs the tracker with a scripted detector, revisor and flow, and checks which of them it asks in
 * a frame and which face it reports. The tests change the script between frames and compare the
 * recorded events, whose order shows how the tracker falls back from flow to revisor to detector.
 * Others take parts away, let them raise, or look at settings, the clock and stored trackers.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTracker.h"

#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class StdTrackerTest : public testing::Test {
 protected:
  StdTrackerTest() {
    tracker.detector.set(ScriptedDetector(script));
    tracker.revisor.set(ScriptedRevisor(script));
    tracker.flow.set(ScriptedFlow(script));
    // Both ends are equal, so quality and smoothness make no difference. With intervals of 100,
    // the few frames of most tests never make a look due by time alone after the first one.
    tracker.graphSimThr = {0.8f, 0.8f};
    tracker.detectionInterval = tracker.revisionInterval = {100, 100};
  }

  int32 process(double timeA) {
    return tracker.process(eim_ByteImage(), timeA, infos, vde_BoxParam());
  }

  Script script;
  vtr_StdTracker tracker;
  vde_TrackInfoArr infos;
};

TEST_F(StdTrackerTest, FollowsOneFaceUntilItIsGone) {
  script.ensembleMode = true;
  EXPECT_EQ(process(0), 0);
  EXPECT_FALSE(script.ensembleMode);  // That would look nowhere.
  script.faces.append(vde_DetInfo({20, 50, 1}, 0.3f));
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  // Of the two faces the one with 0.9 wins over that with 0.3.
  EXPECT_EQ(process(1), 1);
  EXPECT_EQ(distance(infos[0].graph, faceAt(50, 50)), 0);
  EXPECT_EQ(infos[0].id, 0);
  EXPECT_EQ(infos[0].conf, 0.9f);

  script.takeEvents();
  script.flowStep = {1, 0, 0};
  EXPECT_EQ(process(2), 1);
  EXPECT_EQ(script.takeEvents(), "flow");
  EXPECT_LT(distance(infos[0].graph, faceAt(51, 50)), 1e-3);

  // What the revisor finds, the flow has to follow from there.
  script.flowConfidence = 0;
  script.revisionStep = {40, 0, 0};
  // The flow goes from 51 to 52 before the revisor adds its 40, which makes 92.
  EXPECT_EQ(process(3), 1);
  EXPECT_EQ(script.takeEvents(), "flow revise start");
  EXPECT_LT(distance(infos[0].graph, faceAt(92, 50)), 1e-3);

  script.revisorConfidence = -1;
  script.faces.size(0, false);
  EXPECT_EQ(process(4), 0);
  EXPECT_EQ(script.takeEvents(), "flow revise detect");
  EXPECT_EQ(infos.size(), 0);
}

TEST_F(StdTrackerTest, HasNoFaceThatTheDetectorMisses) {
  // Any time that passes is more than 0, so the detector looks at each frame and overrules the
  // flow.
  tracker.detectionInterval = {0, 0};
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  EXPECT_EQ(process(0), 1);
  script.faces[0].act = -1;
  EXPECT_EQ(process(1), 0);
  script.faces[0].act = 0.9f;
  EXPECT_EQ(process(2), 1);
}

TEST_F(StdTrackerTest, LooksAtEachFrameWithoutOtherParts) {
  // With no flow a revision is due in each frame, and with no revisor it leaves the face lost. So
  // the detector's place is taken as it is, at 60, 70 and 80, however similar the graphs are.
  tracker.revisor = tracker.flow = ebs_ObjectRef();
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  for (int32 frame = 0; frame < 3; ++frame) {
    script.faces[0].uls.x += 10;
    EXPECT_EQ(process(frame), 1);
    EXPECT_EQ(script.takeEvents(), "detect");
    EXPECT_EQ(distance(infos[0].graph, faceAt(script.faces[0].uls.x, 50)), 0);
  }
  script.placesLandmarks = false;
  EXPECT_THAT(errorOf([&] { process(3); }),
              HasSubstr("could not create graph"));
  // An object, but no detector: that raises, while having none at all just finds no face.
  tracker.detector.set(vde_DetInfo());
  EXPECT_THAT(errorOf([&] { process(3); }),
              HasSubstr("wrong detector (vde_DetInfo) attached"));
  tracker.detector = ebs_ObjectRef();
  EXPECT_EQ(process(3), 0);
}

TEST_F(StdTrackerTest, AsksTheDetectorWhenTheOthersTellNothing) {
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  process(0);
  // NaN is not above 0, so it counts as lost like 0 or -1.
  script.flowConfidence = script.revisorConfidence = std::nanf("");
  script.takeEvents();
  EXPECT_EQ(process(1), 1);
  EXPECT_EQ(script.takeEvents(), "flow revise detect start");
  EXPECT_EQ(infos[0].conf, 0.9f);
}

TEST_F(StdTrackerTest, FindsAFaceAgainAfterErrorsOfTheFlow) {
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  script.flowRaises = true;
  // The detector has found the face, but the flow fails to start. The face must not count as
  // followed then, or the next frame would ask a flow that knows nothing.
  EXPECT_THAT(errorOf([&] { process(0); }), HasSubstr("no flow"));
  script.flowRaises = false;
  script.takeEvents();
  EXPECT_EQ(process(1), 1);
  EXPECT_THAT(script.takeEvents(), testing::EndsWith("start"));

  tracker.flow.set(ScriptedFlow(script));  // This one knows no face yet.
  // The confidence is 0 while the flow works, so its error leaves the face lost and the next frame
  // detects it and starts the new flow.
  EXPECT_THAT(errorOf([&] { process(2); }), HasSubstr("has not begun"));
  EXPECT_EQ(process(3), 1);
}

TEST_F(StdTrackerTest, TakesSettingsInTheirRange) {
  EXPECT_TRUE(tracker.setSensitivity(0.25f));
  EXPECT_TRUE(tracker.setRange(15, 60));
  EXPECT_TRUE(tracker.setQuality(1));
  // The setters only store. The detector hears of the values when it is about to look.
  process(0);
  EXPECT_EQ(script.sensitivity, 0.25f);
  EXPECT_EQ(script.minScale, 15);
  EXPECT_EQ(script.maxScale, 60);
  EXPECT_THAT(errorOf([&] { tracker.setQuality(1.1f); }),
              HasSubstr("quality out of range"));
  EXPECT_THAT(errorOf([&] { tracker.setSmoothness(-0.1f); }),
              HasSubstr("smoothness out of range"));
  // The value that raised has not been stored.
  EXPECT_EQ(tracker.quality, 1);
}

TEST_F(StdTrackerTest, CountsFramesWithoutATime) {
  tracker.frameRate = 10;
  tracker.detectionInterval = {1, 1};
  script.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  // Each frame adds 0.1. This one detects at 0.1, the next ten reach 1.1, which is not more than 1
  // later, and the one after them, at 1.2, is.
  process(-1);
  script.takeEvents();
  for (int32 frame = 1; frame <= 10; ++frame) process(-1);
  EXPECT_THAT(script.takeEvents(), testing::Not(HasSubstr("detect")));
  process(-1);
  EXPECT_THAT(script.takeEvents(), HasSubstr("detect"));
}

TEST(StoredTrackersTest, MayHaveSettingsOutsideTheRange) {
  vtr_StdTracker one;
  // Set directly, as setSmoothness() would raise. Reading must not check the range either.
  one.smoothness = 1.5f;
  EXPECT_EQ(readFrom<vtr_StdTracker>(written(one)).smoothness, 1.5f);
  vtr_MultiTracker many;
  many.track.set(vtr_StdTrack());
  many.quality = -0.5f;
  const auto read = readFrom<vtr_MultiTracker>(written(many));
  // The quality of the whole reaches the track it holds.
  EXPECT_EQ(read.track.object<vtr_StdTrack>().quality, -0.5f);
}

}  // namespace

FACE_NAMESPACE_END
