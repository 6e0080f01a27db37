/*
 * Checks sampling, composing, inverting and exporting of warp meshes, mostly on a grid of 4 x 3
 * cells of size 8. MakeMesh turns a formula into a mesh, so that expected inverses can be written
 * down as formulas too. Parameterized shifts probe which vertices still find an origin within the
 * margin of InverseMesh, and other cases feed it folds, infinities and NaN.
 */
#include "wireless/android/camera/common/warp_mesh.h"

#include <cmath>
#include <limits>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/common/plane_expression.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::ElementsAre;

// 5 x 4 vertices over 32 x 24 pixels. Each goes where `warp` says.
template <typename Warp>
WarpMesh MakeMesh(const Warp& warp) {
  WarpMesh mesh(4, 3, 8);
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 5; ++i) {
      mesh.GridData().At(i, j) = warp(mesh.GridPosition(i, j));
    }
  }
  return mesh;
}

WarpMesh Shifted(const Vector2_32f& shift) {
  return MakeMesh([&](const Vector2_32f& p) { return p + shift; });
}

// The tolerance is absolute, for coordinates of a few dozen pixels at most.
void ExpectNear(const Vector2_32f& actual, const Vector2_32f& expected) {
  EXPECT_NEAR(actual.x(), expected.x(), 1e-4f);
  EXPECT_NEAR(actual.y(), expected.y(), 1e-4f);
}

TEST(WarpMeshTest, StartsAsTheIdentity) {
  const WarpMesh mesh(4, 3, {8, 5});
  EXPECT_EQ(mesh.GridData().Size(), (Vector2_32i{5, 4}));
  EXPECT_EQ(mesh.GridData().At(4, 3), (Vector2_32f{32, 15}));
  EXPECT_EQ(Displacement(mesh).GridData().At(4, 3), Vector2_32f::Zero());
  EXPECT_EQ(Displacement(mesh).CellSize(), (Vector2_32f{8, 5}));
}

TEST(WarpMeshTest, DefaultMeshHasNoVertices) {
  const WarpMesh mesh;
  EXPECT_EQ(mesh.GridData().data, nullptr);
  EXPECT_EQ(mesh.CellSize(), (Vector2_32f{1, 1}));
  EXPECT_EQ(mesh.InverseCellSize(), (Vector2_32f{1, 1}));
}

TEST(SampleMeshTest, ContinuesBeforeTheGridAndHoldsBehindIt) {
  const WarpMesh mesh(4, 3, 8);
  EXPECT_EQ(SampleMesh(mesh, {-4, 0}), (Vector2_32f{-4, 0}));
  EXPECT_EQ(SampleMesh(mesh, {13, -20}), (Vector2_32f{13, -20}));
  // 40 / 8 = 5 lies past the last column, 4, so x stays at 32 while y is still blended.
  EXPECT_EQ(SampleMesh(mesh, {40, 3}), (Vector2_32f{32, 3}));
  EXPECT_EQ(SampleMesh(mesh, {40, 200}), (Vector2_32f{32, 24}));
}

TEST(SampleMeshTest, BlendsTheFourVerticesAround) {
  WarpMesh mesh(4, 3, 8);
  mesh.GridData().Fill({0, 0});
  mesh.GridData().At(1, 1) = {16, -32};
  EXPECT_EQ(SampleMesh(mesh, {8, 8}), (Vector2_32f{16, -32}));
  // x = 10 is a quarter of the way from column 1 to column 2, so the only nonzero vertex counts
  // for 0.75: 16 becomes 12 and -32 becomes -24.
  EXPECT_EQ(SampleMesh(mesh, {10, 8}), (Vector2_32f{12, -24}));
  // The weight is 0.75 along x and 0.5 along y, together 0.375.
  EXPECT_EQ(SampleMesh(mesh, {6, 12}), (Vector2_32f{6, -12}));
}

TEST(SampleMeshTest, WildPositionsReadInsideTheMesh) {
  const WarpMesh mesh(4, 3, 8);
  EXPECT_TRUE(std::isnan(SampleMesh(mesh, {NAN, 0}).x()));
  // Has no expected value. The call is there to show that huge positions do not lead to reads
  // outside the plane.
  SampleMesh(mesh, {1e30f, -1e30f});
}

TEST(ComposeTest, AppliesTheSecondMeshFirst) {
  // Doubling after a shift by 4 moves the point by 8.
  const WarpMesh doubled =
      MakeMesh([](const Vector2_32f& p) { return 2.0f * p; });
  // Vertex (1, 2) stands at (8, 16), is shifted to (12, 16) and then doubled to (24, 32). In the
  // other order x would be 2 * 8 + 4 = 20.
  const WarpMesh both = Compose(doubled, Shifted({4, 0}));
  EXPECT_EQ(both.GridData().At(1, 2), (Vector2_32f{24, 32}));
}

TEST(InverseMeshTest, IdentityIsItsOwnInverse) {
  const WarpMesh inverse = InverseMesh(WarpMesh(4, 3, 8));
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 5; ++i) {
      ExpectNear(inverse.GridData().At(i, j), {8.0f * i, 8.0f * j});
    }
  }
}

