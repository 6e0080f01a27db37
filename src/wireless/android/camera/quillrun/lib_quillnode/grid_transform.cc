/*
 * Converts warps into the host's grid transform. A vertex grid is first inverted into a lookup
 * mesh, whose points are then centred, scaled to the host's units and laid out as x before y. The
 * identity goes the same way, while a plain margin is computed directly, without a grid.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/grid_transform.h"

#include <cstddef>

#include "base/check.h"
#include "wireless/android/camera/common/plane_expression.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace quillrun {

using common::Vector2_32f;

std::vector<float> LookupMeshToGridTransform(const common::LookupMesh& mesh) {
  common::Plane<float, 2> points;
  // A vertex at 0.5, the right edge, becomes x = 32768.
  points =
      Vector2_32f{kGridTransformWidth, kGridTransformHeight} * mesh.GridData();
  std::vector<float> transform;
  common::ToPlanarVector(points, &transform);
  return transform;
}

void VertexGridToGridTransform(const eis::VertexGrid& grid,
                               std::vector<float>* transform) {
  // The grid says where points of the input go, but the host wants to know where each output point
  // reads from, hence the inverse.
  common::LookupMesh mesh =
      eis::ComputeInverseMesh(grid, kGridTransformCols, kGridTransformRows);
  // The inverse mesh counts from the corner. Without this shift the centre would read from (32768,
  // 24576) instead of (0, 0).
  mesh.GridData() -= Vector2_32f{0.5f, 0.5f};
  *transform = LookupMeshToGridTransform(mesh);
}

std::vector<float> IdentityGridTransform(int32_t num_cols, int32_t num_rows,
                                         float scale) {
  eis::VertexGrid grid(num_cols, num_rows);
  grid.ResetToIdentity();
  grid.ScaleAroundCenter(scale);
  std::vector<float> transform;
  VertexGridToGridTransform(grid, &transform);
  return transform;
}

std::vector<float> MarginGridTransform(float margin) {
  constexpr size_t kNumPoints = kGridTransformCols * kGridTransformRows;
  // A margin of 0.25 leaves half the frame, so x runs from -16384 to 16384.
  const float shown = 1 - 2 * margin;
  std::vector<float> transform(2 * kNumPoints);
  float* x = transform.data();
  float* y = x + kNumPoints;
  for (int row = 0; row < kGridTransformRows; ++row) {
    // The cast comes before the division, which would otherwise give 0 for each row but the last.
    const float v = static_cast<float>(row) / (kGridTransformRows - 1) - 0.5f;
    for (int col = 0; col < kGridTransformCols; ++col) {
      const float u = static_cast<float>(col) / (kGridTransformCols - 1) - 0.5f;
      *x++ = u * (kGridTransformWidth * shown);
      *y++ = v * (kGridTransformHeight * shown);
    }
  }
  return transform;
}

float ForwardMeshScale(float forward_mesh_scale) {
  // Put this way round, the condition also fails for NaN.
  CHECK(forward_mesh_scale > 0.f) << "Mesh scale should be positive.";
  return 0.5f - 0.5f / forward_mesh_scale;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
