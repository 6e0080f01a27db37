#include "korvane/compiler/machine_specific/emulate_floating_point.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "absl/base/casts.h"
#include "base/check.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/software_float.h"
#include "korvane/compiler/machine_specific/util/carried_halves.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// The exponent of a mantissa that is the number itself.
constexpr int kIntegerExponent = 141;

bool ReadsAsFloat(const Instruction& reader, const Operand* value) {
  const bool chooses =
      reader.Opcode() == OPCODE_sel && reader.Input(0) == value;
  return reader.Opcode() == OPCODE_f2i ||
         (reader.IsFloatingPoint() && reader.Opcode() != OPCODE_i2f &&
          !chooses);
}

// Maybe behind further blocks.
bool IsReadAsFloat(const Operand* value, std::set<const Operand*>* seen) {
  if (!seen->insert(value).second) return false;
  for (const Instruction* reader : value->consumers()) {
    if (!IsBlockBoundary(reader)) {
      if (ReadsAsFloat(*reader, value)) return true;
      continue;
    }
    const Instruction* const start =
        reader->IsBlockStart() ? reader : GetBlockHandleSource(reader);
    for (int i = GetBlockImportIndex(reader); i < reader->GetNumDataInputs();
         ++i) {
      if (reader->Input(i) == value &&
          (IsReadAsFloat(start->Output(i), seen) ||
           IsReadAsFloat(GetBlockHandleTarget(start)->Output(i), seen))) {
        return true;
      }
    }
  }
  return false;
}

// Behind a block, it can also be a plain 0 that a branch has left, or a known
// number: only its readers tell what that is.
bool IsFloat(const Operand* value) {
  if (!value->IsData() || value->IsPredicate()) return false;
  const std::vector<const Operand*> origins = GetOrigins(value);
  std::set<const Operand*> seen;
  return std::any_of(origins.begin(), origins.end(),
                     [](const Operand* origin) {
                       const Instruction* const definition = origin->producer();
                       return definition != nullptr &&
                              definition->IsFloatingPoint() &&
                              definition->Opcode() != OPCODE_sltfp;
                     }) ||
         (value->producer() != nullptr && IsBlockBoundary(value->producer()) &&
          IsReadAsFloat(value, &seen));
}

FloatPair ConstantPair(int64_t bits) {
  float value = base::KnownFloat(bits);
  // One whose mantissa shows it in 14 bits, too.
  if (std::isnan(value)) value = absl::bit_cast<float>(0x7FFFFFFF);
  const base::SoftwareFloat number(value);
  return {CreateNumber(number.exponent), CreateNumber(number.mantissa),
          number.exponent};
}

// Computes in front of an instruction, with 16 bits where nothing else is said.
class FloatEmitter {
 public:
  explicit FloatEmitter(Instruction* before)
      : u16_(before, InstructionModifiers::Unsigned16()),
        s16_(before, InstructionModifiers::Signed16()),
        s32_(before, InstructionModifiers::Signed32()) {}

  FloatPair Add(const FloatPair& a, const FloatPair& b,
                Opcode opcode = OPCODE_add) const {
    // One place more than the larger one has, for the carry.
    Operand* const exponent =
        u16_(OPCODE_add, {u16_(OPCODE_max, {a.exponent, b.exponent}), 1});
    const auto align = [&](const FloatPair& pair) {
      return s16_(OPCODE_shr,
                  {pair.mantissa, u16_(OPCODE_sub, {exponent, pair.exponent})});
    };
    return NormaliseAny({exponent, s16_(opcode, {align(a), align(b)}),
                         std::max(a.max_exponent, b.max_exponent) + 1});
  }

  FloatPair Multiply(const FloatPair& a, const FloatPair& b) const {
    // 16 bits of the product are cut off.
    constexpr int kOrigin = kIntegerExponent - 16;
    Operand* exponent =
        s16_(OPCODE_sub, {u16_(OPCODE_add, {a.exponent, b.exponent}), kOrigin});
    int32_t max_exponent = a.max_exponent + b.max_exponent - kOrigin;
    if (max_exponent > FloatPair::kLargestExponent) {
      max_exponent = FloatPair::kLargestExponent;
      exponent = s16_(OPCODE_min, {exponent, max_exponent});
    }
    return Normalise(
        {exponent,
         s16_.Emit(OPCODE_madnw, {a.mantissa, b.mantissa, 0})->Output(1),
         max_exponent});
  }

