/*
 * Cuts 32-bit numbers into bytes, keeping the rest for later calls.
 */
#include "util/random/mt_random.h"

std::unique_ptr<RandomBase> MTRandom::Clone() const {
  return std::make_unique<MTRandom>(*this);
}

uint8_t MTRandom::NextUint8() {
  if (bytes_left_ == 0) {
    byte_buffer_ = NextUint32();
    bytes_left_ = 4;
  }
  const uint8_t byte = byte_buffer_;
  byte_buffer_ >>= 8;
  --bytes_left_;
  return byte;
}

uint16_t MTRandom::NextUint16() {
  // A separate statement, because the operands of | have no fixed order of evaluation.
  const uint16_t high = NextUint8();
  return high << 8 | NextUint8();
}
