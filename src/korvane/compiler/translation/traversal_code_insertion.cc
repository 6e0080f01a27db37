/*
 * Wraps a program in two nested loops, so that one run covers a whole range of positions.
 * Translate finds the first instruction behind an optional preamble and calls WrapInLoop for axis
 * 0, then for axis 1, whose body begins at the mov that the first call returned. RunBefore then
 * ties the preamble to the outer loop. Tests for the first position are rewritten last, because
 * they look up the finished loops.
 */
#include "korvane/compiler/translation/traversal_code_insertion.h"

#include <cstdint>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane::translation {
namespace {

using common::software::LoopBound;

constexpr int kCondition = 1;

// The part starts outside of all blocks, which lets the second WrapInLoop call take the inner mov
// and loop into its own body.
Instruction* CreateLoopPart(Program* program, Opcode opcode) {
  Instruction* const instruction =
      CreateInstruction(program->FirstInstruction(), opcode);
  instruction->set_block_head(nullptr);
  instruction->set_modifiers(InstructionModifiers::Signed16());
  return instruction;
}

// Puts all top-level instructions from the first one on into a loop. Returns
// what sets its counter.
Instruction* WrapInLoop(Instruction* first, int32_t axis, int32_t step) {
  Program* const program = first->program();
  const auto bound = [program, axis](LoopBound which) {
    return common::software::MakeLoopBoundSymbolName(program->name(), which,
                                                     axis);
  };
  // Only the step gets its value here. The start and end symbols are merely referred to.
  program->DefineSymbol(bound(LoopBound::kStep), step);

  Instruction* const start = CreateLoopPart(program, OPCODE_mov);
  start->AddInput(program->GetSymbolOperand(bound(LoopBound::kStart)));
  // An operand of its own, so the value that enters the loop stays distinct from the counter that
  // the loop puts out.
  start->AddOutput(new SimpleOperand(SIMPLE_OPERAND_ScalarPosition, axis));
  Instruction* const loop = CreateLoopPart(program, OPCODE_loop);
  loop->AddInput(start->Output(0));
  loop->AddInput(program->GetSymbolOperand(bound(LoopBound::kEnd)));
  loop->AddInput(program->GetSymbolOperand(bound(LoopBound::kStep)));
  loop->AddOutput(program->GetScalarPositionOperand(axis));
  Instruction* const end = CreateLoopPart(program, OPCODE_endloop);
  end->set_block_head(loop);

  // Instructions in inner blocks keep their head. In the second call this catches the inner mov
  // and loop, while the inner endloop already belongs to its loop.
  for (Instruction* instruction = first; instruction != nullptr;
       instruction = program->NextInstruction(instruction)) {
    if (instruction->block_head() == nullptr) instruction->set_block_head(loop);
  }
  program->AttachInstruction(program->LastInstruction(), end);
  // Both go directly before the same instruction, so the order becomes mov, loop, body.
  program->InsertInstruction(first, start);
  program->InsertInstruction(first, loop);
  program->RenumberInstructions();
  LinkLoop(loop, end);
  return start;
}

// The preamble always runs, and the loops begin behind it.
void RunBefore(Instruction* preamble, Instruction* loops) {
  Instruction* const end = GetBlockHandleTarget(preamble);
  for (Instruction* boundary : {preamble, end}) {
    SetInput(
        boundary, kCondition,
        CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, 1));
  }
  // Data must be brought into the loops where its readers now are. Other outputs only order
  // instructions, and the single edge at the end takes over that task.
  for (Operand* output : end->Outputs()) {
    if (output->IsData()) {
      ImportForAllConsumers(output);
      continue;
    }
    // A copy, since replacing an input changes the list of consumers.
    const std::vector<Instruction*> waiting(output->consumers().begin(),
                                            output->consumers().end());
    for (Instruction* instruction : waiting) {
      ReplaceInput(instruction, output,
                   CreateDependency(OPERAND_DEPENDENCY_Null));
    }
  }
  AddGenericDependency(end, loops);
}

// Compares the position with the start of its loop. For axis 0 from 0 in steps of 16, the result
// is true at 0 and false at 16 and 32. The outputs move along, so readers of the predicate stay as
// they are.
void ReplaceFirstTest(Instruction* test) {
  Program* const program = test->program();
  const auto axis = static_cast<int32_t>(test->ReadConstantInput(0));
  const Instruction* const loop =
      CHECK_NOTNULL(FindTraversalLoop(*program, axis));
  const Emitter s16(test, InstructionModifiers::Signed16());
  ReplaceInstruction(
      test,
      s16.Make(OPCODE_seq,
               {program->GetScalarPositionOperand(axis), GetLoopStart(loop)}),
      /*move_outputs=*/true);
}

}  // namespace

void TraversalCodeInsertion::Translate() {
  program_->SetOption(kOptionTraversalLoops);
  Instruction* const preamble = FindIfOnSymbol(*program_, kPreamble);
  CHECK(preamble == nullptr || preamble == program_->FirstInstruction())
      << "Instructions before preamble block aren't expected/supported";
  // The endloop goes behind the last instruction, so a terminate there would end the program in
  // the first round.
  CHECK_NE(program_->LastInstruction()->Opcode(), OPCODE_terminate)
      << program_->name();
  Instruction* const first =
      preamble == nullptr
          ? program_->FirstInstruction()
          : program_->NextInstruction(GetBlockHandleTarget(preamble));

  const TraversalMethod& step = program_->traversal_method();
  // The x loop comes first, so that its mov lies inside the y loop and sets x back for each row.
  Instruction* const row = WrapInLoop(first, /*axis=*/0, step.block_width);
  Instruction* const image = WrapInLoop(row, /*axis=*/1, step.block_height);
  if (preamble != nullptr) RunBefore(preamble, image);

  Instruction* next;
  for (Instruction* test = program_->FirstInstruction(); test != nullptr;
       test = next) {
    // Fetched first, because the test may be replaced.
    next = program_->NextInstruction(test);
    if (test->Opcode() == OPCODE_is_first_xy) ReplaceFirstTest(test);
  }
}

}  // namespace korvane::translation
