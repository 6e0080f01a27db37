/*
 * Replaces the remaining compiler-only opcodes one by one, choosing the hardware's opcode by the
 * kind of operand and by constant factors. Translate picks a function by opcode, and most of them
 * build the new instruction through Replace, which hands over the old outputs so that readers keep
 * their registers. An instruction that fits no case stays as it is.
 */
#include "korvane/compiler/machine_specific/lower_synonyms.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

void Replace(Instruction* instruction, Opcode opcode,
             const Emitter::Inputs& inputs,
             const InstructionModifiers& modifiers) {
  ReplaceInstruction(instruction,
                     Emitter(instruction, modifiers).Make(opcode, inputs),
                     /*move_outputs=*/true);
}

void LowerMove(Instruction* move) {
  Operand* const value = move->Input(0);
  const Operand* const target = move->Output(0);
  // Predicates come first, since even a plain mov to one has to become a por of the value with
  // itself. Otherwise a mov stays, and copy or set turns into mmov when the target has a halo.
  if (target->IsPredicate()) {
    Replace(move, OPCODE_por, {value, value},
            InstructionModifiers::Unsigned16());
  } else if (move->Opcode() != OPCODE_mov) {
    Replace(move, target->HasHalo() ? OPCODE_mmov : OPCODE_mov, {value},
            move->modifiers());
  }
}

// The memory unit takes scalars from the scalar unit as the first quadrant of
// all lanes.
void LowerMemoryMove(Instruction* move) {
  Operand* const value = move->Input(0);
  const Operand* const target = move->Output(0);
  // Only a scalar register that goes to the lanes needs the quadrant. Spills, constants and scalar
  // targets keep their mmov.
  if (IsInMemory(target) || IsInMemory(value) || target->IsScalar() ||
      !value->IsScalar() || !value->IsRegister()) {
    return;
  }
  // The two extents of 31 fill five bits each, so the packed operand is 31 + 31 * 32 = 1023.
  Replace(move, OPCODE_quadrant,
          {CreateConstantOperand(OPERAND_CONSTANT_MemImm,
                                 PackXYExtent(0, 0, 31, 31)),
           value},
          InstructionModifiers::Unsigned16());
}

void LowerProduct(Instruction* product) {
  const InstructionModifiers& modifiers = product->modifiers();
  Operand* const a = product->Input(0);
  const bool is_mul = product->Opcode() == OPCODE_mul;
  // 0 stands for no usable factor and leads to the general form below. It covers mad, msub, a
  // second input that is not constant, and modifiers that are not plain: under .f8 a factor of 2
  // is a fraction, not a doubling.
  const int64_t factor =
      is_mul && IsPlain(*product) ? product->ReadConstantInputOr(1, 0) : 0;
  // 1 and 2 are powers of two as well, so they are tested before the shift. A factor of 8 becomes
  // a shl by 3; 6 and -4 fall through to madnn.
  if (factor == 1) {
    Replace(product, OPCODE_mov, {a}, modifiers);
  } else if (factor == 2) {
    Replace(product, OPCODE_add, {a, a}, modifiers);
  } else if (factor > 0 && base::is_power_of_two(factor)) {
    Replace(product, OPCODE_shl, {a, base::Log2Floor(factor)}, modifiers);
  } else {
    Operand* const addend = is_mul
                                ? CreateConstantOperand(OPERAND_CONSTANT_Zero)
                                : product->Input(2);
    Instruction* const sum = Emitter(product).Make(
        product->Opcode() == OPCODE_msub ? OPCODE_msubnn : OPCODE_madnn,
        {a, product->Input(1), addend});
    // Before what others wait for.
    MoveOutput(product, 0, sum);
    // The null has to be the second output. The result was moved ahead of it, and
    // ReplaceInstruction then moves over the outputs that are left.
    sum->AddOutput(CreateNull());
    ReplaceInstruction(product, sum, /*move_outputs=*/true);
  }
}

// The halo is where it has to be; the lanes join it there.
void LowerMakeHalo(Instruction* makehalo) {
  Operand* const lanes = makehalo->Input(0);
  Operand* const halo = makehalo->Input(1);
  const Operand* const whole = makehalo->Output(0);
  // The replacement writes only the lanes' part, so the halo must already be in the output's
  // register. Registers are compared by their printed names: s0 <- t1, s2 stops here.
  CHECK(!lanes->HasHalo() && halo->HasHalo() && whole->HasHalo() &&
        whole->ToString() == halo->ToString())
      << *makehalo;
  Replace(makehalo, OPCODE_mov, {lanes, halo}, makehalo->modifiers());
}

}  // namespace

void LowerSynonyms::Translate() {
  VisitInstructions([](Instruction* instruction) {
    switch (instruction->Opcode()) {
      case OPCODE_copy:
      case OPCODE_mov:
      case OPCODE_set:
        return LowerMove(instruction);
      case OPCODE_mmov:
        return LowerMemoryMove(instruction);
      case OPCODE_mul:
      case OPCODE_mad:
      case OPCODE_msub:
        return LowerProduct(instruction);
      case OPCODE_makehalo:
        return LowerMakeHalo(instruction);
      default:
        return;
    }
  });
}

}  // namespace korvane::translation
