#include "wireless/android/camera/lib_face/face_tracker_ombrin.h"

#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "albari/vision/face/sdk/internal/scripted_face_library.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/embedded_file.h"
#include "wireless/android/camera/lib_face/embedded_files.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using common::RotatedRectangle;
using common::Vector3_32f;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

using GpuLandmarkTracker = FaceTrackerWrapper<Wrapper::kGpuLandmarks>;

constexpr int32_t kLeftEye = 56;  // As the detector counts landmarks.
constexpr int32_t kRightEye = 79;
constexpr int32_t kMouth = 127;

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
    script_.regions.push_back(region);
    *landmarks = script_.landmarks;
    return !landmarks->empty();
  }

 private:
  DetectorScript& script_;
};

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
    options_.add_landmark_ids(9);
    // All but two lie on the left eye.
    script_.landmarks.assign(133, {0.5f, 0.5f, 1});
    script_.landmarks[kRightEye] = {0.5f, 0.6f, 1};
    script_.landmarks[kMouth] = {0.54f, 0.5f, 1};
  }

  // A face in the image's upper left part, with upright eyes.
  static FaceInfo Face(float width) {
    FaceInfo faces;
    faces.face_boxes = {{0.4f, 0.4f + width, 0.3f, 0.5f}};
    faces.poses.resize(1);
    faces.landmarks.emplace_back(kNumNeededLandmarks);
    faces.landmarks[0][1] = {0.1f, 0, 1};
    faces.track_ids = {3};
    faces.landmark_confidences = {0};
    return faces;
  }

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
  image_ = FaceTracker::Image(200, 100);
  Track(Face(0.2f), 0);
  ExpectRegion(script_.regions[0], {0, 70, 130, 25, 55});
}

TEST_F(GpuLandmarkTrackerTest, ThenLooksAroundTheLastLandmarks) {
  Track(Face(0.2f), 0);
  Track(Face(0.2f), -1);
  const RotatedRectangle around_landmarks = {M_PI / 2, 44.5f, 59.5f, 52, 58};
  ExpectRegion(script_.regions[1], around_landmarks);
  // A list of faces that is too short does not matter either.
  Track(FaceInfo(), 0);
  ExpectRegion(script_.regions[2], around_landmarks);
}

struct SizeCase {
  const char* name;
  float face_width;  // The landmarks' region is 0.15 wide.
  bool is_followed;
};

class FollowedSizeTest : public GpuLandmarkTrackerTest,
                         public testing::WithParamInterface<SizeCase> {};

TEST_P(FollowedSizeTest, DecidesWhereToLook) {
  Track(Face(0.2f), 0);
  Track(Face(GetParam().face_width), 0);
  EXPECT_EQ(script_.regions[1].angle != 0, GetParam().is_followed);
}

INSTANTIATE_TEST_SUITE_P(
    GpuLandmarkTracker, FollowedSizeTest,
    testing::Values(SizeCase{"Similar", 0.13f, true},
                    SizeCase{"MuchSmaller", 0.11f, false},
                    SizeCase{"MuchLarger", 0.21f, false},
                    SizeCase{"NoNumber", std::nanf(""), false}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(GpuLandmarkTrackerTest, KeepsLookingWhereItFoundNothing) {
  Track(Face(0.2f), 0);
  const std::vector<Vector3_32f> landmarks =
      std::exchange(script_.landmarks, {});
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.13f), 0), IsEmpty());
  EXPECT_THAT(log.Warnings(), ElementsAre("Failed to detect landmarks."));
  script_.landmarks = landmarks;
  EXPECT_THAT(Track(Face(0.13f), 0), SizeIs(2));
  ExpectRegion(script_.regions[2], script_.regions[1]);
}

TEST_F(GpuLandmarkTrackerTest, WantsAFaceToStartWith) {
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.2f), -1), IsEmpty());
  EXPECT_THAT(Track(Face(0.2f), 1), IsEmpty());
  EXPECT_THAT(log.Infos(), ElementsAre("No proper face rect can be used.",
                                       "No proper face rect can be used."));
  FaceInfo faces = Face(0.2f);
  faces.landmarks[0].pop_back();
  EXPECT_THAT(Track(faces, 0), IsEmpty());
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Cannot extract face rect from detection result."));
  EXPECT_THAT(script_.regions, IsEmpty());
}

TEST_F(GpuLandmarkTrackerTest, LooksAroundFacesIfTheDetectorKnowsNoEyes) {
  script_.landmarks.resize(kRightEye);
  const base::LogCapture log;
  EXPECT_THAT(Track(Face(0.2f), 0),
              ElementsAre(Vector3_32f{0.5f, 0.5f, 1}, Vector3_32f()));
  EXPECT_THAT(log.Warnings()[0], "Bad left and right eye indices: 56, 79");
  Track(Face(0.2f), -1);
  ExpectRegion(script_.regions[1], script_.regions[0]);
}

TEST_F(GpuLandmarkTrackerTest, PutsLandmarksIntoTheFace) {
  GpuLandmarkTracker tracker(options_,
                             std::make_unique<ScriptedDetector>(&script_));
  FaceInfo faces = Face(0.2f);
  EXPECT_TRUE(tracker.DetectLandmarks(image_, 0, &faces).ok());
  EXPECT_THAT(faces.landmarks[0], SizeIs(2));
  EXPECT_EQ(tracker.DetectLandmarks(image_, 1, &faces),
            util::InvalidArgumentError("The specified face index is invalid."));
}

TEST_F(GpuLandmarkTrackerTest, FindsFacesWithTheFaceLibrary) {
  albari_vision_face_sdk::ScriptedFaceLibrary library;
  albari_vision_face_sdk::ModuleScript& script =
      library.modules["models/faces.emd"];
  script.commands["set range"] = {0, 0};
  script.objects.resize(1);
  script.objects[0].box = {60, 120, 90, 180};
  options_.set_use_external_face_detection(false);
  options_.set_model_dir("models");
  options_.set_face_detection_model("faces.emd");
  GpuLandmarkTracker tracker(options_, nullptr);
  ASSERT_TRUE(tracker.SetImage(FaceTracker::Image(240, 180)));
  const util::StatusOr<FaceInfo> faces = tracker.DetectFaces();
  ASSERT_TRUE(faces.ok());
  EXPECT_THAT(faces->face_boxes,
              ElementsAre(FaceInfo::Vector4_32f{0.25f, 0.5f, 0.5f, 1}));
  EXPECT_THAT(script.commands["set range"], ElementsAre(12, 240));

  const base::LogCapture log;
  EXPECT_THAT(tracker.TrackFaceLandmarks(image_, *faces, 0), IsEmpty());
  EXPECT_THAT(log.Warnings(),
              ElementsAre("face landmark tracker is not initialized."));
}

TEST_F(GpuLandmarkTrackerTest, IsMissingWithoutModels) {
  if (common::FindEmbeddedFile(kShaderRepository, "contours.tfl.json") ||
      common::FindEmbeddedFile(kContourModel, "contours.tfl")) {
    GTEST_SKIP() << "This build has landmark models.";
  }
  for (const bool unoptimized : {false, true}) {
    options_.set_use_unoptimized_landmark_detector(unoptimized);
    const base::LogCapture log;
    EXPECT_EQ(CreateFaceTracker(1, options_), nullptr);
    EXPECT_THAT(log.Errors(),
                ElementsAre(HasSubstr(unoptimized ? "contours.tfl is not"
                                                  : "contours.tfl.json is")));
  }
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
