#ifndef LLV_PIPELINES_TEST_UTIL_H_
#define LLV_PIPELINES_TEST_UTIL_H_

#include <HalideBuffer.h>

#include <cstdint>

// Pictures and comparisons for the tests of the pipelines.
namespace llv_pipelines {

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
