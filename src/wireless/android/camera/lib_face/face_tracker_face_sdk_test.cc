/*
 * Runs the face SDK tracker against a scripted face library. A test lays down what a module finds,
 * which commands it knows and whether it fails, and can later read what the module was given. The
 * fixture scripts one module for faces and one for landmarks; the tests then give the tracker an
 * image and compare faces, status and log.
 */
#include "wireless/android/camera/lib_face/face_tracker_face_sdk.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

#include "albari/vision/face/sdk/internal/scripted_face_library.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using albari_vision_face_sdk::ModuleScript;
using albari_vision_face_sdk::ScriptedFaceLibrary;
using albari_vision_face_sdk::ScriptedObject;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Pair;
using testing::SizeIs;

using FaceSdkTracker = FaceTrackerWrapper<Wrapper::kFaceSdk>;

// Dividing pixels by the image size rounds, so results such as 24 / 240 are compared with a
// tolerance in each component.
MATCHER_P(IsNear, expected, "") {
  const auto difference = arg - expected;
  return std::all_of(std::begin(difference.values), std::end(difference.values),
                     [](float value) { return std::abs(value) < 1e-6f; });
}

class FaceSdkTrackerTest : public testing::Test {
 protected:
  FaceSdkTrackerTest() {
    options_.set_model_dir("models");
    options_.set_face_detection_model("faces.emd");
    options_.set_landmark_model("landmarks.emd");
    // Sending a command that is not listed here fails. The zeros are overwritten by what the
    // tracker sends.
    faces_.commands = {
        {"set range", {0, 0}}, {"set roll", {0}}, {"set max objects", {0}}};
    landmarks_.is_landmarker = true;
    landmarks_.commands = {{"set roll", {0}}};
    landmarks_.objects.resize(1);
  }

  FaceSdkTracker& tracker() {
    // Built on first use, so that a test can change the options before. The tracker copies them,
    // so later changes to `options_` do not reach it.
    if (!tracker_) tracker_.emplace(options_);
    return *tracker_;
  }

  // One face, as the tracker itself finds it.
  FaceInfo OneFace() {
    faces_.objects.resize(1);
    // In the image of 240 by 180 this is (0.5, 0.25) and goes to slot 2; the other five slots stay
    // zero.
    faces_.objects[0].landmarks[9] = {120, 45, 0};
    EXPECT_TRUE(tracker().SetImage(Luma(240, 180)));
    return *tracker().DetectFaces();
  }

  using Luma = FaceTracker::Image;

  // Declared before the tracker and therefore destroyed after it. The two references below point
  // to entries in it.
  ScriptedFaceLibrary library_;
  ModuleScript& faces_ = library_.modules["models/faces.emd"];
  ModuleScript& landmarks_ = library_.modules["models/landmarks.emd"];
  FaceTrackerOptions options_;

 private:
  std::optional<FaceSdkTracker> tracker_;
};

