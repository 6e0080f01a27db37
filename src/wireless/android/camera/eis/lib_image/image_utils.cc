/*
 * Builds and checks image warps in two forms, a homography matrix and a grid of vertices. The
 * matrix works in coordinates from -1 to 1 with y pointing up, the grid in coordinates from 0 to 1
 * with y pointing down, so applying one to the other converts on the way in and again on the way
 * out. The zoom makers write the same scaling straight into either form, starting from the
 * identity so that no earlier warp remains.
 */
#include "wireless/android/camera/eis/lib_image/image_utils.h"

#include <cmath>
#include <cstdint>

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {

bool ApplyHomographyToVertexGrid(const common::HomographyTransform& transform,
                                 VertexGrid* vertex_grid) {
  if (vertex_grid == nullptr) {
    LOG(ERROR) << "vertex_grid is nullptr";
    return false;
  }
  if (vertex_grid->num_rows() < 2 || vertex_grid->num_cols() < 2) {
    LOG(ERROR) << "number of vertices on either dimension should be >= 2";
    return false;
  }
  // The loop below reads its source points from grid_x and grid_y, which this fills in.
  vertex_grid->ResetToIdentity();
  for (uint32_t row = 0; row < vertex_grid->num_rows(); ++row) {
    for (uint32_t col = 0; col < vertex_grid->num_cols(); ++col) {
      Vertex vertex = vertex_grid->GetVertex(col, row);
      const common::Vector3_32f q = transform.TransformPoint(
          {2 * vertex.grid_x - 1, 1 - 2 * vertex.grid_y, 1});
      // The matrix (2, 0, 0.4; 0, 2, 0.4; 0, 0, 2) takes grid point (0.5, 1), which is (0, -1, 1)
      // here, to (0.4, -1.6, 2), so the vertex lands at (0.6, 0.9). A z of 0 gives infinity or
      // NaN, which IsFinite reports.
      vertex.warped_x = 0.5f + 0.5f * (q.x() / q.z());
      vertex.warped_y = 0.5f - 0.5f * (q.y() / q.z());
      vertex_grid->SetVertex(vertex, col, row);
    }
  }
  return true;
}

bool IsFinite(const common::HomographyTransform& transform,
              const VertexGrid& vertex_grid) {
  float sum = 0;
  // Infinity and NaN survive further additions, so one test of the sum covers all values. A sum
  // that overflows float also counts as not finite.
  for (const float value : transform.Values()) sum += std::abs(value);
  for (uint32_t row = 0; row < vertex_grid.num_rows(); ++row) {
    for (uint32_t col = 0; col < vertex_grid.num_cols(); ++col) {
      const Vertex vertex = vertex_grid.GetVertex(col, row);
      sum += std::abs(vertex.warped_x) + std::abs(vertex.warped_y);
    }
  }
  return std::isfinite(sum);
}

void MakeZoomTransform(float zoom, common::HomographyTransform* transform) {
  if (transform == nullptr) return;
  transform->SetIdentity();
  if (!transform->Zoom(zoom)) {
    LOG(ERROR) << "cannot zoom transform by " << zoom;
    return;
  }
  if (!transform->NormalizeByLastValue()) {
    LOG(ERROR) << "cannot normalize transform by last value";
  }
}

void MakeZoomVertexGrid(float zoom, VertexGrid* vertex_grid) {
  if (vertex_grid == nullptr) return;
  vertex_grid->ResetToIdentity();
  vertex_grid->ScaleAroundCenter(zoom);
}

}  // namespace eis
}  // namespace wireless_android_camera
