/*
 * Brings a program into the form that later passes work on. Predicates used as numbers and numbers
 * used as conditions are made explicit first, and registers that cross block borders get a first
 * value; then blocks get their gates, and loops, constants and dead code are dealt with. The steps
 * share nothing but the program and the debug setting, and each relies on the form the earlier
 * ones leave. Bounds and buffers are found at the end, from the code that remains.
 */
#include "korvane/compiler/translation/program_preparation.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/dead_code_elimination.h"
#include "korvane/compiler/translation/mega_operations.h"
#include "korvane/compiler/translation/mirrored_blocks.h"
#include "korvane/compiler/translation/traversal_code_insertion.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/buffer_discovery.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_counters.h"
#include "korvane/compiler/translation/util/offset_signs.h"
#include "korvane/compiler/translation/util/preload_selection.h"
#include "korvane/compiler/translation/util/shared_elements.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

void PrintProgress(const char* step, const Program& program) {
  if (!ShowsDebugOutput()) return;
  std::printf("After %s (%zu):\n%s\n", step, program.instructions().size(),
              program.ToString().c_str());
}

// Whoever computes with a predicate, stores it, or counts rounds or finds
// places with it gets 1 or 0. To passes, a known one has all bits.
void CountWithPredicates(Program* program) {
  // A copy, so that instructions added by the helpers don't disturb the walk and aren't visited
  // themselves.
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* instruction : instructions) {
    if (instruction->IsArithmetic() && !instruction->Outputs().empty()) {
      ComputeWithPredicates(instruction);
      continue;
    }
    // Stays 0 for other instructions, whose predicates are left as they are.
    int end = 0;
    if (instruction->Opcode() == OPCODE_loop) {
      // Stops before the block's imports: a predicate that is just brought into the loop stays a
      // predicate.
      end = std::min(instruction->GetNumDataInputs(),
                     GetBlockImportIndex(instruction));
    } else if (instruction->IsLoad() || instruction->IsStore() ||
               instruction->Opcode() == OPCODE_i2f) {
      end = instruction->GetNumDataInputs();
    }
    for (int i = 0; i < end; ++i) {
      if (instruction->Input(i)->IsPredicate()) {
        UsePredicateAsNumber(instruction, i);
      }
    }
  }
}

// Whoever tries a block may have a number as its condition.
void FixConditions(Program* program) {
  constexpr int kCondition = 1;
  for (Instruction* start : program->instructions()) {
    if (start->Opcode() != OPCODE_if ||
        start->Input(kCondition)->ConstantType() != OPERAND_CONSTANT_Constant) {
      continue;
    }
    // A condition of 2 becomes the true predicate, and 0 the false one. Conditions that aren't
    // constants stay as they are.
    SetInput(start, kCondition,
             program->GetScalarPredicateConstantOperand(
                 start->ReadConstantInput(kCondition) != 0));
  }
}

// The registers that hold nothing yet, or only inside a block, when others read
// them, each with its first writer from this instruction on: what one if or
// another sets, or a loop for its next round.
std::map<std::string, const Instruction*> FindRegistersOfBlocks(
    const Program& program, const Instruction* first) {
  // Needs a walk of its own, since a loop may read a register above the place that writes it.
  // emplace() keeps the first writer when others follow.
  std::map<std::string, const Instruction*> writers;
  for (const Instruction* instruction = first; instruction != nullptr;
       instruction = program.NextInstruction(instruction)) {
    for (const Operand* output : instruction->Outputs()) {
      if (IsVariable(*output)) writers.emplace(output->ToString(), instruction);
    }
  }
  std::map<std::string, const Instruction*> found;
  // Each set has the registers that surely hold something at this point of its block. A block
  // starts with a copy of the set around it, and its additions go away with it: a register set
  // just inside an if is missing again behind it.
  std::vector<std::set<std::string>> scopes(1);  // The innermost last.
  for (const Instruction* instruction = first; instruction != nullptr;
       instruction = program.NextInstruction(instruction)) {
    // Inputs are looked at before outputs are added, so in "add r <- r, 1" a first writer also
    // counts as a reader of a register that holds nothing yet.
    for (const Operand* input : instruction->Inputs()) {
      if (!IsVariable(*input)) continue;
      const auto writer = writers.find(input->ToString());
      if (writer != writers.end() && scopes.back().count(writer->first) == 0) {
        found.insert(*writer);
      }
    }
    // Both come before the outputs are added: those of a block's start belong to the block, those
    // of its end to the code around it.
    if (instruction->IsBlockStart()) scopes.push_back(scopes.back());
    if (instruction->IsBlockEnd()) scopes.pop_back();
    for (const Operand* output : instruction->Outputs()) {
      if (IsVariable(*output)) scopes.back().insert(output->ToString());
    }
  }
  return found;
}

