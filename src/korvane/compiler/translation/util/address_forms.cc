/*
 * Turns chains of instructions into a base with numbers and symbols, and such forms back into
 * instructions. The decompositions walk from an operand up through its producers and stop where a
 * step does not fit the form or is narrower than its reader; what they stop at becomes the base.
 * How far the scaled form gets also depends on the bounds inferred before, and the test for
 * multiples depends on the inferred alignments. Comparisons use a key for the base instead of its
 * address, so forms from different places can be equal.
 */
#include "korvane/compiler/translation/util/address_forms.h"

#include <algorithm>
#include <tuple>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Also a symbol, if its program defines it.
bool IsNumber(const Operand* operand) {
  // A symbol that no instruction reads does not count as a number.
  if (operand->IsSymbol() && operand->consumers().empty()) return false;
  return operand->IsData() && operand->IsConstant();
}

// The operand must have passed IsNumber.
int64_t ValueOf(const Operand* number) {
  return number->IsSymbol() ? ReadConstantValue(number) : number->Read({});
}

// The same for operands that always have the same value. One register may hold
// different values in turn, so what has a producer is only like itself.
std::pair<int32_t, std::string> KeyOf(const Operand* base) {
  // No base sorts first. Operands without a producer share the number 0 and differ by their text,
  // so two operands that both print as x are equal.
  if (base == nullptr) return {-1, ""};
  if (base->producer() != nullptr) return {base->id(), ""};
  return {0, base->ToString()};
}

// Narrower results are not looked through when an address is decomposed: in 8 bits, 250 + 10 gives
// 4 instead of 260.
constexpr int32_t kAddressWidth = 16;

// Whether the instruction computes all bits that its reader sees. Sums of 8
// bits begin anew behind 255, and an address does not.
bool HasBits(const Instruction* producer, int32_t reader_width) {
  return producer != nullptr && IsPlain(*producer) &&
         producer->width() >= reader_width;
}

// Whether the instruction may read less than that, such as the low half of a
// number that was shifted to the left.
bool LosesBits(const ScaledOffsetOperand& form, const Instruction& reader) {
  // Compares the range of the whole form with what the reader's type holds. With a base from 0 to
  // 255, times 4 plus 12 ends at 1032 and fits 16 bits, but times 16384 does not. A plain number
  // passes.
  if (form.base == nullptr) return false;
  const Bounds base = reader.program()->inferred_values().GetBounds(form.base);
  const Bounds value = base * Bounds(static_cast<double>(form.scale)) +
                       Bounds(static_cast<double>(form.offset));
  return !value.IsWithin(
      Bounds::ForBitWidth(reader.width(), reader.is_signed()));
}

// Decomposes the first input, then applies the producer's own operation to that form. For t0 * 4,
// + 8, / 4 the form goes from {t0, 4, 0} to {t0, 4, 8} to {t0, 1, 2}. Whenever a step does not
// fit, the operand itself is returned as the base and the work on its inputs is dropped.
ScaledOffsetOperand Decompose(Operand* operand, int32_t reader_width) {
  if (operand == nullptr) return {};
  if (IsNumber(operand)) return {nullptr, 0, ValueOf(operand)};
  const ScaledOffsetOperand leaf = {operand, 1, 0};
  const Instruction* const producer = operand->producer();
  // All inputs but the first must be numbers. A mov ends the walk here too, unlike in the other
  // two forms.
  if (!HasBits(producer, reader_width) || producer->Inputs().size() < 2 ||
      !std::all_of(producer->Inputs().begin() + 1, producer->Inputs().end(),
                   IsNumber)) {
    return leaf;
  }

  // The producer is now the reader, so its width decides how many bits the next instruction up
  // must have.
  ScaledOffsetOperand form = Decompose(producer->Input(0), producer->width());
  const auto number = static_cast<int32_t>(ValueOf(producer->Input(1)));
  const auto scale = [&form](int64_t factor) {
    form.scale *= factor;
    form.offset *= factor;
    return form;
  };
  // Scale and offset must both divide evenly, or the rounding would depend on the base: (t0 + 3) /
  // 2 stays whole. Lost upper bits also forbid it, since a division does not bring them back.
  const auto divide = [&](int64_t divisor) {
    if (divisor == 0 || form.scale % divisor != 0 ||
        form.offset % divisor != 0 || LosesBits(form, *producer)) {
      return leaf;
    }
    form.scale /= divisor;
    form.offset /= divisor;
    return form;
  };
  // Negative shift counts and those from 31 on leave the value as a base.
  const bool is_power = number >= 0 && number < 31;
  switch (producer->Opcode()) {
    case OPCODE_add:
      form.offset += number;
      return form;
    case OPCODE_sub:
      form.offset -= number;
      return form;
    case OPCODE_mul:
      return scale(number);
    case OPCODE_shl:
      return is_power ? scale(int64_t{1} << number) : leaf;
    case OPCODE_shr:
      return is_power ? divide(int64_t{1} << number) : leaf;
    case OPCODE_div:
      return divide(number);
    case OPCODE_rem: {
      // If the number divides the scale, the base has no influence on the remainder: t0 * 4 + 6
      // leaves 2 for 4.
      if (number <= 0 || form.scale % number != 0) return leaf;
      // Of a power of 2, lost bits are multiples.
      if ((number & (number - 1)) != 0 && LosesBits(form, *producer)) {
        // A wrap in 16 bits takes away 65536, which is no multiple of 3, so the remainder would
        // change.
        return leaf;
      }
      // For t0 * 4 - 2 and 4, C++ gives -2 here, which becomes 2.
      const int64_t remainder =
          form.offset % number;  // Processors leave none below 0.
      return {nullptr, 0, remainder < 0 ? remainder + number : remainder};
    }
    case OPCODE_mad:
    case OPCODE_madnn:
      if (producer->Inputs().size() != 3) return leaf;
      // Multiplies before it adds, so t0 with 3 and 5 gives {t0, 3, 5}.
      scale(number);
      form.offset += static_cast<int32_t>(ValueOf(producer->Input(2)));
      return form;
    default:
      return leaf;
  }
}

}  // namespace

