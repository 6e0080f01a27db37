/*
 * Goes through the program twice to make it shorter or faster without changing its values. The
 * first sweep puts constants behind the other input and replaces expressions of several
 * instructions that match one of the rules. The second looks at single instructions: FindResult
 * says whether an input or a constant can stand for the result, and if not, ReplaceByCheaper looks
 * for a faster opcode. Width and sign decide in both sweeps whether a replacement is allowed, as
 * the same bits can mean different numbers to different readers.
 */
#include "korvane/compiler/translation/peephole_optimization.h"

#include <utility>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/constant_folding.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

using pattern::Match;
using pattern::Pattern;

// --- Numbers as instructions see them

int64_t Convert(const Instruction& instruction, int64_t value) {
  // Keeps the bits that fit and reads them with the instruction's sign: 300 in 8 bits without a
  // sign becomes 44.
  return base::ExtendBits(value, instruction.width(), instruction.is_signed());
}

// Whether instructions with so many bits, and this one's sign, get every value
// of the operand as it is.
bool Represents(const Instruction& instruction, int32_t width,
                const Operand* operand) {
  const bool is_signed = instruction.is_signed();
  if (operand->IsPredicate()) return true;
  if (operand->IsPosition()) return is_signed && width >= 16;
  if (operand->IsConstant()) {
    const int64_t value =
        operand->Read(instruction.program()->ConstantContext());
    // The number must survive the conversion: 200 stays 200 in 8 bits without a sign, but becomes
    // -56 with one.
    return base::ExtendBits(value, width, is_signed) == value;
  }
  const Instruction* const producer = operand->producer();
  // Without a producer, or at the edge of a block, there is no width and sign to judge by, so the
  // answer is no.
  if (producer == nullptr || IsBlockBoundary(producer)) return false;
  // With equal signs the producer may be as wide as the reader. With different signs only an
  // unsigned value in a wider signed reader works: 8 bits fit into signed 16, but 65535 from 16
  // bits does not.
  return producer->is_signed() == is_signed
             ? producer->width() <= width
             : is_signed && producer->width() < width;
}

// --- Expressions of several instructions

Pattern Plain(Opcode opcode, std::vector<Pattern> inputs) {
  return [result = pattern::Result(opcode, std::move(inputs),
                                   /*checks_signs=*/true)](Match* match,
                                                           Operand* operand) {
    // The first test protects the second, since symbols and constants may have no producer to look
    // at.
    return operand->producer() != nullptr && IsPlain(*operand->producer()) &&
           result(match, operand);
  };
}

// A value that has the sign of the whole expression, and no more bits.
Pattern Leaf(size_t index, int32_t width) {
  // The sign is that of the root, which is known only while matching, so it is read from the match
  // and not fixed when the pattern is built.
  const auto has_sign = [width, capture = pattern::Capture(index)](
                            Match* match, Operand* operand) {
    return Represents(*match->root->producer(), width, operand) &&
           capture(match, operand);
  };
  return pattern::Width(width, {/*looks_through_mov=*/true}, has_sign);
}

Pattern AbsoluteDifference() {
  // The difference of two 16-bit numbers without a sign runs from -65535 to 65535, which needs
  // more than 16 bits. Therefore the expression has to be computed with 32, while its readers take
  // 16.
  return pattern::ConsumerWidth(
      16,
      pattern::Width(
          32, Plain(OPCODE_abs,
                    {pattern::Width(
                        32, Plain(OPCODE_sub, {Leaf(0, 16), Leaf(1, 16)}))})));
}

// (a + b + 1) / 2, all of it computed with enough bits for the sum.
Pattern Average(int32_t width) {
  // Twice the width holds each sum: for bytes 255 + 255 + 1 = 511. In 8 bits that would wrap to
  // 255, and half of it would be 127 instead of 255.
  const auto wide = [width](Opcode opcode, std::vector<Pattern> inputs) {
    return pattern::Width(2 * width, Plain(opcode, std::move(inputs)));
  };
  // The 1 is the second input here, also if the program had it first, because the sweep has
  // already passed the additions when it comes to the division.
  const Pattern sum =
      wide(OPCODE_add, {wide(OPCODE_add, {Leaf(0, width), Leaf(1, width)}),
                        pattern::Immediate({1})});
  // Readers of a byte average may take 16 bits, because the average of two bytes is itself a byte
  // and loses nothing.
  return pattern::ConsumerWidth(
      width == 32 ? 32 : 16, wide(OPCODE_div, {sum, pattern::Immediate({2})}));
}

