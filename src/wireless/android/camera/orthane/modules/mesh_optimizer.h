#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_MESH_OPTIMIZER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_MESH_OPTIMIZER_H_

#include <string>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/common/warp_mesh.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.pb.h"

namespace wireless_android_camera {
namespace orthane {

// Makes a mesh in which faces look as in one mesh and everything else stays
// smooth and straight:
//
//   optimizer->Initialize(regular, stereographic, {}, face_boxes, scales,
//                         options);
//   optimizer->SetWeights(weights);
//   const common::Plane<float, 2> vertices = optimizer->Optimize();
//
// Each Optimize needs an Initialize and a SetWeights of its own.
class MeshOptimizer {
 public:
  virtual ~MeshOptimizer() = default;

  // `init` is where the search starts and `data` shows the faces as they should
  // be, on the same grid. `face_boxes` counts in vertices. `native_scales` has
  // one entry per face and so has `homography_warps`, unless it is empty.
  // Anything else is fatal.
  virtual void Initialize(
      const common::WarpMesh& init, const common::WarpMesh& data,
      const std::vector<common::HomographyTransform>& homography_warps,
      const std::vector<common::PixelBox>& face_boxes,
      const std::vector<float>& native_scales,
      const MeshOptimizerOptions& options);

  // How much each vertex belongs to a face.
  void SetWeights(const common::Plane<float, 1>& weights);

  // Appends the vertices after every step of the next Optimize to the caller's
  // list. Call it after Initialize.
  virtual void EnableMeshHistory(
      std::vector<common::Plane<float, 2>>* history) = 0;

  // The new vertices.
  virtual common::Plane<float, 2> Optimize();

  // How the last Optimize went.
  virtual std::string SolverReport() const = 0;
  const MeshOptimizerOutput& Output() const { return output_; }

 protected:
  // Notes the costs and more in `output_`.
  virtual void FillOutput() = 0;

  // What lies at an unpadded vertex of the padded grid. A view.
  common::Plane<double, 2> UnpaddedGrid() const;

  common::WarpMesh init_;
  common::WarpMesh data_;
  std::vector<common::HomographyTransform> homography_warps_;
  std::vector<common::PixelBox> face_boxes_;
  std::vector<float> native_scales_;
  common::Plane<float, 1> weights_;
  MeshOptimizerOptions options_;

  // What the solver varies: the vertices, with rows and columns added around
  // them.
  common::Vector2_32i padding_;
  common::Plane<double, 2> padded_grid_;

  MeshOptimizerOutput output_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_MESH_OPTIMIZER_H_
