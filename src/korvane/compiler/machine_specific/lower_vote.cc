#include "korvane/compiler/machine_specific/lower_vote.h"

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/interfaces/hardware/processor_features.h"

namespace korvane::translation {

void LowerVote::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (IsVote(instruction)) Lower(instruction);
  });
}

void LowerVote::Lower(Instruction* vote) const {
  const Emitter emit(vote, InstructionModifiers::Unsigned16());
  // Somebody says yes unless all say no.
  const bool is_negated = vote->Opcode() == OPCODE_voteor;
  Operand* choice = vote->Input(0);
  if (is_negated) choice = emit(OPCODE_pnot, {choice});
  if (!FeaturesOf(processor_.isa_version).votes_across_groups) {
    choice = VoteInGroups(vote, choice);
  }
  Instruction* last = emit.EmitInto(nullptr, OPCODE_voteand, {choice});
  CopyDependencyInputs(vote, last, /*filter=*/false);
  const auto add_next = [&](Instruction* next) {
    AddDependency(OPERAND_DEPENDENCY_Generic, last, next);
    last = next;
  };
  for (int cycle = 1; cycle < processor_.vote_delay_cycles; ++cycle) {
    add_next(emit.EmitInto(nullptr, OPCODE_snop, {}));
  }
  add_next(emit.EmitInto(
      CreateScalarTempOperand(), OPCODE_srdstat,
      {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, 0)}));
  ReplaceByResult(
      vote, emit(is_negated ? OPCODE_seq : OPCODE_sne, {last->Output(0), 0}));
}

// Such processors only see whether somebody says yes in each group of lanes, so
// that all lanes of a group have to agree before.
Operand* LowerVote::VoteInGroups(Instruction* vote, Operand* choice) const {
  const Emitter emit(vote, InstructionModifiers::Unsigned16());
  Operand* agreed =
      emit.Into(OPERAND_REGISTER_Temp, OPCODE_sel, {choice, 1, 0});
  const auto agree_with = [&](int32_t dx, int32_t dy) {
    Operand* const others =
        emit.Into(OPERAND_REGISTER_Temp, OPCODE_shift, {agreed, dx, dy});
    agreed = emit(OPCODE_and, {agreed, others});
  };
  for (int32_t x = 1; x < processor_.lane_group_width; x *= 2) agree_with(x, 0);
  for (int32_t y = 1; y < processor_.lane_group_height; y *= 2) {
    agree_with(0, y);
  }
  // Only the first lane of each group has seen just its group. The others read
  // its memory.
  Operand* const memory =
      emit.Into(OPERAND_REGISTER_Spill, OPCODE_mmov, {agreed});
  const int64_t all_lanes = (int64_t{1} << processor_.lane_group_size()) - 1;
  Operand* const first = emit.Into(OPERAND_REGISTER_Temp, OPCODE_vlddm,
                                   {0, all_lanes, 0, 1, memory});
  return emit.Into(OPERAND_REGISTER_Predicate, OPCODE_sne, {first, 0});
}

}  // namespace korvane::translation
