/*
 * Plays a selfie video to a warping node through a test host and returns the mesh of each frame.
 * Mesh sends gyro samples if it is given a rate, then the exposure, then the camera's data, and
 * Process binds a grey frame, lets `draw_` fill it and runs the node. The gyro clock runs on from
 * call to call, so frames have to be sent in order.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/selfie_video.h"

#include <utility>

namespace wireless_android_camera {
namespace quillrun {

SelfieVideo::SelfieVideo(std::unique_ptr<Node> node) : host_(std::move(node)) {
  host_.SetProperty("persist.camera.warping.timeout", 0);
}

void SelfieVideo::SendGyro(int64_t frame_id, int num_samples,
                           const Rate& rate) {
  std::vector<float> azimuth;
  std::vector<int64_t> times;
  for (int i = 0; i < num_samples; ++i) {
    gyro_time_ms_ += 5;
    azimuth.push_back(rate(gyro_time_ms_));
    times.push_back(gyro_time_ms_ * kMillisecond);
  }
  // The camera id goes first, because the node does not use gyro data that comes before it.
  host_.Send<int64_t>("camera_id", frame_id, {1});
  host_.Send<float>("gyro_azimuth", frame_id, azimuth);
  // Pitch and roll stay 0, so azimuth alone turns the phone.
  host_.Send<float>("gyro_pitch", frame_id, std::vector<float>(num_samples));
  host_.Send<float>("gyro_roll", frame_id, std::vector<float>(num_samples));
  host_.Send<int64_t>("gyro_timestamp", frame_id, times);
}

void SelfieVideo::SendExposure(int64_t frame_id) {
  host_.Send<int64_t>("video_stabilization_mode", frame_id, {1});
  host_.Send<int64_t>("soe_aligned_timestamp", frame_id,
                      {StartMs(frame_id) * kMillisecond});
}

void SelfieVideo::SendCamera(int64_t frame_id) {
  host_.Send<int64_t>("active_sensor_array_size", frame_id, {4032, 3024});
  host_.Send<int64_t>("sensor_crop_info", frame_id, {0, 378, 4032, 2268});
  host_.Send<float>("sensor_width_mm", frame_id, {6.17f});
  host_.Send<float>("focal_length_mm", frame_id, {4.38f});
  host_.Send<int64_t>("exposure_time", frame_id, {10 * kMillisecond});
  host_.Send<int64_t>("rolling_shutter_skew", frame_id, {30 * kMillisecond});
}

std::vector<float> SelfieVideo::Process(int64_t frame_id) {
  HostFrame& frame = host_.BindGreyFrame(frame_id, 640, 360);
  if (draw_ != nullptr) draw_(frame_id, &frame);
  host_.Process(frame_id);
  return host_.Get<float>("realtime_grid_transform", frame_id);
}

std::vector<float> SelfieVideo::Mesh(int64_t frame_id, const Rate& rate) {
  if (frame_id == kFirstFrame) {
    host_.SetFrameSize(640, 360);
    // Eight frames with 20 samples, 5 ms apart, bring the gyro clock to 800 ms. The first frame
    // starts at 700 ms and its last row is exposed until 740 ms, so its samples are there in time.
    for (int id = 0; id < kFirstFrame; ++id) SendGyro(id, 20, rate);
  }
  // Seven samples cover 35 ms, a little more than the 33 ms between frames, so the samples do not
  // fall behind.
  SendGyro(frame_id, 7, rate);
  return Mesh(frame_id);
}

std::vector<float> SelfieVideo::Mesh(int64_t frame_id) {
  SendExposure(frame_id);
  SendCamera(frame_id);
  return Process(frame_id);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
