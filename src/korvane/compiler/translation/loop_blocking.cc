#include "korvane/compiler/translation/loop_blocking.h"

#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

// What the outer loop carries from round to round goes through the inner one.
void CarryThroughInnerLoop(Instruction* outer, Instruction* inner) {
  Instruction* const outer_end = GetBlockHandleTarget(outer);
  Instruction* const inner_end = GetBlockHandleTarget(inner);
  for (int i = GetBlockImportIndex(outer); i < outer->GetNumDataInputs(); ++i) {
    if (!outer->Output(i)->IsRegister()) continue;
    Operand* const before = CreateOperandLike(outer->Output(i));
    Operand* const behind = CreateOperandLike(before);
    AddBlockImportExport(inner, before, outer->ReplaceOutputAt(i, before));
    AddBlockImportExport(inner_end, outer_end->Input(i), behind);
    outer_end->ReplaceInputAt(i, behind);
  }
}

}  // namespace

bool LoopBlocking::CanBlockLoop(const Instruction* loop, int32_t block_size) {
  return HasConstantLoopBounds(loop) &&
         CountRounds(GetConstantLoopBounds(loop)) % block_size == 0;
}

void LoopBlocking::Translate() {
  CHECK(CanBlockLoop(loop_, block_size_)) << *loop_;
  Instruction* const end = GetBlockHandleTarget(loop_);
  Operand* const step = loop_->Input(kLoopStep);
  Operand* const block_length = program_->GetConstantOperand(
      int64_t{GetConstantLoopBounds(loop_).step} * block_size_);
  Instruction* const inner = CreateLoop(program_->NextInstruction(loop_),
                                        program_->GetConstantOperand(0),
                                        block_length, step, loop_->modifiers());
  Instruction* const inner_end = GetBlockHandleTarget(inner);
  program_->MoveInstructionBefore(end, inner_end);
  std::vector<Instruction*> body;
  for (Instruction* i = program_->NextInstruction(inner); i != inner_end;
       i = program_->NextInstruction(i)) {
    if (i->block_head() == loop_) i->set_block_head(inner);
    body.push_back(i);
  }
  CarryThroughInnerLoop(loop_, inner);

  Operand* const outer_counter = CreateScalarTempOperand();
  body.push_back(
      Emitter(program_->NextInstruction(inner), loop_->modifiers())
          .EmitInto(loop_->ReplaceOutputAt(kLoopCounter, outer_counter),
                    OPCODE_add, {outer_counter, inner->Output(kLoopCounter)}));
  SetInput(end, kLoopCounter, outer_counter);
  SetInput(loop_, kLoopStep, block_length);
  SetInput(end, kLoopStep, block_length);

  for (const Instruction* instruction : body) {
    for (Operand* input : std::vector<Operand*>(instruction->Inputs())) {
      ImportForConsumer(input, instruction);
    }
  }
}

}  // namespace korvane::translation
