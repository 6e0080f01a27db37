#ifndef KORVANE_BASE_BIT_FIELD_H_
#define KORVANE_BASE_BIT_FIELD_H_

#include <cstdint>

// Numbers of any width in bytes and words. Bit n of a byte array is bit n % 8
// of byte n / 8. Offsets, widths and values are invariants of the callers.
namespace base {

// At most 32 bits.
void InsertBits(uint8_t* bytes, int32_t offset, int32_t width, uint32_t value);
uint32_t ExtractBits(const uint8_t* bytes, int32_t offset, int32_t width);

void SetBits(uint64_t* word, int32_t offset, int32_t length, int64_t value);

// The lowest `width` bits, which must be whole bytes, with the first byte last.
uint64_t ReverseBytes(uint64_t value, int32_t width);
// The lowest `width` bits, which must be whole pairs of bytes, each swapped.
uint64_t SwapBytesIn16(uint64_t value, int32_t width);

}  // namespace base

#endif  // KORVANE_BASE_BIT_FIELD_H_