TEST_F(FaceSdkTrackerTest, FindsFaces) {
  ScriptedObject face;
  // As fractions of 240 by 180 this is 24 / 240 = 0.1, 120 / 240 = 0.5, 18 / 180 = 0.1 and 90 /
  // 180 = 0.5.
  face.box = {24, 120, 18, 90};
  // The third value, 7, is not passed on: a landmark that was found gets visibility 1.
  face.landmarks[9] = {48, 45, 7};
  face.landmarks[10] = {1, 1, 1};  // Nobody needs it.
  face.pose = {10, 20, 30};
  face.track_id = 4;
  // The second object keeps its defaults: it has a box but neither pose nor track, which gives
  // zeros and -1.
  faces_.objects = {face, ScriptedObject()};
  ASSERT_TRUE(tracker().SetImage(Luma(240, 180)));
  const util::StatusOr<FaceInfo> found = tracker().DetectFaces();
  ASSERT_TRUE(found.ok());
  ASSERT_EQ(found->NumFaces(), 2);
  EXPECT_THAT(found->face_boxes[0],
              IsNear(FaceInfo::Vector4_32f{0.1f, 0.5f, 0.1f, 0.5f}));
  EXPECT_EQ(found->poses[0], (FaceInfo::Vector4_32f{10, 20, 30, 1}));
  EXPECT_EQ(found->poses[1], FaceInfo::Vector4_32f::Zero());
  EXPECT_THAT(found->landmarks[0],
              ElementsAre(common::Vector3_32f(), common::Vector3_32f(),
                          IsNear(common::Vector3_32f{0.2f, 0.25f, 1}),
                          common::Vector3_32f(), common::Vector3_32f(),
                          common::Vector3_32f()));
  EXPECT_THAT(found->track_ids, ElementsAre(4, -1));
  EXPECT_THAT(found->landmark_confidences, ElementsAre(0, 0));

  // The fixture sets no range, roll or number of faces in the options, so a changed default shows
  // up here.
  EXPECT_THAT(faces_.commands["set range"], ElementsAre(12, 240));
  EXPECT_THAT(faces_.commands["set roll"], ElementsAre(90));
  EXPECT_THAT(faces_.commands["set max objects"], ElementsAre(3));
  EXPECT_THAT(landmarks_.commands["set roll"], ElementsAre(90));
}

TEST_F(FaceSdkTrackerTest, WantsFacesMoreCertainThanTheOptionsSay) {
  options_.set_min_face_confidence(0.5);
  faces_.objects.resize(3);
  // Exactly the limit, which is not enough; only 0.51 lies above it.
  faces_.objects[0].confidence = 0.5f;
  faces_.objects[1].confidence = 0.51f;
  faces_.objects[2].confidence = 0.4f;
  ASSERT_TRUE(tracker().SetImage(Luma(8, 8)));
  EXPECT_EQ(tracker().DetectFaces()->NumFaces(), 1);
}

TEST_F(FaceSdkTrackerTest, CopiesImagesRowByRow) {
  // The zeros pad each row to the stride of 4 and must not reach the module.
  uint8_t pixels[] = {1, 2, 0, 0,  //
                      3, 4, 0, 0};
  ASSERT_TRUE(tracker().SetImage(Luma(pixels, 2, 2, /*stride=*/4)));
  EXPECT_TRUE(tracker().DetectFaces().ok());
  EXPECT_THAT(faces_.last_input.luma, ElementsAre(1, 2, 3, 4));
  EXPECT_THAT(faces_.last_input.chroma, IsEmpty());
}

TEST_F(FaceSdkTrackerTest, RefusesLargeImages) {
  const base::LogCapture log;
  EXPECT_FALSE(tracker().SetImage(Luma(180, 241)));
  EXPECT_THAT(log.Errors(), ElementsAre("Input image size is larger than "
                                        "preset maximum image size."));
  EXPECT_EQ(tracker().DetectFaces().status(),
            util::FailedPreconditionError("Data carrier is null."));
}

TEST_F(FaceSdkTrackerTest, SaysWhyItCannotFindFaces) {
  // The failure comes to light in DetectFaces; SetImage still succeeds.
  faces_.commands.erase("set range");
  EXPECT_TRUE(tracker().SetImage(Luma(8, 8)));
  EXPECT_EQ(tracker().DetectFaces().status(),
            util::AbortedError("Cannot set face range for face tracker."));
}

