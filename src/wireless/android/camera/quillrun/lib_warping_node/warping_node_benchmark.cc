#include <cstdint>
#include <memory>
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

void BM_ProcessFrameOfCamera0(benchmark::State& state) {
  TestHost host{std::make_unique<WarpingNode>()};
  int64_t frame_id = 0;
  for (auto _ : state) {
    host.Send<int64_t>("camera_id", frame_id, {0});
    host.Process(frame_id++);
  }
}
BENCHMARK(BM_ProcessFrameOfCamera0);

// All that a host with gyro and face detection sends.
void BM_TakeMetadataOfOneFrame(benchmark::State& state) {
  TestHost host{std::make_unique<WarpingNode>()};
  const std::vector<float> floats(40);
  const std::vector<int64_t> ints(20);
  int64_t frame_id = 1;  // The node logs conversions of frame 0.
  for (auto _ : state) {
    for (const char* const tag :
         {"camera_id", "video_stabilization_mode", "video_stream_on",
          "soe_aligned_timestamp", "rolling_shutter_skew", "exposure_time",
          "active_sensor_array_size", "sensor_crop_info",
          "sensor_fd_buffer_crop_info", "scaler_crop_region",
          "lens_vcm_position", "lens_distortion_active_rectangle",
          "lens_distortion_valid_rectangle", "distortion_correction_mode",
          "gyro_timestamp", "gyro_arrival_timestamp", "face_ids",
          "face_num_landmarks"}) {
      host.Send<int64_t>(tag, frame_id, ints);
    }
    for (const char* const tag :
         {"sensor_width_mm", "focal_length_mm", "lens_distortion_coefficients",
          "lens_distortion_optical_center", "lens_distortion_normalization",
          "gyro_azimuth", "gyro_pitch", "gyro_roll", "face_rects",
          "face_landmarks_xy", "face_landmarks_z", "face_3d_pose"}) {
      host.Send<float>(tag, frame_id, floats);
    }
    ++frame_id;
  }
}
BENCHMARK(BM_TakeMetadataOfOneFrame);

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