// a - (0 - b)
Pattern DoubleNegation() {
  const Pattern negation = [](Match* match, Operand* operand) {
    static const Pattern difference = pattern::Result(
        OPCODE_sub, {pattern::Immediate({0}), pattern::Capture(1)});
    const Instruction* const producer = operand->producer();
    const Instruction& root = *match->root->producer();
    // The negation must be as wide as the root. In 8 bits 0 - 1 is 255, and a 16-bit a - 255 is
    // not a + 1. The test of the signs comes last because it needs captures[1], which difference
    // fills in.
    return producer != nullptr && IsPlain(*producer) &&
           producer->width() == root.width() && difference(match, operand) &&
           (producer->is_signed() == root.is_signed() ||
            !HasSignOfReader(match->captures[1]));
  };
  return [difference =
              pattern::Result(OPCODE_sub, {pattern::Capture(0), negation})](
             Match* match, Operand* operand) {
    // ApplyRules passes the output of an instruction as the root, so it has a producer.
    return IsPlain(*operand->producer()) && difference(match, operand);
  };
}

// --- Single instructions

void MoveConstantsBack(Instruction* instruction) {
  // Touches only instructions with exactly two inputs of which the first alone is constant: add 0,
  // t0 becomes add t0, 0. Two constants keep their order, and an addition with a carry as third
  // input stays as it is.
  if ((instruction->Meta() & META_COMMUTATIVE) == 0 ||
      instruction->Inputs().size() != 2 ||
      !instruction->Input(0)->IsConstant() ||
      instruction->Input(1)->IsConstant()) {
    return;
  }
  Operand* const constant =
      instruction->ReplaceInputAt(0, instruction->Input(1));
  instruction->ReplaceInputAt(1, constant);
}

// What an instruction gives back unchanged, or a constant; null for others.
Operand* FindResult(const Instruction& instruction) {
  // Simplify has made sure that there is an input and exactly one output.
  Operand* const a = instruction.Input(0);
  Operand* const b =
      instruction.Inputs().size() > 1 ? instruction.Input(1) : nullptr;
  const auto a_is = [&](int64_t value) {
    return instruction.IsConstantInt(0, value);
  };
  // The comparison is made in the instruction's own type, so for 16 bits without a sign 65535
  // counts as -1.
  const auto b_is = [&](int64_t value) {
    return b != nullptr && instruction.IsConstantInt(1, value);
  };
  // Wraps the number to the instruction's type: -1 in 16 bits without a sign is 65535.
  const auto constant = [&](int64_t value) {
    return CreateConstantFor(*instruction.Output(0),
                             Convert(instruction, value));
  };
  switch (instruction.Opcode()) {
    case OPCODE_add:
      return b_is(0) ? a : a_is(0) ? b : nullptr;
    case OPCODE_sub:
      return b_is(0) ? a : a == b ? constant(0) : nullptr;
    case OPCODE_absd:
      // With a sign, a may be negative and is then not its own distance from 0. ReplaceByCheaper
      // makes an abs of that case.
      return b_is(0) && !instruction.is_signed() ? a : nullptr;
    case OPCODE_avg:
      return a == b ? a : nullptr;
    case OPCODE_or:
      return a == b || b_is(0) ? a : b_is(-1) ? constant(-1) : nullptr;
    case OPCODE_xor:
      return b_is(0) ? a : a == b ? constant(0) : nullptr;
    case OPCODE_and:
      return a == b || b_is(-1) ? a : a_is(0) ? constant(0) : nullptr;
    case OPCODE_shr:
    case OPCODE_shl:
      return b_is(0) ? a : a_is(0) ? constant(0) : nullptr;
    case OPCODE_mul:
      return b_is(1)              ? a
             : a_is(1)            ? b
             : a_is(0) || b_is(0) ? constant(0)
                                  : nullptr;
    case OPCODE_div:
      // A constant 0 divided by a constant 0 gets no result here.
      return b_is(1) ? a : a_is(0) && !b_is(0) ? constant(0) : nullptr;
    case OPCODE_sel:
      if (!instruction.HasConstantInput(0)) return nullptr;
      // Input 0 is the condition: other than 0 it chooses input 1, and 0 chooses input 2.
      return instruction.Input(instruction.ReadConstantInput(0) != 0 ? 1 : 2);
    case OPCODE_seq:
    case OPCODE_sne:
      if (a != b) return nullptr;
      // An operand equals itself, so seq gives 1 and sne 0. A sel further on that reads this is
      // then seen with a constant condition in the same sweep.
      return CreateConstantFor(*instruction.Output(0),
                               instruction.Opcode() == OPCODE_seq ? 1 : 0);
    case OPCODE_rdnx:
    case OPCODE_rdny:
    case OPCODE_shift:
      // A scalar has the same value at each neighbour, so moving it sideways changes nothing.
      return a->IsScalar() ? a : nullptr;
    case OPCODE_mov:
      // A constant can take the place of its mov unless the start of a block reads the result.
      return a->IsConstant() && !HasBlockStartConsumer(instruction.Output(0))
                 ? a
                 : nullptr;
    default:
      return nullptr;
  }
}