TEST_F(FaceSdkTrackerTest, FindsTheLandmarksOfAFace) {
  for (const int32_t id : {3, 5, 9}) options_.add_landmark_ids(id);
  FaceInfo faces = OneFace();
  ScriptedObject& found = landmarks_.objects[0];
  // Becomes 60 / 240 = 0.25 and 90 / 180 = 0.5. Id 5 has no place in the script, so its entry is
  // zero, and the results follow the order of the options, not of this script.
  found.landmarks[9] = {60, 90, 0};
  found.landmarks[3] = {24, 18, 0};
  found.pose = {1, 2, 3};
  found.confidence = 0.75f;
  // The frame can be empty because this tracker works on the image given to SetImage.
  ASSERT_TRUE(tracker().DetectLandmarks(Luma(), 0, &faces).ok());
  EXPECT_THAT(
      faces.landmarks[0],
      ElementsAre(common::Vector3_32f{0.1f, 0.1f, 1}, common::Vector3_32f(),
                  common::Vector3_32f{0.25f, 0.5f, 1}));
  EXPECT_EQ(faces.poses[0], (FaceInfo::Vector4_32f{1, 2, 3, 1}));
  EXPECT_EQ(faces.landmark_confidences[0], 0.75f);
  // It was told what was known before, and nothing else.
  EXPECT_THAT(landmarks_.last_input.object.landmarks,
              ElementsAre(Pair(9, ElementsAre(120, 45, 1))));

  // Without any there is nowhere to begin.
  faces.landmarks[0].assign(kNumNeededLandmarks, {});
  // The assignment also brought the list back to six entries; the three left by the first run
  // would be refused.
  const base::LogCapture log;
  ASSERT_TRUE(tracker().DetectLandmarks(Luma(), 0, &faces).ok());
  EXPECT_THAT(faces.landmarks[0], IsEmpty());
  EXPECT_EQ(faces.landmark_confidences[0], 0);
  EXPECT_THAT(log.Warnings(), SizeIs(1));
}

TEST_F(FaceSdkTrackerTest, KeepsLandmarksIfTheOptionsNameNone) {
  FaceInfo faces = OneFace();
  faces.poses[0] = {1, 2, 3, 1};
  ASSERT_TRUE(tracker().DetectLandmarks(Luma(), 0, &faces).ok());
  EXPECT_THAT(faces.landmarks[0], SizeIs(kNumNeededLandmarks));
  EXPECT_EQ(faces.poses[0], (FaceInfo::Vector4_32f{1, 2, 3, 1}));
  // This is the carrier's confidence from the face search, as the landmark module did not run.
  EXPECT_EQ(faces.landmark_confidences[0], 1);
}

TEST_F(FaceSdkTrackerTest, WantsAFaceWithItsLandmarks) {
  // A face is found first, because without a carrier each call would fail for that reason instead.
  FaceInfo faces = OneFace();
  EXPECT_EQ(tracker().DetectLandmarks(Luma(), -1, &faces),
            util::InvalidArgumentError("The specified face index is invalid."));
  EXPECT_EQ(tracker().DetectLandmarks(Luma(), 1, &faces),
            util::InvalidArgumentError("The specified face index is invalid."));
  faces.landmarks[0].pop_back();
  EXPECT_THAT(tracker().DetectLandmarks(Luma(), 0, &faces).message(),
              HasSubstr("does not match the required number of landmarks"));
  EXPECT_THAT(faces.landmarks[0], SizeIs(5));
  EXPECT_EQ(tracker().DetectLandmarks(Luma(), 0, nullptr),
            util::InvalidArgumentError(
                "The data carrier and face info should not be NULL."));
}

TEST_F(FaceSdkTrackerTest, GoesOnWithoutTheFrameInWhichTheLibraryFails) {
  options_.add_landmark_ids(9);
  FaceInfo faces = OneFace();
  faces.poses[0] = {1, 2, 3, 1};
  // Set only now, so that OneFace still finds a face and both modules fail afterwards. The carrier
  // keeps its image, so DetectLandmarks gets as far as running its module.
  faces_.fails = landmarks_.fails = true;
  const base::LogCapture log;
  EXPECT_EQ(tracker().DetectFaces()->NumFaces(), 0);
  EXPECT_TRUE(tracker().DetectLandmarks(Luma(), 0, &faces).ok());
  EXPECT_THAT(faces.landmarks[0], IsEmpty());
  EXPECT_EQ(faces.landmark_confidences[0], 0);
  EXPECT_EQ(faces.poses[0], (FaceInfo::Vector4_32f{1, 2, 3, 1}));
  EXPECT_THAT(log.Errors(),
              ElementsAre("Color image required", "Color image required"));
}

