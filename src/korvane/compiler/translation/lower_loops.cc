/*
 * Replaces the counting of loops and the conditions of ifs by plain instructions in front of each
 * boundary, which decide on skipping and repeating. Translate walks the program once from front to
 * back, so a start is lowered before its end, and LowerEndloop relies on that. Both kinds of
 * boundary go through Lower, which hands outputs and inputs to a new instruction and removes the
 * old one.
 */
#include "korvane/compiler/translation/lower_loops.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

Operand* CreateFalse() {
  return CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, 0);
}

// The result of a new instruction in front of the boundary.
Operand* Compute(Instruction* boundary, Opcode opcode, Emitter::Inputs inputs) {
  return Emitter(boundary)(opcode, inputs);
}

// Tells the boundary behind it where to go on.
Operand* Branch(Instruction* boundary, Operand* condition) {
  return Emitter(boundary).Into(OPERAND_REGISTER_ScalarPredicate,
                                OPCODE_vbranch, {condition});
}

// Takes the place of a boundary. Behind the first two places, all is the same.
Instruction* Lower(Instruction* boundary, Opcode opcode, Operand* first,
                   Operand* condition) {
  Instruction* const lowered =
      Emitter(boundary).Make(opcode, {first, condition});
  MoveOutput(boundary, 0, lowered);
  // Fills the place that the condition has among the inputs, so both lists shift alike: place 1 of
  // the old boundary is place 2 of the new one, and so on.
  lowered->AddOutput(CreateNull());
  while (!boundary->Outputs().empty()) MoveOutput(boundary, 0, lowered);
  for (size_t i = 1; i < boundary->Inputs().size(); ++i) {
    lowered->AddInput(boundary->Inputs()[i]);
  }
  boundary->program()->InsertInstruction(boundary, lowered);
  RemoveInstruction(boundary, /*recursive=*/true);
  return lowered;
}

Bounds GetBounds(const Program& program, Operand* operand) {
  // The start may be a move that LowerLoop has just made, so the bounds come from the value behind
  // it.
  operand = SkipMovesBackward(operand);
  return operand->IsConstant() ? Bounds(static_cast<double>(
                                     operand->Read(program.ConstantContext())))
                               : program.inferred_values().GetBounds(operand);
}

// The loop compares its numbers as its width and sign have them.
bool RunsAtLeastOnce(const Instruction& loop, const Bounds& start,
                     const Bounds& limit) {
  // Bounds outside this range could wrap in the compare, so they prove nothing. A start of 0 to 3
  // and a limit of 4 to 9 give 3 < 4 and true; with a start of 0 to 4 the skip test stays.
  const Bounds range = Bounds::ForBitWidth(loop.width(), loop.is_signed());
  return start.IsWithin(range) && limit.IsWithin(range) &&
         start.max < limit.min;
}

// Returns the new start.
Instruction* LowerStart(Instruction* start, Operand* skip) {
  const Instruction* const end = GetBlockHandleTarget(start);
  const Program* const program = start->program();
  // Collected before Lower removes the old start, as the walk begins there. What lies deeper in a
  // nested block has another head and keeps it.
  std::vector<Instruction*> inside;
  for (Instruction* i = program->NextInstruction(start); i != end;
       i = program->NextInstruction(i)) {
    if (i->block_head() == start) inside.push_back(i);
  }
  inside.push_back(GetBlockHandleTarget(start));
  Instruction* const lowered =
      Lower(start, OPCODE_block_start, CreateNull(), skip);
  for (Instruction* instruction : inside) instruction->set_block_head(lowered);
  return lowered;
}

bool IsReadIn(const Instruction* block, const Operand& value) {
  return std::any_of(value.consumers().begin(), value.consumers().end(),
                     [block](const Instruction* consumer) {
                       return IsSurroundingBlock(block, consumer);
                     });
}

// With a sign, 65533 is -3.
void ConvertLimit(Instruction* boundary) {
  if (!boundary->HasConstantInput(kLoopLimit)) return;
  SetInput(
      boundary, kLoopLimit,
      CreateNumber(base::ExtendBits(boundary->ReadConstantInput(kLoopLimit),
                                    boundary->width(), boundary->is_signed())));
}

