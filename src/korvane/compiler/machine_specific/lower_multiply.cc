/*
 * Merges multiplications with the shifts and sums that read them into multiply-add instructions,
 * and expresses 16-bit products by the same instructions. Translate walks the program backwards
 * and hands each instruction to Lower, which treats it as the possible end of a pattern and looks
 * back through the producers of its inputs. FindStep and Fits16Bits decide whether the earlier
 * steps may be absorbed. Only the last instruction is replaced; the new one reads the factors
 * directly and so bypasses the steps between.
 */
#include "korvane/compiler/machine_specific/lower_multiply.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// --- Conditions

// The instruction that computes a value for one reader. Null if it is another
// one.
const Instruction* FindStep(const Operand* value, Opcode opcode,
                            int32_t width) {
  // With a second reader the step would have to stay anyway, and merging it would not save an
  // instruction.
  const Instruction* const producer = value->producer();
  return producer != nullptr && producer->Opcode() == opcode &&
                 producer->width() == width && IsPlain(*producer) &&
                 value->consumers().size() == 1
             ? producer
             : nullptr;
}

// Whether 16 bits with this sign tell the whole value. Behind a block, it can
// be one of several.
bool Fits16Bits(const Operand* value, bool is_signed) {
  const std::vector<const Operand*> origins = GetOrigins(value);
  return std::all_of(
      origins.begin(), origins.end(), [is_signed](const Operand* origin) {
        // The constant 40000 fits without a sign, but as a signed number its 16 bits read -25536.
        if (origin->ConstantType() == OPERAND_CONSTANT_Constant) {
          return origin->Index() ==
                 base::ExtendBits(origin->Index(), 16, is_signed);
        }
        if (origin->IsPosition()) return is_signed;
        if (IsNull(origin)) return true;
        // The sign has to agree, since the same bits mean -1 to one reader and 65535 to another. A
        // value without a known producer is refused.
        const Instruction* const definition = origin->producer();
        return definition != nullptr && definition->width() <= 16 &&
               definition->is_signed() == is_signed;
      });
}

// --- Patterns

// a * b >> bits, in 32 bits.
struct ScaledProduct {
  Operand* a;
  Operand* b;
  int64_t bits;
  bool rounds;
};

std::optional<ScaledProduct> MatchScaledProduct(const Instruction* shr,
                                                bool is_signed) {
  if (shr == nullptr || !shr->HasConstantInput(1)) return {};
  const int64_t bits = shr->ReadConstantInput(1);
  // These are the shifts that EmitScaled can express: 8 and 12 by a modifier, 16 by taking the
  // upper half.
  if (bits != 8 && bits != 12 && bits != 16) return {};
  const Operand* product = shr->Input(0);
  const Instruction* const rounding = FindStep(product, OPCODE_add, 32);
  if (rounding != nullptr) {
    // Adding half of the last place before the shift rounds the result: 128 for 8 bits, 2048 for
    // 12. The constant may be either input, and the other one is then the product. With 16 bits
    // there is no rounding form here, so the pattern is refused.
    const int64_t half = int64_t{1} << (bits - 1);
    const int addend = rounding->IsConstantInt(0, half) ? 0 : 1;
    if (bits == 16 || !rounding->IsConstantInt(addend, half)) return {};
    product = rounding->Input(1 - addend);
  }
  const Instruction* const mul = FindStep(product, OPCODE_mul, 32);
  if (mul == nullptr || !Fits16Bits(mul->Input(0), is_signed) ||
      !Fits16Bits(mul->Input(1), is_signed)) {
    return {};
  }
  return ScaledProduct{mul->Input(0), mul->Input(1), bits, rounding != nullptr};
}

// --- What takes their place, with the last instruction's sign

Operand* EmitScaled(Instruction* root, const ScaledProduct& product,
                    Emitter::Input addend, bool subtracts) {
  const auto& [a, b, bits, rounds] = product;
  InstructionModifiers modifiers = root->is_signed()
                                       ? InstructionModifiers::Signed16()
                                       : InstructionModifiers::Unsigned16();
  // The addend takes the upper half and 0 the lower one. For a sum with a = 300, b = 500 and the
  // addend 7, the product 150000 has 2 in its upper half, and the result is 9. The lower half goes
  // to the null output.
  if (bits == 16) {
    // The sum of the upper halves.
    Instruction* const wide =
        Emitter(root, modifiers)
            .EmitInto(CreateNull(), subtracts ? OPCODE_msubww : OPCODE_madww,
                      {a, b, 0, addend});
    wide->AddOutput(CreateOperandLike(root->Output(0)));
    return wide->Output(1);
  }
  modifiers.Add(bits == 8 ? INSTRUCTION_MODIFIER_f8 : INSTRUCTION_MODIFIER_f12);
  if (rounds) modifiers.Add(INSTRUCTION_MODIFIER_rtn);
  return Emitter(root, modifiers)(subtracts ? OPCODE_msubnn : OPCODE_madnn,
                                  {a, b, addend});
}

