#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_

#include "wireless/android/camera/llv/lib_align/test_clip.h"

namespace wireless_android_camera {
namespace llv {

// How well a denoiser does on the frames of a clip, on average:
//
//   ClipScore score;
//   for each frame: score.Add(clean, noisy, denoised);
//   Print(score.gain_db());
class ClipScore {
 public:
  // `square` is where something moves, see TestClip.
  void Add(const TestClip::Luma& clean, const TestClip::Luma& noisy,
           const TestClip::Luma& denoised, const common::PixelBox& square = {});

  // In peak signal-to-noise ratio.
  double gain_db() const { return gain_db_ / num_frames_; }
  // How much brighter the denoised clip is than the noisy one, in levels.
  double brightening() const { return brightening_ / num_frames_; }
  // Squared errors compared with those of the noisy clip: beside the square,
  // where it was a moment ago, and on it.
  double error_behind_square() const {
    return error_behind_square_ / num_frames_;
  }
  double error_on_square() const { return error_on_square_ / num_frames_; }

 private:
  int num_frames_ = 0;
  // Sums.
  double gain_db_ = 0.0;
  double brightening_ = 0.0;
  double error_behind_square_ = 0.0;
  double error_on_square_ = 0.0;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_LLV_CLIP_SCORE_H_
