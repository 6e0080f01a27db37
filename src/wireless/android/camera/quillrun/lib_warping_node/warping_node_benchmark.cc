/*
 * Measures three costs of the node: cropping a frame and nothing more, taking in a host's full set
 * of metadata, and correcting a wide-angle frame with faces. Each benchmark makes its node and
 * host before the timed loop, then sends metadata and processes one frame per iteration. Frame ids
 * rise from one iteration to the next, so the node works as in a running video and keeps what
 * earlier frames told it.
 */
#include <cstdint>
#include <memory>
#include <vector>

#include "benchmark/benchmark.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"
#include "wireless/android/camera/quillrun/lib_warping_node/warping_node.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// Camera 0 is neither of the two the node warps for, so this is the least that a processed frame
// costs.
void BM_ProcessFrameOfCamera0(benchmark::State& state) {
  TestHost host{std::make_unique<WarpingNode>()};
  int64_t frame_id = 0;
  for (auto _ : state) {
    host.Send<int64_t>("camera_id", frame_id, {0});
    host.Process(frame_id++);
  }
}
BENCHMARK(BM_ProcessFrameOfCamera0);

// All that a host with gyro and face detection sends. Metadata of frames that
// are far from the last processed one would only wait.
void BM_TakeMetadataOfOneFrame(benchmark::State& state) {
  TestHost host{std::make_unique<WarpingNode>()};
  // The same lists of zeros serve every tag of their type. As camera_id is then 0 too, the frames
  // are only cropped, and little besides the metadata is timed.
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
    host.Process(frame_id++);
  }
}
BENCHMARK(BM_TakeMetadataOfOneFrame);

// A wide-angle frame with faces, whose shape the node corrects.
void BM_CorrectFaces(benchmark::State& state) {
  TestHost host{std::make_unique<WarpingNode>()};
  // The braces name the types because a property refuses a value of another type.
  host.SetProperty("persist.camera.warping.forphoto", uint32_t{1});
  host.SetProperty("persist.camera.warping.liverf", uint8_t{1});
  int64_t frame_id = 0;
  for (auto _ : state) {
    host.Send<int64_t>("camera_id", frame_id, {2});
    host.Send<int64_t>("active_sensor_array_size", frame_id, {4000, 3000});
    host.Send<int64_t>("sensor_crop_info", frame_id, {0, 0, 4000, 3000});
    host.Send<int64_t>("distortion_correction_mode", frame_id, {1});
    // The lens is described with the first frame only; later iterations depend on the node
    // remembering it.
    if (frame_id == 0) {
      host.Send<float>("lens_distortion_coefficients", 0, {-0.08f, 0.01f});
      host.Send<float>("lens_distortion_normalization", 0, {1900, 1900});
      host.Send<float>("lens_distortion_optical_center", 0, {2000, 1500});
      for (const char* const tag : {"lens_distortion_active_rectangle",
                                    "lens_distortion_valid_rectangle"}) {
        host.Send<int64_t>(tag, 0, {0, 0, 4000, 3000});
      }
    }
    const int64_t num_faces = state.range(0);
    std::vector<float> boxes;
    for (int64_t i = 0; i < num_faces; ++i) {
      // They move a little.
      const float x = 3000 - 1200.0f * i + frame_id % 100;
      // Left, top, right and bottom. With three faces, x starts at 3000, 1800 and 600, so boxes
      // 400 wide stay 800 apart, and the shift of at most 99 keeps them inside the 4000 pixels.
      boxes.insert(boxes.end(), {x, 1200, x + 400, 1700});
    }
    host.Send("face_rects", frame_id, boxes);
    host.Send("face_ids", frame_id, std::vector<int64_t>(num_faces));
    // Twelve coordinates and six depths make six landmarks. The node uses faces only if all six
    // face lists are there, so none may be left out.
    host.Send("face_landmarks_xy", frame_id, std::vector<float>(12));
    host.Send("face_landmarks_z", frame_id, std::vector<float>(6));
    host.Send<int64_t>("face_num_landmarks", frame_id, {6});
    host.Send("face_3d_pose", frame_id, std::vector<float>(3 * num_faces));
    host.Process(frame_id++);
  }
}
// The argument reaches the benchmark as state.range(0), the number of face boxes sent with each
// frame.
BENCHMARK(BM_CorrectFaces)
    ->ArgName("faces")
    ->Arg(1)
    ->Arg(3)
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
