/*
 * Measures how long the filter takes for a frame and the gyro queue for a sample. All samples for
 * BM_Filter are made before the timed loop, so that Filter alone counts there, with a grid and for
 * two devices.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/eis/lib_eis/gyro_nonlinear_filter.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// One frame of full HD video, by device.
void BM_Filter(benchmark::State& state) {
  const MotionFilteringParams params =
      GetMotionFilteringParams(Device(state.range(0)));
  const int64_t lookahead_ns =
      params.method == kLookAhead
          ? params.num_lookahead_frames * kFrameIntervalNs
          : 0;
  const SyntheticCamera camera;
  GyroQueue gyro;
  LensOffsetQueue lens;
  // Must reach past the last frame used below, look-ahead included, or the loop would time holds
  // instead.
  for (int i = 0; i < 9000; ++i) {
    gyro.ProcessAndEnqueGyro(camera.Gyro(i), lookahead_ns);
    lens.Enqueue(camera.LensOffset(i), {1, 1, 0});
  }
  GyroNonlinearFilter filter(SyntheticCamera::kWidth, SyntheticCamera::kHeight,
                             params, CameraInfo());
  common::HomographyTransform compensation;
  VertexGrid grid(12, 12);
  int frame = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(filter.Filter(SyntheticCamera::Metadata(frame),
                                           gyro, lens, &compensation, &grid));
    // Starting over keeps frames within the samples. The jump back in time counts as a single step
    // in NumFramesDue.
    frame = (frame + 1) % 1300;
  }
}
BENCHMARK(BM_Filter)->Arg(kVideoDevice)->Arg(k4kVideoDevice);

void BM_GyroIntake(benchmark::State& state) {
  GyroQueue gyro;
  GyroSample sample;
  sample.y = 0.1f;
  for (auto _ : state) {
    // Time has to move on, as a queue expects from new samples.
    sample.timestamp += 5000000;
    gyro.ProcessAndEnqueGyro(sample, 7 * kFrameIntervalNs);
  }
}
BENCHMARK(BM_GyroIntake);

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
