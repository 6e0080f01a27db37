/*
 * Checks where the tracker looks for landmarks and what it returns. Most of the tests use a
 * scripted detector that hands out prepared landmarks and records each region it is given, so that
 * the search can be compared with numbers worked out by hand. The fixture's tracker lives through
 * a whole test, and the order of the Track calls decides which region is in use. One test runs a
 * real GPU detector on drawn dice to see that regions and landmarks agree over many frames, and
 * the last ones cover face detection and missing models.
 */
#include "wireless/android/camera/lib_face/face_tracker_ombrin.h"

#include <array>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "albari/vision/face/sdk/internal/scripted_face_library.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/lib_face/embedded_files.h"
#include "wireless/android/camera/lib_face/gpu_test_util.h"
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using common::RotatedRectangle;
using common::Vector2_32f;
using common::Vector3_32f;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

using GpuLandmarkTracker = FaceTrackerWrapper<Wrapper::kGpuLandmarks>;

constexpr int32_t kLeftEye = 56;  // As the detector counts landmarks.
constexpr int32_t kRightEye = 79;
constexpr int32_t kMouth = 127;

// Shared by a test and its detector: the test changes the landmarks between frames and reads back
// the regions.
struct DetectorScript {
  std::vector<Vector3_32f> landmarks;     // None: the detector fails.
  std::vector<RotatedRectangle> regions;  // Where it was told to look.
};

class ScriptedDetector : public LandmarkDetector {
 public:
  explicit ScriptedDetector(DetectorScript* script) : script_(*script) {}

  bool DetectLandmarks(const common::Plane<uint8_t, 1>&,
                       const RotatedRectangle& region,
                       std::vector<Vector3_32f>* landmarks) override {
    // Recorded before the outcome is known, so failed searches count as well when tests index the
    // regions.
    script_.regions.push_back(region);
    *landmarks = script_.landmarks;
    return !landmarks->empty();
  }

 private:
  DetectorScript& script_;
};

// Allows for rounding in float arithmetic: the angle is in radians, the edges are in pixels.
void ExpectRegion(const RotatedRectangle& region,
                  const RotatedRectangle& expected) {
  EXPECT_NEAR(region.angle, expected.angle, 1e-5);
  EXPECT_NEAR(region.x0, expected.x0, 1e-3);
  EXPECT_NEAR(region.x1, expected.x1, 1e-3);
  EXPECT_NEAR(region.y0, expected.y0, 1e-3);
  EXPECT_NEAR(region.y1, expected.y1, 1e-3);
}

class GpuLandmarkTrackerTest : public testing::Test {
 protected:
  GpuLandmarkTrackerTest() {
    options_.set_use_external_face_detection(true);
    options_.add_landmark_ids(223);
    // The detector reports id 9 at index 127, which is kMouth, and id 223 at index 56, which is
    // kLeftEye.
    options_.add_landmark_ids(9);
    // All but two lie on the left eye.
    script_.landmarks.assign(133, {0.5f, 0.5f, 1});
    // The right eye lies straight below the left one, so the region of these landmarks is turned
    // by 90 degrees.
    script_.landmarks[kRightEye] = {0.5f, 0.6f, 1};
    script_.landmarks[kMouth] = {0.54f, 0.5f, 1};
  }

  // A face in the image's upper left part, with upright eyes.
  static FaceInfo Face(float width) {
    FaceInfo faces;
    faces.face_boxes = {{0.4f, 0.4f + width, 0.3f, 0.5f}};
    faces.poses.resize(1);
    // The count must be exactly this, or the tracker refuses the face. The first two entries are
    // the eyes, here at equal height for an angle of 0.
    faces.landmarks.emplace_back(kNumNeededLandmarks);
    faces.landmarks[0][0] = {0, 0, 1};
    faces.landmarks[0][1] = {0.1f, 0, 1};
    faces.track_ids = {3};
    faces.landmark_confidences = {0};
    return faces;
  }

  // Creates the tracker at the first call, so a test can still change options_ before that. Later
  // calls continue with the region that the earlier ones left.
  std::vector<Vector3_32f> Track(const FaceInfo& faces, int32_t face_index) {
    if (tracker_ == nullptr) {
      tracker_ = std::make_unique<GpuLandmarkTracker>(
          options_, std::make_unique<ScriptedDetector>(&script_));
    }
    return tracker_->TrackFaceLandmarks(image_, faces, face_index);
  }

  FaceTrackerOptions options_;
  DetectorScript script_;
  FaceTracker::Image image_{100, 100};
  // Declared after script_ and therefore destroyed before it, since the detector inside refers to
  // the script.
  std::unique_ptr<GpuLandmarkTracker> tracker_;
};

