/*
 * Checks the vertex grid from its identity layout through scaling, clamping, raw data and meshes
 * to the inverse warp. Most cases start from an identity grid, where the warped and grid halves of
 * a vertex are equal, so any difference afterwards comes from the call under test. The inverse is
 * tested with a parameterised set of scales, and broken preconditions with death tests.
 */
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector2_32f;
using common::WarpMesh;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

VertexGrid Identity(int cols, int rows) {
  VertexGrid grid(cols, rows);
  grid.ResetToIdentity();
  return grid;
}

std::vector<float> RawData(const VertexGrid& grid) {
  std::vector<float> data;
  grid.GetRawData(&data);
  return data;
}

TEST(VertexGridTest, IdentitySpansTheImageRowByRow) {
  // Each vertex gives four numbers, the warped point and then the grid point. All of row 0 comes
  // before row 1.
  EXPECT_THAT(RawData(Identity(3, 2)),
              ElementsAre(0, 0, 0, 0, 0.5f, 0, 0.5f, 0, 1, 0, 1, 0,  //
                          0, 1, 0, 1, 0.5f, 1, 0.5f, 1, 1, 1, 1, 1));
}

TEST(VertexGridTest, ScalingMovesOnlyTheWarpedPoints) {
  VertexGrid grid = Identity(5, 5);
  grid.ScaleAroundCenter(2);
  // This vertex starts at (0.25, 0.75). Doubling its distance of 0.25 from the centre takes it to
  // (0, 1).
  const Vertex vertex = grid.GetVertex(1, 3);
  EXPECT_EQ(vertex.warped_x, 0);
  EXPECT_EQ(vertex.warped_y, 1);
  EXPECT_EQ(vertex.grid_x, 0.25f);
  EXPECT_EQ(vertex.grid_y, 0.75f);
  EXPECT_EQ(grid.GetVertex(2, 2).warped_x, 0.5f);
}

TEST(VertexGridTest, IndicesBeyondTheGridAreClamped) {
  VertexGrid grid = Identity(3, 2);
  base::LogCapture log;
  EXPECT_EQ(grid.GetVertex(5, 0).grid_x, 1);
  // Only the row is out of range, so the write lands in vertex (1, 1) and logs a single error.
  grid.SetVertex({7, 0, 0, 0}, 1, 2);
  EXPECT_EQ(grid.GetVertex(1, 1).warped_x, 7);
  EXPECT_THAT(log.Errors(),
              ElementsAre("col index 5 must be < 3. Clamping it to 2",
                          "row index 2 must be < 2. Clamping it to 1"));
}

TEST(VertexGridTest, RawDataMakesTheSameGrid) {
  VertexGrid grid = Identity(3, 2);
  // Four different numbers, so that a swap of fields in either direction would show.
  grid.SetVertex({1, 2, 3, 4}, 2, 1);
  VertexGrid from_raw;
  from_raw.InitFromRawData(RawData(grid), 3, 2);
  EXPECT_EQ(from_raw.GetVertex(2, 1).grid_y, 4);
  // Starts with another size to show that a copy takes over the counts along with the vertices.
  VertexGrid copy(7, 7);
  copy.CopyFrom(from_raw);
  EXPECT_EQ(copy.num_cols(), 3u);
  EXPECT_EQ(RawData(copy), RawData(grid));
  // Copying a grid without a mesh empties the target too.
  copy.CopyFrom(VertexGrid());
  EXPECT_THAT(RawData(copy), IsEmpty());
}

TEST(VertexGridTest, WarpMeshHoldsTheScaledWarpedPoints) {
  VertexGrid grid = Identity(3, 2);
  // Zero grid coordinates show that the mesh takes only the warped point: (0.5, 0.25) times (10,
  // 100) is (5, 25).
  grid.SetVertex({0.5f, 0.25f, 0, 0}, 2, 1);
  common::PlacementMesh mesh;
  grid.ToWarpMesh({10, 100}, &mesh);
  // The size of the grid data counts vertices, not cells.
  EXPECT_EQ(mesh.GridData().Size(), (common::Vector2_32i{3, 2}));
  EXPECT_EQ(mesh.CellSize(), (Vector2_32f{1, 1}));
  EXPECT_EQ(mesh.GridData().At(2, 1), (Vector2_32f{5, 25}));
}

struct InverseCase {
  const char* name;
  float scale;
  Vector2_32f first, last;  // What the corners of the inverse mesh read.
};

class ComputeInverseMeshTest : public testing::TestWithParam<InverseCase> {};

// Behind the last column and row the grid's last displacement holds, before the
// first it continues: the corners of a shrunk picture differ.
TEST_P(ComputeInverseMeshTest, ReadsFromWhereTheWarpCameFrom) {
  const InverseCase& c = GetParam();
  VertexGrid grid = Identity(12, 12);
  grid.ScaleAroundCenter(c.scale);
  // An inverse of 33 x 25 vertices has 32 x 24 cells, so vertex (16, 12) is the exact centre,
  // which no scale moves.
  const WarpMesh inverse = ComputeInverseMesh(grid, 33, 25);
  const auto expect_near = [&](int i, int j, const Vector2_32f& expected) {
    EXPECT_NEAR(inverse.GridData().At(i, j).x(), expected.x(), 1e-6f);
    EXPECT_NEAR(inverse.GridData().At(i, j).y(), expected.y(), 1e-6f);
  };
  expect_near(0, 0, c.first);
  expect_near(32, 24, c.last);
  expect_near(16, 12, {0.5f, 0.5f});
  // Vertex (20, 9) lies at (0.625, 0.375), which is (0.125, -0.125) from the centre. The way back
  // divides that offset by the scale: 1.25 gives (0.6, 0.4).
  expect_near(20, 9,
              Vector2_32f{0.5f, 0.5f} + Vector2_32f{0.125f, -0.125f} / c.scale);
}

// Magnified by 1.25, the first corner reads 0.5 - 0.5 / 1.25 = 0.1. Shrunk by 0.8, it reads 0.5 -
// 0.5 / 0.8 = -0.125, but the last corner reads 1.1 and not 1.125: the last vertex moved from 1 to
// 0.9, and that displacement of -0.1 is held beyond it.
INSTANTIATE_TEST_SUITE_P(
    VertexGrid, ComputeInverseMeshTest,
    testing::Values(InverseCase{"Identity", 1, {0, 0}, {1, 1}},
                    InverseCase{"Magnified", 1.25f, {0.1f, 0.1f}, {0.9f, 0.9f}},
                    InverseCase{
                        "Shrunk", 0.8f, {-0.125f, -0.125f}, {1.1f, 1.1f}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(VertexGridDeathTest, BrokenPreconditionsAreFatal) {
  VertexGrid grid = Identity(3, 2);
  EXPECT_DEATH(VertexGrid(1, 2), "num_cols > 1");
  EXPECT_DEATH(VertexGrid(2, 1), "num_rows > 1");
  // A default grid has no rows or columns, so both this and the access below must stop.
  EXPECT_DEATH(VertexGrid().ResetToIdentity(), "num_cols_ > 1");
  EXPECT_DEATH(VertexGrid().GetVertex(0, 0), "vertices_\\.empty");
  // One float short of the 24 that 3 x 2 vertices need.
  EXPECT_DEATH(grid.InitFromRawData(std::vector<float>(23), 3, 2),
               "raw_data\\.size\\(\\) == num_cols \\* num_rows \\* 4");
  EXPECT_DEATH(grid.GetRawData(nullptr), "raw_data != nullptr");
  EXPECT_DEATH(grid.ToWarpMesh({1, 1}, nullptr), "mesh != nullptr");
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
