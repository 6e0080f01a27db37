/*
 * Checks that a face keeps its values in all lists when it moves to another set, and pins down the
 * exact text of a log line.
 */
#include "wireless/android/camera/lib_face/face_info.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(FaceInfoTest, CollectsFacesOfOtherImages) {
  FaceInfo all;
  // The two faces differ in every list, so a value taken from index 0 instead of 1 shows.
  all.face_boxes = {{0, 1, 0, 1}, {0.2f, 0.4f, 0.1f, 0.5f}};
  all.poses = {{}, {1, 2, 3, 1}};
  all.landmarks = {{}, {{0.5f, 0.25f, 1}}};
  all.track_ids = {-1, 7};
  all.landmark_confidences = {0, 0.5f};

  FaceInfo one;
  one.AppendFace(all, 1);
  EXPECT_EQ(one.NumFaces(), 1);
  EXPECT_THAT(one.face_boxes, ElementsAre(all.face_boxes[1]));
  EXPECT_THAT(one.poses, ElementsAre(all.poses[1]));
  EXPECT_THAT(one.landmarks, ElementsAre(all.landmarks[1]));
  EXPECT_THAT(one.track_ids, ElementsAre(7));
  EXPECT_THAT(one.landmark_confidences, ElementsAre(0.5f));

  one.Clear();
  EXPECT_EQ(one.NumFaces(), 0);
  EXPECT_THAT(one.landmarks, IsEmpty());
}

TEST(FaceInfoTest, BecomesALineOfALog) {
  FaceInfo faces;
  // Each value is followed by a blank, so one remains before the line break.
  EXPECT_EQ(FormatFaceInfoLine(faces), "0 \n");
  faces.face_boxes = {{0.1f, 0.3f, 0.2f, 0.5f}};
  faces.poses = {{1, 2, 3, 1}};
  faces.landmarks = {{{0.5f, 0.25f, 0}}};
  faces.track_ids = {7};
  faces.landmark_confidences = {1};
  // The two blanks before the landmark count 1 arise because that field also begins with one.
  EXPECT_EQ(FormatFaceInfoLine(faces),
            "1 1.000000 2.000000 3.000000 1.000000 0.100000 0.300000 0.200000 "
            "0.500000  1 0.500000 0.250000 0.000000 1.000000 7 \n");
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
