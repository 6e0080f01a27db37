/*
 * Checks that FaceBoxSegmenter paints face boxes as 255 on a mask of 0s. One parameterized test
 * goes through a table of cases and works out each expected pixel from a list of pixel boxes;
 * separate tests cover a plane of another size and the failing checks. The segmenter gets its
 * faces by pointer, so each FaceInfo here lives until the last CreateMask that uses it.
 */
#include "wireless/android/camera/orthane/modules/face_box_segmenter.h"

#include <limits>
#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

using common::PixelBox;
using common::Plane;
using Box = common::Vector<float, 4>;  // x_min, x_max, y_min, y_max.

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

struct MaskCase {
  const char* name;
  std::vector<Box> faces;
  float margin;
  // Exactly the union of these boxes is 255. They are left, top, right and bottom, the last two
  // exclusive; no boxes means that nothing is painted.
  std::vector<PixelBox> painted;
};

class FaceBoxSegmenterTest : public testing::TestWithParam<MaskCase> {};

TEST_P(FaceBoxSegmenterTest, PaintsFacesWithTheirMargins) {
  lib_face::FaceInfo faces;
  faces.face_boxes = GetParam().faces;
  FaceBoxSegmenter segmenter({GetParam().margin, GetParam().margin, 100, 50});
  segmenter.SetFaceInfoPtr(&faces);
  const Plane<uint8_t, 1> mask = segmenter.CreateMask();
  // Fatal and first, since the loops read up to column 99 and row 49.
  ASSERT_EQ(mask.Size(), (common::Vector2_32i{100, 50}));
  for (int y = 0; y < 50; ++y) {
    for (int x = 0; x < 100; ++x) {
      bool painted = false;
      for (const PixelBox& box : GetParam().painted) {
        painted |= box.Contains(x, y);
      }
      ASSERT_EQ(mask.At(x, y), painted ? 255 : 0) << x << ", " << y;
    }
  }
}

// In the first case the top is 0.5 * 50 - 5 = 20 and the bottom 25 + 12 + 5 = 42: the height of
// 12.5 loses its fraction before it is added.
INSTANTIATE_TEST_SUITE_P(
    Masks, FaceBoxSegmenterTest,
    testing::Values(
        // Margins are parts of the mask: 10 pixels across, but 5 up and down.
        MaskCase{"Inside", {{0.25, 0.5, 0.5, 0.75}}, 0.1f, {{15, 20, 60, 42}}},
        MaskCase{"Shrunk", {{0.25, 0.75, 0.2, 0.8}}, -0.1f, {{35, 15, 65, 35}}},
        MaskCase{"ShrunkToNothing", {{0.25, 0.5, 0.5, 0.75}}, -1, {}},
        MaskCase{
            "AcrossTheBorder", {{-0.25, 0.25, 0.5, 2}}, 0, {{0, 25, 25, 50}}},
        MaskCase{"Outside", {{1.25, 1.5, 0, 1}}, 0.1f, {}},
        MaskCase{"Overlapping",
                 {{0, 0.5, 0, 0.5}, {0.25, 0.75, 0.25, 0.75}},
                 0,
                 {{0, 0, 50, 25}, {25, 12, 75, 37}}},
        MaskCase{"Endless", {{-kInfinity, kInfinity, 0, 0.5}}, 0, {}},
        MaskCase{"NoNumbers", {{kNaN, kNaN, 0, 1}}, 0, {}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(FaceBoxSegmenterTest, GivesAnotherPlaneTheSizeOfTheMask) {
  lib_face::FaceInfo faces;
  faces.face_boxes = {{0, 1, 0, 1}};
  FaceBoxSegmenter segmenter({});
  segmenter.SetFaceInfoPtr(&faces);
  // Starts with the wrong size, so the test fails unless CreateMask resizes the plane it is given.
  Plane<uint8_t, 1> mask(3, 3);
  segmenter.CreateMask(&mask);
  EXPECT_EQ(mask.Size(), (common::Vector2_32i{256, 192}));
  EXPECT_EQ(mask.At(255, 191), 255);
}

TEST(FaceBoxSegmenterDeathTest, NeedsFacesAndPossibleOptions) {
  EXPECT_DEATH(FaceBoxSegmenter({1.01f, 0, 10, 10}), "Invalid margin.");
  EXPECT_DEATH(FaceBoxSegmenter({0, 0, 10, 0}), "Invalid mask.");
  // Margins of exactly -1 and 1 must pass: this constructor runs outside EXPECT_DEATH, so a failed
  // check would end the test program.
  FaceBoxSegmenter segmenter({-1, 1, 10, 10});
  EXPECT_DEATH(segmenter.CreateMask(), "Face info not set.");
  const lib_face::FaceInfo nobody;
  segmenter.SetFaceInfoPtr(&nobody);
  EXPECT_DEATH(segmenter.CreateMask(), "Empty faces.");
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
