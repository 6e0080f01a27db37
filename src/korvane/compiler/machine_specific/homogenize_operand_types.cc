/*
 * Makes the operands of arithmetic instructions fit, for those that have inputs and outputs. Bit
 * logic with a predicate as its result takes its own path and is replaced as a whole by
 * ComputePredicate. For the others, ConvertInputs sees to conditions and scalars first, and
 * ConvertResult then puts a sel behind a comparison whose result is a number. UseAsPredicate
 * serves both paths.
 */
#include "korvane/compiler/machine_specific/homogenize_operand_types.h"

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// --- Inputs

void UseAsPredicate(Instruction* instruction, int input) {
  const bool is_scalar = instruction->IsScalar();
  Operand* const value = instruction->Input(input);
  if (value->IsPredicate()) {
    if (value->IsScalar() && !is_scalar) {
      SetInput(instruction, input,
               BroadcastScalarPredicate(instruction, value));
    }
  } else if (value->IsConstant()) {
    // Any number but 0 is true, so 6 becomes 1.
    SetInput(instruction, input,
             CreateConstantOperand(
                 is_scalar ? OPERAND_CONSTANT_ScalarPredicateConstant
                           : OPERAND_CONSTANT_PredicateConstant,
                 !instruction->IsConstantInt(input, 0)));
  } else {
    const Emitter emit(instruction, InstructionModifiers::Unsigned16());
    // Compares with 0 rather than take the lowest bit, so 2 is true as well.
    SetInput(instruction, input,
             emit.EmitInto(CreatePredicate(is_scalar), OPCODE_sne, {value, 0})
                 ->Output(0));
  }
}

void ConvertInputs(Instruction* instruction) {
  const int conditions = CountConditions(*instruction);
  // Conditions are the first inputs, from 0 to conditions - 1.
  for (int i = 0; i < conditions; ++i) UseAsPredicate(instruction, i);
  ComputeWithPredicates(instruction);
  // Input 1 is what a sel gives where its condition holds. In a sel for all lanes it can't stay a
  // scalar, as the input after it can.
  if (instruction->Opcode() == OPCODE_sel && !instruction->IsScalar() &&
      instruction->Input(1)->IsScalar()) {
    CopyInputToRegister(instruction, 1);
  }
}

// --- Results

// Logic with bits becomes logic with predicates. The new instructions are of
// the kinds that take them.
void ComputePredicate(Instruction* instruction) {
  for (int i = 0; i < instruction->GetNumDataInputs(); ++i) {
    UseAsPredicate(instruction, i);
  }
  // Known inputs don't tell whether each position has its own result.
  const auto emit = [&](Opcode opcode, const Emitter::Inputs& inputs) {
    return Emitter(instruction, InstructionModifiers::Unsigned16())
        .Into(instruction->Output(0)->RegisterType(), opcode, inputs);
  };
  // Read only now, since the loop may have put new operands in place of the old.
  Operand* const a = instruction->Input(0);
  if (instruction->Opcode() == OPCODE_not) {
    return ReplaceByResult(instruction, emit(OPCODE_pnot, {a}));
  }
  // A not has left by now: it has no second input.
  Operand* const b = instruction->Input(1);
  Operand* both = nullptr;
  switch (instruction->Opcode()) {
    case OPCODE_and:
      return ReplaceByResult(instruction, emit(OPCODE_pand, {a, b}));
    case OPCODE_or:
      return ReplaceByResult(instruction, emit(OPCODE_por, {a, b}));
    default:  // xor: one of them, but not both.
      both = emit(OPCODE_pand, {a, b});
      // For 1 and 1 this is 1 and not 1, so 0; for 1 and 0 it is 1 and not 0, so 1.
      return ReplaceByResult(instruction,
                             emit(OPCODE_pand, {emit(OPCODE_por, {a, b}),
                                                emit(OPCODE_pnot, {both})}));
  }
}

// Who reads a comparison's result as a number gets 1 or 0.
void ConvertResult(Instruction* comparison) {
  Operand* const number = comparison->Output(0);
  Operand* const predicate = CreatePredicate(number->IsScalar());
  // The number has to leave the comparison before the sel writes it; its readers need no edit.
  comparison->ReplaceOutputAt(0, predicate);
  Emitter(comparison->program()->NextInstruction(comparison),
          InstructionModifiers::Unsigned16())
      .EmitInto(number, OPCODE_sel, {predicate, 1, 0});
}

bool IsBitLogic(Opcode opcode) {
  return opcode == OPCODE_and || opcode == OPCODE_or || opcode == OPCODE_xor ||
         opcode == OPCODE_not;
}

}  // namespace

void HomogenizeOperandTypes::Translate() {
  VisitInstructions([](Instruction* i) {
    if (!i->IsArithmetic() || i->Inputs().empty() || i->Outputs().empty()) {
      return;
    }
    const bool has_predicate = i->Output(0)->IsPredicate();
    // Returns, since the instruction has been replaced and has nothing left to convert.
    if (has_predicate && IsBitLogic(i->Opcode())) return ComputePredicate(i);
    ConvertInputs(i);
    if (!has_predicate && (i->Meta() & META_PREDICATE) != 0) ConvertResult(i);
  });
}

}  // namespace korvane::translation
