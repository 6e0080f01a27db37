#ifndef WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SPARSE_OPTIMIZER_H_
#define WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SPARSE_OPTIMIZER_H_

#include <cstdint>
#include <map>
#include <string>

#include "wireless/android/camera/common/named_timers.h"
#include "wireless/android/camera/common/plane.h"
#include "wireless/android/camera/orthane/modules/least_squares.h"
#include "wireless/android/camera/orthane/modules/mesh_optimizer.h"

namespace wireless_android_camera {
namespace orthane {

// Solves for all vertices as one sparse least-squares problem, first on a
// coarse grid if wanted. Faces may be shifted, turned and scaled; the border of
// the padded grid only slides along itself.
//
// The padding must be a multiple of 2^(pyramid_depth - 1), and so must the
// number of cells on each axis.
class SparseOptimizer : public MeshOptimizer {
 public:
  // A line for each level.
  std::string SolverReport() const override { return report_; }

 protected:
  void Solve(const MeshOptimizerInput& input,
             common::Plane<double, 2>* padded_grid,
             MeshOptimizerOutput* output) override;

 private:
  common::NamedTimers timers_;
  // By level, as each has a grid of its own.
  std::map<int32_t, LeastSquares> solvers_;
  std::string report_;
};

}  // namespace orthane
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_ORTHANE_MODULES_SPARSE_OPTIMIZER_H_
