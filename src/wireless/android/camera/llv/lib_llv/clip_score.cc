/*
 * Adds up, frame by frame, how much of the noisy frame's squared error is left after denoising;
 * the getters divide the sums by the number of frames.
 */
#include "wireless/android/camera/llv/lib_llv/clip_score.h"

#include <cmath>
#include <numeric>

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int32_t kUncoveredWidth = 8 * TestClip::kSquareStep;

double MeanLevel(const TestClip::Luma& luma) {
  int64_t sum = 0;
  for (int32_t y = 0; y < luma.height; ++y) {
    // The 64-bit start value makes std::accumulate add in 64 bits.
    sum = std::accumulate(luma.Row(y), luma.Row(y) + luma.width, sum);
  }
  return static_cast<double>(sum) / (int64_t{luma.width} * luma.height);
}

}  // namespace

void ClipScore::Add(const TestClip::Luma& clean, const TestClip::Luma& noisy,
                    const TestClip::Luma& denoised,
                    const common::PixelBox& square) {
  const auto remaining_error = [&](const common::PixelBox& part) {
    return MeanSquaredError(clean, denoised, part) /
           MeanSquaredError(clean, noisy, part);
  };
  ++num_frames_;
  // A tenth of the error left adds 10 dB; twice the error takes off about 3.
  gain_db_ -=
      10 * std::log10(remaining_error({0, 0, clean.width, clean.height}));
  brightening_ += MeanLevel(denoised) - MeanLevel(noisy);
  if (square.left == square.right) return;
  error_on_square_ += remaining_error(square);
  // The strip directly left of the square.
  error_behind_square_ += remaining_error(
      {square.left - kUncoveredWidth, square.top, square.left, square.bottom});
}

}  // namespace llv
}  // namespace wireless_android_camera
