/*
 * Measures a detection with a detector that is ready, and the creation of a detector with and
 * without stored program binaries.
 */
#include <vector>

#include "base/check.h"
#include "benchmark/benchmark.h"
#include "wireless/android/camera/common/lib_aion/aion.h"
#include "wireless/android/camera/common/lib_aion/aion_standin.h"
#include "wireless/android/camera/lib_face/gpu_test_util.h"
#include "wireless/android/camera/lib_face/landmark_detector_ombrin_gpu_opt.h"

// All that surrounds the network, which is a small one here.
namespace wireless_android_camera {
namespace lib_face {
namespace {

void BM_DetectLandmarks(benchmark::State& state) {
  const aion::Standin ion;
  aion::Init();
  {
    // The inner block destroys the detector and the image before aion::Deinit runs.
    const std::vector<common::EmbeddedFile> files = MakeSpotNetwork();
    // A store of its own keeps the process-wide one out of the measurement.
    ProgramBinaryStore store;
    OmbrinLandmarkDetectorGPUOptimized detector(files.data(), &store);
    DieImage die;
    std::vector<common::Vector3_32f> landmarks;
    for (auto _ : state) {
      CHECK(detector.DetectLandmarks(die.plane(), kDie, &landmarks));
    }
  }
  aion::Deinit();
}
BENCHMARK(BM_DetectLandmarks);

void BM_CreateDetector(benchmark::State& state) {
  const bool from_binaries = state.range(0) != 0;
  const aion::Standin ion;
  const std::vector<common::EmbeddedFile> files = MakeSpotNetwork();
  ProgramBinaryStore store;
  if (from_binaries) {
    // This detector is gone after the block, but its binaries stay in the store. Without it the
    // store stays empty, so each iteration compiles anew.
    OmbrinLandmarkDetectorGPUOptimized first(files.data(), &store);
    CHECK(first.StoreProgramBinaries());
  }
  for (auto _ : state) {
    // Destroyed at the end of each iteration, so the time includes the teardown.
    OmbrinLandmarkDetectorGPUOptimized detector(files.data(), &store);
    CHECK(detector.initialized());
  }
}
BENCHMARK(BM_CreateDetector)->ArgName("binaries")->Arg(0)->Arg(1);

}  // namespace
}  // namespace lib_face
}  // namespace wireless_android_camera
