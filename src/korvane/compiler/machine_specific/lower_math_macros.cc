/*
 * Replaces arithmetic that the processor lacks, or has in another form, by simpler instructions.
 * Bounds are inferred first, because absolute differences depend on them. Then one visit takes the
 * first case that fits each instruction: most helpers emit code in front of it and return the
 * operand that replaces its result, while LowerConditions changes its inputs in place. A
 * saturation that cannot be lowered stays, and its error is returned after the visit.
 */
#include "korvane/compiler/machine_specific/lower_math_macros.h"

#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

InstructionModifiers WithSign(InstructionModifiers modifiers, bool is_signed) {
  // Removed in any case, so that the result depends on is_signed alone.
  modifiers.Remove(INSTRUCTION_MODIFIER_s);
  if (is_signed) modifiers.Add(INSTRUCTION_MODIFIER_s);
  return modifiers;
}

Operand* AbsoluteDifference(Instruction* absd, bool has_absadd) {
  Operand* const a = absd->Input(0);
  Operand* const b = absd->Input(1);
  const Emitter emit(absd);
  // Whether the difference always fits, with its sign.
  const InferredValues& values = absd->program()->inferred_values();
  // For 16 bits, signed numbers may go from -16384 to 16383, and unsigned ones from 0 to 16383. No
  // difference is then beyond 32767 either way.
  const Bounds limits = Bounds::ForBitWidth(
      absd->width() - (absd->is_signed() ? 1 : 2), absd->is_signed());
  if (values.GetBounds(a).IsWithin(limits) &&
      values.GetBounds(b).IsWithin(limits)) {
    // Signed even if absd is not: the difference may be below 0 before abs.
    const Emitter signed_emit(absd, WithSign(absd->modifiers(), true));
    Operand* const difference = signed_emit(OPCODE_sub, {a, b});
    return has_absadd ? emit(OPCODE_absadd, {difference, 0})
                      : emit(OPCODE_abs, {difference});
  }
  // The larger minus the smaller needs no room for a sign. For 32767 and -32768 it leaves the bits
  // of 65535, where a signed difference would wrap to -1 and end as 1.
  return emit(OPCODE_sub, {emit(OPCODE_max, {a, b}), emit(OPCODE_min, {a, b})});
}

// The unsigned average, with another highest bit if the signs differ.
Operand* SignedAverage(Instruction* avg) {
  // A parameter has the sign of whoever reads it.
  const auto read = [avg](int input) {
    Operand* const value = avg->Input(input);
    // The mov has the sign of avg; the unsigned instructions below would read the parameter
    // without it.
    return value->IsSymbol() ? Emitter(avg)(OPCODE_mov, {value}) : value;
  };
  Operand* const a = read(0);
  Operand* const b = read(1);
  const Emitter emit(avg, WithSign(avg->modifiers(), false));
  const int64_t highest_bit = int64_t{1} << (avg->width() - 1);
  // Without signs, a negative number is 65536 too large in 16 bits. One of them makes the average
  // 32768 too large, which is the highest bit: -2 and 4 give (65534 + 4) / 2 = 32769, and then 1.
  // Two of them add 65536, which vanishes.
  Operand* const sign_difference =
      emit(OPCODE_and, {emit(OPCODE_xor, {a, b}), highest_bit});
  return Emitter(avg)(OPCODE_xor, {emit(OPCODE_avg, {a, b}), sign_difference});
}

