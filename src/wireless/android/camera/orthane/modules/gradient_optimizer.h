#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_GRADIENT_OPTIMIZER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_GRADIENT_OPTIMIZER_H_

#include <string>

#include "base/ceres.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.h"

namespace wireless_android_camera {
namespace orthane {

// Moves all vertices at once down the slope of one energy, which knows faces
// only as shifted. The border of the padded grid stays in place.
class GradientOptimizer : public MeshOptimizer {
 public:
  std::string SolverReport() const override;

 protected:
  void Solve(const MeshOptimizerInput& input,
             common::Plane<double, 2>* padded_grid,
             MeshOptimizerOutput* output) override;

 private:
  class MeshGradientProblem;

  ceres::GradientProblemSolver::Summary summary_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_GRADIENT_OPTIMIZER_H_