  FloatPair Divide(const FloatPair& a, const FloatPair& b) const {
    Operand* const exponent =
        s16_(OPCODE_add, {s16_(OPCODE_sub, {a.exponent, b.exponent}), 127});
    Operand* const dividend = s16_(OPCODE_abs, {a.mantissa});
    Operand* const divisor = s16_(OPCODE_abs, {b.mantissa});
    // 14 bits behind the point. The quotient fits into the low half.
    Instruction* const division =
        u16_.Emit(OPCODE_divw, {u16_(OPCODE_shl, {dividend, 14}), divisor,
                                u16_(OPCODE_shr, {dividend, 2}), 0});
    division->RemoveOutputAt(1)->DeleteIfUnused();
    // No quotient is larger than its dividend, as divisors begin with bit 14.
    // Only that of a division by 0 is: it has all bits.
    Operand* const quotient = u16_(OPCODE_min, {division->Output(0), dividend});
    Operand* const sign =
        s16_(OPCODE_shr, {s16_(OPCODE_xor, {a.mantissa, b.mantissa}), 15});
    return Normalise(
        {exponent, s16_(OPCODE_sub, {s16_(OPCODE_xor, {quotient, sign}), sign}),
         a.max_exponent + 127});
  }

  FloatPair Absolute(const FloatPair& a) const {
    return {a.exponent, s16_(OPCODE_abs, {a.mantissa}), a.max_exponent};
  }

  FloatPair Select(Operand* condition, const FloatPair& a,
                   const FloatPair& b) const {
    return {u16_(OPCODE_sel, {condition, a.exponent, b.exponent}),
            s16_(OPCODE_sel, {condition, a.mantissa, b.mantissa}),
            std::max(a.max_exponent, b.max_exponent)};
  }

  // Compares as one number of 32 bits. Among negative ones, the larger exponent
  // is less.
  Operand* IsLess(const FloatPair& a, const FloatPair& b) const {
    const auto order = [this](const FloatPair& pair) {
      return s16_(OPCODE_xor,
                  {pair.exponent, s16_(OPCODE_shr, {pair.mantissa, 15})});
    };
    return s16_(OPCODE_sltw, {a.mantissa, b.mantissa, order(a), order(b)});
  }

  FloatPair FromInteger(Operand* value, bool has_32_bits) const {
    if (!has_32_bits) {
      return NormaliseAny(
          {CreateNumber(kIntegerExponent), value, kIntegerExponent});
    }
    Operand* const limited = s32_(OPCODE_max, {value, -INT32_MAX});
    Operand* const free_bits =
        u16_(OPCODE_sub, {s32_(OPCODE_clz, {s32_(OPCODE_abs, {limited})}), 1});
    Operand* const high =
        s32_(OPCODE_shr, {s32_(OPCODE_shl, {limited, free_bits}), 16});
    return NormaliseAny({s16_(OPCODE_sub, {kIntegerExponent + 16, free_bits}),
                         high, kIntegerExponent + 16});
  }

  // Rounds down.
  Operand* ToInteger(const FloatPair& a, int32_t width, bool saturates) const {
    const bool has_32_bits = width == 32;
    const Emitter& emit = has_32_bits ? s32_ : s16_;
    Operand* const bits = s16_(OPCODE_sub, {kIntegerExponent, a.exponent});
    Operand* const is_large = s16_(OPCODE_slt, {bits, 0});
    Operand* large = emit(OPCODE_shl, {a.mantissa, s16_(OPCODE_abs, {bits})});
    if (saturates) {
      Operand* const limit =
          emit(OPCODE_xor, {emit(OPCODE_shr, {a.mantissa, 15}),
                            has_32_bits ? INT32_MAX : INT16_MAX});
      const int free_bits = has_32_bits ? 16 : 0;
      large = emit(OPCODE_sel,
                   {s16_(OPCODE_slt, {bits, -free_bits}), limit, large});
    }
    Operand* const integer = emit(
        OPCODE_sel, {is_large, large, s16_(OPCODE_shr, {a.mantissa, bits})});
    if (width != 8) return integer;
    return saturates ? s16_(OPCODE_min,
                            {s16_(OPCODE_max, {integer, INT8_MIN}), INT8_MAX})
                     : s16_(OPCODE_shr, {s16_(OPCODE_shl, {integer, 8}), 8});
  }

