/*
 * Times the making of one lookup mesh for a barrel lens over a full 4000 x 3000 image. The manager
 * is created and configured once, before the loop, so that work is not counted.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/orthane/lib_orthane/preview_manager.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

void BM_GetLookupMesh(benchmark::State& state) {
  GeometricCalibration calibration;
  calibration.add_radial_distortion(-0.1f);
  calibration.set_focal_length_x(2500);
  calibration.set_focal_length_y(2500);
  calibration.set_principal_point_x(2000);
  calibration.set_principal_point_y(1500);
  calibration.mutable_calibration_region()->set_max_x(4000);
  calibration.mutable_calibration_region()->set_max_y(3000);
  *calibration.mutable_target_region() = calibration.calibration_region();
  const auto manager = OrthanePreviewManager::Create(calibration);
  manager->SetMode(OrthanePreviewManager::kFastLensCorrection);
  manager->SetImageSize({4000, 3000});
  for (auto _ : state) {
    // Without this sink the compiler could drop a mesh that nobody reads.
    benchmark::DoNotOptimize(manager->GetLookupMesh());
  }
}
BENCHMARK(BM_GetLookupMesh);

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
