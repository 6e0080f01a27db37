/*
 * Moves work whose results are read only through broadcasts into scalar registers over to scalar
 * registers. A backward pass puts such broadcasts on the inputs of that work; a forward pass then
 * gives scalar outputs to what has scalar inputs, and replaces broadcasts that have become
 * needless. The passes share nothing but the program itself, and the second relies on what the
 * first has inserted. A final MoveElimination deals with the moves that this leaves.
 */
#include "korvane/compiler/translation/scalarize.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/move_elimination.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

bool IsScalarBroadcast(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_broadcast &&
         instruction.Output(0)->IsScalar();
}

bool ExchangesLanes(const Instruction& instruction) {
  return HasTrait(instruction.Opcode(), TRAIT_EXCHANGES_LANES) ||
         instruction.Opcode() == OPCODE_makehalo;
}

// Whether each lane computes for itself, and does nothing else.
bool IsPure(const Instruction& instruction) {
  constexpr uint32_t kOthers =
      META_SIDE_EFFECTS | META_MEMORY_ACCESS | META_SCALAR;
  return (instruction.Meta() & kOthers) == 0 && !ExchangesLanes(instruction);
}

template <typename Predicate>
bool AllConsumers(const Instruction& instruction, Predicate predicate) {
  return std::all_of(instruction.Outputs().begin(), instruction.Outputs().end(),
                     [&predicate](const Operand* output) {
                       return std::all_of(output->consumers().begin(),
                                          output->consumers().end(), predicate);
                     });
}

// One reader among the lanes is enough to refuse, as the value is then needed in each lane anyway.
// Without any reader, all_of would hold trivially, hence the check for at least one on output 0.
bool IsWantedAsScalar(const Instruction& instruction) {
  return IsPure(instruction) && !instruction.Outputs().empty() &&
         !instruction.Output(0)->consumers().empty() &&
         AllConsumers(instruction, [](const Instruction* consumer) {
           return IsScalarBroadcast(*consumer);
         });
}

// Blocks want values of the type that they know, and lanes can only exchange
// what each has.
bool CanBecomeScalar(const Instruction& instruction) {
  return IsPure(instruction) &&
         std::all_of(instruction.Inputs().begin(), instruction.Inputs().end(),
                     [](const Operand* input) { return input->IsScalar(); }) &&
         AllConsumers(instruction, [](const Instruction* consumer) {
           // A broadcast into a scalar register is let through even if it exchanges lanes, because
           // ReplaceBroadcast turns it into a mov once its value is scalar.
           return !consumer->IsBlockStart() && !consumer->IsBlockEnd() &&
                  (!ExchangesLanes(*consumer) || IsScalarBroadcast(*consumer));
         });
}

// Whether sheets begin at multiples of the program's steps.
bool IsBlockAligned(const Program& program) {
  if (!program.HasStartAddressAlignment()) return false;
  const StartAddressAlignment alignment = program.GetStartAddressAlignment();
  const TraversalMethod& step = program.traversal_method();
  // With steps of 4x2, an alignment of 16x16 with offsets of 0 passes; an x offset of 2 fails,
  // since 2 % 4 is 2.
  return alignment.x % step.block_width == 0 &&
         alignment.y % step.block_height == 0 &&
         alignment.x_offset % step.block_width == 0 &&
         alignment.y_offset % step.block_height == 0;
}

// Those of the instruction that computes the value, if there is one.
const InstructionModifiers& ModifiersOf(const Operand& value,
                                        const Instruction& reader) {
  return (value.producer() == nullptr ? &reader : value.producer())
      ->modifiers();
}

// Puts a broadcast in front of the instruction for each data input that is not scalar yet, and
// lets the instruction read that. The input's producer thereby loses a lane reader, and may be
// wanted as scalar itself when AskForScalars gets to it.
void BroadcastInputs(Instruction* instruction) {
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    Operand* const input = instruction->Input(i);
    if (input->IsScalar() || !input->IsData()) continue;
    const Emitter emit(instruction, ModifiersOf(*input, *instruction));
    SetInput(instruction, i,
             emit.Into(input->IsPredicate() ? OPERAND_REGISTER_ScalarPredicate
                                            : OPERAND_REGISTER_ScalarTemp,
                       OPCODE_broadcast, {input, 0, 0, 1, 1}));
  }
}