// Adds up the numbers of nested additions and subtractions until something else comes. A mov ends
// the walk with its input as the base, even if that input is a sum itself.
OffsetOperand DecomposeOffsetOperand(Operand* operand) {
  if (operand == nullptr) return {};
  if (IsNumber(operand)) return {nullptr, ValueOf(operand)};
  const Instruction* const producer = operand->producer();
  if (!HasBits(producer, kAddressWidth)) return {operand, 0};
  const Opcode opcode = producer->Opcode();
  if (opcode == OPCODE_mov) return {producer->Input(0), 0};
  if ((opcode == OPCODE_add || opcode == OPCODE_sub) &&
      IsNumber(producer->Input(1))) {
    const int64_t offset = ValueOf(producer->Input(1));
    OffsetOperand form = DecomposeOffsetOperand(producer->Input(0));
    form.offset += opcode == OPCODE_add ? offset : -offset;
    return form;
  }
  return {operand, 0};
}

Operand* MaterializeOffsetOperand(const OffsetOperand& form,
                                  const InstructionModifiers& modifiers,
                                  Instruction* before) {
  Operand* const offset = before->program()->GetConstantOperand(form.offset);
  if (form.base == nullptr) return offset;
  // Also needed when the base is returned as it is, because the caller reads it at this place.
  ImportForConsumer(form.base, before);
  if (form.offset == 0) return form.base;
  return Emitter(before, modifiers)(OPCODE_add, {form.base, offset});
}

// Adds the form's offset to what is known of the base. False can also mean that too little is
// known. The divisor must not be 0.
bool IsOffsetOperandAligned(const Program& program, const OffsetOperand& form,
                            int64_t divisor) {
  if (form.base == nullptr) return form.offset % divisor == 0;
  const Alignment base = program.inferred_values().GetAlignment(form.base);
  return Alignment(base.factor, base.offset + form.offset)
      .IsMultipleOf(divisor);
}

// The base counts first, so forms that differ only in their numbers lie side by side in an ordered
// container.
bool operator<(const ScaledOffsetOperand& a, const ScaledOffsetOperand& b) {
  const auto key = [](const ScaledOffsetOperand& form) {
    return std::make_tuple(KeyOf(form.base), form.scale, form.offset);
  };
  return key(a) < key(b);
}

ScaledOffsetOperand DecomposeScaledOffsetOperand(Operand* operand) {
  return Decompose(operand, kAddressWidth);
}