void LowerLoop(Instruction* loop) {
  // Comes first, since RunsAtLeastOnce would find 65533 outside the signed 16-bit range.
  ConvertLimit(loop);
  Operand* const origin = loop->Input(kLoopCounter);
  Operand* start = origin;
  const bool is_read_inside = origin->IsRegister() && IsReadIn(loop, *origin);
  // The counter changes while limit and step must not. With 2 as start and step in one register,
  // the first add would turn the step into 4.
  const bool is_bound =
      origin == loop->Input(kLoopLimit) || origin == loop->Input(kLoopStep);
  if (!origin->IsRegister() || is_read_inside || is_bound) {
    // The counter needs a register, like everything that a block carries, and
    // one of its own if others read where it began.
    start = EmitMove(loop, origin, CreateScalarTempOperand());
    SetInput(loop, kLoopCounter, start);
  }
  // The body still reads the old value, so the block has to carry it too. LowerStart hands on the
  // inputs, so this must come before it.
  if (is_read_inside) ImportIntoBlock(loop, origin);
  Operand* const limit = loop->Input(kLoopLimit);
  const Program& program = *loop->program();
  const bool runs_at_least_once = RunsAtLeastOnce(
      *loop, GetBounds(program, start), GetBounds(program, limit));
  // Read now, because LowerStart removes the loop.
  const Bounds counter =
      program.inferred_values().GetBounds(loop->Output(kLoopCounter));
  // Skips if limit <= start, so a loop from 4 to 4 has no round.
  const Instruction* const lowered = LowerStart(
      loop, runs_at_least_once
                ? CreateFalse()
                : Branch(loop, Compute(loop, OPCODE_sle, {limit, start})));
  // Tells how often the block runs. Other blocks have no counter there.
  lowered->program()->inferred_values().SetBounds(lowered->Output(kLoopCounter),
                                                  counter);
}

void LowerEndloop(Instruction* endloop) {
  ConvertLimit(endloop);
  // The end tests the advanced counter. From 0 to 9 by 2, the fifth round has 8, next is 10, and
  // 10 < 9 ends the loop.
  Operand* const next =
      Compute(endloop, OPCODE_add,
              {endloop->Input(kLoopCounter), endloop->Input(kLoopStep)});
  SetInput(endloop, kLoopCounter, next);
  Operand* const repeats =
      Compute(endloop, OPCODE_slt, {next, endloop->Input(kLoopLimit)});
  // Blocks let each value through under one name. Here, one that the block has
  // changed is compared already.
  const Instruction* const start = GetBlockHandleSource(endloop);
  for (const int i : {kLoopLimit, kLoopStep}) {
    // The start is lowered already, so its inputs are one place further on. Where one side has a
    // constant and the other a register, the end takes what the start has.
    Operand* const first = start->Input(i + 1);
    if (first->IsRegister() != endloop->Input(i)->IsRegister()) {
      SetInput(endloop, i, first);
    }
  }
  Lower(endloop, OPCODE_block_end, endloop->Input(0), Branch(endloop, repeats));
}

}  // namespace

void LowerLoops::Translate() {
  Instruction* next = nullptr;
  for (Instruction* instruction = program_->FirstInstruction();
       instruction != nullptr; instruction = next) {
    // Taken first, as lowering removes the instruction. New ones go in front of it and are not
    // visited.
    next = program_->NextInstruction(instruction);
    switch (instruction->Opcode()) {
      case OPCODE_loop:
        LowerLoop(instruction);
        break;
      case OPCODE_endloop:
        LowerEndloop(instruction);
        break;
      case OPCODE_if:
        LowerStart(instruction,
                   Branch(instruction, Compute(instruction, OPCODE_pnot,
                                               {instruction->Input(1)})));
        break;
      case OPCODE_endif:
        // An if runs once at most, so its end never repeats.
        Lower(instruction, OPCODE_block_end, instruction->Input(0),
              Branch(instruction, CreateFalse()));
        break;
      default:
        break;
    }
  }
}

}  // namespace korvane::translation
