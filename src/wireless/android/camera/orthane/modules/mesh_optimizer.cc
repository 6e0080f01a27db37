/*
 * Prepares the input for a solver that a subclass provides, and cuts its result back to the size
 * of the mesh. Initialize comes first, then SetWeights, then Optimize, which hands Solve the
 * stored input and the padded grid to change in place. The grid stays in double precision between
 * these calls, and vertices leave as floats.
 */
#include "wireless/android/camera/orthane/modules/mesh_optimizer.h"

#include "base/check.h"
#include "wireless/android/camera/common/plane_expression.h"

namespace wireless_android_camera {
namespace orthane {

using common::HomographyTransform;
using common::PixelBox;
using common::Plane;
using common::Vector2_32i;
using common::WarpMesh;

void MeshOptimizer::Initialize(
    const WarpMesh& init, const WarpMesh& data,
    const std::vector<HomographyTransform>& homography_warps,
    const std::vector<PixelBox>& face_boxes,
    const std::vector<float>& native_scales,
    const MeshOptimizerOptions& options) {
  CHECK(init.GridData().Size() == data.GridData().Size())
      << "Mesh size mismatch.";
  CHECK(face_boxes.size() == native_scales.size())
      << "Face info size mismatch.";
  CHECK(homography_warps.empty() ||
        homography_warps.size() == face_boxes.size())
      << "Homography size mismatch.";
  const Vector2_32i padding{options.padding_x(), options.padding_y()};
  // The empty braces drop the weights of the previous frame, so SetWeights has to follow each
  // Initialize.
  input_ = {init,          data, homography_warps, face_boxes,
            native_scales, {},   options,          padding};
  history_ = nullptr;

  const Vector2_32i size = init.GridData().Size() + padding * 2;
  padded_grid_ = Plane<double, 2>(size.x(), size.y());
  for (int32_t y = 0; y < size.y(); ++y) {
    for (int32_t x = 0; x < size.x(); ++x) {
      // Vertices in the padding continue the regular grid outwards and can be negative. With a
      // padding of (2, 1) and cells of 10 by 20, the first one lies at (-20, -20), and the mesh
      // itself begins at (0, 0).
      padded_grid_.At(x, y) = (Vector2_32i{x, y} - padding).Cast<double>() *
                              init.CellSize().Cast<double>();
    }
  }
}

void MeshOptimizer::SetWeights(const Plane<float, 1>& weights) {
  CHECK(weights.Size() == input_.init.GridData().Size())
      << "Unexpected weight map size.";
  input_.weights = weights;
}

Plane<float, 2> MeshOptimizer::Optimize() {
  CHECK(!input_.weights.Domain().Empty()) << "Empty weight map.";
  output_.Clear();
  // The grid is not reset here, so a second call without Initialize goes on from where the first
  // one ended.
  Solve(input_, &padded_grid_, &output_);
  return WithoutPadding(padded_grid_);
}

void MeshOptimizer::AddToHistory(const Plane<double, 2>& padded_grid) const {
  if (history_ != nullptr) history_->push_back(WithoutPadding(padded_grid));
}

Plane<float, 2> MeshOptimizer::WithoutPadding(
    const Plane<double, 2>& padded_grid) const {
  const Vector2_32i size = input_.init.GridData().Size();
  Plane<double, 2> mesh;
  // SubPlane shares the grid's memory. The conversion to float below makes vertices of their own,
  // which later steps of the solver can't change.
  CHECK(padded_grid.SubPlane(input_.padding.x(), input_.padding.y(), size.x(),
                             size.y(), &mesh));
  Plane<float, 2> vertices;
  vertices = common::Convert<float>(mesh);
  return vertices;
}

}  // namespace orthane
}  // namespace wireless_android_camera
