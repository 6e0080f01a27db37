/*
 * Draws frames from formulas: a scene of waves and checks, which a pan shifts and a moving square
 * covers, with seeded noise on top. Nothing is kept from frame to frame, so they can be drawn in
 * any order.
 */
#include "wireless/android/camera/llv/lib_align/test_clip.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr double kPi = 3.14159265358979323846;
constexpr int32_t kPanStep = 8;

// A sine of whole numbers.
class Wave {
 public:
  explicit Wave(int32_t period, double phase = 0.0) : values_(period) {
    for (int32_t i = 0; i < period; ++i) {
      values_[i] = std::sin(2 * kPi * i / period + phase);
    }
  }

  float operator()(int32_t x) const {
    const int32_t period = static_cast<int32_t>(values_.size());
    // The remainder of a negative number is negative in C++, so the period is added: -1 with
    // period 61 gives 60.
    return values_[(x % period + period) % period];
  }

 private:
  std::vector<float> values_;
};

// Alternates between -1 and 1.
float Check(int32_t x, int32_t y, int32_t size) {
  return (x / size + y / size) % 2 == 0 ? -1.0f : 1.0f;
}

// Has something to follow everywhere, from coarse to fine.
class Scene {
 public:
  float At(int32_t x, int32_t y) const {
    // Stays within 35 to 157, so nothing is clipped, and the square with its 170 to 200 is always
    // brighter.
    return 96 + 30 * across_(x) * down_(y) + 16 * coarse_(x + 2 * y) +
           6 * fine_(3 * x - y) + 9 * Check(x, y, 56);
  }

 private:
  // The periods are different primes, so the waves don't soon repeat together.
  const Wave across_{211};
  const Wave down_{173, kPi / 2};
  const Wave coarse_{89};
  const Wave fine_{61};
};

// Clamps before the conversion, as 260 would otherwise wrap round to 4.
uint8_t ToPixel(float value) {
  return static_cast<uint8_t>(std::lround(std::clamp(value, 0.0f, 255.0f)));
}

}  // namespace

TestClip::Luma TestClip::CleanFrame(int t) const {
  const Scene scene;
  // Reading 8 pixels further right in each frame moves the content left.
  const int32_t pan = motion_ == kPan ? kPanStep * t : 0;
  const common::PixelBox square = Square(t);
  Luma frame(width_, height_);
  for (int32_t y = 0; y < height_; ++y) {
    for (int32_t x = 0; x < width_; ++x) {
      // The square's checks count from its own corner, so they travel with it.
      frame.At(x, y) =
          ToPixel(square.Contains(x, y)
                      ? 185 + 15 * Check(x - square.left, y - square.top, 12)
                      : scene.At(x + pan, y));
    }
  }
  return frame;
}

TestClip::Luma TestClip::NoisyFrame(int t) const {
  Luma frame = CleanFrame(t);
  // The seed differs per frame, so noise doesn't stand still in a static clip.
  AddNoise(5, t + 1, &frame);
  return frame;
}

common::PixelBox TestClip::Square(int t) const {
  // An empty box, so CleanFrame draws the scene alone.
  if (motion_ != kMovingSquare) return {};
  const int32_t left = (width_ - kSquareSize) / 2 + kSquareStep * t;
  const int32_t top = (height_ - kSquareSize) / 2;
  return {left, top, left + kSquareSize, top + kSquareSize};
}

void AddNoise(float levels, int seed, TestClip::Luma* frame) {
  std::mt19937 random(seed);
  std::normal_distribution<float> noise(0.0f, levels);
  for (int32_t y = 0; y < frame->height; ++y) {
    for (int32_t x = 0; x < frame->width; ++x) {
      uint8_t& pixel = frame->At(x, y);
      pixel = ToPixel(pixel + noise(random));
    }
  }
}

double MeanSquaredError(const TestClip::Luma& a, const TestClip::Luma& b,
                        const common::PixelBox& part) {
  // A full HD frame can sum to about 135 billion, too much for 32 bits.
  int64_t sum = 0;
  for (int32_t y = part.top; y < part.bottom; ++y) {
    for (int32_t x = part.left; x < part.right; ++x) {
      const int32_t difference = a.At(x, y) - b.At(x, y);
      sum += difference * difference;
    }
  }
  // `part` must not be empty, or this divides 0 by 0.
  const int64_t pixels =
      int64_t{part.right - part.left} * (part.bottom - part.top);
  return static_cast<double>(sum) / pixels;
}

}  // namespace llv
}  // namespace wireless_android_camera
