// Denoises a video through the finished library, as a phone's camera host does.
// Links none of its units.

#include <dlfcn.h>

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <random>
#include <vector>

#include "gtest/gtest.h"
#include "wireless/android/camera/common/quill_frame.h"
#include "wireless/android/camera/quillrun/lib_quillnode/node_export.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int kWidth = 640;
constexpr int kHeight = 512;
constexpr float kNoiseSigma = 5.0f;

// A function of the library that has the type of ours.
template <typename Function>
Function* Find(Function*, const char* name) {
  static void* const library = dlopen(QUILL_LIBRARY, RTLD_NOW | RTLD_LOCAL);
  void* const function = library == nullptr ? nullptr : dlsym(library, name);
  if (function == nullptr) {
    ADD_FAILURE() << dlerror();
    std::abort();
  }
  return reinterpret_cast<Function*>(function);
}
#define FIND(name) Find(decltype (&name)(), #name)

struct Frame {
  Frame() : pixels(kWidth * kHeight * 3 / 2) {
    record.num_planes = 2;
    for (int i = 0; i < 2; ++i) {
      record.width[i] = kWidth >> i;
      record.height[i] = kHeight >> i;
      record.stride[i] = kWidth;
      record.base_ptr[i] = pixels.data() + i * kWidth * kHeight;
    }
  }

  std::vector<uint8_t> pixels;
  common::QuillFrame record;
};

float CleanPixel(int x, int y) {
  return 100 + 40 * std::sin(x * 0.05f) * std::cos(y * 0.04f);
}

double Error(const Frame& frame) {
  double sum = 0;
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      sum += std::pow(frame.pixels[y * kWidth + x] - CleanPixel(x, y), 2);
    }
  }
  return sum / (kWidth * kHeight);
}

TEST(LlvHostTest, GetsALessNoisyVideo) {
  Node* const node = FIND(QuillNodeCreate)(2);
  ASSERT_NE(node, nullptr);
  std::mt19937 random(1);
  std::normal_distribution<float> noise(0, kNoiseSigma);
  Frame input, output;
  for (int t = 0; t < 6; ++t) {
    for (int y = 0; y < kHeight; ++y) {
      for (int x = 0; x < kWidth; ++x) {
        input.pixels[y * kWidth + x] =
            std::lround(CleanPixel(x, y) + noise(random));
      }
    }
    ASSERT_TRUE(FIND(QuillNodeBindFrame)(node, "frame_in", t, &input.record));
    ASSERT_TRUE(FIND(QuillNodeBindFrame)(node, "frame_out", t, &output.record));
    FIND(QuillNodeHALCallProcessFrame)(node, t);
  }
  EXPECT_LT(Error(output), 0.6 * Error(input));
  FIND(QuillNodeDestroy)(node);
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
