/*
 * Replaces instructions on floats by integer ones. A float becomes a pair of 16-bit registers, an
 * exponent and a signed mantissa, and means mantissa * 2^(exponent - 141). LearnFormat() first
 * walks back from readers to find out which values are read as floats or integers, and refuses
 * what was written as the other kind; then instructions are rewritten. FloatEmitter writes the
 * arithmetic, and pairs_ leads from the id of a value to its pair, so that a reader finds what the
 * writer left. An error in status_ stops the work.
 */
#include "korvane/compiler/machine_specific/emulate_floating_point.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <utility>
#include <vector>

#include "absl/base/casts.h"
#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/software_float.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// The exponent of a mantissa that is the number itself.
constexpr int kIntegerExponent = 141;

// Which can be an integer or a float.
bool WritesKnownNumber(const Instruction& writer) {
  return IsMove(&writer) && writer.HasConstantInput(0);
}

// 1.0 is 127 and 16384: bit 14 of the mantissa is its first one, and 16384 * 2^(127 - 141) is 1.
// The exponent is known exactly here, and so is the bound for what is computed with it.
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

  // Both mantissas move right by at least one place to a common exponent, so that their sum fits
  // into 16 bits. 1.0 + 1.0: the exponent is 128, each mantissa 8192, and the sum 16384 means 2.0.
  FloatPair Add(const FloatPair& a, const FloatPair& b,
                Opcode opcode = OPCODE_add) const {
    // One place more than the larger one has, for the carry.
    Operand* const exponent =
        u16_(OPCODE_add, {u16_(OPCODE_max, {a.exponent, b.exponent}), 1});
    const auto align = [&](const FloatPair& pair) {
      return s16_(OPCODE_shr,
                  {pair.mantissa, u16_(OPCODE_sub, {exponent, pair.exponent})});
    };
    // Two mantissas of -32767 become -16384 each, as shifts round down, and add up to -32768,
    // whose magnitude plain Normalise() can't take.
    return NormaliseAny({exponent, s16_(opcode, {align(a), align(b)}),
                         std::max(a.max_exponent, b.max_exponent) + 1});
  }

  // 1.0 * 1.0: the exponent is 127 + 127 - 125 = 129, and the upper half of 2^28 is 4096.
  // Normalise() moves that two places up, which gives 127 and 16384 again.
  FloatPair Multiply(const FloatPair& a, const FloatPair& b) const {
    // 16 bits of the product are cut off.
    constexpr int kOrigin = kIntegerExponent - 16;
    Operand* exponent =
        s16_(OPCODE_sub, {u16_(OPCODE_add, {a.exponent, b.exponent}), kOrigin});
    int32_t max_exponent = a.max_exponent + b.max_exponent - kOrigin;
    // max_exponent is what the exponent can reach at most. The min is only spent where that is
    // beyond the limit; a constant factor with a small exponent can save it.
    if (max_exponent > FloatPair::kLargestExponent) {
      max_exponent = FloatPair::kLargestExponent;
      exponent = s16_(OPCODE_min, {exponent, max_exponent});
    }
    return Normalise(
        {exponent,
         s16_.Emit(OPCODE_madnw, {a.mantissa, b.mantissa, 0})->Output(1),
         max_exponent});
  }

  // 1.0 / 1.0: the exponent is 127, and 16384 << 14 divided by 16384 is 16384. A divisor of 0 has
  // the exponent 0, so 1.0 / 0 gives the large number with 254 and 16384, while 0 / 0 gives 0.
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
    // 0 or -1. With -1, the xor turns all bits around and the subtraction adds 1, which makes
    // -quotient.
    Operand* const sign =
        s16_(OPCODE_shr, {s16_(OPCODE_xor, {a.mantissa, b.mantissa}), 15});
    return Normalise(
        {exponent, s16_(OPCODE_sub, {s16_(OPCODE_xor, {quotient, sign}), sign}),
         a.max_exponent + 127});
  }

  void Copy(const FloatPair& from, const FloatPair& to) const {
    u16_.EmitInto(to.exponent, OPCODE_mov, {from.exponent});
    s16_.EmitInto(to.mantissa, OPCODE_mov, {from.mantissa});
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
    // The sign, as 0 or -1, flips the exponent of negative numbers: -2.0 has 128 and gets -129,
    // -1.0 has 127 and gets -128, so -2.0 is less. As the upper half, this decides before the
    // mantissa does.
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
    // How far the number can go up until its first one is at bit 30. For 100000 that is 14 places;
    // the upper half is then 25000 and the exponent 157 - 14 = 143, and 25000 * 2^2 is 100000.
    // Bits left in the lower half are dropped.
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
    // How many bits of the mantissa are behind the point. 1.5 is 127 and 24576 and has 14, so that
    // the shift leaves 1; for -1.5 it leaves -2.
    Operand* const bits = s16_(OPCODE_sub, {kIntegerExponent, a.exponent});
    Operand* const is_large = s16_(OPCODE_slt, {bits, 0});
    Operand* large = emit(OPCODE_shl, {a.mantissa, s16_(OPCODE_abs, {bits})});
    if (saturates) {
      Operand* const limit =
          emit(OPCODE_xor, {emit(OPCODE_shr, {a.mantissa, 15}),
                            has_32_bits ? INT32_MAX : INT16_MAX});
      // The first one is at bit 14. With 32 bits it can move up 16 places, to bit 30, before the
      // number is too large; with 16 bits, not even one.
      const int free_bits = has_32_bits ? 16 : 0;
      large = emit(OPCODE_sel,
                   {s16_(OPCODE_slt, {bits, -free_bits}), limit, large});
    }
    Operand* const integer = emit(
        OPCODE_sel, {is_large, large, s16_(OPCODE_shr, {a.mantissa, bits})});
    // A byte comes from the result for 16 bits: 300 becomes 127 if it saturates, and else 44, the
    // low byte extended by its sign.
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
    // A mantissa of 4096 has three zeros in front, of which one is the place of the sign, so it
    // moves up by 2.
    Operand* const free_bits = u16_(
        OPCODE_sub, {u16_(OPCODE_clz, {s16_(OPCODE_abs, {a.mantissa})}), 1});
    Operand* const exponent = s16_(OPCODE_sub, {a.exponent, free_bits});
    // Exponents of 0 or less and an empty mantissa end as the pair 0, 0. IsLess() needs this: a
    // zero with some other exponent would be larger than small positive numbers.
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

}  // namespace

