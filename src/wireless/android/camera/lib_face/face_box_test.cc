#include "wireless/android/camera/lib_face/face_box.h"

#include <cmath>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

using testing::ElementsAre;

TEST(FaceBoxTest, KnowsSizeAndCentre) {
  FaceInfo faces;
  faces.face_boxes = {{0.2f, 0.6f, 0.1f, 0.5f}};
  faces.track_ids = {7};
  const FaceBox box = GetFaceBox(faces, 0);
  EXPECT_FLOAT_EQ(box.width, 0.4f);
  EXPECT_FLOAT_EQ(box.height, 0.4f);
  EXPECT_FLOAT_EQ(box.center_x, 0.4f);
  EXPECT_FLOAT_EQ(box.center_y, 0.3f);
  EXPECT_EQ(box.track_id, 7);
  EXPECT_DEATH(GetFaceBox(faces, 1),
               "Face index 1 exceeds the number of faces \\(1\\)");
}

struct ComparisonCase {
  const char* name;
  FaceBox box, reference;
  float score;
  bool similar;
};

class ComparisonTest : public testing::TestWithParam<ComparisonCase> {};

TEST_P(ComparisonTest, AddsChangesAndShift) {
  const ComparisonCase& c = GetParam();
  bool similar = !c.similar;
  EXPECT_NEAR(CompareFaceBoxes(c.box, c.reference, 0.25f, 0.0625f, &similar),
              c.score, 1e-6f);
  EXPECT_EQ(similar, c.similar);
}

INSTANTIATE_TEST_SUITE_P(
    FaceBox, ComparisonTest,
    testing::Values(
        ComparisonCase{"Same", {0.5f, 0.4f, 0, 0}, {0.5f, 0.4f, 0, 0}, 0, true},
        // Changes count as parts of the first box.
        ComparisonCase{"ShiftTooLarge",
                       {0.5f, 0.4f, 0.5f, 0.5f},
                       {0.4f, 0.4f, 0.53f, 0.54f},
                       0.27f,
                       false},
        ComparisonCase{"AllAtTheThreshold",
                       {0.5f, 0.5f, 0.5f, 0.5f},
                       {0.375f, 0.625f, 0.53125f, 0.53125f},
                       0.5625f,
                       true}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FaceBoxTest, EmptyBoxesAreNeverSimilar) {
  const base::LogCapture log;
  bool similar = true;
  EXPECT_TRUE(std::isinf(
      CompareFaceBoxes({0.5f, 0.4f, 0, 0}, {0, 0.4f, 0, 0}, 1, 1, &similar)));
  EXPECT_FALSE(similar);
  EXPECT_THAT(log.Warnings(), ElementsAre("Image size should be positive."));
}

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