 private:
  // Also a mantissa whose magnitude needs 16 bits.
  FloatPair NormaliseAny(const FloatPair& a) const {
    return Normalise({a.exponent, s16_(OPCODE_max, {a.mantissa, -INT16_MAX}),
                      a.max_exponent});
  }
  // Moves the first one of the mantissa to bit 14. What is too small becomes 0.
  FloatPair Normalise(const FloatPair& a) const {
    Operand* const free_bits = u16_(
        OPCODE_sub, {u16_(OPCODE_clz, {s16_(OPCODE_abs, {a.mantissa})}), 1});
    Operand* const exponent = s16_(OPCODE_sub, {a.exponent, free_bits});
    Operand* const is_number = s16_(
        OPCODE_pand,
        {s16_(OPCODE_sne, {a.mantissa, 0}), s16_(OPCODE_slt, {0, exponent})});
    return Select(
        is_number,
        {exponent, s16_(OPCODE_shl, {a.mantissa, free_bits}), a.max_exponent},
        {CreateNumber(0), CreateNumber(0), 0});
  }

  const Emitter u16_;
  const Emitter s16_;
  const Emitter s32_;
};

constexpr char kNowhereStored[] = "Images and memories have no floats";

}  // namespace

bool EmulateFloatingPoint::NeedsEmulation() const {
  return std::any_of(program_->instructions().begin(),
                     program_->instructions().end(), [](const Instruction* i) {
                       return i->IsFloatingPoint() || i->Opcode() == OPCODE_f2i;
                     });
}

util::Status EmulateFloatingPoint::TryTranslate() {
  FindUnreadValues();
  CarryHalvesThroughBlocks(program_, {INSTRUCTION_MODIFIER_fp}, IsFloat);
  VisitInstructions([this](Instruction* i) {
    if (status_.ok()) Rewrite(i);
  });
  RETURN_IF_ERROR(status_);
  for (const auto& [id, pair] : pairs_) {
    ImportForAllConsumers(pair.exponent);
    ImportForAllConsumers(pair.mantissa);
  }
  return util::OkStatus();
}

void EmulateFloatingPoint::FindUnreadValues() {
  for (const Instruction* start : program_->instructions()) {
    if (!start->IsBlockStart()) continue;
    const Instruction* const end = GetBlockHandleTarget(start);
    for (int i = GetBlockImportIndex(start); i < start->GetNumDataInputs();
         ++i) {
      std::set<const Operand*> seen;
      if (IsImportUnnamed(start, i) || IsReadAsFloat(start->Output(i), &seen) ||
          IsReadAsFloat(end->Output(i), &seen)) {
        continue;
      }
      unread_.insert({start->Input(i)->id(), end->Input(i)->id()});
    }
  }
}

void EmulateFloatingPoint::Rewrite(Instruction* instruction) {
  const FloatEmitter emit(instruction);
  if (instruction->Opcode() == OPCODE_f2i) {
    if (!instruction->is_signed()) {
      return Refuse("Unsigned f2i not supported yet: ", *instruction,
                    "f2i.s gives the same for floats that aren't negative");
    }
    ReplaceByResult(
        instruction,
        emit.ToInteger(GetPair(instruction->Input(0), instruction),
                       instruction->width(),
                       instruction->HasModifier(INSTRUCTION_MODIFIER_sat)));
  } else if (!instruction->IsFloatingPoint()) {
    return;
  } else if (instruction->Opcode() == OPCODE_i2f) {
    if (!instruction->is_signed()) {
      return Refuse("Unsigned i2f not supported yet: ", *instruction,
                    "What it reads must have a sign, as from input.s or add.s");
    }
    SetPair(instruction, emit.FromInteger(instruction->Input(0),
                                          instruction->IsConstantInt(1, 32)));
  } else if (instruction->Opcode() == OPCODE_pack) {
    SetPair(instruction, {instruction->Input(0), instruction->Input(1)});
  } else if (instruction->Opcode() == OPCODE_unpack) {
    RewriteUnpack(instruction);
  } else if (instruction->Opcode() == OPCODE_dump) {
    RewriteDump(instruction);
  } else if (instruction->IsLoad() || instruction->IsStore()) {
    Refuse("Don't know how to emulate ", *instruction, kNowhereStored);
  } else {
    RewriteArithmetic(instruction);
  }
}

