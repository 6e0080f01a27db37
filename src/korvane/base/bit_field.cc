/*
 * Packs and unpacks integers whose bounds need not fall on byte borders, and reorders bytes within
 * a word. InsertBits() and ExtractBits() work through byte arrays in steps of eight bits, while
 * SetBits() changes a single word. They share LowBits() for their masks and stop the program when
 * a range check fails.
 */
#include "korvane/base/bit_field.h"

#include "base/check.h"

namespace base {
namespace {

// `width` ones, at most 64.
uint64_t LowBits(int32_t width) {
  // Zero is a case of its own because a shift by all 64 bits is undefined. For 16, the shift by 48
  // leaves 0xffff.
  return width == 0 ? 0 : ~uint64_t{0} >> (64 - width);
}

}  // namespace

void InsertBits(uint8_t* bytes, int32_t offset, int32_t width, uint32_t value) {
  CHECK_GE(offset, 0);
  CHECK_LE(width, 32);
  CHECK(value < 1ull << width) << value << " in " << width << " bits";
  // Mask and value move along together, and the loop ends when no mask is left, so a width of 0
  // touches no byte. Offset 4, width 8 and 0xab give mask 0xff0 and bits 0xab0: the first byte
  // takes 0xb0, the second 0x0a.
  uint64_t mask = LowBits(width) << offset % 8;
  uint64_t bits = uint64_t{value} << offset % 8;
  for (uint8_t* byte = bytes + offset / 8; mask != 0; ++byte) {
    *byte = static_cast<uint8_t>((*byte & ~mask) | bits);
    mask >>= 8;
    bits >>= 8;
  }
}

uint32_t ExtractBits(const uint8_t* bytes, int32_t offset, int32_t width) {
  CHECK_GE(offset, 0);
  CHECK_LE(width, 32);
  const uint8_t* const first = bytes + offset / 8;
  uint64_t bits = 0;
  // Reads from the last byte down, so that the first one ends up lowest. Offset 4 and width 8 need
  // (4 + 8 + 7) / 8 = 2 bytes, and nothing beyond them is read.
  for (int32_t i = (offset % 8 + width + 7) / 8; i-- > 0;) {
    bits = bits << 8 | first[i];
  }
  return static_cast<uint32_t>(bits >> offset % 8 & LowBits(width));
}

void SetBits(uint64_t* word, int32_t offset, int32_t length, int64_t value) {
  CHECK_GE(value, 0);
  // From 63 bits on, each value that is not negative fits, and the shift would overflow.
  CHECK(length >= 63 || value < 1ll << length)
      << value << " in " << length << " bits";
  CHECK_LE(offset + length, 64);
  // An empty field may start at offset 64, where the shifts below would be undefined.
  if (length == 0) return;
  *word = (*word & ~(LowBits(length) << offset)) | static_cast<uint64_t>(value)
                                                       << offset;
}

uint64_t ReverseBytes(uint64_t value, int32_t width) {
  CHECK_EQ(0, width % 8);
  uint64_t reversed = 0;
  for (int32_t bit = 0; bit < width; bit += 8) {
    reversed = reversed << 8 | (value >> bit & 0xff);
  }
  return reversed;
}

uint64_t SwapBytesIn16(uint64_t value, int32_t width) {
  CHECK_EQ(0, width % 16);
  // Without this, bits above the width would come back in the result.
  value &= LowBits(width);
  return (value & 0x00ff00ff00ff00ff) << 8 | (value >> 8 & 0x00ff00ff00ff00ff);
}

}  // namespace base
