#include "korvane/compiler/translation/util/constant_folding_pass.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "base/check.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

bool CanBeConstant(const Instruction& instruction, const Operand& output) {
  const bool has_block_gates = instruction.program()->has_block_gates();
  return std::all_of(output.consumers().begin(), output.consumers().end(),
                     [&](const Instruction* consumer) {
                       if (IsBlockBoundary(consumer) &&
                           !ImportsOnlyAsPlaceholder(consumer, &output)) {
                         return false;
                       }
                       return has_block_gates || consumer->block_head() ==
                                                     instruction.block_head();
                     });
}

// Whether a block may change the register, so that the constant is what it
// holds behind the block otherwise. Block gates would say so.
bool IsChangedInBlock(const Instruction& instruction) {
  const Program& program = *instruction.program();
  const Operand& output = *instruction.Output(0);
  if (program.has_block_gates() || !output.IsRegister()) return false;
  const auto is_same_register = [&output](const Operand* other) {
    return other->IsRegister() &&
           other->RegisterType() == output.RegisterType() &&
           other->Index() == output.Index();
  };
  return std::any_of(
      program.instructions().begin(), program.instructions().end(),
      [&](const Instruction* other) {
        return other->block_head() != instruction.block_head() &&
               std::any_of(other->Outputs().begin(), other->Outputs().end(),
                           is_same_register);
      });
}

}  // namespace

void FoldConstants(Program* program) {
  CHECK(!program->is_cloned());
  Instruction* next;
  for (Instruction* i = program->FirstInstruction(); i != nullptr; i = next) {
    next = program->NextInstruction(i);
    const std::optional<int64_t> value = EvaluateConstant(*program, *i);
    if (!value || !CanBeConstant(*i, *i->Output(0))) continue;
    if (IsChangedInBlock(*i)) continue;
    Operand* const constant = CreateConstantFor(*i->Output(0), *value);
    ReplaceAllUses(i->Output(0), constant);
    constant->DeleteIfUnused();
    RemoveInstruction(i);
  }
}

}  // namespace korvane::translation
