#ifndef KORVANE_COMPILER_ASSEMBLER_INSTRUCTION_WORD_H_
#define KORVANE_COMPILER_ASSEMBLER_INSTRUCTION_WORD_H_

#include <array>
#include <cstdint>

namespace korvane::assembler {

// Bits of an instruction word. They are counted from the most significant bit
// of the first byte.
struct BitField {
  int32_t offset;
  int32_t width;
};

// What one of the processor's units does in a word: its mode, its operations,
// the registers that they write and then those that they read.
struct LaneFormat {
  static constexpr int32_t kRegisterWidth = 4;

  constexpr int32_t end() const { return Input(num_inputs).offset; }
  constexpr BitField Mode() const { return {offset, mode_width}; }
  constexpr BitField Opcode(int32_t index) const {
    return {offset + mode_width + index * opcode_width, opcode_width};
  }
  constexpr BitField Output(int32_t index) const {
    return {Opcode(num_opcodes).offset + index * kRegisterWidth,
            kRegisterWidth};
  }
  constexpr BitField Input(int32_t index) const {
    return Output(num_outputs + index);
  }

  int32_t offset;
  int32_t mode_width;
  int32_t num_opcodes;
  int32_t opcode_width;
  int32_t num_outputs;
  int32_t num_inputs;
};

// The word begins with 9 zeros.
inline constexpr LaneFormat kScalarLane = {9, 3, 2, 6, 2, 5};
inline constexpr LaneFormat kMathLane = {kScalarLane.end(), 2, 2, 6, 2, 4};
inline constexpr LaneFormat kMemoryLane = {kMathLane.end(), 0, 1, 4, 1, 1};

enum class Lane { kScalar, kMath, kMemory };

constexpr const LaneFormat& FormatOf(Lane lane) {
  if (lane == Lane::kScalar) return kScalarLane;
  return lane == Lane::kMath ? kMathLane : kMemoryLane;
}

// The number that all lanes can use, and one for addresses.
inline constexpr BitField kImmediate = {kMemoryLane.end(), 16};
inline constexpr BitField kMemoryImmediate = {118, 10};

// Addresses of the scalar unit lie over other fields of its lane, the upper
// bits first.
inline constexpr BitField kScalarMemoryImmediate[] = {{16, 8}, {44, 4}};
inline constexpr int32_t kScalarMemoryImmediateWidth = 12;

// The register of the scalar lane that all lanes can read.
inline constexpr int32_t kBroadcastInput = 4;

// The register of the math lane that the memory lane can borrow: it has room
// for one only. Of a fused pair, this one is the first operation's result.
inline constexpr int32_t kBorrowedInput = 2;

// What a stencil processor runs in one cycle.
class InstructionWord {
 public:
  static constexpr int32_t kBytes = 16;
  static constexpr int32_t kBits = 8 * kBytes;

  InstructionWord() = default;
  // These may be in reversed order.
  InstructionWord(const uint8_t* bytes, bool reverse_bytes);
  void CopyTo(uint8_t* bytes, bool reverse_bytes) const;

  uint32_t Get(const BitField& field) const;
  // Drops the bits of the value that don't fit.
  void Set(const BitField& field, uint32_t value);

 private:
  std::array<uint8_t, kBytes> bytes_ = {};
};

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_INSTRUCTION_WORD_H_
