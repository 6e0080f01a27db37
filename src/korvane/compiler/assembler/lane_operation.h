#ifndef KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_
#define KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_

#include <algorithm>
#include <initializer_list>
#include <string_view>

// What assembler and disassembler know of operations by their names, which are
// those of IsaEncoding without flags.
namespace korvane::assembler {

enum class Lane { kScalar, kMath, kMemory };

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

}  // namespace korvane::assembler

#endif  // KORVANE_COMPILER_ASSEMBLER_LANE_OPERATION_H_