// Whether readers of a result can as well read this value.
bool CanReplaceOutput(const Instruction& instruction, const Operand* value) {
  const Operand& output = *instruction.Output(0);
  // Kinds of registers matter only where a block boundary reads the result, and a missing halo
  // only where the output has one and the value is no scalar. The last test keeps conversions:
  // add.b8 of a 16-bit t0 and 0 must still cut off the upper byte.
  return value->IsPredicate() == output.IsPredicate() &&
         (value->RegisterType() == output.RegisterType() ||
          !HasBlockBoundaryConsumer(&output)) &&
         (value->IsScalar() || !output.HasHalo() || value->HasHalo()) &&
         !AreImportedTogether(&output, value) &&
         Represents(instruction, instruction.width(), value);
}

// May delete a constant that nobody reads.
void ReplaceByValue(Instruction* instruction, Operand* value) {
  // Constants are made anew in the type of the output, so add.b8 of 300 and 0 gives 44. Symbols
  // keep their name instead of being turned into a number.
  if (value->IsConstant() && !value->IsSymbol() && !value->IsPredicate()) {
    Operand* const number = CreateConstantFor(
        *instruction->Output(0),
        Convert(*instruction,
                value->Read(instruction->program()->ConstantContext())));
    value->DeleteIfUnused();
    value = number;
  }
  const bool is_constant = value->Type() == OPERAND_TYPE_CONSTANT;
  if (CanReplaceOutput(*instruction, value)) {
    ReplaceAllUses(instruction->Output(0), value);
    RemoveInstruction(instruction);
  } else if (instruction->Opcode() != OPCODE_mov) {
    // Where readers cannot take the value directly, a mov still does the conversion. An
    // instruction that is already a mov stays.
    ReplaceBy(instruction, OPCODE_mov, {value});
  }
  // If a mov stayed, nobody reads the constant that was made above.
  if (is_constant) value->DeleteIfUnused();
}

