#include "wireless/android/camera/lib_face/drawn_face.h"

#include <algorithm>
#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/lib_face/face_tracker.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

TEST(DrawnFaceTest, IsFollowedWithItsLandmarks) {
  ASSERT_TRUE(KnowDrawnFaces());
  FaceTrackerOptions options;
  options.set_face_detection_model("MFTspeed_205");
  options.set_landmark_model("LMspeed_600");
  options.set_max_image_size(640);
  for (const int32_t id : {45, 225}) options.add_landmark_ids(id);
  const std::unique_ptr<FaceTracker> tracker = CreateFaceTracker(0, options);
  ASSERT_NE(tracker, nullptr);

  for (int32_t frame = 0; frame < 40; ++frame) {
    SCOPED_TRACE(frame);
    const DrawnFace face = {100 + 5 * frame, 60 + 2 * frame, 40};
    common::Plane<uint8_t, 1> image(640, 360);
    for (int y = 0; y < 360; ++y) std::fill_n(image.Row(y), 640, uint8_t{128});
    DrawFace(face, &image);
    ASSERT_TRUE(tracker->SetImage(image));
    util::StatusOr<FaceInfo> faces = tracker->DetectFaces();
    ASSERT_TRUE(faces.ok()) << faces.status();
    ASSERT_THAT(faces->track_ids, ElementsAre(0));
    const auto& needed = faces->landmarks[0];
    ASSERT_THAT(needed, SizeIs(kNumNeededLandmarks));
    for (int32_t i = 0; i < kNumNeededLandmarks; ++i) {
      const common::Vector2_32f place = NeededLandmarksOf(face)[i];
      EXPECT_NEAR(needed[i].x() * 640, place.x(), 10) << i;
      EXPECT_NEAR(needed[i].y() * 360, place.y(), 10) << i;
    }

    // Now more closely, and also those that the tracker does not know.
    ASSERT_TRUE(tracker->DetectLandmarks(image, 0, &*faces).ok());
    EXPECT_GT(faces->landmark_confidences[0], 0);
    const auto& landmarks = faces->landmarks[0];
    ASSERT_THAT(landmarks, SizeIs(2));
    EXPECT_NEAR(landmarks[0].x() * 640, face.left + 80, 5);
    EXPECT_NEAR(landmarks[0].y() * 360, face.top + 120, 5);
    EXPECT_NEAR(landmarks[1].x() * 640, face.left + 136, 5);
    EXPECT_NEAR(landmarks[1].y() * 360, face.top + 60, 5);
  }
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
