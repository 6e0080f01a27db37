#include "low_light_video.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <vector>

namespace camera_host {
namespace {

// By default, the node also sharpens.
constexpr std::string_view kTuning =
    R"({"denoise": {"contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
                    "contrast_boost_scale": [1, 1, 1]}})";

// The node spends its time on 30 frames per second and lets faster videos pass.
constexpr int64_t kFrameNs = 33300000;

// What the sensor's noise model says for a pixel whose variance is 1.
constexpr double kNoisePerVariance = 0.0025;

}  // namespace

LowLightVideo::LowLightVideo(const QuillLibrary& library, int width, int height)
    : node_(library, kLowLightNode), player_(&node_) {
  node_.SetProperty<QuillText>("tuning_data", {kTuning.data(), kTuning.size()});
  node_.SetFrameSize({"frame_in", "frame_out"}, width, height);
}

VideoFrame LowLightVideo::Denoise(const VideoFrame& frame, double noise) {
  const int64_t id = next_frame_++;
  node_.Send(kCameraId, id, {0});
  node_.Send(kFrameStart, id, {id * kFrameNs});
  node_.Send(kFrameDuration, id, {kFrameNs});

  // Noise that grows with the light, a gradient and an offset, and noise that
  // is always there. Both grow with the gains.
  node_.Send(kNoiseModel, id, {0, 0, 0, kNoisePerVariance * noise * noise});
  node_.Send(kTotalGain, id, {1});
  node_.Send(kDigitalGain, id, {1});
  node_.Send(kLuxIndex, id, {300});
  node_.Send(kSensorSize, id, {frame.width, frame.height});
  node_.Send(kSensorCrop, id, {0, 0, frame.width, frame.height});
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
