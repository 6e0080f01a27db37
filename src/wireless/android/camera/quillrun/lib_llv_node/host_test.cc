// Denoises a video through the finished library, as a phone's camera host does.
// Links none of its units.

#include <cmath>
#include <random>

#include "gtest/gtest.h"
#include "wireless/android/camera/quillrun/lib_quillnode/test_host.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int kWidth = 640;
constexpr int kHeight = 512;
constexpr float kNoiseSigma = 5.0f;

// Lies between 60 and 140, so noise with a sigma of 5 stays far from 0 and 255 and needs no
// clamping. It does not depend on the time: the scene is still.
float CleanPixel(int x, int y) {
  return 100 + 40 * std::sin(x * 0.05f) * std::cos(y * 0.04f);
}

double Error(const HostFrame& frame) {
  double sum = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      sum += std::pow(frame.pixels[y * kWidth + x] - CleanPixel(x, y), 2);
    }
  }
  return sum / (kWidth * kHeight);
}

TEST(LlvHostTest, GetsALessNoisyVideo) {
  TestHost host(QUILL_LOW_LIGHT_NODE);
  // A fixed seed repeats the same noise in each run, while every frame still gets noise of its
  // own.
  std::mt19937 random(1);
  std::normal_distribution<float> noise(0, kNoiseSigma);
  HostFrame input(kWidth, kHeight), output(kWidth, kHeight);
  for (int t = 0; t < 6; ++t) {
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        input.pixels[y * kWidth + x] =
            std::lround(CleanPixel(x, y) + noise(random));
      }
    }
    ASSERT_TRUE(host.BindFrame("frame_in", t, &input));
    ASSERT_TRUE(host.BindFrame("frame_out", t, &output));
    host.Process(t);
  }
  // Both hold the last frame here. The input's error is about 5 * 5 = 25, so the output's has to
  // be below about 15; a mere copy would fail.
  EXPECT_LT(Error(output), 0.6 * Error(input));
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
