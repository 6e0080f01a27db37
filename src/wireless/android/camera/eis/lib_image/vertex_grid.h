#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_VERTEX_GRID_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_VERTEX_GRID_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"

namespace wireless_android_camera {
namespace eis {

// Where the warp carries one point of the regular grid.
struct Vertex {
  float warped_x = 0;
  float warped_y = 0;
  float grid_x = 0;
  float grid_y = 0;
};

// The warp of one frame, as stabilisation hands it to the nodes: where the
// steady picture shows each point of the captured one, like a
// common::PlacementMesh. Coordinates run from 0 at the left or top edge of the
// image to 1 at the right or bottom edge.
//
//   VertexGrid grid(12, 12);
//   grid.ResetToIdentity();
//   grid.ScaleAroundCenter(1.1f);
class VertexGrid {
 public:
  // No mesh: the answer of a stabiliser that is busy. It has no vertices to ask
  // for.
  VertexGrid() = default;

  // All vertices are zero. Both counts must be above 1.
  VertexGrid(uint32_t num_cols, uint32_t num_rows);

  uint32_t num_cols() const { return num_cols_; }
  uint32_t num_rows() const { return num_rows_; }

  // Indices beyond the grid mean its last column or row, and log an error.
  Vertex GetVertex(uint32_t col, uint32_t row) const {
    return vertices_[Index(col, row)];
  }
  void SetVertex(const Vertex& vertex, uint32_t col, uint32_t row) {
    vertices_[Index(col, row)] = vertex;
  }

  // Spreads the grid over the image and leaves every point where it is.
  void ResetToIdentity();

  // Moves warped points away from the centre of the image, or towards it for
  // factors below 1.
  void ScaleAroundCenter(float s);

  // The four numbers of each vertex, row by row.
  void GetRawData(std::vector<float>* raw_data) const;
  void InitFromRawData(const std::vector<float>& raw_data, uint32_t num_cols,
                       uint32_t num_rows);
  void CopyFrom(const VertexGrid& other) { *this = other; }

  // The warped points, multiplied by `scale`, as a mesh of 1 x 1 cells.
  void ToWarpMesh(const common::Vector2_32f& scale,
                  common::PlacementMesh* mesh) const;

 private:
  size_t Index(uint32_t col, uint32_t row) const;

  uint32_t num_cols_ = 0;
  uint32_t num_rows_ = 0;
  std::vector<Vertex> vertices_;  // Row by row.
};

// The way back: `width` x `height` vertices spread over the warped image, each
// the grid point that the warp carries there, or (0, 0) if there is none.
common::LookupMesh ComputeInverseMesh(const VertexGrid& grid, int width,
                                      int height);

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_IMAGE_VERTEX_GRID_H_