TEST_F(GpuLandmarkTrackerTest, GivesLandmarksInTheOrderOfTheOptions) {
  options_.add_landmark_ids(4);
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.2f), 0),
              ElementsAre(Vector3_32f{0.5f, 0.5f, 1},
                          Vector3_32f{0.54f, 0.5f, 1}, Vector3_32f()));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Cannot find index mapping for landmark 4"));
}

TEST_F(GpuLandmarkTrackerTest, LooksAroundADetectedFaceFirst) {
  // Not square, so that mixing up width and height would show.
  image_ = FaceTracker::Image(200, 100);
  Track(Face(0.2f), 0);
  // The box spans 0.4 to 0.6 and 0.3 to 0.5. With a margin of 0.05 that is 0.35 to 0.65 of 200
  // pixels and 0.25 to 0.55 of 100.
  ExpectRegion(script_.regions[0], {0, 70, 130, 25, 55});
}

TEST_F(GpuLandmarkTrackerTest, ThenLooksAroundTheLastLandmarks) {
  Track(Face(0.2f), 0);
  Track(Face(0.2f), -1);
  // The landmarks lie at (50, 50), (50, 60) and (54, 50). Along the eyes they span 10 pixels,
  // across them 4, around the middle (52, 55). Enlarged by 1.5, the half sizes are 7.5 and 3,
  // which gives 52 ± 7.5 and 55 ± 3 before the turn.
  const RotatedRectangle around_landmarks = {M_PI / 2, 44.5f, 59.5f, 52, 58};
  ExpectRegion(script_.regions[1], around_landmarks);
  // A list of faces that is too short does not matter either.
  Track(FaceInfo(), 0);
  ExpectRegion(script_.regions[2], around_landmarks);
}

struct FaceCase {
  const char* name;
  float x, width;  // Of a face as high as wide. The search region is 0.3 wide.
  bool is_followed;
};

class FollowedFaceTest : public GpuLandmarkTrackerTest,
                         public testing::WithParamInterface<FaceCase> {};

TEST_P(FollowedFaceTest, DecidesWhereToLook) {
  // These span 40 to 60 both ways without a tilt, so after the first frame the region runs from 35
  // to 65 with its middle at (50, 50).
  script_.landmarks[kLeftEye] = {0.4f, 0.4f, 1};
  script_.landmarks[kRightEye] = {0.6f, 0.4f, 1};
  script_.landmarks[kMouth] = {0.5f, 0.6f, 1};
  Track(Face(0.2f), 0);
  const float x = GetParam().x, half = GetParam().width / 2;
  FaceInfo faces = Face(0.2f);
  faces.face_boxes[0] = {x - half, x + half, 0.5f - half, 0.5f + half};
  Track(faces, 0);
  // A left edge at 35 means that the old region was used again. None of the rejected faces leads
  // to a new region that starts there.
  EXPECT_EQ(std::abs(script_.regions[1].x0 - 35) < 0.01f,
            GetParam().is_followed);
}

// The first two cases test the middle 0.5 against faces that start at 0.45 and 0.51. The next four
// lie just inside and outside the width limits: 0.3 / 0.2401 is below 1.25 and 0.3 / 0.2399 above
// it, 0.3 / 0.399 is above 0.75 and 0.3 / 0.401 below it.
INSTANTIATE_TEST_SUITE_P(
    GpuLandmarkTracker, FollowedFaceTest,
    testing::Values(FaceCase{"Moved", 0.6f, 0.3f, true},
                    FaceCase{"LeftBehind", 0.66f, 0.3f, false},
                    FaceCase{"ALittleSmaller", 0.5f, 0.2401f, true},
                    FaceCase{"Smaller", 0.5f, 0.2399f, false},
                    FaceCase{"ALittleLarger", 0.5f, 0.399f, true},
                    FaceCase{"Larger", 0.5f, 0.401f, false},
                    FaceCase{"NoNumber", 0.5f, std::nanf(""), false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(GpuLandmarkTrackerTest, SeesTheTiltInPixels) {
  image_ = FaceTracker::Image(1920, 1080);
  FaceInfo faces = Face(0.2f);
  // In pixels the eyes are about 166.3 apart across and 96 down, which is 30 degrees. Taken from
  // the fractions, the angle would come out near 46 degrees.
  faces.landmarks[0][1] = {0.1f * std::sqrt(0.75f), 0.05f * 1920 / 1080, 1};
  Track(faces, 0);
  EXPECT_NEAR(script_.regions[0].angle, M_PI / 6, 1e-5);
}

TEST_F(GpuLandmarkTrackerTest, NeedsBothEyesToSeeATilt) {
  FaceInfo faces = Face(0.2f);
  // If this entry were used as a position, the line to the other eye would seem tilted by about 39
  // degrees.
  faces.landmarks[0][0] = {};  // Not found.
  faces.landmarks[0][1] = {0.5f, 0.4f, 1};
  Track(faces, 0);
  EXPECT_EQ(script_.regions[0].angle, 0);
}

TEST_F(GpuLandmarkTrackerTest, KeepsLookingWhereItFoundNothing) {
  Track(Face(0.2f), 0);
  const std::vector<Vector3_32f> landmarks =
      std::exchange(script_.landmarks, {});
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.2f), -1), IsEmpty());
  EXPECT_THAT(log.Warnings(), ElementsAre("Failed to detect landmarks."));
  script_.landmarks = landmarks;
  EXPECT_THAT(Track(Face(0.2f), -1), SizeIs(2));
  // The failed search was number 1, and the search after it gets the same region.
  ExpectRegion(script_.regions[2], script_.regions[1]);
}

