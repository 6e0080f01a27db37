#include "wireless/android/camera/llv/lib_llv/clip_score.h"

#include <cmath>

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr int32_t kUncoveredWidth = 8 * TestClip::kSquareStep;

}  // namespace

ClipScore ScoreClip(
    TestClip::Motion motion,
    const std::function<TestClip::Luma(int t, const TestClip::Luma& noisy)>&
        denoise) {
  constexpr common::PixelBox kWhole = {0, 0, ClipScore::kWidth,
                                       ClipScore::kHeight};
  const TestClip clip(motion, ClipScore::kWidth, ClipScore::kHeight);
  ClipScore score;
  for (int t = 0; t < ClipScore::kNumFrames; ++t) {
    const TestClip::Luma noisy = clip.NoisyFrame(t);
    const TestClip::Luma denoised = denoise(t, noisy);
    if (t < ClipScore::kFirstFrame) continue;
    const TestClip::Luma clean = clip.CleanFrame(t);
    const auto remaining_error = [&](const common::PixelBox& part) {
      return MeanSquaredError(clean, denoised, part) /
             MeanSquaredError(clean, noisy, part);
    };
    constexpr double kShare =
        1.0 / (ClipScore::kNumFrames - ClipScore::kFirstFrame);
    score.gain_db -= kShare * 10 * std::log10(remaining_error(kWhole));
    if (motion != TestClip::kMovingSquare) continue;
    const common::PixelBox square = clip.Square(t);
    score.error_on_square += kShare * remaining_error(square);
    score.error_behind_square +=
        kShare * remaining_error({square.left - kUncoveredWidth, square.top,
                                  square.left, square.bottom});
  }
  return score;
}

}  // namespace llv
}  // namespace wireless_android_camera
