/*
 * Checks the numbers that the host would receive for known warps. MarginGridTransform is tested
 * first against figures worked out by hand, then serves as the reference for transforms that go
 * through a vertex grid. Comparisons with a tolerance allow for rounding in the inversion and in
 * fractions that floats cannot hold.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

using testing::FloatNear;
using testing::Pointwise;
using testing::SizeIs;

// 825 points, which is also the distance from a point's x to its y.
constexpr int kNumPoints = kGridTransformCols * kGridTransformRows;

struct Corner {
  float x, y;
};

// The first and the last point, and no more points than there should be.
void ExpectCorners(const std::vector<float>& transform, const Corner& first,
                   const Corner& last) {
  // Ends this helper if the size is wrong, so that the reads below stay within the vector.
  ASSERT_THAT(transform, SizeIs(2 * kNumPoints));
  constexpr float kTolerance = 0.05f;
  EXPECT_NEAR(transform[0], first.x, kTolerance);
  EXPECT_NEAR(transform[kNumPoints], first.y, kTolerance);
  EXPECT_NEAR(transform[kNumPoints - 1], last.x, kTolerance);
  EXPECT_NEAR(transform[2 * kNumPoints - 1], last.y, kTolerance);
}

TEST(MarginGridTransformTest, SpansWhatTheMarginLeaves) {
  ExpectCorners(MarginGridTransform(0), {-32768, -24576}, {32768, 24576});
  ExpectCorners(MarginGridTransform(0.25f), {-16384, -12288}, {16384, 12288});
  // Half the frame cut from each side leaves nothing, so each point reads the centre.
  ExpectCorners(MarginGridTransform(0.5f), {0, 0}, {0, 0});
}

TEST(MarginGridTransformTest, HoldsAllXRowByRowThenAllY) {
  const std::vector<float> transform = MarginGridTransform(0);
  // The middle of 25 rows and 33 columns, index 412.
  const int centre = 12 * kGridTransformCols + 16;
  EXPECT_EQ(transform[centre], 0);
  EXPECT_EQ(transform[kNumPoints + centre], 0);
  // One column is 65536 / 32 = 2048 wide.
  EXPECT_EQ(transform[centre + 1], 2048);
  EXPECT_EQ(transform[kNumPoints + centre + 1], 0);
  // One row is 49152 / 24 = 2048 high as well, but 13 / 24 is not exact in a float, hence the
  // tolerance.
  EXPECT_NEAR(transform[kNumPoints + centre + kGridTransformCols], 2048, 0.01);
}

TEST(IdentityGridTransformTest, ReadsWhereEveryPointIs) {
  EXPECT_THAT(IdentityGridTransform(12, 12, 1),
              Pointwise(FloatNear(0.01f), MarginGridTransform(0)));
}

TEST(IdentityGridTransformTest, EnlargedPictureReadsFromItsMiddle) {
  // Enlarged by 1.25, the edge shows what lay at 32768 / 1.25 = 26214.4.
  ExpectCorners(IdentityGridTransform(12, 12, 1.25f), {-26214.4f, -19660.8f},
                {26214.4f, 19660.8f});
}

// Beyond the last column and row the warp continues with the same displacement,
// not with the same scale.
TEST(IdentityGridTransformTest, ShrunkPictureReadsFromBeyondItsEdges) {
  // At the first corner, -0.5 / 0.8 = -0.625 of the width gives -40960. At the last one, the edge
  // vertex has moved from 0.5 to 0.4, and keeping that displacement of 0.1 makes the output's edge
  // read at 0.6, which is 39321.6.
  ExpectCorners(IdentityGridTransform(12, 12, 0.8f), {-40960, -30720},
                {39321.6f, 29491.2f});
}

TEST(VertexGridToGridTransformTest, ReadsAgainstTheMovement) {
  eis::VertexGrid grid(12, 12);
  grid.ResetToIdentity();
  for (int row = 0; row < 12; ++row) {
    for (int col = 0; col < 12; ++col) {
      eis::Vertex vertex = grid.GetVertex(col, row);
      // Moves the picture right by 0.05 of its width, so each output point must read 0.05 * 65536
      // = 3276.8 further left.
      vertex.warped_x += 0.05f;
      grid.SetVertex(vertex, col, row);
    }
  }
  std::vector<float> transform;
  VertexGridToGridTransform(grid, &transform);
  const std::vector<float> identity = MarginGridTransform(0);
  for (int row = 1; row < kGridTransformRows - 1; ++row) {
    for (int col = 1; col < kGridTransformCols - 1; ++col) {
      const int i = row * kGridTransformCols + col;
      EXPECT_NEAR(transform[i], identity[i] - 3276.8f, 0.05f);
      EXPECT_NEAR(transform[kNumPoints + i], identity[kNumPoints + i], 0.05f);
    }
  }
}

TEST(ForwardMeshScaleTest, GivesTheMarginThatTheScaleCutsAway) {
  EXPECT_EQ(ForwardMeshScale(1), 0);
  EXPECT_EQ(ForwardMeshScale(2), 0.25f);
  // 0.5 - 0.5 * 0.85 = 0.075, which floats only approximate, unlike the two above.
  EXPECT_FLOAT_EQ(ForwardMeshScale(1 / 0.85f), 0.075f);
}

TEST(ForwardMeshScaleDeathTest, RefusesScalesThatTurnThePictureOver) {
  // Runs the dying statement in a freshly started process rather than in a mere fork of this one.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_DEATH(ForwardMeshScale(0), "Mesh scale should be positive.");
  // NaN is not above 0 either. This matches the text of the condition, which the message contains
  // too.
  EXPECT_DEATH(ForwardMeshScale(std::nanf("")), "forward_mesh_scale > 0.f");
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
