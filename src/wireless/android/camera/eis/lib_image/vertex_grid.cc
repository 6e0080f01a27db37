/*
 * Stores a warp as rows of vertices and converts it to and from flat floats and meshes. Element
 * access goes through Index, which clamps bad indices but stops on a grid without vertices.
 * ComputeInverseMesh reverses the warp: it exports the warped points in units of grid cells,
 * derives their displacements, inverts these into a mesh of the requested size, and scales the
 * result back to the range 0 to 1.
 */
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/common/rectangle.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::LookupMesh;
using common::PlacementMesh;
using common::Rectangle;
using common::Vector2_32f;
using common::WarpMesh;

// The count must be at least 1, because count - 1 would wrap around for 0. Index makes sure of
// that by refusing a grid without vertices first.
uint32_t ClampIndex(const char* axis, uint32_t index, uint32_t count) {
  if (index < count) return index;
  LOG(ERROR) << axis << " index " << index << " must be < " << count
             << ". Clamping it to " << count - 1;
  return count - 1;
}

}  // namespace

VertexGrid::VertexGrid(uint32_t num_cols, uint32_t num_rows)
    : num_cols_(num_cols), num_rows_(num_rows) {
  CHECK_GT(num_cols, 1);
  CHECK_GT(num_rows, 1);
  // Widened before multiplying, so the product is not cut to 32 bits.
  vertices_.resize(static_cast<size_t>(num_cols) * num_rows);
}

void VertexGrid::ResetToIdentity() {
  CHECK_GT(num_cols_, 1);
  CHECK_GT(num_rows_, 1);
  for (uint32_t row = 0; row < num_rows_; ++row) {
    // Dividing by one less than the count puts the last row at exactly 1: three rows lie at 0, 0.5
    // and 1. A single row would divide 0 by 0, hence the checks above.
    const float y = static_cast<float>(row) / (num_rows_ - 1);
    for (uint32_t col = 0; col < num_cols_; ++col) {
      const float x = static_cast<float>(col) / (num_cols_ - 1);
      SetVertex({x, y, x, y}, col, row);
    }
  }
}

// Works on the current warped points, so repeated calls multiply their factors. With a factor of
// 2, 0.25 moves to 0.
void VertexGrid::ScaleAroundCenter(float s) {
  for (Vertex& vertex : vertices_) {
    vertex.warped_x = 0.5f + (vertex.warped_x - 0.5f) * s;
    vertex.warped_y = 0.5f + (vertex.warped_y - 0.5f) * s;
  }
}

void VertexGrid::GetRawData(std::vector<float>* raw_data) const {
  CHECK(raw_data != nullptr);
  raw_data->clear();
  raw_data->reserve(4 * vertices_.size());
  for (const Vertex& vertex : vertices_) {
    raw_data->insert(raw_data->end(), {vertex.warped_x, vertex.warped_y,
                                       vertex.grid_x, vertex.grid_y});
  }
}

void VertexGrid::InitFromRawData(const std::vector<float>& raw_data,
                                 uint32_t num_cols, uint32_t num_rows) {
  CHECK_GT(num_cols, 1);
  CHECK_GT(num_rows, 1);
  // Four floats for each vertex: a 3 x 2 grid needs 24.
  CHECK_EQ(raw_data.size(), num_cols * num_rows * 4);
  num_cols_ = num_cols;
  num_rows_ = num_rows;
  vertices_.clear();
  for (size_t i = 0; i < raw_data.size(); i += 4) {
    // Same order as GetRawData writes: warped x and y, then grid x and y.
    vertices_.push_back(
        {raw_data[i], raw_data[i + 1], raw_data[i + 2], raw_data[i + 3]});
  }
}

void VertexGrid::ToWarpMesh(const Vector2_32f& scale,
                            PlacementMesh* mesh) const {
  CHECK(mesh != nullptr);
  // The mesh is sized in cells, one fewer than the vertices in each direction.
  PlacementMesh result(num_cols_ - 1, num_rows_ - 1, 1);
  for (uint32_t row = 0; row < num_rows_; ++row) {
    for (uint32_t col = 0; col < num_cols_; ++col) {
      const Vertex vertex = GetVertex(col, row);
      result.GridData().At(col, row) =
          Vector2_32f{vertex.warped_x, vertex.warped_y} * scale;
    }
  }
  *mesh = std::move(result);
}

size_t VertexGrid::Index(uint32_t col, uint32_t row) const {
  CHECK(!vertices_.empty());
  col = ClampIndex("col", col, num_cols_);
  row = ClampIndex("row", row, num_rows_);
  return static_cast<size_t>(row) * num_cols_ + col;
}

LookupMesh ComputeInverseMesh(const VertexGrid& grid, int width, int height) {
  CHECK(width > 1 && height > 1);
  // Computed in cells of the grid.
  const Vector2_32f extent = {static_cast<float>(grid.num_cols() - 1),
                              static_cast<float>(grid.num_rows() - 1)};
  PlacementMesh placement;
  // Scaled by the number of cells, an identity warp puts vertex (col, row) at the point (col,
  // row), which matches the 1 x 1 cells of the mesh.
  grid.ToWarpMesh(extent, &placement);
  const WarpMesh displacement = Displacement(placement);

  const Vector2_32f cells = {static_cast<float>(width - 1),
                             static_cast<float>(height - 1)};
  // The inverse mesh covers the same extent with its own number of cells. For a 12 x 12 grid and a
  // width of 33, each of its cells is 11 / 32 of a grid cell wide.
  LookupMesh inverse(width - 1, height - 1, extent / cells);
  // Output near the border may come from a little outside the grid.
  constexpr float kMargin = 2;
  InverseWarp(
      [&](const Vector2_32f& point) { return SampleMesh(displacement, point); },
      Rectangle(-kMargin, extent.x() + kMargin, -kMargin, extent.y() + kMargin),
      Vector2_32f::Zero(), &inverse);
  // From grid cells back to image coordinates: 5.5 of 11 cells becomes 0.5.
  inverse.GridData() *= Vector2_32f{1, 1} / extent;
  return inverse;
}

}  // namespace eis
}  // namespace wireless_android_camera
