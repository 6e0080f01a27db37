/*
 * Checks which landmarks come out for a face, in which order, and which requests are refused. The
 * fixture fills the coordinates of frame 4 alone and leaves the counts to each test, which must
 * set them before calling Get().
 */
#include "wireless/android/camera/common/external_landmarks.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::ElementsAre;

class ExternalLandmarksTest : public testing::Test {
 protected:
  // Landmark k of frame 4 lies at (k, 10 k, 100 k).
  ExternalLandmarksTest() {
    for (int k = 0; k < 10; ++k) {
      xy_[4][2 * k] = k;
      xy_[4][2 * k + 1] = 10 * k;
      z_[4][k] = 100 * k;
    }
  }

  bool Get(int64_t frame_id, int32_t face_index, int32_t needed_count) {
    // The map swaps landmarks 1 and 2, so a plain copy in the host's order would fail the test.
    return GetExternalLandmarks({num_landmarks_, xy_, z_}, frame_id, face_index,
                                {{0, 0}, {1, 2}, {2, 1}}, needed_count,
                                &landmarks_);
  }

  DataSeries<int32_t> num_landmarks_{30};
  DataSeries<float[20]> xy_{30};
  DataSeries<float[10]> z_{30};
  // Starts with a marker, so that a refused call that resized or overwrote the list would show.
  std::vector<Vector3_32f> landmarks_ = {{7, 7, 7}};
};

TEST_F(ExternalLandmarksTest, FollowEachOtherFaceByFace) {
  num_landmarks_[4] = 3;
  EXPECT_TRUE(Get(4, 0, 3));
  EXPECT_THAT(landmarks_,
              ElementsAre(Vector3_32f{0, 0, 0}, Vector3_32f{2, 20, 200},
                          Vector3_32f{1, 10, 100}));
  // Face 2 starts at 2 * 3 = 6 and takes landmarks 6, 7 and 8, with 8 put before 7.
  EXPECT_TRUE(Get(4, 2, 3));
  EXPECT_THAT(landmarks_,
              ElementsAre(Vector3_32f{6, 60, 600}, Vector3_32f{8, 80, 800},
                          Vector3_32f{7, 70, 700}));
}

struct RefusalCase {
  // Becomes part of the test's name, so it must be unique and hold only letters, digits or
  // underscores.
  const char* name;
  int64_t frame_id;
  int32_t face_index;
  int32_t sent_count;
  int32_t needed_count;
};

class RefusalTest : public ExternalLandmarksTest,
                    public testing::WithParamInterface<RefusalCase> {};

TEST_P(RefusalTest, LeavesTheListAlone) {
  const RefusalCase& c = GetParam();
  num_landmarks_[4] = c.sent_count;
  // Frame 6 gets a count but no coordinates, while frame 5 gets neither.
  num_landmarks_[6] = c.sent_count;
  const base::LogCapture log;
  EXPECT_FALSE(Get(c.frame_id, c.face_index, c.needed_count));
  EXPECT_EQ(log.Warnings().size(), 1u);
  EXPECT_THAT(landmarks_, ElementsAre(Vector3_32f{7, 7, 7}));
}

// The last three cases send a matching count for a frame with coordinates, so only the range check
// can refuse them. Face -1, for example, would start at -6.
INSTANTIATE_TEST_SUITE_P(
    ExternalLandmarks, RefusalTest,
    testing::Values(RefusalCase{"OtherCount", 4, 0, 5, 6},
                    RefusalCase{"FrameWithoutFaces", 5, 0, 6, 6},
                    RefusalCase{"FrameWithCountOnly", 6, 0, 6, 6},
                    RefusalCase{"SecondFaceWithoutRoom", 4, 1, 6, 6},
                    RefusalCase{"FarFace", 4, 2147483647, 6, 6},
                    RefusalCase{"NegativeFace", 4, -1, 6, 6}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