Operand* LowerSum(Instruction* root) {
  const bool subtracts = root->Opcode() == OPCODE_sub;
  const int32_t width = root->width();
  const Emitter emit(root);
  // A difference can only take its second input as the product, since the instructions subtract
  // the product from the addend.
  const int places = subtracts ? 1 : 2;
  // The scaled form is tried first because it absorbs more steps: the product, its rounding, the
  // shift and perhaps a mov to 16 bits.
  for (int i = 0; i < places && width == 16; ++i) {
    const Operand* shifted = root->Input(i);
    const Instruction* const mov = FindStep(shifted, OPCODE_mov, 16);
    if (mov != nullptr) shifted = mov->Input(0);
    const auto product = MatchScaledProduct(FindStep(shifted, OPCODE_shr, 32),
                                            root->is_signed());
    if (product) {
      return EmitScaled(root, *product, root->Input(1 - i), subtracts);
    }
  }
  for (int i = 0; i < places; ++i) {
    const Instruction* const mul = FindStep(root->Input(i), OPCODE_mul, width);
    // In 32 bits the sign decides how a narrow factor is extended, so a factor that follows its
    // reader's sign must not move to a reader with another. In 16 bits it makes no difference: -1
    // * 2 and 65535 * 2 both end in 65534.
    if (mul == nullptr ||
        (width == 32 && mul->is_signed() != root->is_signed() &&
         (HasSignOfReader(mul->Input(0)) || HasSignOfReader(mul->Input(1))))) {
      continue;
    }
    const Opcode opcode = width == 32
                              ? (subtracts ? OPCODE_msub : OPCODE_mad)
                              : (subtracts ? OPCODE_msubnn : OPCODE_madnn);
    return emit(opcode, {mul->Input(0), mul->Input(1), root->Input(1 - i)});
  }
  for (int i = 0; i < 2 && width == 32 && !subtracts; ++i) {
    const Instruction* const shl = FindStep(root->Input(i), OPCODE_shl, 32);
    if (shl == nullptr || !Fits16Bits(shl->Input(0), root->is_signed())) {
      continue;
    }
    // A shift to the left is a multiplication: x << 3 plus y becomes mad with x, 8 and y. A shift
    // by an unknown amount reads as 0 here and is left alone.
    const int64_t bits = shl->ReadConstantInputOr(1, 0);
    if (bits < 1 || bits > 8) continue;
    return emit(OPCODE_mad, {shl->Input(0), 1 << bits, root->Input(1 - i)});
  }
  return nullptr;
}

Operand* LowerFloatingSum(Instruction* root) {
  // The product may be either input, and the other one becomes the addend.
  for (int i = 0; i < 2; ++i) {
    const Instruction* const mul =
        FindStep(root->Input(i), OPCODE_mulfp, root->width());
    if (mul == nullptr) continue;
    return Emitter(root)(OPCODE_madfp,
                         {mul->Input(0), mul->Input(1), root->Input(1 - i)});
  }
  return nullptr;
}

// The new result; null if the instruction stays.
Operand* Lower(Instruction* root) {
  if (!IsPlain(*root) || root->width() < 16) return nullptr;
  const Emitter emit(root);
  switch (root->Opcode()) {
    case OPCODE_add:
    case OPCODE_sub:
      return LowerSum(root);
    case OPCODE_shr: {
      // The replacement yields just 16 bits, so a 32-bit shift can go only if no reader looks at
      // more.
      if (root->width() != 32 || BitsRead(root->Output(0)) > 16) return nullptr;
      const auto product = MatchScaledProduct(root, root->is_signed());
      return product ? EmitScaled(root, *product, 0, false) : nullptr;
    }
    case OPCODE_mulhi:
      if (root->width() != 16) return nullptr;
      // The upper half of a product is the product shifted by 16, here with nothing to add.
      return EmitScaled(root, {root->Input(0), root->Input(1), 16, false}, 0,
                        false);
    case OPCODE_mul:
      if (root->width() != 16) return nullptr;
      // The lower 16 bits of the product, again with 0 as the addend.
      return emit(OPCODE_madnn, {root->Input(0), root->Input(1), 0});
    case OPCODE_addfp:
      return LowerFloatingSum(root);
    default:
      return nullptr;
  }
}

}  // namespace

// From the end, so that the longest pattern is found first.
void LowerMultiply::Translate() {
  for (Instruction* instruction = program_->LastInstruction();
       instruction != nullptr;
       instruction = program_->PreviousInstruction(instruction)) {
    Operand* const result = Lower(instruction);
    if (result == nullptr) continue;
    Instruction* const replacement = result->producer();
    ReplaceByResult(instruction, result);
    // The walk goes on from the new instruction, since the old one has been replaced and can't
    // lead to its predecessor.
    instruction = replacement;
  }
}

}  // namespace korvane::translation
