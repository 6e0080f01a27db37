#include "korvane/compiler/assembler/instruction_word.h"

#include <algorithm>

#include "base/check.h"

namespace korvane::assembler {
namespace {

static_assert(kMathLane.offset == 52 && kMemoryLane.offset == 90);
static_assert(kImmediate.offset + kImmediate.width == kMemoryImmediate.offset);
static_assert(kMemoryImmediate.offset + kMemoryImmediate.width ==
              InstructionWord::kBits);

void CheckField(const BitField& field) {
  CHECK(field.offset >= 0 && field.width >= 0 && field.width <= 32 &&
        field.offset + field.width <= InstructionWord::kBits)
      << field.offset << ":" << field.width;
}

}  // namespace

InstructionWord::InstructionWord(const uint8_t* bytes, bool reverse_bytes) {
  std::copy_n(bytes, kBytes, bytes_.begin());
  if (reverse_bytes) std::reverse(bytes_.begin(), bytes_.end());
}

void InstructionWord::CopyTo(uint8_t* bytes, bool reverse_bytes) const {
  if (reverse_bytes) {
    std::copy(bytes_.rbegin(), bytes_.rend(), bytes);
  } else {
    std::copy(bytes_.begin(), bytes_.end(), bytes);
  }
}

uint32_t InstructionWord::Get(const BitField& field) const {
  CheckField(field);
  uint32_t value = 0;
  for (int32_t i = field.offset; i < field.offset + field.width; ++i) {
    const uint32_t byte = bytes_[static_cast<size_t>(i / 8)];
    value = value << 1 | (byte >> (7 - i % 8) & 1);
  }
  return value;
}

void InstructionWord::Set(const BitField& field, uint32_t value) {
  CheckField(field);
  for (int32_t i = field.offset + field.width - 1; i >= field.offset; --i) {
    uint8_t& byte = bytes_[static_cast<size_t>(i / 8)];
    const uint32_t mask = 1u << (7 - i % 8);
    byte = static_cast<uint8_t>((value & 1) != 0 ? byte | mask : byte & ~mask);
    value >>= 1;
  }
}

}  // namespace korvane::assembler
