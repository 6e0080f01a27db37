/*
 * Checks the tracker with a scripted detector and track instead of real pictures. Each test sets
 * in script which faces there are and how sure the parts are, sends frames with chosen times
 * through process() and compares the ids that come back. The script also records what the detector
 * was last asked for, which shows the search that was chosen. Timed searches are off unless a test
 * turns them on, so by default the detector searches only while there are no tracks or some are
 * lost.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/FastTracker.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;

class FastTrackerTest : public testing::Test {
 protected:
  FastTrackerTest() {
    tracker.track.set(scriptedTrack(script));
    tracker.detector.set(ScriptedDetector(script));
    // Negative intervals never come due, which leaves the searches for idle and dormant states.
    tracker.intervalFull = tracker.intervalFixed =
        tracker.intervalAdapt = {-1, -1};
    tracker.scaleRange = {10, 200};
    tracker.adaptRangeRatio = 0.5f;
    // Frames are 320 wide, so the fixed search begins at twice the smallest scale, 20 instead of
    // 10.
    tracker.maxImageSide = 160;
    tracker.maxDormantLifetime = 5;
    tracker.matchGraphSimThr = 0.5f;
    tracker.identityGraphSimThr = 0.6f;
    tracker.idleSensitivityOffset = 0.1f;
    tracker.dormantSensitivityOffset = 0.2f;
    script.depth = 60;  // It counts only as far as the image shows it.
  }

  // The image is blank, as the faces come from the script. Returns the ids in the order of the
  // report.
  std::vector<int32> process(double timeA) {
    tracker.process(eim_ByteImage(320, 240), timeA, infos, vde_BoxParam());
    std::vector<int32> ids;
    for (const vde_TrackInfo& info : infos) ids.push_back(info.id);
    return ids;
  }
  void setFaces(const std::vector<float>& placesA, float activityA = 0.9f) {
    script.faces.size(0, false);
    for (const float x : placesA) {
      script.faces.append(vde_DetInfo({x, 80, 1}, activityA));
    }
  }
  // In each frame, but not where it follows somebody.
  void lookForOthers(int32 maxTracksA) {
    tracker.setMaxObjects(maxTracksA);
    // An interval of 0 is over as soon as a frame has a later time than the last full search.
    tracker.intervalFull = {0, 0};
    vde_BoxParam box;
    box.scale = 2;
    tracker.blindRegion.set(box);
    script.hasVision = true;
  }

  // Declared before the tracker, so that it outlives the track and detector that refer to it.
  Script script;
  vtr_FastTracker tracker;
  vde_TrackInfoArr infos;
};

TEST_F(FastTrackerTest, GivesFacesTheirIdsBack) {
  setFaces({100, 250});
  EXPECT_THAT(process(1), ElementsAre(0, 1));
  EXPECT_EQ(script.takeEvents(), "detect start start");
  EXPECT_THAT(process(2), ElementsAre(0, 1));
  // Both are followed and no interval is due, so the detector rests.
  EXPECT_EQ(script.takeEvents(), "flow flow");

  script.flowConfidence = 0;
  // The revisor must fail as well, or it might keep the faces that the flow gives up.
  script.revisorConfidence = -1;
  setFaces({});
  EXPECT_THAT(process(3), ElementsAre());
  setFaces({100, 250});
  script.flowConfidence = 0.5f;
  tracker.maxDormantRegions = 4;
  EXPECT_THAT(process(4), ElementsAre(0, 1));
  // In a square about its last place.
  EXPECT_EQ(script.region, ets_IntRect(20, 7, 180, 167));
  EXPECT_FLOAT_EQ(script.sensitivity, 0.2f);
  EXPECT_FLOAT_EQ(script.minScale, 10);

  script.flowConfidence = 0;
  setFaces({});
  // Last seen at 4 and with a lifetime of 5, both are gone well before 12. Their ids are not given
  // out again.
  for (int32 time = 5; time < 12; ++time)
    EXPECT_THAT(process(time), ElementsAre());
  setFaces({100});
  EXPECT_THAT(process(12), ElementsAre(2));  // Too late.
}

// What a detector is unsure of may be a face that is followed.
TEST_F(FastTrackerTest, TakesUnsureFacesForThoseThatItFollows) {
  setFaces({100});
  EXPECT_THAT(process(1), ElementsAre(0));
  tracker.intervalFull = {0, 0};
  script.confidences = {-0.1f};
  // The unsure face begins as a dormant track of its own, which mergeTracks() must drop as a
  // double of the first.
  EXPECT_THAT(process(2), ElementsAre(0));
  tracker.intervalFull = {-1, -1};
  script.takeEvents();
  EXPECT_THAT(process(3), ElementsAre(0));
  // A dormant double left over would have caused a search and added "detect" here.
  EXPECT_EQ(script.takeEvents(), "flow");  // Nobody is lost.
}

TEST_F(FastTrackerTest, KnowsNeighboursThatWereLostTogether) {
  setFaces({100, 140});
  EXPECT_THAT(process(1), ElementsAre(0, 1));
  script.flowConfidence = 0;
  script.revisorConfidence = -1;
  setFaces({});
  EXPECT_THAT(process(2), ElementsAre());
  // Where both are looked for, one may be found twice.
  setFaces({100, 101, 140});
  script.faces[0].act = 0.8f;
  EXPECT_THAT(process(3), ElementsAre(0, 1));
}

// Detectors need not be most sure of what they see best.
TEST_F(FastTrackerTest, FollowsSureFacesBehindUnsureOnes) {
  setFaces({100, 250});
  script.faces[1].act = 0.8f;
  script.faces[1].gdx = 1;
  script.confidences = {-0.1f, 0.8f};
  // The sure face comes second from the detector but gets id 0, as takeFaces() adds sure faces
  // before the dormant ones.
  EXPECT_THAT(process(1), ElementsAre(0));
  EXPECT_EQ(infos[0].conf, 0.8f);
  setFaces({});
  for (int32 time = 2; time < 5; ++time) {
    EXPECT_THAT(process(time), ElementsAre(0)) << time;
  }
}

TEST_F(FastTrackerTest, LooksForLostFacesInColouredFrames) {
  eim_SegmLCByteImage frame;
  frame = eim_ByteImage(320, 240);
  // Calls the tracker itself, as the process() of the fixture makes a gray image of its own.
  const auto countFaces = [&](double timeA) {
    return tracker.process(frame, timeA, infos, vde_BoxParam());
  };
  setFaces({100});
  EXPECT_EQ(countFaces(1), 1);
  script.flowConfidence = 0;
  script.revisorConfidence = -1;
  setFaces({});
  EXPECT_EQ(countFaces(2), 0);
  setFaces({100});
  EXPECT_EQ(countFaces(3), 1);
  // Compares addresses: the dormant search has to pass on the very frame, not a gray copy.
  EXPECT_EQ(script.image, &frame);  // Some detectors need the colours.
}

TEST_F(FastTrackerTest, CountsAFrameWhoseTimeIsNoNumber) {
  // A NaN kept as the last search time would make each later comparison false, and no search would
  // follow.
  process(std::nan(""));
  setFaces({100});
  // The idle search needs a time above that of the first frame, so this one must count as later
  // although it is given as -1.
  EXPECT_THAT(process(-1), ElementsAre(0));
}

TEST_F(FastTrackerTest, MergesLostFacesInTheirOrder) {
  tracker.intervalFull = {0, 0};
  tracker.matchGraphSimThr = 0.9f;
  // With activity 0 they are not sure, so they begin dormant with ids 0 and 1.
  setFaces({100, 112}, 0);  // Too far apart to be one.
  process(1);
  setFaces({106}, 0);  // The first takes this one over, and lives longer.
  process(3);
  setFaces({});
  // The second is still stamped 1 and goes, as 6 - 1 reaches the lifetime of 5. The first was
  // renewed at 3 and stays.
  process(6);
  setFaces({100, 112});
  // Id 2 went to the face at 106, so the new track at 112 gets 3.
  EXPECT_THAT(process(7), ElementsAre(0, 3));
}

TEST_F(FastTrackerTest, ChoosesSizesForEachSearch) {
  const struct {
    vtr_Range full, fixed, adapt;
    float minScale, sensitivity;
  } kCases[] = {{{0, 0}, {0, 0}, {0, 0}, 10, 0},
                {{-1, -1}, {0, 0}, {0, 0}, 20, 0},
                {{-1, -1}, {-1, -1}, {-1, -1}, 20, 0.1f}};
  for (const auto& c : kCases) {
    // Each case uses time 1 again, which would bring no search if the last times were kept.
    tracker.reset();
    tracker.intervalFull = c.full;
    tracker.intervalFixed = c.fixed;
    tracker.intervalAdapt = c.adapt;
    process(1);
    EXPECT_FLOAT_EQ(script.minScale, c.minScale);
    EXPECT_FLOAT_EQ(script.sensitivity, c.sensitivity);
  }
}

// Else what is like a face keeps one alive that has gone.
TEST_F(FastTrackerTest, IsNoMoreSensitiveToFacesThatItFollows) {
  vtr_StdTrack track = scriptedTrack(script);
  track.revisor.set(vtr_ScanRevisor());
  // The revisor runs in each frame and asks the same detector, which still has the setting of the
  // idle search.
  track.revisionInterval = {0, 0};
  tracker.track.set(track);
  setFaces({100});
  process(1);
  EXPECT_FLOAT_EQ(script.sensitivity, 0.1f);  // While there were no faces.
  process(2);
  EXPECT_EQ(script.sensitivity, 0);
}

TEST_F(FastTrackerTest, KeepsToItsNumberOfTracks) {
  setFaces({50, 150, 250});
  script.faces[0].act = 0.5f;
  EXPECT_THAT(process(1), ElementsAre(0, 1, 2));
  tracker.setMaxObjects(2);
  EXPECT_THAT(process(2), ElementsAre(0, 1));
  // The face at 50 was the least confident and is the one that was cut.
  EXPECT_GT(infos[1].graph.center().x, 100);
  tracker.reset();
  EXPECT_THAT(process(1), ElementsAre(0, 1));
}

// Such as a pattern on the wall.
TEST_F(FastTrackerTest, BeginsWithAFaceRatherThanSomethingLarger) {
  lookForOthers(1);
  setFaces({50});
  script.faces.append(vde_DetInfo({240, 80, 1.6f}, 0.15f));
  for (int32 frame = 0; frame < 20; ++frame) {
    process(0.1 * frame);
    ASSERT_EQ(infos.size(), 1) << frame;
    EXPECT_LT(infos[0].graph.center().x, 100) << frame;
  }
}

// Of a group that is too large, whomever the detector likes best just now.
TEST_F(FastTrackerTest, StaysWithTheFacesThatItFollows) {
  tracker.setMaxObjects(2);
  tracker.intervalFull = {0, 0};
  for (int32 frame = 0; frame < 9; ++frame) {
    setFaces({50, 150, 250});
    script.faces[frame % 3].act = 0.95f;
    // In any order, since mergeTracks() sorts by confidence. Once two are followed, no place is
    // free for the third.
    EXPECT_THAT(process(frame), testing::UnorderedElementsAre(0, 1)) << frame;
  }
}

// It may be hers who has just been lost.
TEST_F(FastTrackerTest, FollowsANewFaceAtOnce) {
  lookForOthers(1);
  script.revisorConfidence = -1;
  setFaces({50});
  EXPECT_THAT(process(0), ElementsAre(0));
  setFaces({250});
  // The lost face holds no place, so 1 - 0 leaves one for the new id.
  EXPECT_THAT(process(0.1), ElementsAre(1));
}

// Such as that on a poster, beside which somebody enters.
TEST_F(FastTrackerTest, KeepsNoPlaceForAnUnsureFace) {
  lookForOthers(2);
  script.confidences = {0.9f, -0.1f};
  for (int32 frame = 0; frame < 20; ++frame) {
    setFaces({250, 50});
    script.faces[0].gdx = 1;
    if (frame >= 10) script.faces.append(vde_DetInfo({150, 80, 1}, 0.9f));
    // The unsure face at 50 stays dormant. From frame 10 on, 2 - 1 leaves a place for the face at
    // 150.
    EXPECT_EQ(process(0.1 * frame).size(), frame < 10 ? 1u : 2u) << frame;
  }
}

TEST_F(FastTrackerTest, StaysWithAFaceWhenSomethingUnsureIsLarger) {
  lookForOthers(1);
  script.confidences = {0.9f, 0.1f};
  for (int32 frame = 0; frame < 20; ++frame) {
    setFaces({50});
    if (frame == 10) {
      // A confidence of 0.1 counts as sure, so only the lack of a free place keeps this one out.
      script.faces.append(vde_DetInfo({250, 80, 1.5f}, 0.1f));
      script.faces[1].gdx = 1;
    }
    EXPECT_THAT(process(0.1 * frame), ElementsAre(0)) << frame;
  }
}

TEST_F(FastTrackerTest, IsStoredWithAllSettings) {
  vtr_FastTracker plain;
  plain.track.set(vtr_StdTrack());
  plain.setQuality(0.25f);  // The track gets it, too.
  plain.setSmoothness(0.5f);
  plain.maxTracks = 3;
  // Differs from the default of 8, so that a setting lost on the way would show.
  plain.dormantRegionScale = 6;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto copy = readFrom<vtr_FastTracker>(written(plain, ioType), ioType);
    EXPECT_EQ(written(copy), written(plain));
    EXPECT_EQ(copy.maxTracks, 3);
  }
}

TEST_F(FastTrackerTest, ReadsOldTextWithOrWithoutTheNumberOfTracks) {
  vtr_FastTracker plain;
  plain.track.set(vtr_StdTrack());
  plain.maxTracks = 3;
  std::string text = written(plain);
  const std::string name = "vtr_FastTracker 1.0";
  // Turns the last digit of the version, 1.01, into 0, so the record claims to be older than the
  // limit on tracks.
  text.replace(text.find(name) + name.size(), 1, "0");
  EXPECT_EQ(readFrom<vtr_FastTracker>(text).maxTracks, 3);
  const size_t field = text.find("max tracks");
  // Leaves the line break, so that the other fields stay on lines of their own.
  text.erase(field, text.find('\n', field) - field);
  EXPECT_EQ(readFrom<vtr_FastTracker>(text).maxTracks, 0);
}

}  // namespace

FACE_NAMESPACE_END