TEST_F(FaceSdkTrackerTest, LeavesOutWhatHasNoBox) {
  faces_.objects.resize(2);
  faces_.objects[0].box = std::nullopt;
  // The id tells the two apart and shows that the second one is kept.
  faces_.objects[1].track_id = 7;
  ASSERT_TRUE(tracker().SetImage(Luma(8, 8)));
  const base::LogCapture log;
  EXPECT_THAT(tracker().DetectFaces()->track_ids, ElementsAre(7));
  EXPECT_THAT(log.Errors(), ElementsAre("No bounding box information available "
                                        "in data carrier."));
}

TEST_F(FaceSdkTrackerTest, MissesTheImageThatAModuleTookAway) {
  const util::Status missing = util::FailedPreconditionError(
      "Data carrier contains no image or pretemplate.");
  faces_.removes_image = true;
  // The search uses up the image but still returns its face; only later calls miss the image.
  FaceInfo faces = OneFace();
  EXPECT_EQ(faces.NumFaces(), 1);
  EXPECT_EQ(tracker().DetectLandmarks(Luma(), 0, &faces), missing);
  EXPECT_THAT(faces.landmarks[0], SizeIs(kNumNeededLandmarks));
  EXPECT_EQ(tracker().DetectFaces().status(), missing);
}

TEST_F(FaceSdkTrackerTest, LeavesFaceDetectionToOthers) {
  // The face model is still named and scripted, yet must not be used.
  options_.set_use_external_face_detection(true);
  EXPECT_TRUE(tracker().SetImage(Luma(8, 8)));
  EXPECT_EQ(tracker().DetectFaces().status(),
            util::FailedPreconditionError("Face tracker is not initialized."));
  FaceInfo faces;
  // All five lists need an entry: DetectLandmarks compares the index with the number of boxes
  // alone and then uses it in the other lists.
  faces.face_boxes.resize(1);
  faces.poses.resize(1);
  faces.landmarks.emplace_back(kNumNeededLandmarks);
  faces.track_ids.resize(1);
  faces.landmark_confidences.resize(1);
  EXPECT_TRUE(tracker().DetectLandmarks(Luma(), 0, &faces).ok());
}

TEST_F(FaceSdkTrackerTest, TakesModelsOfTheLibraryByName) {
  // Static, so the bytes outlast the test if the collector keeps the pointer. The size passed
  // below leaves out the terminating zero.
  static constexpr char kPath[] = "models/faces.emd";
  GetFaceSdkModuleCollector()->Add("faces", kPath, sizeof(kPath) - 1);
  options_.set_face_detection_model("faces");
  EXPECT_TRUE(tracker().SetImage(Luma(8, 8)));
  EXPECT_TRUE(tracker().DetectFaces().ok());
}

TEST_F(FaceSdkTrackerTest, SaysWhichModelsAreMissing) {
  // This name is looked up among the registered modules, the next one as a file in the model
  // directory, hence two different errors.
  options_.set_face_detection_model("nothing");
  options_.set_landmark_model("nothing.emd");
  const base::LogCapture log;
  EXPECT_EQ(CreateFaceTracker(0, options_), nullptr);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("The face module nothing is not part of this library.",
                  "models/nothing.emd is missing."));

  // With one of the two models there is a tracker, but its search for faces reports an error.
  options_.set_landmark_model("landmarks.emd");
  const std::unique_ptr<FaceTracker> tracker = CreateFaceTracker(0, options_);
  ASSERT_NE(tracker, nullptr);
  EXPECT_EQ(tracker->DetectFaces().status(),
            util::FailedPreconditionError("Face tracker is not initialized."));
}

// There is no fixture and so no scripted library: loading each of the two models logs an error.
TEST(FaceSdkTrackerWithoutLibraryTest, IsMissing) {
  const base::LogCapture log;
  EXPECT_EQ(CreateFaceTracker(0, {}), nullptr);
  EXPECT_THAT(log.Errors(),
              testing::AllOf(SizeIs(2), Each(HasSubstr("needs the face library,"
                                                       " which is missing."))));
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
