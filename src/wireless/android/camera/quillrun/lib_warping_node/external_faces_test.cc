/*
 * Checks how host metadata turns into faces and into the crop in which they are sought. The
 * fixture fills one frame with a complete, valid set of values; a test then spoils or replaces a
 * few of them and reads the result through Get() or straight from the functions under test. Values
 * are stored and read under the same frame id, so a test sees its own changes at the next call.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/external_faces.h"

#include <cmath>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using lib_face::FaceInfo;
using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;
using testing::IsEmpty;
using testing::SizeIs;

// The fixture fills this frame alone, so reads and writes have to use the same id.
constexpr int64_t kId = 4;

// Order matters here: the last two values are a size, whereas face_rects holds the right and
// bottom edges in their place.
void Set(common::DataSeries<int32_t[4]>* series, int32_t x, int32_t y,
         int32_t width, int32_t height) {
  auto& rectangle = (*series)[kId];
  rectangle[0] = x;
  rectangle[1] = y;
  rectangle[2] = width;
  rectangle[3] = height;
}

// Ten equal faces, of which the host reports some. The sensor crop is a wide
// one in the middle of the array.
class ExternalFacesTest : public testing::Test {
 protected:
  // The crop takes rows 375 to 2625 of 3000, so a missing vertical offset would show in the
  // expected values.
  ExternalFacesTest() {
    metadata_.active_sensor_array_size[kId][0] = 4000;
    metadata_.active_sensor_array_size[kId][1] = 3000;
    Set(&metadata_.sensor_crop_info, 0, 375, 4000, 2250);
    for (int i = 0; i < 10; ++i) {
      // Left, top, right and bottom in pixels of the sensor array.
      constexpr float kBox[] = {1000, 875, 2000, 1625};
      for (int j = 0; j < 4; ++j)
        metadata_.face_rects[kId][4 * i + j] = kBox[j];
      for (int j = 0; j < 3; ++j) metadata_.face_3d_pose[kId][3 * i + j] = j;
      // Ids run from 70 to 79, so a test can tell from the ids which of the equal faces are left.
      metadata_.face_ids[kId][i] = 70 + i;
    }
    // Only one face gets landmarks. Its points lie on the diagonal of the sensor crop: point i is
    // at a tenth of i in both directions, as 400 * i / 4000 and 225 * i / 2250 show.
    for (int i = 0; i < 6; ++i) {
      metadata_.face_landmarks_xy[kId][2 * i] = 400 * i;
      metadata_.face_landmarks_xy[kId][2 * i + 1] = 375 + 225 * i;
      metadata_.face_landmarks_z[kId][i] = i;
    }
    metadata_.face_num_landmarks[kId] = 6;
    metadata_.face_count[kId] = 1;
  }

  // A failed status is reported but does not end the test, so an empty FaceInfo stands in for the
  // value that must not be read then.
  FaceInfo Get(const RelativeCrop& crop = {}) {
    const auto faces = GetExternalFaces(metadata_, kId, crop);
    EXPECT_TRUE(faces.ok()) << faces.status();
    return faces.ok() ? *faces : FaceInfo();
  }

  WarpingMetadata metadata_;
};

// Box values come out as left, right, top, bottom, unlike the order that the host uses. The top is
// (875 - 375) / 2250 = 0.2222 and the bottom (1625 - 375) / 2250 = 0.5556. Depths of landmarks are
// passed on unscaled.
TEST_F(ExternalFacesTest, AreFractionsOfTheCrop) {
  FaceInfo faces = Get();
  ASSERT_EQ(faces.NumFaces(), 1);
  EXPECT_THAT(faces.face_boxes[0].values,
              ElementsAre(0.25f, 0.5f, FloatNear(0.222222f, 1e-6f),
                          FloatNear(0.555556f, 1e-6f)));
  EXPECT_THAT(faces.poses[0].values, ElementsAre(0, 1, 2, 1));
  EXPECT_THAT(faces.track_ids, ElementsAre(70));
  EXPECT_THAT(faces.landmark_confidences, ElementsAre(1));
  ASSERT_THAT(faces.landmarks[0], SizeIs(6));
  for (int i = 0; i < 6; ++i) {
    EXPECT_FLOAT_EQ(faces.landmarks[0][i].x(), 0.1f * i);
    EXPECT_FLOAT_EQ(faces.landmarks[0][i].y(), 0.1f * i);
    EXPECT_EQ(faces.landmarks[0][i].z(), i);
  }

  // A quarter of the width and a ninth of the height are cut off before it.
  faces = Get({0.25f, 1 / 9.0f, 0.5f, 2 / 3.0f});
  // Offsets are taken off before the division by the size: the right edge is (0.5 - 0.25) / 0.5 =
  // 0.5, and the top is (0.2222 - 0.1111) / 0.6667 = 0.1667.
  EXPECT_THAT(faces.face_boxes[0].values,
              ElementsAre(0, 0.5f, FloatNear(0.166667f, 1e-6f),
                          FloatNear(0.666667f, 1e-6f)));
}

// A count of zero is a valid answer, not an error: Get() still expects an OK status.
TEST_F(ExternalFacesTest, MayBeNone) {
  metadata_.face_count[kId] = 0;
  EXPECT_EQ(Get().NumFaces(), 0);
}

TEST_F(ExternalFacesTest, KeepTheirBoxesWithoutLandmarks) {
  // More than the ten faces that the fixture fills; the count is cut to ten instead of being
  // trusted as an index.
  metadata_.face_count[kId] = 12;
  {
    const base::LogCapture log;
    const FaceInfo faces = Get();
    EXPECT_THAT(faces.face_boxes, SizeIs(10));
    EXPECT_EQ(faces.face_boxes[9], faces.face_boxes[0]);
    EXPECT_EQ(faces.track_ids[9], 79);
    // The list of landmarks keeps one entry per face, empty where there are none, so that its
    // indices still match those of the boxes.
    ASSERT_THAT(faces.landmarks, SizeIs(10));
    EXPECT_THAT(faces.landmarks[0], SizeIs(6));
    EXPECT_THAT(faces.landmarks[1], IsEmpty());
    // No host can send more, so it need not hear of it with each frame.
    EXPECT_THAT(log.Warnings(), IsEmpty());
  }
  // One short of the six that are needed, so even the first face loses its landmarks, and this
  // time a warning is due.
  metadata_.face_num_landmarks[kId] = 5;
  const base::LogCapture log;
  const FaceInfo faces = Get();
  EXPECT_THAT(faces.landmarks, SizeIs(10));
  EXPECT_THAT(faces.landmarks, Each(IsEmpty()));
  EXPECT_THAT(log.Warnings(),
              ElementsAre("Indices of the external landmarks from face "
                          "detection and the needed landmarks mismatch.",
                          "Failed to set external face landmarks."));
}

TEST_F(ExternalFacesTest, LeaveOutWhatIsNoNumber) {
  metadata_.face_count[kId] = 3;
  // The left edge of the second face. That face goes as a whole, with its id 71.
  metadata_.face_rects[kId][4] = std::nanf("");
  // The y of the second landmark of the first face. One bad coordinate costs this face all its
  // landmarks, but not its box or its id 70.
  metadata_.face_landmarks_xy[kId][3] = HUGE_VALF;
  const FaceInfo faces = Get();
  EXPECT_THAT(faces.track_ids, ElementsAre(70, 72));
  EXPECT_THAT(faces.landmarks, ElementsAre(IsEmpty(), IsEmpty()));
}

TEST_F(ExternalFacesTest, LeaveOutWhatHasNoSize) {
  metadata_.face_count[kId] = 4;
  auto& rects = metadata_.face_rects[kId];
  // The first face gets a right edge equal to its left one, hence no width.
  rects[4 * 0 + 2] = rects[4 * 0 + 0];
  // The third face ends one pixel above its top. Ids 71 and 73 remain, so both zero and negative
  // sizes are dropped.
  rects[4 * 2 + 3] = rects[4 * 2 + 1] - 1;
  EXPECT_THAT(Get().track_ids, ElementsAre(71, 73));
}

TEST_F(ExternalFacesTest, NeedAllThatBelongsToFaces) {
  // Binding nothing takes a value away.
  common::DataSeriesBase* const needed[] = {
      &metadata_.face_count,
      &metadata_.face_rects,
      &metadata_.face_ids,
      &metadata_.face_landmarks_xy,
      &metadata_.face_landmarks_z,
      &metadata_.face_3d_pose,
      &metadata_.face_num_landmarks,
      &metadata_.sensor_crop_info,
      &metadata_.active_sensor_array_size};
  for (common::DataSeriesBase* const series : needed) {
    // The value is put back at the end of each round; otherwise later rounds would fail for the
    // series unbound earlier and prove nothing about their own.
    common::DataInterface* const interface = series->GetDataInterface();
    void* const value = interface->read(interface, kId);
    interface->bind(interface, kId, nullptr);
    const auto faces = GetExternalFaces(metadata_, kId, {});
    EXPECT_EQ(faces.status(), util::NotFoundError("No data given."));
    interface->bind(interface, kId, value);
  }
  // Shows that the values were really restored, and so that each error came from the one series
  // taken away.
  EXPECT_EQ(Get().NumFaces(), 1);
}

TEST_F(ExternalFacesTest, AreSoughtInPartOfTheSensorCrop) {
  const auto get = [this] {
    const RelativeCrop crop = GetFaceDetectionCrop(metadata_, kId);
    return std::vector<float>{crop.x, crop.y, crop.width, crop.height};
  };
  // The fixture sets no sensor_fd_buffer_crop_info, so the whole crop is searched.
  EXPECT_THAT(get(), ElementsAre(0, 0, 1, 1));
  Set(&metadata_.sensor_crop_info, 0, 0, 4000, 3000);
  Set(&metadata_.sensor_fd_buffer_crop_info, 1000, 750, 2000, 1500);
  // 1000 / 4000 and 750 / 3000 give the offsets, 2000 / 4000 and 1500 / 3000 the sizes.
  EXPECT_THAT(get(), ElementsAre(0.25f, 0.25f, 0.5f, 0.5f));
  // A crop without width cannot be divided by, so the answer is the whole crop again.
  Set(&metadata_.sensor_crop_info, 0, 0, 0, 3000);
  EXPECT_THAT(get(), ElementsAre(0, 0, 1, 1));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
