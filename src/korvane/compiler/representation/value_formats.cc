#include "korvane/compiler/representation/value_formats.h"

#include <algorithm>

#include "korvane/compiler/representation/block_util.h"

namespace korvane {
namespace {

// Places, distances and what loops count with.
constexpr int32_t kPlaceBits = 16;
constexpr int32_t kAllBits = 64;
constexpr int32_t kRegisterBits = 16;

int32_t BitsReadByBlock(const Instruction& boundary, int input) {
  if (input < GetBlockImportIndex(&boundary)) {
    return std::max(boundary.width(), kPlaceBits);
  }
  return IsImportUnnamed(&boundary, input) ? 0 : kAllBits;
}

// Whether it says where in memory the instruction finds or leaves a value.
bool IsPlace(const Instruction& access, int input) {
  return access.IsStore() ? input != access.GetNumDataInputs() - 1
                          : access.IsLoad();
}

int32_t BitsRead(const Instruction& reader, int input) {
  if (IsBlockBoundary(&reader)) return BitsReadByBlock(reader, input);
  const int32_t width = reader.width();
  switch (reader.Opcode()) {
    case OPCODE_pack:
      return width / 2;
    case OPCODE_unpack:
      return 2 * width;
    case OPCODE_f2i:
    case OPCODE_i2f: {
      const int64_t bits = reader.GetNumDataInputs() > 1
                               ? reader.ReadConstantInputOr(1, 0)
                               : 0;  // Its own width.
      // Registers have 16 bits at least, and floats are made of all of them.
      return std::max(bits != 0 ? static_cast<int32_t>(bits) : width,
                      kRegisterBits);
    }
    case OPCODE_broadcast:
    case OPCODE_share_group:
    case OPCODE_shift:
      return input == 0 ? width : kPlaceBits;
    default:
      break;
  }
  // Sheets may come several at a time.
  if (reader.IsLineBufferAccess()) return std::max(width, kPlaceBits);
  return IsPlace(reader, input) ? kPlaceBits : width;
}

}  // namespace

int32_t BitsRead(const Instruction& reader, const Operand* value) {
  int32_t bits = 0;
  for (int i = 0; i < static_cast<int>(reader.Inputs().size()); ++i) {
    if (reader.Input(i) == value) bits = std::max(bits, BitsRead(reader, i));
  }
  return bits;
}

int32_t BitsRead(const Operand* value) {
  int32_t bits = 0;
  for (const Instruction* reader : value->consumers()) {
    bits = std::max(bits, BitsRead(*reader, value));
  }
  return bits;
}

bool ReadsSign(const Instruction& reader) {
  switch (reader.Opcode()) {
    case OPCODE_abs:
    case OPCODE_absadd:
    case OPCODE_absaddw:
    case OPCODE_absw:
    case OPCODE_dabs:
      return true;
    default:
      return reader.is_signed();
  }
}

bool ReadsFloat(const Instruction& reader, int input) {
  switch (reader.Opcode()) {
    case OPCODE_f2i:
      return input == 0;  // Behind it may stand how many bits that has.
    case OPCODE_i2f:
      return false;
    case OPCODE_sel:
      return reader.IsFloatingPoint() && input > 0;
    default:
      return reader.IsFloatingPoint() && !IsPlace(reader, input);
  }
}

bool WritesFloat(const Instruction& writer) {
  const bool compares = (writer.Meta() & META_FLOATING_POINT) != 0 &&
                        HasTrait(writer.Opcode(), TRAIT_GIVES_PREDICATES);
  return writer.IsFloatingPoint() && !compares;
}

}  // namespace korvane
