/*
 * Drives a track whose flow and revisor are scripted, and checks what they are asked to do, in
 * which order, and what place and confidence come out. A test sets the script's answers, lets
 * process() take a frame, and compares the events that takeEvents() hands over and clears. The
 * detector and the track share one script, so what init() in the fixture records shows up in the
 * first events unless a test drops it. Where the two builds differ, vde_isForTracking picks the
 * expected values.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

class StdTrackTest : public testing::Test {
 protected:
  StdTrackTest() { track.init(&detector, image, faceAt(50, 50), 0.8f, 0, 7); }

  float process(double timeA) {
    return track.process(image, timeA, 0, vde_BoxParam());
  }

  // Has to come before the detector and the track, which are built from it.
  Script script;
  ScriptedDetector detector{script};
  eim_ByteImage image;
  vtr_StdTrack track = scriptedTrack(script);
};

TEST_F(StdTrackTest, HasTheRevisorLookWhenTheFlowFails) {
  const struct {
    float flowConfidence, revisorConfidence;
    const char* events;
    float confidence[2];  // Of recognition, and of the face tracker.
  } kFrames[] = {
      {0.5f, 0.6f, "start flow", {0.4f, 0.8f}},
      {0, 0.6f, "flow revise", {0.6f, 0.8f}},
      {0, -1, "flow revise", {-1, -1}},
      // Lost faces stay lost until the detector finds them.
      {0.5f, 0.6f, "", {-1, -1}},
  };
  double time = 0;
  // The "start" of the first frame comes from init() in the fixture. For recognition, 0.4 matches
  // the 0.8 given to init() times the flow's 0.5.
  for (const auto& frame : kFrames) {
    SCOPED_TRACE(++time);
    script.flowConfidence = frame.flowConfidence;
    script.revisorConfidence = frame.revisorConfidence;
    process(time);
    EXPECT_EQ(script.takeEvents(), frame.events);
    EXPECT_FLOAT_EQ(track.confidence(), frame.confidence[vde_isForTracking]);
  }
  // The place is the old one, but a lost track takes it up all the same. The id from init() stays.
  track.inject(image, faceAt(50, 50), 0.7f, time);
  EXPECT_EQ(script.takeEvents(), "start");
  EXPECT_FLOAT_EQ(track.confidence(), 0.7f);
  EXPECT_EQ(track.trackId(), 7);
}

TEST_F(StdTrackTest, FollowsTheFlowAndTheRevisor) {
  script.flowStep = {2, 0, 0};
  process(1);
  EXPECT_LT(distance(track.graph(), faceAt(52, 50)), 1e-3);
  // A place nearby does not count, one further off does.
  script.flowConfidence = 0;
  process(2);
  EXPECT_LT(distance(track.graph(), faceAt(54, 50)), 1e-3);
  // The flow moves the graph even when its confidence is 0: 54, plus 2 by the flow, plus 30 by the
  // revisor, is 86.
  script.revisionStep = {30, 0, 0};
  script.takeEvents();
  process(3);
  EXPECT_EQ(script.takeEvents(), "flow revise start");
  EXPECT_LT(distance(track.graph(), faceAt(86, 50)), 1e-3);
}

TEST_F(StdTrackTest, IsLostUnlessItsPartsAreSure) {
  const float nan = std::nanf("");
  for (const auto& [flow, revisor] :
       {std::pair(0.0f, 0.0f), {0, -1}, {0, nan}, {nan, nan}}) {
    SCOPED_TRACE(testing::Message() << flow << " " << revisor);
    // Each case needs a new beginning, since the one before leaves the track lost.
    track.init(&detector, image, faceAt(50, 50), 0.8f, 0, 7);
    EXPECT_FALSE(track.isLost());
    script.flowConfidence = flow;
    script.revisorConfidence = revisor;
    // NaN would fail this comparison, so it must not get out of process().
    EXPECT_LE(process(1), 0);
    EXPECT_TRUE(track.isLost());
    EXPECT_LE(track.confidence(), 0);
    EXPECT_EQ(track.graph().nodeCount(), 3);
  }
}

TEST_F(StdTrackTest, IsLostBeforeItsFlowHasBegun) {
  track.initDormant(&detector, image, faceAt(50, 50), 0.8f, 0, 7);
  EXPECT_TRUE(track.isLost());
  // The 0.8 from initDormant() is not reported while the flow has not begun.
  EXPECT_EQ(track.trackInfo().conf, 0);
  process(200);  // The revisor sees it.
  EXPECT_FALSE(track.isLost());
  EXPECT_GT(process(201), 0);
}

TEST_F(StdTrackTest, LooksAgainAfterAWhile) {
  // Drops the "start" of init().
  script.takeEvents();
  process(1);
  track.confirm();
  const double frames = vde_isForTracking ? 33 : 101;
  process(frames);
  // Only the face tracker hears from hardware that the face is there.
  EXPECT_EQ(script.takeEvents(),
            vde_isForTracking ? "flow flow" : "flow flow revise");
  // One confirm() puts off one look only: by now the revisor is due in both builds.
  process(2 * frames);
  EXPECT_EQ(script.takeEvents(), "flow revise");
}

TEST_F(StdTrackTest, IsToldOnlyAboutOtherPlaces) {
  script.takeEvents();
  // So close to 50 it is the same place: no new start, and the timestamp stays.
  track.inject(image, faceAt(51, 50), 0.9f, 5);
  EXPECT_EQ(script.takeEvents(), "");
  EXPECT_EQ(track.timestamp(), 0);
  track.inject(image, faceAt(90, 50), 0.9f, 5);
  EXPECT_EQ(script.takeEvents(), "start");
  EXPECT_EQ(track.timestamp(), 5);
  EXPECT_EQ(distance(track.trackInfo().graph, faceAt(90, 50)), 0);
}

TEST_F(StdTrackTest, NeedsItsParts) {
  vtr_StdTrack empty;
  EXPECT_THAT(
      errorOf([&] { empty.init(&detector, image, faceAt(0, 0), 1, 0, 0); }),
      HasSubstr("no revisor"));
  EXPECT_THAT(errorOf([&] {
                empty.initDormant(&detector, image, faceAt(0, 0), 0, 0, 0);
              }),
              HasSubstr("vtr_StdTrack::initDormant("));
  // Both ways to begin have raised, so the track still has no detector.
  EXPECT_THAT(errorOf([&] { empty.process(image, 0, 0, vde_BoxParam()); }),
              HasSubstr("no detector pointer set"));
}

}  // namespace

FACE_NAMESPACE_END
