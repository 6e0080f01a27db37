/*
 * Splits operations with more than two plain inputs into chains of two-input ones. CrackMegaOps
 * walks the program and hands each match to Crack, which sorts the inputs into values and
 * constants, folds the constants into one through JoinConstants, emits a step for each further
 * value and lets the last step replace the operation. The folded constant goes last; if the
 * operation saturates, constants stay where they are among the values.
 */
#include "korvane/compiler/translation/mega_operations.h"

#include <algorithm>
#include <iostream>
#include <optional>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Where two inputs are the rule, a third one that is no predicate makes the
// difference. Wide instructions have four.
bool IsMegaOperation(const Instruction& instruction) {
  constexpr uint32_t kReorderable = META_COMMUTATIVE | META_ASSOCIATIVE;
  const std::vector<Operand*>& inputs = instruction.Inputs();
  return (instruction.Meta() & kReorderable) == kReorderable &&
         (instruction.Meta() & META_WIDE) == 0 &&
         std::count_if(inputs.begin(), inputs.end(), [](const Operand* input) {
           return input->IsData() && !input->IsPredicate();
         }) > 2;
}

// Folds by building the operation with just these two inputs and evaluating it, so that each
// opcode keeps its own meaning: 3 and 4 give 7 for add, but 4 for max. The step serves only for
// this and is deleted once its value is known.
Operand* JoinConstants(Instruction* operation, Operand* a, Operand* b) {
  Instruction* const step =
      Emitter(operation).Make(operation->Opcode(), {a, b});
  step->AddOutput(CreateTempOperand());
  const std::optional<int64_t> value =
      EvaluateConstant(*operation->program(), *step);
  CHECK(value.has_value()) << *step;
  delete step;
  return CreateNumber(*value);
}

void Crack(Instruction* operation) {
  const bool prints = ShowsDebugOutput();
  if (prints) {
    std::cout << "Fusing constant inputs to mega op: " << *operation << "\n";
  }
  // Where each sum stops at a limit, their order matters.
  const bool is_ordered = operation->HasModifier(INSTRUCTION_MODIFIER_sat);
  std::vector<Operand*> values, constants;
  for (Operand* input : operation->Inputs()) {
    if (input->IsData()) {
      (input->IsConstant() && !is_ordered ? constants : values)
          .push_back(input);
    }
  }
  // Works from the back: 1, 2, 3 becomes 1, 5 and then 6.
  while (constants.size() > 1) {
    Operand* const last = constants.back();
    constants.pop_back();
    constants.back() = JoinConstants(operation, constants.back(), last);
  }
  values.insert(values.end(), constants.begin(), constants.end());
  if (prints) {
    std::cout << "After fusing constant inputs: " << operation->Mnemonic();
    for (const Operand* value : values) std::cout << " " << *value;
    std::cout << "\n";
  }

  Operand* sum = values.front();
  // Stops before the last value, which belongs to the instruction that writes the original output.
  // With t1, t2, 7 one step is emitted here.
  for (size_t i = 1; i + 1 < values.size(); ++i) {
    sum = Emitter(operation).Into(operation->Output(0)->RegisterType(),
                                  operation->Opcode(), {sum, values[i]});
  }
  // Happens when all inputs were constants and have been folded into one.
  if (values.size() == 1) {
    ReplaceBy(operation, OPCODE_mov, {sum});
  } else {
    ReplaceBy(operation, operation->Opcode(), {sum, values.back()});
  }
}

}  // namespace

void CrackMegaOps(Program* program) {
  Instruction* next;
  for (Instruction* operation = program->FirstInstruction();
       operation != nullptr; operation = next) {
    // Taken first, since Crack replaces the operation.
    next = program->NextInstruction(operation);
    if (IsMegaOperation(*operation)) Crack(operation);
  }
}

}  // namespace korvane::translation