// Lets an instruction do the same that takes less time, if there is one.
void ReplaceByCheaper(Instruction* instruction) {
  if (instruction->Inputs().size() != 2 || !instruction->HasConstantInput(1)) {
    return;
  }
  Operand* const a = instruction->Input(0);
  // Converted first, so -4 in 16 bits without a sign is 65532. That is neither negative nor a
  // power of two, and the division stays.
  const int64_t b = Convert(*instruction, instruction->ReadConstantInput(1));
  const bool is_power = base::is_power_of_two(b);
  switch (instruction->Opcode()) {
    case OPCODE_absd:
      if (b == 0) ReplaceBy(instruction, OPCODE_abs, {a});
      break;
    case OPCODE_mul:
      if (instruction->IsConstantInt(1, -1)) {
        ReplaceBy(instruction, OPCODE_sub, {0, a});
      } else if (is_power) {
        // A factor of 8 becomes a shift by 3.
        ReplaceBy(instruction, OPCODE_shl, {a, base::Log2Floor(b)});
      }
      break;
    case OPCODE_div:
      if (is_power) {
        ReplaceBy(instruction, OPCODE_shr, {a, base::Log2Floor(b)});
      } else if (b < 0 && base::is_power_of_two(-b)) {
        const Instruction* const quotient =
            Emitter(instruction)
                .EmitInto(CreateOperandLike(instruction->Output(0)), OPCODE_shr,
                          {a, base::Log2Floor(-b)});
        ReplaceBy(instruction, OPCODE_sub, {0, quotient->Output(0)});
      }
      break;
    case OPCODE_rem:
      if (is_power) ReplaceBy(instruction, OPCODE_and, {a, b - 1});
      break;
    default:
      break;
  }
}

bool ReadsCarry(const Instruction& instruction) {
  // A sel is left out because its third input is a value to choose, which may be a predicate too.
  // For add.ci t0, 0, p0 this is true, and without the test the addition would be replaced by t0
  // and lose the carry.
  return instruction.Opcode() != OPCODE_sel &&
         instruction.GetNumDataInputs() > 2 &&
         instruction.Input(2)->IsPredicate();
}

void Simplify(Instruction* instruction) {
  if (instruction->HasSideEffects() || instruction->Outputs().size() != 1 ||
      instruction->Inputs().empty() || !IsPlain(*instruction) ||
      ReadsCarry(*instruction)) {
    return;
  }
  // The cheaper form is tried only if the whole instruction cannot go.
  if (Operand* const value = FindResult(*instruction)) {
    ReplaceByValue(instruction, value);
  } else {
    ReplaceByCheaper(instruction);
  }
}

template <typename Function>
void ForEachInstruction(const Program& program, Function function) {
  Instruction* next;
  for (Instruction* i = program.FirstInstruction(); i != nullptr; i = next) {
    // The successor is fetched first, because the function may remove or replace the instruction.
    next = program.NextInstruction(i);
    function(i);
  }
}

}  // namespace

PeepHoleOptimization::PeepHoleOptimization(Program* program)
    : BaseTranslation(program),
      rules_({{AbsoluteDifference(), OPCODE_absd, 0, true},
              {Average(8), OPCODE_avg, 8, false},
              {Average(16), OPCODE_avg, 16, false},
              {Average(32), OPCODE_avg, 32, false},
              {DoubleNegation(), OPCODE_add, 0, true}}) {}

void PeepHoleOptimization::Translate() {
  // Constants are moved before matching, since the patterns name them as second input, and again
  // afterwards, since a replacement can bring one to the front: 5 - (0 - b) becomes 5 + b and then
  // b + 5.
  ForEachInstruction(*program_, [this](Instruction* instruction) {
    MoveConstantsBack(instruction);
    MoveConstantsBack(ApplyRules(instruction));
  });
  // Must not run ahead of the rules: it turns a division by 2 into a shift, and the averages are
  // recognized by that division.
  ForEachInstruction(*program_, Simplify);
}

Instruction* PeepHoleOptimization::ApplyRules(Instruction* instruction) const {
  if (instruction->HasSideEffects() || instruction->Outputs().size() != 1) {
    return instruction;
  }
  // The first rule that matches wins, so averages of bytes are tried before wider ones. Each rule
  // begins with a fresh match, and what a failed one has captured is gone.
  for (const Rule& rule : rules_) {
    Match match;
    match.is_exclusive = rule.is_exclusive;
    // Must be set before the shape is tried, because the patterns read sign and width of the root
    // from the match.
    match.root = instruction->Output(0);
    if (rule.shape(&match, match.root)) {
      return ReplaceMatchedInstruction(
          instruction, rule.opcode,
          rule.width == 0 ? instruction->width() : rule.width, match);
    }
  }
  return instruction;
}

}  // namespace korvane::translation
