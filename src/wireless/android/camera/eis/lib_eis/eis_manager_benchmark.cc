/*
 * Times ProcessFrame with synthetic gyro and lens samples and without motion estimation. Adding a
 * frame's samples is part of the measured time; building a manager is not. After 600 frames the
 * sequence starts again with a new manager.
 */
#include "benchmark/benchmark.h"
#include "wireless/android/camera/eis/lib_eis/eis_manager.h"
#include "wireless/android/camera/eis/lib_eis/synthetic_camera.h"

namespace wireless_android_camera {
namespace eis {
namespace {

class Ignore : public EisManager::EisCallbackBase {
  void OnResult(int64_t, const common::HomographyTransform&,
                const VertexGrid&) override {}
};

// A frame and the samples that belong to it, by device.
void BM_ProcessFrame(benchmark::State& state) {
  constexpr int kNumFrames = 600;
  const SyntheticCamera camera;
  std::vector<GyroSample> gyro;
  std::vector<LensOffsetSample> lens_offsets;
  for (int i = 0; i < 7 * kNumFrames; ++i) {
    gyro.push_back(camera.Gyro(i));
    lens_offsets.push_back(camera.LensOffset(i));
  }
  Ignore callback;
  std::unique_ptr<EisManager> manager;
  size_t next_sample = 0;
  // Starts at the end, so that the first pass builds the manager.
  int frame = kNumFrames;
  for (auto _ : state) {
    if (frame == kNumFrames) {
      state.PauseTiming();
      manager = std::make_unique<EisManager>(
          CameraInfo(), SyntheticCamera::kWidth, SyntheticCamera::kHeight,
          FastKLTParams(), GetMotionFilteringParams(Device(state.range(0))),
          &callback);
      next_sample = frame = 0;
      state.ResumeTiming();
    }
    // Samples run nine frames ahead, because the timeout of 0 below means that no frame waits for
    // them. The first frame of a sequence therefore adds far more samples than a later one.
    const int64_t until_ns = SyntheticCamera::FrameStartNs(frame + 9);
    for (; next_sample < gyro.size() && gyro[next_sample].timestamp < until_ns;
         ++next_sample) {
      manager->AddGyroSample(gyro[next_sample]);
      manager->AddLensOffsetSample(lens_offsets[next_sample]);
    }
    // An empty image will do, since the motion estimation that would read it is skipped.
    manager->ProcessFrame(EisManager::Luma(), SyntheticCamera::Metadata(frame),
                          true, 0);
    ++frame;
  }
}
BENCHMARK(BM_ProcessFrame)->Arg(kVideoDevice)->Arg(k4kVideoDevice);

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
