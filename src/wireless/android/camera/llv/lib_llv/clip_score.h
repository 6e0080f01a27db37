#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_

#include <functional>

#include "wireless/android/camera/llv/lib_align/test_clip.h"

namespace wireless_android_camera {
namespace llv {

// How well a denoiser did on the frames of a clip, on average.
struct ClipScore {
  static constexpr int kFirstFrame = 3;  // Before, it may still learn.
  static constexpr int kNumFrames = 12;
  static constexpr int32_t kWidth = 1920;
  static constexpr int32_t kHeight = 1080;

  double gain_db = 0.0;  // In peak signal-to-noise ratio.
  // Squared errors compared with those of the noisy clip: beside a moving
  // square, where it was a moment ago, and on it. 0 for clips without one.
  double error_behind_square = 0.0;
  double error_on_square = 0.0;
};

// Asks for the denoised frames in order.
ClipScore ScoreClip(
    TestClip::Motion motion,
    const std::function<TestClip::Luma(int t, const TestClip::Luma& noisy)>&
        denoise);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_
