/*
 * Measures how long Process takes for one frame, with and without a face. The frames and their
 * gyro samples go on through all iterations, so the filter works from its history as in a running
 * video. Making the samples is not timed.
 */
#include <cmath>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_manager.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

constexpr int64_t kFrameNs = 33333333;

// A frame may take 30 ms. The argument is the number of landmarks, 0 or 9.
void BM_Process(benchmark::State& state) {
  KalmetSettings settings;
  KalmetDefaultFaceTrackerOptions(&settings.face_tracker);
  settings.motion_filter = eis::GetMotionFilteringParams(eis::kSelfieDevice);
  settings.optimization.set_face_tracker_method(2);
  KalmetManager manager(1920, 1080, settings);

  lib_face::FaceInfo faces;
  // With 0 the face info stays empty but is still OK when passed as complete, so the manager is
  // not left to look for faces in the picture.
  if (state.range(0) > 0) {
    faces.face_boxes = {{0.4f, 0.6f, 0.3f, 0.7f}};
    faces.poses = {{0, 0, 0, 1}};
    faces.track_ids = {1};
    faces.landmark_confidences = {1};
    faces.landmarks = {{{0.45f, 0.40f, 1},
                        {0.55f, 0.40f, 1},
                        {0.39f, 0.40f, 1},
                        {0.61f, 0.40f, 1},
                        {0.42f, 0.40f, 1},
                        {0.58f, 0.40f, 1},
                        {0.51f, 0.54f, 1},
                        {0.55f, 0.56f, 1},
                        {0.46f, 0.56f, 1}}};
  }
  const util::StatusOr<lib_face::FaceInfo> detected = util::NotFoundError("");
  const util::StatusOr<lib_face::FaceInfo> complete = faces;
  const common::Plane<uint8_t, 1> luma(1920, 1080);

  eis::FrameMetadata frame;
  frame.focal_ratio = frame.lock_focal_ratio = 1.40868f;
  frame.readout_duration_ns = 22500000;
  int64_t gyro_ns = 0;
  KalmetResult result;
  for (auto _ : state) {
    state.PauseTiming();
    frame.gyro_timestamp_ns += kFrameNs;
    // Samples run one frame ahead, 33 ms, which covers the readout of 22.5 ms. Process therefore
    // needs no waiting time.
    while (gyro_ns < frame.gyro_timestamp_ns + kFrameNs) {
      gyro_ns += 5000000;
      // The remainder within a second keeps the float exact enough; a growing time would lose its
      // small steps.
      const float seconds = static_cast<float>(gyro_ns % 1000000000) * 1e-9f;
      manager.AddGyroSample({0.2f * std::sin(40 * seconds),
                             0.3f * std::cos(30 * seconds), 0, gyro_ns,
                             eis::Quaternion()});
    }
    state.ResumeTiming();
    manager.Process(luma, frame, detected, complete,
                    FilterMode::kExtractAndFilter, 0, &result);
  }
}
BENCHMARK(BM_Process)->Arg(0)->Arg(9)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
