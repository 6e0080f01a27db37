/*
 * Times one evaluation of the output's protrusion, together with its derivatives by the six pose
 * parameters, for a fixed 640 by 360 picture.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/kalmet/lib_kalmet/cost_terms.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

// With derivatives, as in each step of the solver.
void BM_PoseProtrusion(benchmark::State& state) {
  Eigen::Matrix3d intrinsics;
  intrinsics << 450, 0, 319.5, 0, 450, 179.5, 0, 0, 1;
  const Eigen::Matrix3d inverse = intrinsics.inverse();
  const ceres::AutoDiffCostFunction<PoseProtrusionError, 1, kNumPoseParameters>
      cost(new PoseProtrusionError(
          {{640, 360, 0}, {640, 360, 0.075f}, {640, 360, 0.02f}},
          {inverse, inverse}, intrinsics, {640, 360}, 0.2));
  // The rotation's squared length is 0.9801 + 0.01 + 0.0025 + 0.0004 = 0.993, not 1, so
  // normalizing it does real work in the measured time.
  const double pose[] = {0.01, 0.02, 0.99, 0.1, 0.05, 0.02};
  const double* parameters = pose;
  double residual, derivatives[kNumPoseParameters];
  double* jacobian = derivatives;
  for (auto _ : state) {
    benchmark::DoNotOptimize(cost.Evaluate(&parameters, &residual, &jacobian));
    benchmark::DoNotOptimize(derivatives);
  }
}
BENCHMARK(BM_PoseProtrusion);

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
