// Whole files of trackers and detectors on pictures of spots and squares.

#include <cmath>
#include <map>
#include <optional>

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
#ifndef FACE_NAMESPACE
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/FastTracker.h"
#endif

FACE_NAMESPACE_BEGIN

namespace {

// Initialised before main() starts the tests. Only this side effect matters, hence the unused
// pointer.
[[maybe_unused]] testing::Environment* const spotLibrary =
    startBeforeTests(&vpe_initLib);

// The tracker that most of the scenes are built on. Detection and revision use the same kind of
// spot tracer, and ranges with two equal ends pin a value, so faces are sought at one scale and
// upright only.
vtr_MultiTracker makeSquareTracker() {
  vlf_TiledDetector detector;
  detector.scanTracer.set(vpe_SpotTracer());
  detector.localTracer.set(vpe_SpotTracer());
  detector.tileSize = {10, 10};
  detector.localLogger.collectDistance = 10;
  detector.globalLogger.collectDistance = 10;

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
  // Writing the tracker and reading it back first makes this a test of the file format as well: a
  // setting lost on the way would show in the tracking.
  module.tracker.set(readFrom<vtr_MultiTracker>(written(makeSquareTracker())));
  const auto process = [&](const eim_ByteImage& frameA, float xA, float yA,
                           int32 facesA) {
    // The second number is 8 for each face, as each takes eight numbers. The box is 112 pixels
    // wide and has the same centre as the square of 56 at xA, yA, which is xA + 28.
    const float hwResult[] = {
        0, 8.0f * facesA, xA - 28, yA - 28, xA + 84, yA + 84, 0, 0, 0, 0};
    // Not every build of the module knows this command; without it the tracker has to find the
    // square by itself.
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
    // The middle between the first two nodes must stay within 3 pixels of the square's centre,
    // which moves by 2 pixels a frame.
    EXPECT_NEAR((graph.position(0).x + graph.position(1).x) / 2, x + 28, 3);
    // Asking again for the same frame yields no second face, so the square is followed by one
    // track only.
    EXPECT_FALSE(module.out().topFlag());
  }
  eim_ByteImage empty(320, 240);
  empty.fill(20);
  // The track may outlive the square for three frames, but must be gone in the fourth.
  for (int32 frame = 0; frame < 3; ++frame) process(empty, 0, 0, 0);
  EXPECT_FALSE(process(empty, 0, 0, 0).topFlag());
}

// Where somebody is in a frame of the video below.
struct Place {
  ets_Float2DVec center;
  float roll = 0;  // In degrees.
};
// Everybody who is there, by number.
using Scene = std::map<int32, Place>;

constexpr int32 kFrames = 600;
constexpr int32 kSecond = 30;  // In frames.

// Depends on the frame number alone, so the picture, the hardware results and the expectations
// agree. Person 3 starts at x = -30 and is past 777 when he goes, so he enters and leaves across
// the picture's edges, while the others appear and vanish inside it.
Scene sceneOf(int32 frameA) {
  const auto time = static_cast<float>(frameA);
  const auto isFrom = [frameA](int32 firstA, int32 endA) {
    return frameA >= firstA && frameA < endA;
  };
  Scene scene;
  // Stays, but moves and turns her head.
  scene[0] = {{320 + 30 * std::sin(time / 40), 100 + 10 * std::sin(time / 25)},
              20 * std::sin(time / 30)};
  // Hides for a moment, and leaves.
  if (isFrom(200, 260) || isFrom(270, 420)) scene[1] = {{120, 270}};
  // Comes to where that one was.
  if (isFrom(425, 550)) scene[2] = {{130, 275}, 10};
  // Walks through the picture, close to the first one.
  if (isFrom(60, 330)) scene[3] = {{3 * (time - 70), 210}};
  return scene;
}

// Squares of 56 x 56 pixels, each with a texture of its own.
eim_ByteImage pictureOf(const Scene& sceneA) {
  eim_ByteImage image(640, 360);
  image.fill(20);
  for (const auto& [person, place] : sceneA) {
    const double angle = place.roll * M_PI / 180;
    const ets_Int2DVec middle(place.center);
    // At the rolls used here, up to 20 degrees, the turned square reaches about 36 pixels from its
    // middle, so a box of 80 x 80 has room for it.
    for (int32 i = 0; i < 80 * 80; ++i) {
      const int32 x = middle.x + i % 80 - 40;
      const int32 y = middle.y + i / 80 - 40;
      const double dx = x - place.center.x;
      const double dy = y - place.center.y;
      // Turns the pixel's offset back into the square's own axes, so that both the outline and the
      // texture turn with the face.
      const double u = std::cos(angle) * dx + std::sin(angle) * dy;
      const double v = std::cos(angle) * dy - std::sin(angle) * dx;
      if (std::max(std::abs(u), std::abs(v)) > 28 ||
          !image.rect().contains(x, y)) {
        continue;
      }
      double value = 0;
      // Twelve waves of different directions; for k = 1 the direction is 5 u + 1 v, for k = 2 it
      // is 10 u - 4 v. The person's number shifts their phases, which gives each one a different
      // pattern.
      for (int32 k = 1; k <= 12; ++k) {
        value += std::sin(0.06 * (k * 5 % 13 * u + (k * 7 % 12 - 6) * v) +
                          k * (person + 1));
      }
      image.pixel(x, y) =
          static_cast<uint8>(std::clamp(190 + 20 * value, 130.0, 250.0));
    }
  }
  return image;
}

// Whether the whole face is in the picture.
bool isSeen(int32 personA, const Scene& sceneA) {
  // 45 pixels are more than half the diagonal of a square, about 40, so a face that passes is
  // whole at any roll. Only x is checked, as all scenes keep y well inside the picture. Person 3
  // counts as seen from frame 86 to 268.
  const auto place = sceneA.find(personA);
  return place != sceneA.end() && place->second.center.x > 45 &&
         place->second.center.x < 595;
}

struct VideoCase {
  const char* name;
  int32 hwInterval;  // Between results of hardware, in frames. 0 for none.
  bool isBlind;      // Whether the detector leaves out who is followed.
  bool isFast;       // Which tracker it is.
};

// Holds the tracker of one case behind the common interface vde_Tracker, so that the same video
// and the same expectations serve for both kinds.
class VideoTest : public testing::TestWithParam<VideoCase> {
 protected:
  VideoTest() {
    vtr_MultiTracker many = makeSquareTracker();
    // An empty reference means no blind region, so the detector also reports faces that already
    // have a track.
    if (!GetParam().isBlind) many.blindRegion = ebs_ObjectRef();
    trackerE.set(many);
#ifndef FACE_NAMESPACE
    // The fast tracker takes over the parts and thresholds of the other one, so the cases differ
    // in how they track and not in what they recognise.
    if (!GetParam().isFast) return;
    vtr_FastTracker fast;
    fast.detector = many.detector;
    fast.track = many.track;
    fast.blindRegion = many.blindRegion;
    fast.scaleRange = many.scaleRange;
    fast.matchGraphSimThr = many.matchGraphSimThr;
    fast.identityGraphSimThr = many.identityGraphSimThr;
    fast.intervalFull = {0.5f, 0.5f};
    fast.maxDormantLifetime = 0.5f;
    trackerE.set(fast);
#endif
  }

