#include "low_light_video.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "low_light_tuning.h"

namespace camera_host {
namespace {

// The node spends its time on 30 frames per second and lets faster videos pass.
constexpr int64_t kFrameNs = 33300000;

// What the node has to hear of a pixel whose variance is 1: 160 times that, for
// brightness from 0 to 1.
constexpr double kNoisePerVariance = 160.0 / (255 * 255);

}  // namespace

LowLightVideo::LowLightVideo(const QuillLibrary& library, int width, int height)
    : node_(library, QUILL_LOW_LIGHT_NODE), player_(&node_) {
  node_.SetProperty<QuillText>(
      "tuning_data", {kLowLightTuning.data(), kLowLightTuning.size()});
  node_.SetFrameSize({"frame_in", "frame_out"}, width, height);
}

VideoFrame LowLightVideo::Denoise(const VideoFrame& frame, double noise) {
  const int64_t id = next_frame_++;
  node_.Send<uint32_t>(QUILL_CAMERA_ID, id, {0});
  node_.Send<int64_t>(QUILL_SOF_HAL_TIMESTAMP, id, {id * kFrameNs});
  node_.Send<int64_t>(QUILL_SENSOR_FRAME_DURATION, id, {kFrameNs});

  // Noise that grows with the light, a gradient and an offset, and noise that
  // is always there. Both grow with the gains.
  node_.Send<double>(QUILL_NOISE_PARAM, id,
                     {0, 0, 0, kNoisePerVariance * noise * noise});
  node_.Send<float>(QUILL_TOTAL_GAIN, id, {1});
  node_.Send<float>(QUILL_DIGITAL_GAIN, id, {1});
  node_.Send<float>(QUILL_LUX_INDEX, id, {300});
  node_.Send<int32_t>(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, id,
                      {frame.width, frame.height});
  node_.Send<int32_t>(QUILL_SENSOR_CROP_INFO, id,
                      {0, 0, frame.width, frame.height});
  return player_.Play(frame, id);
}

double EstimateNoise(const VideoFrame& frame) {
  // Slopes and most edges cancel out in the difference of two second
  // derivatives. In flat parts, which are most, noise remains.
  std::vector<int> differences;
  for (int y = 1; y < frame.height - 1; ++y) {
    const uint8_t* const row = &frame.luma[y * frame.width];
    const uint8_t* const above = row - frame.width;
    const uint8_t* const below = row + frame.width;
    for (int x = 1; x < frame.width - 1; ++x) {
      const int across = above[x - 1] - 2 * above[x] + above[x + 1] +
                         below[x - 1] - 2 * below[x] + below[x + 1];
      const int middle = row[x - 1] - 2 * row[x] + row[x + 1];
      differences.push_back(std::abs(across - 2 * middle));
    }
  }
  const auto median = differences.begin() + differences.size() / 2;
  std::nth_element(differences.begin(), median, differences.end());
  // The squares of the weights add up to 36; half of all normally distributed
  // values lie within 0.6745 standard deviations.
  return *median / (6 * 0.6745);
}

}  // namespace camera_host
