#ifndef KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_
#define KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "korvane/compiler/assembler/instruction_word.h"

// What assembler and disassembler know of operations by their names, which are
// those of IsaEncoding without flags.
namespace korvane::assembler {

enum class Lane { kScalar, kMath, kMemory };

const LaneFormat& FormatOf(Lane lane);

inline bool IsOneOf(std::string_view name,
                    std::initializer_list<std::string_view> list) {
  return std::find(list.begin(), list.end(), name) != list.end();
}

// "add" of "add.s.ci"
inline std::string_view WithoutFlags(std::string_view operation) {
  return operation.substr(0, operation.find('.'));
}

// Multiplies and accumulates: narrow ones read three registers, others four.
bool IsMad(std::string_view operation);
bool IsNarrowMad(std::string_view operation);
bool HasWideResult(std::string_view mad);

// Whether the second operation of a pair can read its result.
bool HasDataResult(std::string_view operation);

// Registers and predicates share their codes, so only the operation says which
// ones it means. Inputs are counted as in the text of a program.
bool WritesPredicates(std::string_view operation);
bool ReadsPredicate(std::string_view operation, int32_t input);

// The operands of an operation in the text of a program.
struct OperandCounts {
  int32_t outputs = 1;
  int32_t hidden_inputs = 0;  // In front of the others, without a field.
  int32_t inputs = 2;
  // Places behind them that an operation leaves to the next one of a pair.
  int32_t empty_outputs = 0;
  int32_t empty_inputs = 0;
};

OperandCounts CountOperands(Lane lane, std::string_view operation);

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_