void MakeOutputsScalar(Instruction* instruction) {
  for (int i = 0; i < static_cast<int>(instruction->Outputs().size()); ++i) {
    Operand* const output = instruction->Output(i);
    if (!output->IsRegister() || output->IsScalar()) continue;
    Operand* const scalar =
        CreateOperand(output->IsPredicate() ? OPERAND_REGISTER_ScalarPredicate
                                            : OPERAND_REGISTER_ScalarTemp);
    ReplaceAllUses(output, scalar);
    SetOutput(instruction, i, scalar);
  }
}

// The first lane's position is that of the processor; among the lanes, it is 0.
Operand* PositionOfFirstLane(Program* program, const Operand& position) {
  return position.Index() < 2 ? program->GetScalarPositionOperand(
                                    static_cast<int32_t>(position.Index()))
                              : CreateNumber(0);
}

// A value that is neither scalar nor a position keeps its broadcast: this is where data of the
// lanes enters the scalar part.
void ReplaceBroadcast(Instruction* broadcast) {
  Operand* const value = broadcast->Input(0);
  if (value->IsScalar()) {
    const Emitter emit(broadcast, ModifiersOf(*value, *broadcast));
    ReplaceInstruction(broadcast, emit.Make(OPCODE_mov, {value}),
                       /*move_outputs=*/true);
  } else if (value->IsPosition()) {
    ReplaceAllUses(broadcast->Output(0),
                   PositionOfFirstLane(broadcast->program(), *value));
    RemoveInstruction(broadcast);
  }
}

}  // namespace

void Scalarize::Translate() {
  AskForScalars();
  UseScalars();
  MoveElimination(program_, {/*keeps_type=*/true, /*keeps_register=*/false,
                             /*keeps_modifiers=*/true,
                             /*guards_block_imports=*/true})
      .Translate();
}

// Takes broadcasts from results to what they are computed from.
void Scalarize::AskForScalars() {
  const bool is_block_aligned = IsBlockAligned(*program_);
  // For add t1 <- t0, 1; mul t2 <- t1, 2; broadcast st9 <- t2, the mul gets a broadcast of t1, and
  // then the add, which has no other reader left, gets one of t0. Going backwards, the loop still
  // meets each new broadcast, so that it is checked as well.
  for (Instruction* instruction = program_->LastInstruction();
       instruction != nullptr;
       instruction = program_->PreviousInstruction(instruction)) {
    if (IsWantedAsScalar(*instruction)) BroadcastInputs(instruction);
    if (!IsScalarBroadcast(*instruction)) continue;
    const Operand* const value = instruction->Input(0);
    // What counts is the value at this point: a broadcast of t0 from add t0 <- x, 1 needs the
    // alignment too, although the add ends up reading a scalar position.
    CHECK(is_block_aligned || value->IsScalar() || value->IsPosition())
        << "IpuScalarize requires kernel " << program_->name()
        << "to be aligned to stride "
        << program_->traversal_method().block_width << "x"
        << program_->traversal_method().block_height
        << ". Add appropriate align_bounds().";
  }
}

void Scalarize::UseScalars() {
  Instruction* next;
  for (Instruction* instruction = program_->FirstInstruction();
       instruction != nullptr; instruction = next) {
    // ReplaceBroadcast may remove the instruction, so its successor has to be known before.
    next = program_->NextInstruction(instruction);
    // Outputs made scalar here are the inputs that decide for later instructions, hence the
    // forward walk: in a chain of add, mul and broadcast, the add turns scalar, then the mul, and
    // the broadcast becomes a mov.
    if (CanBecomeScalar(*instruction)) MakeOutputsScalar(instruction);
    if (IsScalarBroadcast(*instruction)) ReplaceBroadcast(instruction);
  }
}

}  // namespace korvane::translation