// Blocks keep new registers to themselves. Those that are read behind them, or
// in the next round, begin as 0. A preamble stays in front of all, and keeps
// its own.
void ShareRegistersOfBlocks(Program* program) {
  const Instruction* const preamble = FindIfOnSymbol(*program, kPreamble);
  // The zeros go in front of this instruction, outside the blocks behind the preamble. Registers
  // that the preamble alone writes are not looked for.
  Instruction* const first =
      preamble == nullptr ? program->FirstInstruction()
                          : program->NextInstructionAtSameLevel(preamble);
  for (const auto& [name, writer] : FindRegistersOfBlocks(*program, first)) {
    // The map gives just the register's text, so the writer's outputs are searched for the
    // operand, which tells its type and index.
    for (const Operand* output : writer->Outputs()) {
      if (output->ToString() != name) continue;
      // The zero has to be of the register's kind: a number, a scalar predicate or a predicate for
      // the lanes.
      Operand* const zero =
          !output->IsPredicate() ? program->GetConstantOperand(0)
          : output->IsScalar()   ? program->GetScalarPredicateConstantOperand(0)
                                 : program->GetPredicateConstantOperand(0);
      // The first writer's width decides: one of 32 bits gets a 32-bit zero, one of 16 or fewer a
      // 16-bit zero.
      const Emitter emit(first, writer->width() > 16
                                    ? InstructionModifiers::Signed32()
                                    : InstructionModifiers::Signed16());
      emit.EmitInto(CreateOperand(output->RegisterType(), output->Index()),
                    OPCODE_mov, {zero});
      break;
    }
  }
}

int64_t CountLoops(const Program& program) {
  return std::count_if(
      program.instructions().begin(), program.instructions().end(),
      [](const Instruction* i) { return i->Opcode() == OPCODE_loop; });
}

// Without a loop that never runs, more is known: maybe that others don't, too.
void RemoveDeadCode(Program* program) {
  int64_t loops = CountLoops(*program);
  DeadCodeElimination(program).Translate();
  // Goes on as long as a round has removed a loop. With 3 loops, of which the first round removes
  // one and the second none, the counts are 3, 2, 2, and it ends. The number falls each time, so
  // the rounds can't go on forever.
  while (CountLoops(*program) < loops) {
    loops = CountLoops(*program);
    FoldConstants(program);
    DeadCodeElimination(program).Translate();
  }
}

}  // namespace

void PrepareVisaProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  // Comes before the first PrintProgress(), which asks for this setting.
  SetDebugOutput(options.show_debug_output);
  AlignToMirroredBlocks(processor, program);
  FitStepsToSharedElements(processor, program);
  CountWithPredicates(program);
  ProcessLoops(program);
  FixConditions(program);
  // Has to come before the gates go in, since it writes its zeros in front of the blocks without
  // importing them anywhere.
  ShareRegistersOfBlocks(program);
  PrintProgress("loop processing", *program);
  BlockGateInsertion(program).Translate();
  PrintProgress("block gate insertion", *program);
  FitLoopCounters(program);
  SignOffsets(program);
  // Loops may now count from numbers below 0.
  program->inferred_values().ClearBounds();
  // Done a second time because signing the offsets may have changed where the counters start, and
  // with bounds cleared so that old ranges don't decide.
  FitLoopCounters(program);
  AddConversionWidths(program);
  CrackMegaOps(program);
  // Constants are folded before dead code is sought, so that conditions and loop limits that have
  // become known can count there.
  FoldConstants(program);
  PrintProgress("constant folding", *program);
  RemoveDeadCode(program);
  PrintProgress("dead code removal", *program);
  // Comes last, because bounds and buffers found earlier could still include accesses that the
  // steps above remove or change.
  ReanalyzeProgram(program, processor, options);
}

void ReanalyzeProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options) {
  // Bounds come first, as preparation has cleared the earlier ones before buffers are sought.
  InferBounds(program);
  FindIoBuffers(program, processor, options);
}

void PreparePisaProgram(Program* program, const TranslatorOptions& options) {
  // Doesn't set the debug output itself, so the progress below is printed according to the setting
  // made before.
  SelectPreloadBuffers(program, options);
  PrintProgress("buffer preload selection", *program);
}

}  // namespace korvane::translation
