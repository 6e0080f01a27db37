#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TEST_CLIP_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TEST_CLIP_H_

#include <cstdint>

#include "wireless/android/camera/common/plane.h"

namespace wireless_android_camera {
namespace llv {

// The luma of a synthetic video whose motion is known, with sensor noise and
// without:
//
//   const TestClip clip(TestClip::kPan, 1920, 1080);
//   for (int t = 0; t < 12; ++t) Denoise(clip.NoisyFrame(t));
//
// Every call and every run gives the same pixels.
class TestClip {
 public:
  using Luma = common::Plane<uint8_t, 1>;

  enum Motion {
    kStatic,
    kPan,           // Everything moves 8 pixels to the left per frame.
    kMovingSquare,  // A square moves 6 pixels to the right, the rest is still.
  };
  static constexpr int32_t kSquareSize = 96;
  static constexpr int32_t kSquareStep = 6;

  TestClip(Motion motion, int32_t width, int32_t height)
      : motion_(motion), width_(width), height_(height) {}

  Luma CleanFrame(int t) const;
  // With a noise of 5 levels.
  Luma NoisyFrame(int t) const;

  // Where the square is in frame `t`: in the middle in frame 0.
  common::PixelBox Square(int t) const;

 private:
  const Motion motion_;
  const int32_t width_;
  const int32_t height_;
};

// Adds Gaussian noise with this standard deviation, the same for the same seed.
void AddNoise(float levels, int seed, TestClip::Luma* frame);

// The mean squared difference of two images within a part of them.
double MeanSquaredError(const TestClip::Luma& a, const TestClip::Luma& b,
                        const common::PixelBox& part);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_TEST_CLIP_H_