// By a flag that the instruction sets.
Operand* SaturateByFlag(Instruction* instruction,
                        InstructionModifiers modifiers) {
  const Emitter emit(instruction, modifiers);
  // Signed results go wrong by overflow, unsigned ones by carry.
  modifiers.Add(modifiers.is_signed() ? INSTRUCTION_MODIFIER_ov
                                      : INSTRUCTION_MODIFIER_co);
  // Of one kind, also where lanes get a sum of scalars.
  Operand* const result = CreateTemp(instruction->IsScalar());
  Operand* const flag = CreatePredicate(instruction->IsScalar());
  // The flag is a second output of the same instruction. For the unsigned 3 - 5 it stays clear,
  // and sel then takes 0.
  Emitter(instruction, modifiers)
      .EmitInto(result, instruction->Opcode(),
                {instruction->Input(0), instruction->Input(1)})
      ->AddOutput(flag);
  // Differences set the flag unless they borrow.
  return instruction->Opcode() == OPCODE_sub && !modifiers.is_signed()
             ? emit(OPCODE_sel, {flag, result, 0})
             : emit(OPCODE_satu, {flag, result});
}

// For widths and processors without a usable flag: finds out from the inputs and the wrapped
// result whether it left the range.
Operand* SaturateByComparison(Instruction* instruction,
                              const InstructionModifiers& modifiers) {
  const bool subtracts = instruction->Opcode() == OPCODE_sub;
  Operand* const a = instruction->Input(0);
  Operand* const b = instruction->Input(1);
  const Emitter emit(instruction, modifiers);
  Operand* const result = emit(instruction->Opcode(), {a, b});
  if (!modifiers.is_signed()) {
    // An unsigned difference is below 0 just if a < b. A sum that wraps is less than a: 65000 +
    // 1000 leaves 464, and the complement of 0 gives 65535 instead.
    return subtracts ? emit(OPCODE_sel, {emit(OPCODE_slt, {a, b}), 0, result})
                     : emit(OPCODE_sel, {emit(OPCODE_slt, {result, a}),
                                         emit(OPCODE_not, {0}), result});
  }
  // For 16 bits, 30000 + 10000 wraps to -25536, whose sign differs from both, so the limit is 0 ^
  // 32767 = 32767. With -30000 and -10000 the shift gives -1, and -1 ^ 32767 = -32768.
  const int last_bit = instruction->width() - 1;
  // Below 0 if it overflows: then a sum has a sign that neither a nor b has; a
  // difference one that a hasn't, but b has.
  Operand* const other_sign =
      emit(OPCODE_and, {emit(OPCODE_xor, {a, result}),
                        emit(OPCODE_xor, {subtracts ? a : result, b})});
  // The largest number, or for a negative a its complement.
  Operand* const limit = emit(OPCODE_xor, {emit(OPCODE_shr, {a, last_bit}),
                                           (int64_t{1} << last_bit) - 1});
  // The sign of a is enough to choose the limit, since a result can only leave the range on the
  // side where a is.
  return emit(OPCODE_sel, {emit(OPCODE_slt, {other_sign, 0}), limit, result});
}

// Whether it makes a predicate of numbers, such as by a test of bits. With
// predicates, bits are logic.
bool TestsNumbers(const Instruction& i) {
  switch (i.Opcode()) {
    case OPCODE_mov:
      // Constants stay as they are.
      return i.Output(0)->IsPredicate() && !i.Input(0)->IsPredicate() &&
             !i.Input(0)->IsConstant();
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      return i.Output(0)->IsPredicate() && !i.Input(0)->IsPredicate() &&
             !i.Input(1)->IsPredicate();
    default:
      return false;
  }
}

void LowerTest(Instruction* test) {
  const Emitter emit(test);
  // A mov has its number already. Others compute it first: and p0 <- t0, 4 becomes an and into a
  // number, and a comparison of that with 0.
  Operand* const number =
      test->Opcode() == OPCODE_mov
          ? test->Input(0)
          : emit(test->Opcode(), {test->Input(0), test->Input(1)});
  ReplaceByResult(test, emit(OPCODE_sne, {number, 0}));
}

// How many conditions it has that a number of another width may stand for.
int CountWideConditions(const Instruction& i) {
  if (i.width() == 16 || i.IsFloatingPoint()) return 0;
  // The conditions have to be the first inputs, because LowerConditions takes that many from input
  // 0 on.
  switch (i.Opcode()) {
    case OPCODE_sel:
    case OPCODE_pnot:
      return 1;
    case OPCODE_pand:
    case OPCODE_por:
      return 2;
    case OPCODE_not:
      // If the result is a number, so are the inputs, and they are no conditions.
      return i.Output(0)->IsPredicate() ? 1 : 0;
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      return i.Output(0)->IsPredicate() ? 2 : 0;
    default:
      return 0;
  }
}

