/*
 * Replaces a share_group and the load before it by one shared load that computes the index of the
 * other lane's word. Translate numbers the instructions first, because Lower compares their order
 * when it passes on dependencies. The original load is not removed here, as others may still read
 * it.
 */
#include "korvane/compiler/machine_specific/lower_share_group.h"

#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {

void LowerShareGroup::Translate() {
  program_->RenumberInstructions();
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_share_group) Lower(instruction);
  });
}

void LowerShareGroup::Lower(Instruction* share_group) const {
  Instruction* const load = share_group->Input(0)->producer();
  CHECK(load != nullptr && load->Opcode() == OPCODE_load)
      << *share_group << " "
      << (load == nullptr ? share_group->Input(0)->ToString()
                          : load->ToString())
      << "Currently share_group is only supported for data loaded from a local "
         "buffer. Ensure there's a .compute_at on the source function in "
         "Halide";
  Operand* const x = share_group->Input(1);
  Operand* const y = share_group->Input(2);
  // The buffer may change between the two. Only a lane that is not known before
  // has to wait.
  const bool is_early = x->IsConstant() && y->IsConstant();
  // With a constant lane, the new load comes right after the old one and nothing can write to the
  // buffer in between.
  Instruction* const before =
      is_early ? program_->NextInstruction(load) : share_group;

  const Emitter s16(before, InstructionModifiers::Signed16());
  Operand* const lane =
      s16(OPCODE_add, {s16(OPCODE_mul, {y, group_width_}), x});
  // The index is word * group size + y * group width + x. For word 3, lane (1, 0) and groups of 8
  // lanes, this is 3 * 8 + 0 + 1 = 25.
  Operand* const index =
      s16(OPCODE_add, {s16(OPCODE_mul, {load->Input(1), group_size_}), lane});
  InstructionModifiers modifiers = load->modifiers();
  modifiers.Add(INSTRUCTION_MODIFIER_shared);
  Instruction* const shared_load =
      Emitter(before, modifiers)
          .EmitInto(nullptr, OPCODE_load, {load->Input(0), index});
  CopyDependencyInputs(load, shared_load, /*filter=*/false);
  for (const Operand* const output : load->Outputs()) {
    if (output->IsData()) continue;
    const std::vector<Instruction*> waiting(output->consumers().begin(),
                                            output->consumers().end());
    for (Instruction* const next : waiting) {
      // A shared load at the place of the share_group comes too late for what stands before it. A
      // dependency there would point backwards.
      if (!is_early &&
          next->sequence_number() < share_group->sequence_number()) {
        continue;
      }
      AddDependencyAtCommonLevel(output->DependencyType(), shared_load, next);
    }
  }
  MoveOutput(share_group, 0, shared_load, -1);
  RemoveInstruction(share_group);
}

}  // namespace korvane::translation