TEST(InverseMeshTest, AffineWarpAndItsInverseGiveTheIdentity) {
  const WarpMesh mesh = MakeMesh([](const Vector2_32f& p) {
    return Vector2_32f{0.9f * p.x() + 0.1f * p.y() + 1,
                       -0.05f * p.x() + 1.1f * p.y() + 2};
  });
  const WarpMesh inverse = InverseMesh(mesh);
  const WarpMesh both = Compose(mesh, inverse);
  int inside = 0;
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 5; ++i) {
      const Vector2_32f& source = inverse.GridData().At(i, j);
      // Outside the grid the two functions disagree: SampleMesh holds the last vertex, while
      // InverseMesh continues the displacement. Only sources inside can lead back to their grid
      // position.
      if (source.x() < 0 || source.x() > 32 || source.y() < 0 ||
          source.y() > 24) {
        continue;
      }
      ++inside;
      ExpectNear(both.GridData().At(i, j), {8.0f * i, 8.0f * j});
    }
  }
  // Keeps the test from passing because nearly all of the 20 vertices were skipped.
  EXPECT_GE(inside, 9);
}

TEST(InverseMeshTest, ScalesAndShiftsAreUndone) {
  const WarpMesh inverse = InverseMesh(MakeMesh([](const Vector2_32f& p) {
    return Vector2_32f{2 * p.x(), p.y() + 4};
  }));
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 5; ++i) {
      // In row 0 the source y is -4, above the grid, and is found only because the search begins
      // two cells outside.
      ExpectNear(inverse.GridData().At(i, j), {4.0f * i, 8.0f * j - 4});
    }
  }
}

// The covered range includes the first column and row and excludes the end ones.
struct ShiftCase {
  const char* name;
  Vector2_32f shift;
  int first_column, end_column, first_row, end_row;  // What has an origin.
};

class InverseMeshShiftTest : public testing::TestWithParam<ShiftCase> {};

// The search covers x from -16 to 48. Moved by -20, this lands on -36 to 28, so the column at 32
// finds nothing. Moved by 20 it lands on 4 to 68, which misses the column at 0.
TEST_P(InverseMeshShiftTest, PositionsFromFarOutsideHaveNoOrigin) {
  const ShiftCase& c = GetParam();
  const WarpMesh inverse = InverseMesh(Shifted(c.shift));
  for (int j = 0; j < 4; ++j) {
    for (int i = 0; i < 5; ++i) {
      SCOPED_TRACE(testing::Message() << "vertex " << i << ", " << j);
      const bool covered = i >= c.first_column && i < c.end_column &&
                           j >= c.first_row && j < c.end_row;
      const Vector2_32f origin = Vector2_32f{8.0f * i, 8.0f * j} - c.shift;
      ExpectNear(inverse.GridData().At(i, j),
                 covered ? origin : Vector2_32f::Zero());
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    WarpMesh, InverseMeshShiftTest,
    testing::Values(ShiftCase{"SlightlyRight", {3, 0}, 0, 5, 0, 4},
                    ShiftCase{"FarLeft", {-20, 0}, 0, 4, 0, 4},
                    ShiftCase{"FarRight", {20, 0}, 1, 5, 0, 4},
                    ShiftCase{"FarUp", {0, -20}, 0, 5, 0, 2},
                    ShiftCase{"FarDown", {0, 25}, 0, 5, 2, 4}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(InverseMeshTest, FoldsAndWildValuesEnd) {
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  // These three calls only have to return; their results are not looked at.
  InverseMesh(MakeMesh([](const Vector2_32f& p) { return -1.0f * p; }));
  InverseMesh(Shifted({-kInfinity, -kInfinity}));
  InverseMesh(Shifted({NAN, NAN}));
  // Everything lands on one point.
  const WarpMesh inverse = InverseMesh(MakeMesh([](const Vector2_32f&) {
    return Vector2_32f{9, 9};
  }));
  // Every column's first sample lands on y = 9, so the first row that can be filled is ceil(9 / 8)
  // = 2. Row 1 must therefore hold the default, not the result of a division by a zero gap.
  for (int i = 0; i < 5; ++i) {
    EXPECT_TRUE(std::isfinite(inverse.GridData().At(i, 1).x()));
  }
}

TEST(InverseWarpTest, WronglySizedOutputIsReplacedAndFilled) {
  Plane<float, 2> output(2, 2);
  base::LogCapture log;
  // Samples stand 8 apart and output rows 4 apart. Row 3 is at y = 12, halfway between the samples
  // at 8 and 16, and column 2 starts at x = 16 and lands on 21.
  InverseWarpColumns(
      [](const Vector2_32f&) {
        return Vector2_32f{5, 0};
      },
      Rectangle(0, 16, 0, 16), {8, 8}, {4, 4}, {3, 5}, {-1, -1}, &output);
  EXPECT_THAT(log.Warnings(), ElementsAre("Memory re-allocation"));
  ASSERT_EQ(output.Size(), (Vector2_32i{3, 5}));
  // Where the column lands, and from which row.
  EXPECT_EQ(output.At(2, 3), (Vector2_32f{21, 12}));
  // The area's bottom lands on 16 / 4 = 4, which is an exclusive end, so the last row gets the
  // default.
  EXPECT_EQ(output.At(2, 4), (Vector2_32f{-1, -1}));
}

TEST(ToPlanarVectorTest, WritesAllXBeforeAllY) {
  const WarpMesh mesh(1, 1, {2, 3});
  // Starts out too long to show that the vector is cut to size.
  std::vector<float> values(100);
  ToPlanarVector(mesh.GridData(), &values);
  EXPECT_THAT(values, ElementsAre(0, 2, 0, 2, 0, 0, 3, 3));
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