TEST_F(GpuLandmarkTrackerTest, WantsAFaceToStartWith) {
  const base::LogCapture log;
  // Neither -1 nor 1 names a face in a list of one, and there is no earlier region to fall back
  // on.
  EXPECT_THAT(Track(Face(0.2f), -1), IsEmpty());
  EXPECT_THAT(Track(Face(0.2f), 1), IsEmpty());
  EXPECT_THAT(log.Infos(), ElementsAre("No proper face rect can be used.",
                                       "No proper face rect can be used."));
  FaceInfo faces = Face(0.2f);
  // One landmark too few.
  faces.landmarks[0].pop_back();
  EXPECT_THAT(Track(faces, 0), IsEmpty());
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Cannot extract face rect from detection result."));
  EXPECT_THAT(script_.regions, IsEmpty());
}

TEST_F(GpuLandmarkTrackerTest, LooksAroundFacesIfTheDetectorKnowsNoEyes) {
  // Leaves the indices 0 to 78, so the right eye at 79 is just out of reach. The mouth at 127 is
  // gone too, hence the zero for id 9.
  script_.landmarks.resize(kRightEye);
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.2f), 0),
              ElementsAre(Vector3_32f{0.5f, 0.5f, 1}, Vector3_32f()));
  EXPECT_THAT(log.Warnings()[0], "Bad left and right eye indices: 56, 79");
  Track(Face(0.2f), -1);
  // The region around the detected face is still in use, as no new one could be derived.
  ExpectRegion(script_.regions[1], script_.regions[0]);
}

TEST_F(GpuLandmarkTrackerTest, PutsLandmarksIntoTheFace) {
  GpuLandmarkTracker tracker(options_,
                             std::make_unique<ScriptedDetector>(&script_));
  FaceInfo faces = Face(0.2f);
  EXPECT_TRUE(tracker.DetectLandmarks(image_, 0, &faces).ok());
  // The list shrinks from the detected landmarks to the two that the options name.
  EXPECT_THAT(faces.landmarks[0], SizeIs(2));
  EXPECT_THAT(faces.landmark_confidences, ElementsAre(1));
  EXPECT_EQ(tracker.DetectLandmarks(image_, 1, &faces),
            util::InvalidArgumentError("The specified face index is invalid."));
}

// Finds the spots of a die on the GPU. Two of them are the eyes.
class SpotDetector : public LandmarkDetector {
 public:
  bool DetectLandmarks(const common::Plane<uint8_t, 1>& image,
                       const RotatedRectangle& region,
                       std::vector<Vector3_32f>* landmarks) override {
    if (!detector_.DetectLandmarks(image, region, landmarks)) return false;
    // Copied before the eyes are written, so the test compares what the GPU found. Spots 0 and 1
    // then define the tilt of the next region.
    spots.assign(landmarks->begin(), landmarks->begin() + 4);
    (*landmarks)[kLeftEye] = spots[0];
    (*landmarks)[kRightEye] = spots[1];
    return true;
  }

  std::vector<Vector3_32f> spots;

 private:
  // The detector gets pointers to the files and the store. Both are declared first, so they are
  // built before it and destroyed after it.
  const std::vector<common::EmbeddedFile> files_ = MakeSpotNetwork();
  ProgramBinaryStore store_;
  OmbrinLandmarkDetectorGPUOptimized detector_{files_.data(), &store_};
};

// A die whose sides are 60 pixels, in an image of 320 x 240.
std::array<Vector2_32f, 4> Die(float x, float y, float angle) {
  std::array<Vector2_32f, 4> spots;
  for (int i = 0; i < 4; ++i) {
    // The order is upper left, upper right, lower left, lower right for an angle of 0, so Die(90,
    // 80, 0) starts with (60, 50).
    const float along = i % 2 == 0 ? -30 : 30, across = i < 2 ? -30 : 30;
    spots[i] = {x + along * std::cos(angle) - across * std::sin(angle),
                y + along * std::sin(angle) + across * std::cos(angle)};
  }
  return spots;
}

