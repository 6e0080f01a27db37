/*
 * Narrows 32-bit integer instructions to 16 bits where the inferred bounds show that nothing is
 * lost. For each instruction IsCandidate() rules out kinds whose width matters in itself, then
 * CanNarrow() holds its operands against the 16-bit range. Outputs that enter or leave a block are
 * followed to their other names there by FitsThroughBlock(). The bounds are only read, so they
 * must be inferred before the pass.
 */
#include "korvane/compiler/translation/bit_width_optimization.h"

#include <algorithm>
#include <iostream>
#include <iterator>
#include <vector>

#include "absl/types/span.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/debug_output.h"

namespace korvane::translation {
namespace {

constexpr int32_t kOldWidth = 32;
constexpr int32_t kNewWidth = 16;

// Fitting values are not enough for some opcodes: clz of 1 is 31 with 32 bits but 15 with 16.
bool IsCandidate(const Instruction& instruction) {
  const Opcode opcode = instruction.Opcode();
  return instruction.width() == kOldWidth &&
         instruction.modifiers().fraction_bits() == 0 &&
         !instruction.IsFloatingPoint() &&
         !HasTrait(opcode, TRAIT_DEPENDS_ON_WIDTH) && opcode != OPCODE_store &&
         opcode != OPCODE_output && opcode != OPCODE_input;
}

bool Fits(const Program& program, const Operand* operand,
          const Bounds& limits) {
  // Handles, nulls and operands without data hold no number that could overflow, so they never
  // stand in the way.
  if (!operand->IsData() ||
      operand->RegisterType() == OPERAND_REGISTER_Handle || IsNull(operand)) {
    return true;
  }
  // A constant counts as a range of one point, its own value.
  const Bounds bounds = operand->IsConstant()
                            ? Bounds(static_cast<double>(
                                  operand->Read(program.ConstantContext())))
                            : program.inferred_values().GetBounds(operand);
  return bounds.IsWithin(limits);
}

// A value keeps its size on the whole way through a block.
bool FitsThroughBlock(const Operand* value, const Instruction* boundary,
                      const Bounds& limits) {
  // The same index names the value on all four sides: into and out of the start, into and out of
  // the end. In a loop, 255 may fit on entry while the value passed back, 255 * 100 * 100,
  // doesn't, so one side alone proves nothing.
  const int index = FindInputIndex(boundary, value);
  const Instruction* const start =
      boundary->IsBlockStart() ? boundary : GetBlockHandleSource(boundary);
  const Instruction* const end = GetBlockHandleTarget(start);
  const Operand* const names[] = {start->Input(index), start->Output(index),
                                  end->Input(index), end->Output(index)};
  return std::all_of(std::begin(names), std::end(names),
                     [&](const Operand* name) {
                       return Fits(*boundary->program(), name, limits);
                     });
}

// What the instruction itself uses, without values that only pass through its
// block.
absl::Span<Operand* const> OwnOperands(const Instruction& instruction,
                                       const std::vector<Operand*>& operands) {
  const absl::Span<Operand* const> all = operands;
  return IsBlockBoundary(&instruction)
             ? all.subspan(
                   0, static_cast<size_t>(GetBlockImportIndex(&instruction)))
             : all;
}

bool CanNarrow(const Instruction& instruction) {
  // The range hangs on how the instruction reads its operands: -32768 to 32767 with a sign, else 0
  // to 65535. So 255 * 257 = 65535 fits an unsigned mul, but not an abs, which would take those 16
  // bits for -1.
  const Bounds limits = Bounds::ForBitWidth(kNewWidth, ReadsSign(instruction));
  const auto fits = [&](const Operand* operand) {
    return Fits(*instruction.program(), operand, limits);
  };
  const auto inputs = OwnOperands(instruction, instruction.Inputs());
  const auto outputs = OwnOperands(instruction, instruction.Outputs());
  return std::all_of(inputs.begin(), inputs.end(), fits) &&
         std::all_of(
             outputs.begin(), outputs.end(), [&](const Operand* output) {
               // A block boundary passes the value on at the width it gets here, so the limits of
               // this instruction apply to all its names in the block.
               return fits(output) &&
                      std::all_of(output->consumers().begin(),
                                  output->consumers().end(),
                                  [&](const Instruction* consumer) {
                                    return !IsBlockBoundary(consumer) ||
                                           FitsThroughBlock(output, consumer,
                                                            limits);
                                  });
             });
}

}  // namespace

void BitWidthOptimization::Translate() {
  for (Instruction* instruction : program_->instructions()) {
    if (!IsCandidate(*instruction) || !CanNarrow(*instruction)) continue;
    if (ShowsDebugOutput()) {
      std::cout << "Reducing bitwidth: " << *instruction << "\n";
    }
    SetWidth(instruction, kNewWidth);
  }
}

}  // namespace korvane::translation
