#ifndef LLV_PIPELINES_TEST_UTIL_H_
#define LLV_PIPELINES_TEST_UTIL_H_

#include <HalideBuffer.h>

#include <cstdint>

#include "gtest/gtest.h"

// Pictures and comparisons for the tests of the pipelines.
namespace llv_pipelines {

struct Region {
  int x, y, width, height;
};

// An image whose pixels all are `kUnwritten`: with two dimensions, or with
// interleaved channels.
constexpr int kUnwritten = 77;
template <typename T>
Halide::Runtime::Buffer<T> MakeImage(const Region& region, int channels = 0) {
  using Halide::Runtime::Buffer;
  Buffer<T> image = channels == 0 ? Buffer<T>(region.width, region.height)
                                  : Buffer<T>::make_interleaved(
                                        region.width, region.height, channels);
  image.translate(0, region.x);
  image.translate(1, region.y);
  image.fill(kUnwritten);
  return image;
}

// Calls `check` while pipelines use one thread, and eight.
template <typename Function>
void ForEachThreadCount(const Function& check) {
  for (const int threads : {1, 8}) {
    SCOPED_TRACE(testing::Message() << threads << " threads");
    // Threads that exist already would work on.
    halide_shutdown_thread_pool();
    const int previous = halide_set_num_threads(threads);
    check();
    halide_set_num_threads(previous);
  }
}

// Pixel of a picture without end or pattern, the same in every run.
uint8_t NoisePixel(int x, int y, int channel);

// Continues a CRC-32, which starts with 0.
uint32_t Crc32(uint32_t crc, const void* bytes, int count);

// CRC-32 of the elements' bytes; dimension 0 varies fastest, whatever the
// strides.
template <typename T>
uint32_t Checksum(const Halide::Runtime::Buffer<T>& image) {
  uint32_t crc = 0;
  image.for_each_element([&](const int* position) {
    const T value = image(position);
    crc = Crc32(crc, &value, sizeof(value));
  });
  return crc;
}

}  // namespace llv_pipelines

#endif  // LLV_PIPELINES_TEST_UTIL_H_