bool EmulateFloatingPoint::NeedsEmulation() const {
  return std::any_of(program_->instructions().begin(),
                     program_->instructions().end(), [](const Instruction* i) {
                       return i->IsFloatingPoint() || i->Opcode() == OPCODE_f2i;
                     });
}

// Formats are learned for the whole program before anything changes, because the start of a block
// has to know what is read inside and behind it. Halves are imported into blocks at the end, when
// the instructions that read them exist.
util::Status EmulateFloatingPoint::TryTranslate() {
  for (const Instruction* i : program_->instructions()) {
    if (!i->IsFloatingPoint() || !(i->IsLoad() || i->IsStore())) continue;
    Refuse("Don't know how to emulate ", *i,
           "Images and memories have no floats");
    return status_;
  }
  for (const Instruction* reader : program_->instructions()) {
    // Blocks carry what others read.
    const int end = IsBlockBoundary(reader) ? GetBlockImportIndex(reader)
                                            : reader->GetNumDataInputs();
    for (int i = 0; i < end && status_.ok(); ++i) {
      LearnFormat(reader->Input(i), ReadsFloat(*reader, i), *reader,
                  /*is_certain=*/true);
    }
    RETURN_IF_ERROR(status_);
  }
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

// Goes from a reader back through block boundaries to the instructions that wrote the value. A
// place inside a loop has two sources, the start and the end of the round before. is_certain
// becomes false once the walk relies on a loop having no round, and then a mismatch isn't refused.
void EmulateFloatingPoint::LearnFormat(const Operand* value, bool is_float,
                                       const Instruction& reader,
                                       bool is_certain) {
  const Instruction* const writer = value->producer();
  if (!value->IsData() || value->IsPredicate()) return;
  if (writer == nullptr) {
    // Numbers may be either, parameters and positions not.
    if (!is_float || value->IsConstant()) return;
    return Refuse(
        absl::StrCat(value->ToString(), ", an integer, as a float in "), reader,
        "i2f.s converts it");
  }
  const auto [read, is_new] =
      reads_.emplace(std::pair(value->id(), is_float), is_certain);
  // Ends the walk where a loop leads back to itself. A value seen before is followed again only if
  // that was without certainty and this time is with it, since a refusal may have been left out.
  if (!is_new && (read->second || !is_certain)) return;
  read->second = is_certain;
  const int place = FindOutputIndex(writer, value);
  if (!IsBlockBoundary(writer) || place < GetBlockExportIndex(writer)) {
    // A move of a constant passes as a float, too: GetPair() reads its bits.
    if (is_certain && WritesFloat(*writer) != is_float &&
        !(is_float && WritesKnownNumber(*writer))) {
      Refuse(absl::StrCat(is_float ? "An integer" : "A float", " from line ",
                          writer->source_line(), " as ",
                          is_float ? "a float in " : "an integer in "),
             reader,
             is_float ? "i2f.s makes floats; images and memories have none"
                      : "f2i.s converts it");
    }
    return;
  }
  const Instruction* const start = GetBlockHandle(writer)->producer();
  const bool is_loop = start->Opcode() == OPCODE_loop;
  const bool is_behind = writer != start;
  // Behind an if, the value comes from its end or, when the branch isn't taken, from its start;
  // inside, from the start alone.
  if (is_loop || is_behind) {
    LearnFormat(GetBlockHandleTarget(start)->Input(place), is_float, reader,
                is_certain);
  }
  // Behind a loop, only if that has no round.
  LearnFormat(start->Input(place), is_float, reader,
              is_certain && !(is_loop && is_behind));
}

bool EmulateFloatingPoint::IsFloat(const Operand* value) const {
  return reads_.count({value->id(), true}) != 0;
}

bool EmulateFloatingPoint::IsInteger(const Operand* value) const {
  return value->producer() != nullptr &&
         reads_.count({value->id(), false}) != 0;
}

// Start and end of a block keep equal places. At the start both get two new places per float, but
// each fills in its own inputs when its turn comes, as the pairs of the end aren't known before
// the body is rewritten. The end then cleans up the old places of both.
void EmulateFloatingPoint::RewriteBoundary(Instruction* boundary) {
  Instruction* const start = GetBlockHandle(boundary)->producer();
  Instruction* const end = GetBlockHandleTarget(start);
  const int first = GetBlockImportIndex(boundary);
  std::vector<int> floats;
  for (int i = first; i < boundary->GetNumDataInputs(); ++i) {
    if (IsFloat(start->Output(i)) || IsFloat(end->Output(i))) {
      floats.push_back(i);
    }
  }
  if (boundary == start) {
    for (const int place : floats) {
      AddPair(start, place);
      AddPair(end, place);
    }
  }
  // The pairs follow behind all others.
  const int first_half =
      boundary->GetNumDataInputs() - 2 * static_cast<int>(floats.size());
  // With 5 data inputs and 2 floats there are now 9, so the pairs are at 5, 6 and at 7, 8.
  int half = first_half;
  for (const int place : floats) {
    FloatEmitter(boundary).Copy(
        GetPair(boundary->Input(place)),
        {boundary->Input(half), boundary->Input(half + 1)});
    half += 2;
  }
  if (boundary == start) return;
  // From the back, so that a removed place doesn't move those still to be looked at.
  for (int i = first_half - 1; i >= first; --i) {
    if (!start->Input(i)->IsPredicate()) CarryInteger(start, end, i);
  }
}

// The new input registers have no value yet; Copy() in RewriteBoundary() writes them. If the
// output is no register, its halves are null.
void EmulateFloatingPoint::AddPair(Instruction* boundary, int place) {
  const Operand* const input = boundary->Input(place);
  const Operand* const output = boundary->Output(place);
  Operand* halves[2];
  for (Operand*& half : halves) {
    half = output->IsRegister() ? CreateOperandLike(output)
                                : CreateConstantOperand(OPERAND_CONSTANT_Null);
    AddBlockImportExport(boundary, CreateOperandLike(input), half);
  }
  pairs_[output->id()] = {halves[0], halves[1]};
}

// Decides whether an old place stays. Readers of an integer inside or behind the block keep it;
// otherwise it goes from both boundaries at once, so that their places still match.
void EmulateFloatingPoint::CarryInteger(Instruction* start, Instruction* end,
                                        int place) {
  const Operand* const inside = start->Output(place)->IsRegister()
                                    ? start->Output(place)
                                    : start->Input(place);
  const bool is_read = IsInteger(inside) || IsInteger(end->Output(place));
  for (Instruction* const boundary : {start, end}) {
    Operand* const input = boundary->Input(place);
    if (!is_read) {
      boundary->RemoveInputAt(place)->DeleteIfUnused();
      boundary->RemoveOutputAt(place)->DeleteIfUnused();
    } else if (input->IsRegister() && !IsInteger(input)) {
      // A float, which nobody takes for an integer.
      SetInput(boundary, place,
               EmitMove(boundary, CreateNumber(0), CreateOperandLike(input)));
    }
  }
}

void EmulateFloatingPoint::Rewrite(Instruction* instruction) {
  const FloatEmitter emit(instruction);
  if (IsBlockBoundary(instruction)) {
    RewriteBoundary(instruction);
  } else if (instruction->Opcode() == OPCODE_f2i) {
    if (!instruction->is_signed()) {
      return Refuse("Unsigned f2i not supported yet: ", *instruction,
                    "f2i.s gives the same for floats that aren't negative");
    }
    ReplaceByResult(
        instruction,
        emit.ToInteger(GetPair(instruction->Input(0)), instruction->width(),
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
  } else if (instruction->Opcode() == OPCODE_dump) {
    RewriteDump(instruction);
  } else {
    RewriteArithmetic(instruction);
  }
}

void EmulateFloatingPoint::RewriteDump(Instruction* dump) {
  std::vector<Operand*> inputs;
  for (Operand* const input : dump->Inputs()) {
    if (input->IsData()) {
      const FloatPair pair = GetPair(input);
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
  // The halves are chosen with 16 bits. A condition such as 0x10000 would look like 0 there, so it
  // is compared in its full width first.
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
    operands[count++] = GetPair(input);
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

void EmulateFloatingPoint::Refuse(const std::string& fault,
                                  const Instruction& instruction,
                                  const char* remedy) {
  status_ = util::MakeInvalidArgumentStatus()
            << program_->name() << ": " << fault << instruction << ". "
            << remedy;
}

FloatPair EmulateFloatingPoint::GetPair(const Operand* value) {
  const auto known = pairs_.find(value->id());
  if (known != pairs_.end()) return known->second;
  // Else something that nobody takes for a float.
  int64_t bits = 0;
  if (value->IsConstant()) {
    bits = value->Read(program_->ConstantContext());
  } else if (value->producer() != nullptr &&
             WritesKnownNumber(*value->producer())) {
    // A mov of 0x3F800000 that is read as a float gives 1.0, so 127 and 16384.
    bits = value->producer()->ReadConstantInput(0);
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
  // The id has to be read before the instruction goes. Readers still name the old output until
  // they are rewritten and ask GetPair() for it.
  pairs_[instruction->Output(0)->id()] = pair;
  RemoveInstruction(instruction);
}

}  // namespace korvane::translation
