/*
 * Times SetCaptureInfo and UpdateNoiseProfile together, because the tone tables are inverted anew
 * for each frame.
 */
#include <cstdint>
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/llv/lib_denoise/noise_model.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// One frame's share of the work.
void BM_UpdateNoiseProfile(benchmark::State& state) {
  NoiseModel model(1920, 1080, k845Device);
  DenoiseParam param(k845Device);
  // The 845 has its ratio from bit 32 up; 5000 / 4096 is a gain of about 1.22.
  std::vector<uint64_t> gtm(GtmCurve::kNumEntries, uint64_t{5000} << 32);
  // A flat curve loads, as only falling entries are refused.
  std::vector<int32_t> gamma(model.num_gamma_entries(), 512);
  CaptureInfo info;
  info.crop = {4032, 3024, 0, 0, 4032, 3024};
  info.gtm = gtm.data();
  info.gamma = gamma.data();
  common::Plane<uint8_t, 1> gauss_level_4(128, 80);
  for (auto _ : state) {
    model.SetCaptureInfo(info);
    benchmark::DoNotOptimize(model.UpdateNoiseProfile(gauss_level_4, &param));
  }
}
BENCHMARK(BM_UpdateNoiseProfile);

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
