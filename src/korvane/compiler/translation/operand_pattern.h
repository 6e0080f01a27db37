#ifndef KORVANE_COMPILER_TRANSLATION_OPERAND_PATTERN_H_
#define KORVANE_COMPILER_TRANSLATION_OPERAND_PATTERN_H_

#include <cstdint>
#include <functional>
#include <set>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

// Finds expressions in a program by their shape, and replaces each by one
// instruction:
//
//   // abs(a - b), where a and b have 16 bits.
//   const Pattern difference =
//       Result(OPCODE_abs, {Result(OPCODE_sub, {Width(16, Capture(0)),
//                                               Width(16, Capture(1))})});
//   Match match;
//   match.root = instruction->Output(0);
//   if (difference(&match, match.root)) {
//     ReplaceMatchedInstruction(instruction, OPCODE_absd, 16, match);
//   }
//
// Most patterns check one thing, and then ask the next one if there is one.
// Whoever needs another check writes a function.
namespace korvane::translation::pattern {

struct Match {
  // Whether values inside the expression must have no other readers.
  bool is_exclusive = false;
  Operand* root = nullptr;
  // The leaves. Null where no pattern has caught one.
  std::vector<Operand*> captures;
  // What the instructions of the expression wait for.
  std::vector<Operand*> dependencies;
};

// A failed attempt may leave captures behind.
using Pattern = std::function<bool(Match* match, Operand* operand)>;

Pattern Capture(size_t index, Pattern next = nullptr);

// One of these constants.
Pattern Immediate(std::set<int64_t> values, Pattern next = nullptr);

// How many bits the instruction behind the operand computes. What has none,
// such as a constant, counts as 16.
struct WidthOptions {
  // The next pattern gets the input of a mov with more bits, which cuts none.
  bool looks_through_mov = false;
  bool allows_narrower = false;
};
Pattern Width(int32_t width, Pattern next);
Pattern Width(int32_t width, const WidthOptions& options, Pattern next);

// All readers compute at most that many bits.
Pattern ConsumerWidth(int32_t max_width, Pattern next);

// The only result of such an instruction, and one pattern for each input. Two
// inputs may be the other way round if the instruction does not care. If asked,
// the inputs must be signed like the instruction.
Pattern Result(Opcode opcode, std::vector<Pattern> inputs,
               bool checks_signs = false);

// Reads what was captured. Takes over the results and dependencies of the old
// instruction, which goes with all that only it has needed.
Instruction* ReplaceMatchedInstruction(Instruction* old_instruction,
                                       Opcode opcode, int32_t width,
                                       const Match& match);

}  // namespace korvane::translation::pattern

#endif  // KORVANE_COMPILER_TRANSLATION_OPERAND_PATTERN_H_
