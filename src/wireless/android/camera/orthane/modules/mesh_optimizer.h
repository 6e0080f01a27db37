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

// What a mesh is made from. Everything per face has one entry for each.
struct MeshOptimizerInput {
  common::WarpMesh init;  // Where the search starts.
  common::WarpMesh data;  // Shows the faces as they should be.
  // May be empty.
  std::vector<common::HomographyTransform> homography_warps;
  std::vector<common::PixelBox> face_boxes;  // In vertices.
  std::vector<float> native_scales;
  common::Plane<float, 1> weights;  // How much each vertex belongs to a face.
  MeshOptimizerOptions options;
  // The rows and columns that the solver adds on each side.
  common::Vector2_32i padding;
};

// Makes a mesh in which faces look as in one mesh and everything else stays
// smooth and straight:
//
//   optimizer->Initialize(regular, stereographic, {}, face_boxes, scales,
//                         options);
//   optimizer->SetWeights(weights);
//   const common::Plane<float, 2> vertices = optimizer->Optimize();
//
// Input that does not fit together is fatal.
class MeshOptimizer {
 public:
  virtual ~MeshOptimizer() = default;

  // See MeshOptimizerInput.
  void Initialize(
      const common::WarpMesh& init, const common::WarpMesh& data,
      const std::vector<common::HomographyTransform>& homography_warps,
      const std::vector<common::PixelBox>& face_boxes,
      const std::vector<float>& native_scales,
      const MeshOptimizerOptions& options);
  void SetWeights(const common::Plane<float, 1>& weights);

  // Until the next Initialize, appends the vertices after every step of the
  // solver to the caller's list, or to none.
  void EnableMeshHistory(std::vector<common::Plane<float, 2>>* history) {
    history_ = history;
  }

  // The new vertices.
  common::Plane<float, 2> Optimize();

  // How the last Optimize went.
  const MeshOptimizerOutput& Output() const { return output_; }
  virtual std::string SolverReport() const = 0;

 protected:
  // Moves the vertices of a grid, which is larger than the mesh by the padding,
  // and notes how that went.
  virtual void Solve(const MeshOptimizerInput& input,
                     common::Plane<double, 2>* padded_grid,
                     MeshOptimizerOutput* output) = 0;

  void AddToHistory(const common::Plane<double, 2>& padded_grid) const;

 private:
  // The mesh within the padded grid.
  common::Plane<float, 2> WithoutPadding(
      const common::Plane<double, 2>& padded_grid) const;

  MeshOptimizerInput input_;
  common::Plane<double, 2> padded_grid_;
  MeshOptimizerOutput output_;
  std::vector<common::Plane<float, 2>>* history_ = nullptr;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_MESH_OPTIMIZER_H_
