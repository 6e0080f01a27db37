/*
 * Runs the tracker on scripted parts: a Script says what the detector finds, how the flow moves
 * and how sure flow and revisor are, and it records their calls as events. The parts keep hold of
 * the script, so a test can change it between two frames. process() of the fixture gives the same
 * faces to the detector and to the hardware result, so that one expectation serves both builds.
 * CrowdTest puts the tracker into a module and asks for faces as a host does.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/MultiTracker.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackerModule.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/StdTrack.h"
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class MultiTrackerTest : public testing::Test {
 protected:
  MultiTrackerTest() {
    tracker.track.set(scriptedTrack(script));
    tracker.detector.set(ScriptedDetector(script));
    // Both ends are equal, so the quality has no say in it. Tests that want the detector to look
    // more often set a shorter one.
    tracker.detectionInterval = {100, 100};
    tracker.matchGraphSimThr = 0.5f;
    tracker.identityGraphSimThr = 0.6f;
    // On account of this region, tracks may outlive a detection that misses them. One test takes
    // it away to see them end.
    vde_BoxParam box;
    box.scale = 4;
    tracker.blindRegion.set(box);
  }

  // The ids of what the tracker reports when the detector would find faces at
  // these places, and hardware has seen them, too.
  std::vector<int32> process(const std::vector<float>& placesA) {
    script.faces.size(0, false);
    std::vector<float> hwResult = {0,
                                   8.0f * static_cast<float>(placesA.size())};
    for (const float x : placesA) {
      script.faces.append(vde_DetInfo({x, 50, 1}, 0.9f));
      // For x = 50 the box goes from 35 to 65 across and from 42 to 72 down.
      hwResult.insert(hwResult.end(), {x - 15, 42, x + 15, 72, 0, 0, 0, 0});
    }
    // Only the build for the face tracker takes hardware results. The other one refuses them and
    // goes by its detector alone.
    EXPECT_EQ(tracker.setHwResult(hwResult.data()), vde_isForTracking);
    const int32 count =
        tracker.process(eim_ByteImage(320, 240), -1, infos, vde_BoxParam());
    // An empty list still comes with a count of 1.
    EXPECT_EQ(count, std::max(infos.size(), 1));
    std::vector<int32> ids;
    for (const vde_TrackInfo& info : infos) ids.push_back(info.id);
    return ids;
  }

  Script script;
  vtr_MultiTracker tracker;
  vde_TrackInfoArr infos;
};

TEST_F(MultiTrackerTest, KeepsTheIdsOfFaces) {
  EXPECT_THAT(process({50, 150}), ElementsAre(0, 1));
  EXPECT_EQ(script.takeEvents(), "detect start start");
  // The flow moves as fast as the places do, so after eleven frames the faces are at 61 and 161
  // without any further detection.
  script.flowStep = {1, 0, 0};
  for (int32 frame = 1; frame < 12; ++frame) {
    const auto step = static_cast<float>(frame);
    EXPECT_THAT(process({50 + step, 150 + step}), ElementsAre(0, 1)) << frame;
    EXPECT_NEAR(infos[1].graph.center().x, 150 + step, 1e-3);
  }
  EXPECT_THAT(script.takeEvents(), testing::Not(HasSubstr("detect")));

  // Both are lost, and one is found again.
  script.flowConfidence = 0;
  script.revisorConfidence = -1;
  // 162 is one step past the second face, which therefore gets its id 1 back. The first was last
  // seen at 61, too far away, and ends.
  EXPECT_THAT(process({162}), ElementsAre(1));
  EXPECT_GT(infos[0].conf, 0);
  EXPECT_THAT(process({}), ElementsAre());
  script.flowConfidence = 0.5f;
  // The ids 0 and 1 are used up although nobody is followed any more. Only reset() makes them
  // begin at 0 again.
  EXPECT_THAT(process({280}), ElementsAre(2));
  tracker.reset();
  EXPECT_THAT(process({100}), ElementsAre(0));
}

// Detectors may place other landmarks than those by which the revisor measures.
TEST_F(MultiTrackerTest, FindsFacesAgainWhoseSizeIsNotKnown) {
  vtr_StdTrack track = scriptedTrack(script);
  track.revisor.set(vtr_ScanRevisor());
  tracker.track.set(track);
  tracker.scaleRange = {5, 70};
  script.firstId = 10;
  process({50});
  // As a revisor does for a face that it can measure.
  tracker.detector.object<vde_Detector>().setScaleRange(30, 40);
  script.minScales.clear();
  script.flowConfidence = 0;
  EXPECT_THAT(process({50}), ElementsAre(0));
  ASSERT_FALSE(script.minScales.empty());
  // The search has to begin at the 5 of the tracker's own range, not at the 30 that was left in
  // the detector.
  EXPECT_EQ(script.minScales[0], 5);
}

TEST_F(MultiTrackerTest, LooksOnlyWhereNoFaceIsFollowed) {
  process({50});
  // Just above 0: the flow is unsure, but the face does not count as lost.
  script.flowConfidence = 0.01f;
  tracker.detectionInterval = {-1, -1};
  for (int32 frame = 0; frame < 8; ++frame) process({50, 250});
  ASSERT_FALSE(script.exclusions.empty());
  // Row 57 is the middle of the hardware boxes. The place of the followed face is left out of the
  // search, that of the new one is not.
  EXPECT_TRUE(script.exclusions[0].contains(ets_Int2DVec(50, 57)));
  EXPECT_FALSE(script.exclusions[0].contains(ets_Int2DVec(250, 57)));
}

TEST_F(MultiTrackerTest, KeepsFacesOnlyWhereTheDetectorNeedNotLook) {
  tracker.detectionInterval = {-1, -1};
  EXPECT_THAT(process({50, 150}), ElementsAre(0, 1));
  // The detector misses the face at 150, but its flow still holds it and the region hides it, so
  // it stays. Without the region the same miss ends it.
  EXPECT_THAT(process({50}), ElementsAre(0, 1));
  tracker.blindRegion = ebs_ObjectRef();
  EXPECT_THAT(process({50}), ElementsAre(0));
}

// One person stays, others come and go, beside her and elsewhere. The detector
// need not look where she is.
TEST_F(MultiTrackerTest, ForgetsFacesThatHaveGone) {
  script.hasVision = true;
  script.revisorConfidence = 0;
  tracker.detectionInterval = {0.2f, 0.2f};
  process({150});
  for (int32 i = 0; i < 60; ++i) {
    // Scatters the visitors from 20 to 299: i = 8 gives 296 % 280 = 16 and x = 36. Some come close
    // to the one at 150, as i = 3 does with 131.
    const auto x = static_cast<float>(20 + i * 37 % 280);
    for (int32 frame = 0; frame < 10; ++frame) process({150, x});
    // Closer than this, the two may pass for one face, so their number is not checked.
    if (std::abs(x - 150) > 30) {
      EXPECT_EQ(infos.size(), 2) << x;
    }
    // Fifteen frames alone must be enough for the visitor's track to end, while the one who stays
    // keeps the id 0.
    for (int32 frame = 0; frame < 15; ++frame) process({150});
    EXPECT_THAT(process({150}), ElementsAre(0)) << x;
  }
}

// Hosts ask a module for faces until one does not count.
class CrowdTest : public MultiTrackerTest {
 protected:
  // Where the host sees faces when these can be seen.
  std::vector<float> hostSees(const std::vector<float>& placesA) {
    // Done at the first call and not in a constructor, so that a test can change the settings of
    // the tracker before.
    if (!module.tracker.ptr) module.tracker.set(tracker);
    script.faces.size(0, false);
    std::vector<float> hwResult = {0,
                                   8.0f * static_cast<float>(placesA.size())};
    for (const float x : placesA) {
      script.faces.append(vde_DetInfo({x, 50, 1}, 0.9f));
      hwResult.insert(hwResult.end(), {x - 15, 42, x + 15, 72, 0, 0, 0, 0});
    }
    // Asks first, so that the test also runs where the module does not take the command.
    if (module.executes("set hw result")) {
      module.execute("set hw result", hwResult.data());
    }
    epi_CommonDCR frame;
    frame.set(epi_MAIN_BYTE_IMAGE).set(eim_ByteImage(600, 240));
    frame.setTopFlag(true);
    module.in(frame);
    std::vector<float> seen;
    // The flag is tested before the graph is taken, as the record that ends the list need not hold
    // one.
    for (epi_CommonDCR face = module.out(); face.topFlag();
         face = module.out()) {
      seen.push_back(
          face.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).center().x);
    }
    // The order in which the module gives the faces does not matter to the tests, which list
    // places from left to right.
    std::sort(seen.begin(), seen.end());
    return seen;
  }

  vde_TrackerModule module;
};

TEST_F(CrowdTest, AHostGetsAllWhoCanBeSeen) {
  script.hasVision = true;
  script.revisorConfidence = 0;
  tracker.detectionInterval = {1, 1};
  const std::vector<float> standing = {80, 150, 220, 290, 360, 430, 500};
  for (int32 frame = 0; frame < 200; ++frame) {
    // One walks past the others, behind whom nobody sees her, and leaves.
    const auto walker = static_cast<float>(20 + 3 * frame);
    // She is left out within 20 pixels of anyone who stands: the one at 80 hides her from frame
    // 14, x = 62, to frame 26, x = 98. From frame 177 on, x = 551, she is gone.
    std::vector<float> places = standing;
    if (walker < 550 &&
        std::none_of(standing.begin(), standing.end(),
                     [&](float x) { return std::abs(x - walker) < 20; })) {
      places.insert(places.begin(), walker);
    }
    // The walker may be reported too, even for a while after she is hidden, but none of the seven
    // may be missing in any frame.
    EXPECT_THAT(hostSees(places), testing::IsSupersetOf(standing)) << frame;
  }
  // She has been gone for 23 frames by now, so nothing of her may be left and the match is exact.
  EXPECT_THAT(hostSees(standing), testing::ElementsAreArray(standing));
}

TEST_F(MultiTrackerTest, KeepsOneTrackForEachFace) {
  script.flowStep = {1, 0, 0};
  // Two pixels apart, the graphs nearly coincide, so only one track may remain.
  EXPECT_THAT(process({50, 52}), ElementsAre(0));
  tracker.reset();
  // Graphs of other sizes are other things.
  script.hasChin = true;
  EXPECT_THAT(process({50, 52}), ElementsAre(0, 1));
}

TEST_F(MultiTrackerTest, FindsAFaceAgainThatTheFlowCouldNotTake) {
  // The error leaves process() while a track is being started. The next frame has to get over it.
  script.flowRaises = true;
  EXPECT_THAT(errorOf([&] { process({50}); }), HasSubstr("no flow"));
  script.flowRaises = false;
  script.takeEvents();
  // The id is still 0, so the failed start has not used one up.
  EXPECT_THAT(process({50}), ElementsAre(0));
  EXPECT_THAT(script.takeEvents(), testing::EndsWith("start"));
  // Exactly 0, as the graph is the one that the detector gave and no flow has moved it yet.
  EXPECT_EQ(distance(infos[0].graph, faceAt(50, 50)), 0);
}

// Leaves it to the detector that it knows.
class DetectingRevisor : public ScriptedPart<DetectingRevisor, vtr_Revisor> {
 public:
  using ScriptedPart::ScriptedPart;

  // Keeps a bare pointer that it does not own. It has to be told of a new detector, or process()
  // would call the old one.
  void setDetector(vde_Detector* detectorA) override { detectorE = detectorA; }
  float process(const eim_Image& imageA, const egp_SpatialGraph&,
                egp_SpatialGraph&) const override {
    vde_DetInfoArr infos;
    detectorE->process(imageA, ets_IntRect(), infos);
    // Confirms no face. What matters is the call before, which the detector's script records.
    return -1;
  }

 private:
  vde_Detector* detectorE = nullptr;
};

TEST_F(MultiTrackerTest, ForgetsADetectorThatIsReplaced) {
  tracker.track.object<vtr_StdTrack>().revisor.set(DetectingRevisor(script));
  EXPECT_THAT(process({50}), ElementsAre(0));
  // Keeps the old detector alive, so that a call to it would show up in its script instead of
  // reaching freed memory.
  const ebs_ObjectPtr old = tracker.detector.ptr;
  Script next;
  // The fixture fills only its own script, so the new detector needs a face of its own.
  next.faces.append(vde_DetInfo({50, 50, 1}, 0.9f));
  tracker.detector.set(ScriptedDetector(next));
  script.takeEvents();
  script.flowConfidence = 0;
  EXPECT_THAT(process({50}), ElementsAre(1));
  EXPECT_THAT(script.takeEvents(), testing::Not(HasSubstr("detect")));
  EXPECT_EQ(next.takeEvents(), "detect");
}

TEST_F(MultiTrackerTest, ReportsWhatItDoesNotFollow) {
  // With a confidence below 0 no track begins, so the detection itself is what can be reported.
  script.faces.append(vde_DetInfo({50, 50, 1}, -0.5f));
  // Called directly, as process() of the fixture would replace the face by surer ones and tell the
  // hardware of them.
  tracker.process(eim_ByteImage(320, 240), -1, infos, vde_BoxParam());
  if (vde_isForTracking) {
    // Hardware has seen nothing, so it did not look.
    EXPECT_EQ(infos.size(), 0);
    return;
  }
  ASSERT_EQ(infos.size(), 1);
  EXPECT_EQ(infos[0].id, -1);
  EXPECT_EQ(infos[0].conf, -0.5f);
}

TEST_F(MultiTrackerTest, NamesADetectorThatPlacesNoLandmarks) {
  script.placesLandmarks = false;
  EXPECT_THAT(errorOf([&] { process({50}); }),
              HasSubstr("could not create graph"));
}

TEST_F(MultiTrackerTest, NamesTheSettingThatIsOutOfRange) {
  // Both builds refuse the 2, but each names another setting in its message.
  EXPECT_THAT(errorOf([&] { tracker.setQuality(2); }),
              HasSubstr(std::string("vtr_MultiTracker::setQuality( float "
                                    "qualityA ):\n") +
                        (vde_isForTracking ? "quality" : "smoothness") +
                        " out of range"));
  EXPECT_TRUE(tracker.setQuality(0.75f));
  // The value has to reach the track inside, not only the tracker.
  EXPECT_EQ(tracker.track.object<vtr_StdTrack>().quality, 0.75f);
}

}  // namespace

FACE_NAMESPACE_END
