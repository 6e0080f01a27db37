#ifndef WIRELESS_ANDROID_CAMERA_COMMON_WARP_MESH_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_WARP_MESH_H_

#include <cstdint>
#include <utility>
#include <vector>

#include "absl/functional/function_ref.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace common {

// A warp between two pictures: a regular grid over the one, whose vertices hold
// points of the other. Between vertices the warp is bilinear.
//
//   WarpMesh mesh(32, 24, {60, 45});  // 33 x 25 vertices, moves nothing yet.
//   mesh.GridData() -= Vector2_32f{3, 0};
//   const WarpMesh back = InverseMesh(mesh);
//
// Wherever the direction matters, the mesh is a LookupMesh or a PlacementMesh.
class WarpMesh {
 public:
  // No vertices, cells of 1 x 1.
  WarpMesh() : cell_size_{1, 1}, inverse_cell_size_{1, 1} {}

  // The identity, every vertex at its grid position.
  WarpMesh(int32_t columns, int32_t rows, const Vector2_32f& cell_size);
  WarpMesh(int32_t columns, int32_t rows, float cell_size)
      : WarpMesh(columns, rows, Vector2_32f{cell_size, cell_size}) {}

  // One pixel per vertex, one vertex more than there are cells on each axis.
  Plane<float, 2>& GridData() { return vertices_; }
  const Plane<float, 2>& GridData() const { return vertices_; }

  const Vector2_32f& CellSize() const { return cell_size_; }
  const Vector2_32f& InverseCellSize() const { return inverse_cell_size_; }

  Vector2_32f GridPosition(int32_t column, int32_t row) const {
    return Vector2_32f{static_cast<float>(column), static_cast<float>(row)} *
           cell_size_;
  }

 private:
  Plane<float, 2> vertices_;
  Vector2_32f cell_size_;
  Vector2_32f inverse_cell_size_;  // So that sampling multiplies.
};

// Where to look: the grid lies over the warped picture, and each vertex is the
// point of the original that is shown there. Shaders warp pictures by this.
class LookupMesh : public WarpMesh {
 public:
  using WarpMesh::WarpMesh;
  explicit LookupMesh(WarpMesh mesh) : WarpMesh(std::move(mesh)) {}
};

// Where to put: the grid lies over the original, and each vertex is the point
// of the warped picture that shows it.
class PlacementMesh : public WarpMesh {
 public:
  using WarpMesh::WarpMesh;
  explicit PlacementMesh(WarpMesh mesh) : WarpMesh(std::move(mesh)) {}
};

// How far each vertex lies from its grid position.
WarpMesh Displacement(const WarpMesh& mesh);

// The value of a mesh at a point. Before the first vertex it continues in a
// straight line, after the last one it holds. The mesh must have vertices.
Vector2_32f SampleMesh(const WarpMesh& mesh, const Vector2_32f& point);

// Makes the vertices of `a` those of `a(b(point))`.
void ApplyAfter(const WarpMesh& b, WarpMesh* a);

// First `b`, then `a`, on the grid of `a`. Both lead the same way.
template <typename Mesh>
Mesh Compose(Mesh a, const Mesh& b) {
  ApplyAfter(b, &a);
  return a;
}

// The warp that leads back. It looks for each grid position up to two cells
// outside the grid; vertices (0, 0) mark positions that nothing is carried to.
WarpMesh InverseMesh(const WarpMesh& mesh);

// A warp given as a function: where a point goes, less the point itself.
using DisplacementFunction =
    absl::FunctionRef<Vector2_32f(const Vector2_32f& point)>;

// Inverts the warp of the points in `area`: each vertex of `inverse` becomes
// the point that is carried to its grid position, or `default_value` if none
// is. The warp is sampled at the cell size of `inverse`, columns first, then
// rows.
void InverseWarp(DisplacementFunction displacement, const Rectangle& area,
                 const Vector2_32f& default_value, WarpMesh* inverse);

// The two passes of InverseWarp. The source is sampled every `source_spacing`
// from the upper left corner of `area`; output pixel (x, y) stands for the
// position (x, y) * target_spacing.
//
// The first looks along each column of samples for the points that land on the
// output's rows, and notes where on the row they land and from which y they
// came.
void InverseWarpColumns(DisplacementFunction displacement,
                        const Rectangle& area,
                        const Vector2_32f& source_spacing,
                        const Vector2_32f& target_spacing,
                        const Vector2_32i& output_size,
                        const Vector2_32f& default_value,
                        Plane<float, 2>* output);

// The second looks along these rows for the points that land on the output's
// columns.
void InverseWarpRows(const Plane<float, 2>& intermediate, const Rectangle& area,
                     const Vector2_32f& source_spacing,
                     const Vector2_32f& target_spacing,
                     const Vector2_32i& output_size,
                     const Vector2_32f& default_value, Plane<float, 2>* output);

// All x row by row, then all y.
void ToPlanarVector(const Plane<float, 2>& vertices,
                    std::vector<float>* values);

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_WARP_MESH_H_
