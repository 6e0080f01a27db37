#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GRID_TRANSFORM_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GRID_TRANSFORM_H_

#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/eis/lib_image/vertex_grid.h"

// The form in which the host receives the warp of a frame, a "grid transform":
// a mesh of 33 x 25 points spread over the output, each the place in the input
// that it shows. The vector holds all x row by row, then all y. The centre of
// the frame is (0, 0), its width 65536 and its height 49152, whatever its size
// in pixels.
namespace wireless_android_camera {
namespace quillrun {

constexpr int kGridTransformCols = 33;
constexpr int kGridTransformRows = 25;
constexpr float kGridTransformWidth = 65536;
constexpr float kGridTransformHeight = 49152;

// The mesh has 33 x 25 vertices, which are fractions of the input's width and
// height, counted from its centre.
std::vector<float> LookupMeshToGridTransform(const common::LookupMesh& mesh);

// The grid must have vertices.
void VertexGridToGridTransform(const eis::VertexGrid& grid,
                               std::vector<float>* transform);

// The picture enlarged about its centre by `scale`, through a vertex grid of
// this size.
std::vector<float> IdentityGridTransform(int32_t num_cols, int32_t num_rows,
                                         float scale);

// The picture without a margin, which is a part of its width and height on each
// side, enlarged to the whole frame.
std::vector<float> MarginGridTransform(float margin);

// The part of the image, on each side, that a mesh scaled by this factor about
// the centre cuts away. A scale that is not above 0 is fatal: check numbers
// that come from the host first.
float ForwardMeshScale(float forward_mesh_scale);

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_GRID_TRANSFORM_H_