void EmulateFloatingPoint::RewriteUnpack(Instruction* unpack) {
  const FloatPair pair = GetPair(unpack->Input(0), unpack);
  for (Operand* const part : {pair.exponent, pair.mantissa}) {
    EmitMove(unpack, part, unpack->RemoveOutputAt(0));
  }
  RemoveInstruction(unpack);
}

void EmulateFloatingPoint::RewriteDump(Instruction* dump) {
  std::vector<Operand*> inputs;
  for (Operand* const input : dump->Inputs()) {
    if (input->IsData()) {
      const FloatPair pair = GetPair(input, dump);
      inputs.push_back(pair.exponent);
      inputs.push_back(pair.mantissa);
    } else {
      inputs.push_back(input);
    }
  }
  const Emitter emit(dump, InstructionModifiers::Unsigned16());
  ReplaceInstruction(dump, emit.Make(OPCODE_dumpswfp, inputs),
                     /*move_outputs=*/false);
}

void EmulateFloatingPoint::RewriteArithmetic(Instruction* instruction) {
  if (instruction->Opcode() == OPCODE_sel &&
      !instruction->Input(0)->IsPredicate()) {
    const Emitter emit(
        instruction,
        WithWidth(InstructionModifiers::Unsigned16(), instruction->width()));
    SetInput(instruction, 0, emit(OPCODE_sne, {instruction->Input(0), 0}));
  }
  FloatPair operands[3];
  int count = 0;
  for (Operand* const input : instruction->Inputs()) {
    if (!input->IsData() || input->IsPredicate()) continue;
    CHECK_LT(count, 3) << *instruction;
    operands[count++] = GetPair(input, instruction);
  }
  if (ShowsDebugOutput()) {
    std::printf("Emulated %s\n", instruction->ToString().c_str());
  }
  const auto& [a, b, c] = operands;
  const FloatEmitter emit(instruction);
  switch (instruction->Opcode()) {
    case OPCODE_absfp:
      return SetPair(instruction, emit.Absolute(a));
    case OPCODE_addfp:
      return SetPair(instruction, emit.Add(a, b));
    case OPCODE_subfp:
      return SetPair(instruction, emit.Add(a, b, OPCODE_sub));
    case OPCODE_mulfp:
      return SetPair(instruction, emit.Multiply(a, b));
    case OPCODE_madfp:
      return SetPair(instruction, emit.Add(emit.Multiply(a, b), c));
    case OPCODE_divfp:
      return SetPair(instruction, emit.Divide(a, b));
    case OPCODE_sel:
      return SetPair(instruction, emit.Select(instruction->Input(0), a, b));
    case OPCODE_mov:
    case OPCODE_set:
      return SetPair(instruction, a);
    case OPCODE_sltfp:
      return ReplaceByResult(instruction, emit.IsLess(a, b));
    default:
      return Refuse("Don't know how to emulate ", *instruction,
                    "Floats know absfp, addfp, subfp, mulfp, madfp, divfp, "
                    "sltfp, sel and conversions");
  }
}

void EmulateFloatingPoint::Refuse(const char* fault,
                                  const Instruction& instruction,
                                  const char* remedy) {
  status_ = util::MakeInvalidArgumentStatus()
            << program_->name() << ": " << fault << instruction << ". "
            << remedy;
}

FloatPair EmulateFloatingPoint::GetPair(const Operand* value,
                                        const Instruction* reader) {
  const auto known = pairs_.find(value->id());
  if (known != pairs_.end()) return known->second;
  // Where a block carries a float, it may begin as any number.
  const Instruction* const move = value->producer();
  int64_t bits = 0;
  if (value->IsConstant()) {
    bits = value->Read(program_->ConstantContext());
  } else if (move != nullptr && IsMove(move) && move->HasConstantInput(0)) {
    bits = move->ReadConstantInput(0);
  } else if (reader->Opcode() != OPCODE_unpack ||
             unread_.count(value->id()) == 0) {
    Refuse("Don't know how to emulate ", *reader, kNowhereStored);
  }
  const FloatPair pair = ConstantPair(bits);
  // Maybe nobody reads both.
  program_->Keep(pair.exponent);
  program_->Keep(pair.mantissa);
  return pair;
}

void EmulateFloatingPoint::SetPair(Instruction* instruction,
                                   const FloatPair& pair) {
  CHECK_EQ(instruction->GetNumDataOutputs(), 1) << *instruction;
  pairs_[instruction->Output(0)->id()] = pair;
  RemoveInstruction(instruction);
}

}  // namespace korvane::translation
