#include "korvane/compiler/translation/io_reordering.h"

#include <algorithm>
#include <cstdint>
#include <tuple>
#include <vector>

#include "korvane/compiler/representation/io_instruction.h"

namespace korvane::translation {
namespace {

// Whether the program computes nothing for it.
bool CanComeFirst(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_input &&
         instruction->block_head() == nullptr &&
         std::all_of(
             instruction->Inputs().begin(), instruction->Inputs().end(),
             [](const Operand* input) { return input->producer() == nullptr; });
}

}  // namespace

void ReorderIo(Program* program,
               const common::hardware::StencilProcessorDescription& processor) {
  if (processor.simd_width >= 2 && processor.simd_height >= 2) return;
  const auto place_of = [&processor](const Instruction* input) {
    const bool has_rows =
        !GetIoBufferRecord(input).element.Has(INSTRUCTION_MODIFIER_fp);
    const auto sheet = [&](int coordinate, int32_t lanes) {
      return has_rows
                 ? input->ReadConstantInputOr(coordinate + GRID_OFFSET, 0) /
                       lanes
                 : 0;
    };
    return std::make_tuple(GetIoBufferIndex(input),
                           sheet(GRID_INPUT_Y, processor.simd_height),
                           sheet(GRID_INPUT_X, processor.simd_width));
  };
  std::vector<Instruction*> inputs;
  for (Instruction* instruction : program->instructions()) {
    if (CanComeFirst(instruction)) inputs.push_back(instruction);
  }
  std::stable_sort(inputs.begin(), inputs.end(),
                   [&place_of](const Instruction* a, const Instruction* b) {
                     return place_of(a) < place_of(b);
                   });
  if (inputs.empty()) return;
  Instruction* const first = program->FirstInstruction();
  Instruction* previous = inputs.front();
  if (previous != first) program->MoveInstructionBefore(first, previous);
  for (auto input = inputs.begin() + 1; input != inputs.end(); ++input) {
    program->MoveInstructionAfter(previous, *input);
    previous = *input;
  }
}

}  // namespace korvane::translation