void LowerConditions(Instruction* instruction, int conditions) {
  const Emitter emit(instruction);
  for (int i = 0; i < conditions; ++i) {
    Operand* const condition = instruction->Input(i);
    if (condition->IsPredicate()) continue;
    // Compared in the full width: 65536 is true, though its lower 16 bits are 0. Constants are
    // decided here and become 1 or 0.
    SetInput(instruction, i,
             condition->IsConstant()
                 ? CreateNumber(!instruction->IsConstantInt(i, 0))
                 : emit(OPCODE_sne, {condition, 0}));
  }
  // Only predicates, 1 and 0 are left, for which 16 bits are enough. But sel still chooses between
  // wide values.
  if (instruction->Opcode() != OPCODE_sel) SetWidth(instruction, 16);
}

// LowerSaturation refuses these, as SaturateByFlag sets a flag of its own.
bool HasFlag(const Instruction& i) {
  return i.HasModifier(INSTRUCTION_MODIFIER_ci) ||
         i.HasModifier(INSTRUCTION_MODIFIER_co) ||
         i.HasModifier(INSTRUCTION_MODIFIER_ov);
}

}  // namespace

util::Status LowerMathMacros::TryTranslate() {
  RefineBounds(program_);
  VisitInstructions([this](Instruction* i) {
    // Comes first, so that .sat on any other opcode is reported and not lost in one of the cases
    // below.
    if (i->HasModifier(INSTRUCTION_MODIFIER_sat)) {
      LowerSaturation(i);
    } else if (i->Opcode() == OPCODE_absd) {
      ReplaceByResult(i, AbsoluteDifference(i, options_.has_absadd));
    } else if (i->Opcode() == OPCODE_avg && i->is_signed() &&
               !options_.has_extended_isa) {
      ReplaceByResult(i, SignedAverage(i));
    } else if (i->Opcode() == OPCODE_abs && options_.has_absadd) {
      // This case and the next need opposite options, so neither undoes the other.
      ReplaceByResult(i, Emitter(i)(OPCODE_absadd, {i->Input(0), 0}));
    } else if (i->Opcode() == OPCODE_absadd && !options_.has_absadd) {
      const Emitter emit(i);
      ReplaceByResult(
          i, emit(OPCODE_add, {emit(OPCODE_abs, {i->Input(0)}), i->Input(1)}));
    } else if (TestsNumbers(*i)) {
      // Tests of two numbers end here, so the logic that gets to LowerConditions has a predicate
      // among its inputs.
      LowerTest(i);
    } else if (const int conditions = CountWideConditions(*i)) {
      LowerConditions(i, conditions);
    }
  });
  return status_;
}

void LowerMathMacros::LowerSaturation(Instruction* instruction) {
  if ((instruction->Opcode() != OPCODE_add &&
       instruction->Opcode() != OPCODE_sub) ||
      HasFlag(*instruction)) {
    // The visit goes on after an error, and a later one replaces it.
    status_ = util::MakeInvalidArgumentStatus()
              << program_->name() << ": Saturation is not supported for "
              << *instruction
              << ". Only add and sub know .sat; min and max limit others";
    return;
  }
  InstructionModifiers modifiers = instruction->modifiers();
  // Otherwise the instructions emitted from these modifiers would saturate again.
  modifiers.Remove(INSTRUCTION_MODIFIER_sat);
  // Wider numbers are compared even on processors with the flag.
  const bool has_flag = options_.has_extended_isa && instruction->width() == 16;
  ReplaceByResult(instruction,
                  has_flag ? SaturateByFlag(instruction, modifiers)
                           : SaturateByComparison(instruction, modifiers));
}

}  // namespace korvane::translation
