/*
 * Makes repeatable noise by hashing coordinates, and checksums bytes with zlib.
 */
#include "llv_pipelines/test_util.h"

#include <zlib.h>

namespace llv_pipelines {

uint8_t NoisePixel(int x, int y, int channel) {
  // Unsigned arithmetic wraps around, so negative coordinates work too.
  const uint32_t v = 73856093u * x + 19349663u * y + 83492791u * channel;
  return ((v ^ v >> 15) * 0x85ebca6bu) >> 24;
}

uint32_t Crc32(uint32_t crc, const void* bytes, int count) {
  return crc32(crc, static_cast<const Bytef*>(bytes), count);
}

}  // namespace llv_pipelines