SumWithSymbols::SumWithSymbols(Operand* operand, const Instruction* at) {
  if (operand == nullptr) return;
  // Comes before the test for symbols, so a symbol with a known value goes into the offset and not
  // into the terms.
  if (IsNumber(operand)) {
    offset_ = ValueOf(operand);
    return;
  }
  if (operand->IsSymbol()) {
    *this += operand;
    return;
  }
  // Set before the walk, so that each early return below leaves the whole operand as the base,
  // with offset 0.
  base_ = operand;
  const Instruction* const producer = operand->producer();
  if (!HasBits(producer, kAddressWidth) ||
      (at != nullptr && producer->block_head() != at->block_head())) {
    return;
  }
  const Opcode opcode = producer->Opcode();
  if (opcode == OPCODE_mov) {
    *this = SumWithSymbols(producer->Input(0), at);
  } else if (opcode == OPCODE_add || opcode == OPCODE_sub) {
    const SumWithSymbols right(producer->Input(1), at);
    // There is room for one base only, and it must come from the left side. A sum of two registers
    // therefore stays whole.
    if (right.base_ != nullptr) return;
    *this = SumWithSymbols(producer->Input(0), at);
    AddTerms(right, opcode == OPCODE_sub);
  }
}

void SumWithSymbols::set_base(Operand* base) {
  CHECK(base != nullptr);
  base_ = base;
}

// Subtracting turns all signs around: taking away s - r + 3 subtracts s, adds r and lowers the
// offset by 3.
void SumWithSymbols::AddTerms(const SumWithSymbols& other, bool subtracts) {
  offset_ += subtracts ? -other.offset_ : other.offset_;
  for (const auto& [name, symbol] : other.added_) AddSymbol(symbol, subtracts);
  for (const auto& [name, symbol] : other.subtracted_)
    AddSymbol(symbol, !subtracts);
}

void SumWithSymbols::AddSymbol(Operand* symbol, bool subtracts) {
  Symbols& same_side = subtracts ? subtracted_ : added_;
  Symbols& other_side = subtracts ? added_ : subtracted_;
  const std::string name = symbol->ToString();
  const auto opposite = other_side.find(name);
  // One occurrence cancels one on the other side, which keeps each name on one side at most. A
  // symbol added twice and subtracted once remains once.
  if (opposite != other_side.end()) {
    other_side.erase(opposite);
  } else {
    same_side.emplace(name, symbol);
  }
}

SumWithSymbols& SumWithSymbols::operator+=(Operand* operand) {
  if (IsNumber(operand)) {
    offset_ += ValueOf(operand);
  } else {
    CHECK(operand->IsSymbol()) << "Unreachable code: " << *operand;
    AddSymbol(operand, /*subtracts=*/false);
  }
  return *this;
}

SumWithSymbols& SumWithSymbols::operator-=(Operand* operand) {
  if (IsNumber(operand)) {
    offset_ -= ValueOf(operand);
  } else {
    CHECK(operand->IsSymbol()) << "Unreachable code: " << *operand;
    AddSymbol(operand, /*subtracts=*/true);
  }
  return *this;
}

// Starts with base and offset, then chains one instruction for each symbol, additions first and by
// name within each side. The same form thus gives the same sequence.
Operand* SumWithSymbols::Materialize(Instruction* before) const {
  const Emitter emit(before, InstructionModifiers::Signed16());
  Operand* value = CreateAddressCalculation(before, base_, 1, offset_);
  for (const auto& [name, symbol] : added_) {
    value = emit(OPCODE_add, {value, symbol});
  }
  for (const auto& [name, symbol] : subtracted_) {
    value = emit(OPCODE_sub, {value, symbol});
  }
  return value;
}

bool operator<(const SumWithSymbols& a, const SumWithSymbols& b) {
  const auto base_a = KeyOf(a.base_), base_b = KeyOf(b.base_);
  if (base_a != base_b) return base_a < base_b;
  const auto sizes = [](const SumWithSymbols& form) {
    return std::make_tuple(form.offset_, form.added_.size(),
                           form.subtracted_.size());
  };
  // Names are compared only if offsets and counts agree.
  if (sizes(a) != sizes(b)) return sizes(a) < sizes(b);
  using Symbols = SumWithSymbols::Symbols;
  const auto compare = [](const Symbols& x, const Symbols& y) {
    const auto has_smaller_name = [](const auto& p, const auto& q) {
      return p.first < q.first;
    };
    return std::lexicographical_compare(x.begin(), x.end(), y.begin(), y.end(),
                                        has_smaller_name);
  };
  // Asks in both directions, because the subtracted symbols may decide only when the added ones
  // are equal. Only names count, so different operands for one symbol do not matter.
  if (compare(a.added_, b.added_)) return true;
  if (compare(b.added_, a.added_)) return false;
  return compare(a.subtracted_, b.subtracted_);
}

}  // namespace korvane::translation
