/*
 * Walks the program once from front to back and replaces each result that evaluates to a constant.
 * A replaced result reaches its consumers before the walk does, so whole chains fold in one pass.
 * Two checks can keep an instruction: CanBeConstant() looks at who reads the result,
 * FindSharedRegisters() at who else writes its register.
 */
#include "korvane/compiler/translation/util/constant_folding_pass.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

// An output without consumers passes too, so an unread constant result is removed.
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

using Register = std::pair<RegisterType, int64_t>;

Register RegisterOf(const Operand& operand) {
  return {operand.RegisterType(), operand.Index()};
}

// Registers that more than one block writes: one block's constant isn't always
// what another finds there. Block gates would say so.
std::set<Register> FindSharedRegisters(const Program& program) {
  std::set<Register> shared;
  if (program.has_block_gates()) return shared;
  std::map<Register, const Instruction*> blocks;
  for (const Instruction* instruction : program.instructions()) {
    for (const Operand* output : instruction->Outputs()) {
      if (!output->IsRegister()) continue;
      const Instruction* const block = instruction->block_head();
      // emplace() keeps the entry that is there, so each register stays tied to the first block
      // that writes it. More writes in that same block don't make it shared.
      const auto first = blocks.emplace(RegisterOf(*output), block).first;
      if (first->second != block) shared.insert(first->first);
    }
  }
  return shared;
}

}  // namespace

void FoldConstants(Program* program) {
  CHECK(!program->is_cloned());
  const std::set<Register> shared = FindSharedRegisters(*program);
  Instruction* next;
  for (Instruction* i = program->FirstInstruction(); i != nullptr; i = next) {
    // Must be fetched now, as the end of the loop may remove this instruction.
    next = program->NextInstruction(i);
    const std::optional<int64_t> value = EvaluateConstant(*program, *i);
    if (!value) continue;
    Operand* const output = i->Output(0);
    if (!CanBeConstant(*i, *output)) continue;
    if (output->IsRegister() && shared.count(RegisterOf(*output)) != 0) {
      continue;
    }
    Operand* const constant = CreateConstantFor(*output, *value);
    // Uses must move before the instruction goes, since they refer to its output. If there were
    // none, the new constant has no user either and is deleted.
    ReplaceAllUses(output, constant);
    constant->DeleteIfUnused();
    RemoveInstruction(i);
  }
}

}  // namespace korvane::translation