  void tellHardware(const Scene& sceneA) {
    // Starts with two numbers, of which the second counts those that follow: eight for each face,
    // with the corners of a box of 112 pixels first. Two faces make 16. The tracker gets a bare
    // pointer, so this count has to match what was appended.
    std::vector<float> result = {0, 0};
    for (const auto& [person, place] : sceneA) {
      // Faces cut by the edge are not reported, just as the test expects no track for them.
      if (!isSeen(person, sceneA)) continue;
      const auto [x, y] = std::pair(place.center.x, place.center.y);
      result.insert(result.end(), {x - 56, y - 56, x + 56, y + 56, 0, 0, 0, 0});
      result[1] += 8;
    }
    tracker().setHwResult(result.data());
  }
  vde_Tracker& tracker() { return trackerE.object<vde_Tracker>(); }

 private:
  ebs_ObjectRef trackerE;
};

TEST_P(VideoTest, KeepsOneIdForEachFace) {
  struct Person {
    std::optional<int32> id;
    int32 frames = 0;  // Since he is seen.
    ets_Float2DVec lastPlace;
    // So far back that the check for one second below fails until the person has first appeared.
    int32 lastFrame = -1000;
  };
  std::map<int32, Person> persons;
  vde_TrackInfoArr infos;
  for (int32 frame = 0; frame < kFrames; ++frame) {
    SCOPED_TRACE(frame);
    const Scene scene = sceneOf(frame);
    const int32 interval = GetParam().hwInterval;
    if (interval > 0 && frame % interval == 0) tellHardware(scene);
    tracker().process(pictureOf(scene), static_cast<double>(frame) / kSecond,
                      infos, vde_BoxParam());
    // Those that nobody follows come without an id.
    std::vector<bool> isKnown;
    // One flag for each track. Those with an id start as unknown and must be claimed by a person
    // in the loop below.
    for (const vde_TrackInfo& info : infos) isKnown.push_back(info.id < 0);
    for (int32 number = 0; number < 4; ++number) {
      Person& person = persons[number];
      const auto place = scene.find(number);
      if (place != scene.end()) {
        person.lastPlace = place->second.center;
        person.lastFrame = frame;
      }
      std::vector<int32> ids;
      for (int32 i = 0; i < infos.size(); ++i) {
        const double distance =
            (ets_Float2DVec(infos[i].graph.center()) - person.lastPlace).norm();
        // A track within 60 pixels of where somebody was in the last 30 frames is excused, which
        // gives the tracker a second to drop those who left. To count as following him it must be
        // closer, within 30 pixels, and have a confidence above 0.
        if (distance > 60 || frame - person.lastFrame > kSecond) continue;
        isKnown[static_cast<size_t>(i)] = true;
        if (distance < 30 && infos[i].conf > 0) ids.push_back(infos[i].id);
      }
      if (!isSeen(number, scene)) {
        // Who is out of sight may come back with another id. Person 1 hides from frame 260 to 269,
        // and his id is taken anew after that.
        person.id.reset();
        person.frames = 0;
        continue;
      }
      // The tracker has time to find a face: person 1 appears in frame 200 and is checked from
      // frame 214 on, his 15th.
      if (++person.frames < kSecond / 2) continue;
      // No id means that the face was lost, two that it is followed twice.
      ASSERT_EQ(ids.size(), 1u) << number;
      if (!person.id) person.id = ids[0];
      EXPECT_EQ(ids[0], person.id) << number;
    }
    for (size_t i = 0; i < isKnown.size(); ++i) {
      // Fails for a track with an id that stays where nobody has been for more than a second.
      EXPECT_TRUE(isKnown[i]) << "nobody is there any more";
    }
  }
}

#ifdef FACE_NAMESPACE
// Here the hardware reports faces in every frame or every tenth, and only the standard tracker is
// run.
constexpr VideoCase kVideoCases[] = {{"News", 1, true, false},
                                     {"RareNews", 10, true, false},
                                     {"NewsForAll", 1, false, false},
                                     {"RareNewsForAll", 10, false, false}};
#else
// An interval of 0 means that tellHardware() is not called, so these trackers depend on their own
// detector.
constexpr VideoCase kVideoCases[] = {{"Blind", 0, true, false},
                                     {"Seeing", 0, false, false},
                                     {"BlindFast", 0, true, true},
                                     {"SeeingFast", 0, false, true}};
#endif
INSTANTIATE_TEST_SUITE_P(Trackers, VideoTest, testing::ValuesIn(kVideoCases),
                         [](const auto& infoA) {
                           // Becomes part of the test's name, so it must be unique and made of
                           // letters, digits or underscores.
                           return std::string(infoA.param.name);
                         });

vtp_LocalTopologyDetector makeSpotFitter() {
  vtp_LocalTopologyDetector detector;
  detector.topology.set(makeFaceShape());
  detector.cropDistance.set(vde_RefDistance(0, 1, 200));
  detector.cropWidth = detector.cropHeight = 400;
  // The sequence holds the search for spots first and the fit second.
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
      // Paints 5 x 5 pixels around each node. Nothing is clipped here, so the nodes have to lie at
      // least 2 pixels inside the picture.
      image.pixel(spot.x + j % 5 - 2, spot.y + j / 5 - 2) = 250;
    }
  }
  const auto read =
      readFrom<vtp_LocalTopologyDetector>(written(makeSpotFitter()));
  egp_SpatialGraph face;
  // The start is 8 pixels too far to the right. As each node must end within 1.5 pixels of its
  // spot, returning the start unchanged would fail.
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
  // Whatever could be read is written again, so that a damaged object also has to survive being
  // used. The text of an error is dropped, since raising is a valid outcome.
  errorOf([&] { written(readFrom<T>(dataA, ioTypeA)); });
}

TEST(ScenesTest, SurvivesDamagedFiles) {
  // Nothing is compared here: the test fails if a damaged file ends the program or lets out
  // something that errorOf() does not catch.
  forDamagedData(makeSquareTracker(), &tryToRead<vtr_MultiTracker>);
  forDamagedData(makeSpotFitter(), &tryToRead<vtp_LocalTopologyDetector>);
}

}  // namespace

FACE_NAMESPACE_END
