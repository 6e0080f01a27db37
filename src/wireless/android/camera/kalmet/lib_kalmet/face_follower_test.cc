/*
 * Checks which face FaceFollower returns, what it hands to its face tracker and what it logs. A
 * scripted tracker stands in for a real one: it reads its answers from the global `script` and
 * notes there the images that it gets. The fixture resets `script` and registers the tracker, but
 * builds the follower only at the first Follow(), so options have to be set before that call. The
 * script, the frame and the crop may change from one frame to the next.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/face_follower.h"

#include <string>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector2_32f;
using lib_face::FaceInfo;
using testing::ElementsAre;
using testing::FloatEq;
using testing::IsEmpty;

// Finds what the test tells it to find.
struct TrackerScript {
  // OK but empty: detection succeeds and finds nobody.
  util::StatusOr<FaceInfo> faces = FaceInfo();
  util::Status landmark_status;
  std::vector<std::pair<int, int>> image_sizes;
  std::vector<uint8_t> image_values;  // In the middle.
} script;

// The follower makes and owns its tracker, so tests cannot reach it but through `script`.
class ScriptedTracker : public lib_face::FaceTracker {
 public:
  using FaceTracker::FaceTracker;

  bool SetImage(const Image& image) override {
    script.image_sizes.push_back({image.Width(), image.Height()});
    script.image_values.push_back(
        image.At(image.Width() / 2, image.Height() / 2));
    return true;
  }
  util::StatusOr<FaceInfo> DetectFaces() override { return script.faces; }
  util::Status DetectLandmarks(const Image&, int32_t face_index,
                               FaceInfo* face_info) override {
    // The first landmark lies in the middle of the image, the second stays as not found. Both are
    // written even if the status is an error, so a failed search cannot be told by missing
    // landmarks.
    face_info->landmarks[face_index] = {{0.5f, 0.5f, 1}, {}};
    return script.landmark_status;
  }
};

// A face of a tenth of the picture's width and height.
void AddFace(const Vector2_32f& center, int32_t id, FaceInfo* faces) {
  // The order is left, right, top, bottom: a center of (0.3, 0.4) gives 0.25, 0.35, 0.35, 0.45.
  faces->face_boxes.push_back({center.x() - 0.05f, center.x() + 0.05f,
                               center.y() - 0.05f, center.y() + 0.05f});
  // The lists run in parallel, one entry for each face, so all of them have to grow together.
  faces->poses.push_back({});
  faces->landmarks.push_back({});
  faces->track_ids.push_back(id);
  faces->landmark_confidences.push_back(0);
}

class FaceFollowerTest : public testing::Test {
 protected:
  FaceFollowerTest() {
    // The script is global and would otherwise carry over what the last test set.
    script = TrackerScript();
    lib_face::RegisterFaceTracker(
        lib_face::Wrapper::kFaceSdk,
        [](const lib_face::FaceTrackerOptions& options) {
          return std::make_unique<ScriptedTracker>(options);
        });
    options_.set_face_tracker_method(0);
    options_.set_face_detection_budget_ms(60000);  // Also on a busy machine.
    tracker_options_.set_max_image_size(64);
  }

  FollowedFace Follow(const FaceFollower::Faces& detected = kNone,
                      const FaceFollower::Faces& complete = kNone) {
    // Built this late so that a test can still change the options in its own body.
    if (!follower_) follower_.emplace(tracker_options_, options_);
    return follower_->Follow(luma_, detected, complete, true, timer_);
  }

  // Not OK, which means that the host tells of no faces. With this for both arguments the follower
  // has to ask its tracker.
  static inline const FaceFollower::Faces kNone = util::NotFoundError("");

  KalmetOptimizationOptions options_;
  lib_face::FaceTrackerOptions tracker_options_;
  std::optional<FaceFollower> follower_;
  BudgetTimer timer_{true};
  FaceFollower::Luma luma_{160, 90};
};

struct ChoiceCase {
  const char* name;
  std::vector<std::pair<Vector2_32f, int32_t>> next_faces;
  // Index into next_faces of the face that should be followed.
  int chosen;
  bool same;
};

class ChoiceTest : public FaceFollowerTest,
                   public testing::WithParamInterface<ChoiceCase> {};

TEST_P(ChoiceTest, FollowsTheFirstFace) {
  FaceInfo faces;
  AddFace({0.5f, 0.5f}, 7, &faces);
  AddFace({0.2f, 0.2f}, 8, &faces);
  const FollowedFace first = Follow(kNone, faces);
  EXPECT_THAT(first.face.track_ids, ElementsAre(7));
  EXPECT_FALSE(first.same_as_before);

  faces.Clear();
  for (const auto& [center, id] : GetParam().next_faces) {
    AddFace(center, id, &faces);
  }
  const FollowedFace next = Follow(kNone, faces);
  ASSERT_EQ(next.face.NumFaces(), 1);
  EXPECT_EQ(next.face.face_boxes[0], faces.face_boxes[GetParam().chosen]);
  EXPECT_EQ(next.same_as_before, GetParam().same);
}

// The followed face has the id 7 and lies at (0.5, 0.5). In ById another face takes its place, yet
// the id wins. In ByPlace no id fits, but the second face is only 0.1 away and counts as the same.
// In TheNearest the distances are about 0.42 and 0.57: the first is taken, but as a new face.
INSTANTIATE_TEST_SUITE_P(
    FaceFollower, ChoiceTest,
    testing::Values(
        ChoiceCase{"ById", {{{0.5f, 0.5f}, 8}, {{0.8f, 0.8f}, 7}}, 1, true},
        ChoiceCase{"ByPlace", {{{0.2f, 0.2f}, 1}, {{0.6f, 0.5f}, 2}}, 1, true},
        ChoiceCase{
            "TheNearest", {{{0.2f, 0.2f}, 1}, {{0.1f, 0.1f}, 2}}, 0, false}),
    [](const auto& info) { return std::string(info.param.name); });

// Trackers give -1 to all faces that they do not know.
TEST_F(FaceFollowerTest, UnknownFacesAreNotOne) {
  FaceInfo faces;
  AddFace({0.8f, 0.8f}, -1, &faces);
  Follow(kNone, faces);
  faces.Clear();
  // This one shares the id -1 and is listed first, so a match by id would wrongly choose it.
  AddFace({0.2f, 0.2f}, -1, &faces);
  AddFace({0.8f, 0.8f}, -1, &faces);
  EXPECT_EQ(Follow(kNone, faces).face.face_boxes[0], faces.face_boxes[1]);
}

TEST_F(FaceFollowerTest, PassesOverFacesWithoutASize) {
  FaceInfo nobody, faces;
  AddFace({0.5f, 0.5f}, 0, &nobody);
  nobody.face_boxes[0] = {};
  EXPECT_EQ(Follow(kNone, nobody).face.NumFaces(), 0);
  faces = nobody;
  AddFace({0.3f, 0.4f}, 5, &faces);
  EXPECT_THAT(Follow(kNone, faces).face.track_ids, ElementsAre(5));
  // Even the id of the followed face does not help a box without a size.
  nobody.track_ids[0] = 5;
  EXPECT_EQ(Follow(kNone, nobody).face.NumFaces(), 0);
  // The frame without a usable face in between did not make the follower forget face 5.
  EXPECT_TRUE(Follow(kNone, faces).same_as_before);
}

TEST_F(FaceFollowerTest, MapsDetectedFacesIntoThePicture) {
  FaceInfo faces;
  AddFace({0.3f, 0.4f}, 1, &faces);
  script.faces = faces;
  Follow();
  // Only the mapping changes here; the tracker reports the same box as in the first frame.
  follower_->SetCrop({0.1f, 0.2f, 0.5f, 0.5f});
  const FollowedFace followed = Follow();
  // Compared as it was detected, it did not move.
  EXPECT_TRUE(followed.same_as_before);
  // Each value is the crop's start plus its size times the detected value: the left edge is 0.1 +
  // 0.5 * 0.25 = 0.225, the top 0.2 + 0.5 * 0.35 = 0.375.
  EXPECT_THAT(followed.face.face_boxes[0].values,
              ElementsAre(FloatEq(0.225f), FloatEq(0.275f), FloatEq(0.375f),
                          FloatEq(0.425f)));
  EXPECT_THAT(followed.face.landmarks[0][0].values,
              ElementsAre(FloatEq(0.35f), FloatEq(0.45f), 1));
  // What was not found has no place there either.
  EXPECT_FALSE(lib_face::IsFound(followed.face.landmarks[0][1]));
}

TEST_F(FaceFollowerTest, SearchesASmallerImage) {
  luma_.Fill(100);
  for (int32_t y = 0; y < 90; ++y) {
    for (int32_t x = 0; x < 160; x += 2) luma_.At(x, y) = 200;
  }
  Follow();
  // The longer side shrinks from 160 to the limit of 64, and the shorter one by the same factor of
  // 0.4, from 90 to 36.
  EXPECT_THAT(script.image_sizes, ElementsAre(std::pair(64, 36)));
  // The columns alternate between 200 and 100. Picking single pixels would give one of these two;
  // only averaging comes near 150.
  EXPECT_NEAR(script.image_values[0], 150, 20);
  luma_ = FaceFollower::Luma(60, 64);
  Follow();
  // Both sides are within the limit, so the image keeps its size.
  EXPECT_EQ(script.image_sizes[1], std::pair(60, 64));
}

TEST_F(FaceFollowerTest, SaysOnceWhyThereIsNoFace) {
  const base::LogCapture log;
  script.faces = util::AbortedError("No light");
  for (int frame = 0; frame < 3; ++frame) {
    EXPECT_EQ(Follow().face.NumFaces(), 0);
  }
  FaceInfo faces;
  AddFace({0.3f, 0.4f}, 1, &faces);
  // Both kinds of faces at once are refused, though each alone would do.
  EXPECT_EQ(Follow(faces, faces).face.NumFaces(), 0);
  EXPECT_EQ(Follow(faces).face.NumFaces(), 1);
  script.landmark_status = util::AbortedError("Too blurred");
  EXPECT_EQ(Follow(faces).face.NumFaces(), 0);
  // An empty frame fails before detection, so the log names the frame and not "No light" again.
  luma_ = FaceFollower::Luma();
  EXPECT_EQ(Follow().face.NumFaces(), 0);
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre("No light",
                  "Either face detection or full face info should be passed "
                  "in. Cannot pass in both of them.",
                  "Cannot detect landmarks on the face of interest. Too "
                  "blurred",
                  "Failed to set frame as a data carrier."));
}

TEST_F(FaceFollowerTest, SkipsLandmarksWhenFacesTookTooLong) {
  // No time is left for the landmark search, and a face without the landmarks that were asked for
  // is not returned.
  options_.set_face_detection_budget_ms(0);
  FaceInfo faces;
  AddFace({0.3f, 0.4f}, 1, &faces);
  EXPECT_EQ(Follow(faces).face.NumFaces(), 0);
}

TEST_F(FaceFollowerTest, SaysItOnceIfTheHostTellsOfFacesNowAndThen) {
  const base::LogCapture log;
  script.faces = util::AbortedError("No light");
  FaceInfo faces;
  AddFace({0.3f, 0.4f}, 1, &faces);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(Follow().face.NumFaces(), 0);
    // A frame with a face does not reset the last complaint, or else "No light" would be logged
    // three times.
    EXPECT_EQ(Follow(faces).face.NumFaces(), 1);
  }
  EXPECT_THAT(log.Warnings(), ElementsAre("No light"));
}

TEST_F(FaceFollowerTest, WithoutATrackerTheHostMustTellOfFaces) {
  options_.set_face_tracker_method(2);
  FaceInfo faces;
  AddFace({0.3f, 0.4f}, 1, &faces);
  const base::LogCapture log;
  EXPECT_EQ(Follow().face.NumFaces(), 0);
  EXPECT_EQ(Follow(faces).face.NumFaces(), 0);  // Nobody finds landmarks.
  EXPECT_THAT(log.Warnings(), ElementsAre("Undefined face tracker method.",
                                          "Unknown face tracker method 2"));
  // Without the need for landmarks the host's face is enough, and no tracker is missed.
  EXPECT_EQ(
      follower_->Follow(luma_, faces, kNone, false, timer_).face.NumFaces(), 1);
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
