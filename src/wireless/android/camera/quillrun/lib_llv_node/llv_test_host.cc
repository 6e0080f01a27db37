/*
 * Plays the camera for one LlvNode and hands it a video picture by picture. The constructor sets
 * the tuning, and the first call of Process() announces the frame size, so properties set in
 * between reach the node before it. Each call then fills the input, clears the output, sends the
 * metadata, binds both frames and runs the node. The same two frames serve every id, so a result
 * lasts only until the next call.
 */
#include "wireless/android/camera/quillrun/lib_llv_node/llv_test_host.h"

#include <chrono>
#include <memory>
#include <utility>

#include "base/check.h"
#include "wireless/android/camera/common/android_types_utility.h"
#include "wireless/android/camera/quillrun/lib_llv_node/llv_node.h"

namespace wireless_android_camera {
namespace quillrun {

const char LlvTestHost::kPlainTuning[] =
    R"({"denoise": {"contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                    "contrast_boost_scale": [1, 1, 1]}})";

LlvTestHost::LlvTestHost(int32_t width, int32_t height, std::string tuning)
    : tuning_(std::move(tuning)),
      input_frame_(width, height),
      output_frame_(width, height),
      input_(*common::Frame420::FromQuillFrame(input_frame_.record)),
      output_(*common::Frame420::FromQuillFrame(output_frame_.record)),
      host_(std::make_unique<LlvNode>()) {
  // Points into tuning_, which is declared before host_ and so outlives the node.
  const common::StringView text = {tuning_.data(), tuning_.size()};
  CHECK(host_.SetProperty("tuning_data", text));
}

void LlvTestHost::SetProperty(const char* name, int32_t value) {
  CHECK(host_.SetProperty(name, value));
}

void LlvTestHost::Process(int64_t frame_id, const llv::TestClip::Luma& luma) {
  // True only on the first call, as exchange() returns the old value.
  if (!std::exchange(started_, true)) {
    host_.SetFrameSize(luma.width, luma.height, {"frame_in", "frame_out"});
  }
  CHECK(luma.CopyTo(&input_.y));
  common::Plane<uint8_t, 2>& uv = input_.uv;
  for (int32_t y = 0; y < uv.height; ++y) {
    // A chroma pixel has two bytes, hence 2 * width. Values wrap at 256: frame 3 has 3 + 30 * 10 =
    // 303, stored as 47, at x = 30, y = 10. The pattern shifts with the id, so chroma from an
    // earlier frame would be noticed.
    for (int32_t x = 0; x < 2 * uv.width; ++x) uv.Row(y)[x] = frame_id + x * y;
  }
  // Keeps the last result from passing for a new one if the node writes nothing.
  output_.y.Fill(0);
  output_.uv.Fill(0);

  if (sends_metadata) SendMetadata(frame_id);
  CHECK(host_.BindFrame("frame_in", frame_id, &input_frame_));
  CHECK(host_.BindFrame("frame_out", frame_id, &output_frame_));
  // Filling the frames, metadata and binding stay outside the measured time.
  const auto start = std::chrono::steady_clock::now();
  host_.Process(frame_id);
  runtime_ms_ = std::chrono::duration<double, std::milli>(
                    std::chrono::steady_clock::now() - start)
                    .count();
}

void LlvTestHost::SendMetadata(int64_t frame_id) {
  CHECK(host_.Send<uint32_t>("camera_id", frame_id, {0}));
  CHECK(host_.Send<double>("noise_param", frame_id, {0, 0, 0, noise_offset}));
  CHECK(
      host_.Send<int32_t>("active_sensor_array_size", frame_id, {4032, 3024}));
  CHECK(host_.Send<int32_t>("sensor_crop_info", frame_id, {0, 0, 4032, 3024}));
  CHECK(host_.Send<float>("lux_index", frame_id, {300}));
  CHECK(host_.Send<float>("total_gain", frame_id, {1}));
  CHECK(host_.Send<float>("digital_gain", frame_id, {1}));
  // With the defaults, frame 3 is taken at 99900000 ns. Raising start_ns between two frames makes
  // a pause without skipping an id.
  CHECK(host_.Send<int64_t>("sof_hal_timestamp", frame_id,
                            {start_ns + frame_id * frame_duration_ns}));
  CHECK(host_.Send<int64_t>("sensor_frame_duration", frame_id,
                            {frame_duration_ns}));
}

}  // namespace quillrun
}  // namespace wireless_android_camera