FaceInfo DetectDie(const std::array<Vector2_32f, 4>& spots) {
  // Spots 0 and 3 are opposite corners, so their mean is the middle of the die at any angle.
  const Vector2_32f center = (spots[0] + spots[3]) / 2.0f;
  FaceInfo faces;
  faces.face_boxes = {{(center.x() - 40) / 320, (center.x() + 40) / 320,
                       (center.y() - 40) / 240, (center.y() + 40) / 240}};
  faces.landmarks.emplace_back(kNumNeededLandmarks);
  for (int i = 0; i < 2; ++i) {
    faces.landmarks[0][i] = {spots[i].x() / 320, spots[i].y() / 240, 1};
  }
  return faces;
}

// Each frame has a buffer of its own, mostly where the last one was.
TEST_F(GpuLandmarkTrackerTest, FollowsFacesThatMoveTiltAndChange) {
  const platform::EglTestHost host;
  const aion::Standin ion;
  aion::Init();
  {
    auto owned_detector = std::make_unique<SpotDetector>();
    // The tracker takes over ownership, but the test still needs the spots. The reference is valid
    // as long as the tracker lives.
    SpotDetector& detector = *owned_detector;
    GpuLandmarkTracker tracker(options_, std::move(owned_detector));
    const aion::StandinCounts idle = ion.counts();
    for (int t = 0; t < 40; ++t) {
      // The second face is as large as the first, and turns the other way.
      const std::array<Vector2_32f, 4> spots =
          t < 20 ? Die(90 + 3 * t, 80 + 2 * t, 0.5f - 0.05f * t)
                 : Die(250 - 3 * (t - 20), 90, -0.6f + 0.05f * (t - 20));
      const DieImage image(spots);
      tracker.TrackFaceLandmarks(image.plane(), DetectDie(spots), 0);
      SCOPED_TRACE(t);
      ExpectSpots(detector.spots, spots);
      // Compared with the count before the first frame, so buffers that pile up from frame to
      // frame would show at once.
      EXPECT_EQ(ion.counts().native_buffers, idle.native_buffers);
    }
  }
  // The inner block has destroyed the tracker and its detector by now, before the library is shut
  // down.
  aion::Deinit();
  EXPECT_EQ(ion.counts().native_buffers, 0);
  EXPECT_TRUE(host.Works());
}

TEST_F(GpuLandmarkTrackerTest, FindsFacesWithTheFaceLibrary) {
  albari_vision_face_sdk::ScriptedFaceLibrary library;
  albari_vision_face_sdk::ModuleScript& script =
      library.modules["models/faces.emd"];
  script.commands["set range"] = {0, 0};
  script.objects.resize(1);
  // In an image of 240 x 180 the edges become 60 / 240, 120 / 240, 90 / 180 and 180 / 180, as
  // expected below.
  script.objects[0].box = {60, 120, 90, 180};
  options_.set_use_external_face_detection(false);
  options_.set_model_dir("models");
  options_.set_face_detection_model("faces.emd");
  // Without a landmark detector, finding faces still has to work.
  GpuLandmarkTracker tracker(options_, nullptr);
  ASSERT_TRUE(tracker.SetImage(FaceTracker::Image(240, 180)));
  const util::StatusOr<FaceInfo> faces = tracker.DetectFaces();
  ASSERT_TRUE(faces.ok());
  EXPECT_THAT(faces->face_boxes,
              ElementsAre(FaceInfo::Vector4_32f{0.25f, 0.5f, 0.5f, 1}));
  EXPECT_THAT(script.commands["set range"], ElementsAre(12, 240));

  // The log says so once, not for each frame.
  const base::LogCapture log;
  for (int frame = 0; frame < 3; ++frame) {
    EXPECT_THAT(tracker.TrackFaceLandmarks(image_, *faces, 0), IsEmpty());
  }
  EXPECT_THAT(log.Warnings(),
              ElementsAre("face landmark tracker is not initialized."));
}

TEST_F(GpuLandmarkTrackerTest, IsMissingWithoutModels) {
  // With either file built in, a detector might load, and the tracker would not be null.
  if (common::FindEmbeddedFile(kShaderRepository, "contours.tfl.json") ||
      common::FindEmbeddedFile(kContourModel, "contours.tfl")) {
    GTEST_SKIP() << "This build has landmark models.";
  }
  for (const bool unoptimized : {false, true}) {
    options_.set_use_unoptimized_landmark_detector(unoptimized);
    const base::LogCapture log;
    EXPECT_EQ(CreateFaceTracker(1, options_), nullptr);
    // The two detectors ask for different files, so the message shows which one the option chose.
    EXPECT_THAT(log.Errors(),
                ElementsAre(HasSubstr(unoptimized ? "contours.tfl is not"
                                                  : "contours.tfl.json is")));
  }
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
