/*
 * Rewrites instructions on bytes for registers of 16 bits. Emulate8bitIO widens loads and stores
 * and leaves other byte instructions as they are; Emulate8bitArithmetic takes those. It looks each
 * opcode up in kRules, which says whose upper halves have to be right and whether that of the
 * result is, and notes the latter in bytes_. Extend() reads these notes when an instruction needs
 * the whole register, so a writer has to be rewritten before those who read it.
 */
#include "korvane/compiler/machine_specific/emulate_8bit_arithmetic.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <vector>

#include "korvane/base/integer_math.h"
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

constexpr int kByte = 8;  // In bits.

// A register with this byte and the upper half that belongs to it.
Operand* EmitExtension(Operand* value, bool is_signed, Instruction* before) {
  // A number is extended here and now, without an instruction: 200 becomes -56 with a sign, and
  // 300 becomes 44 without.
  if (value->ConstantType() == OPERAND_CONSTANT_Constant) {
    return CreateNumber(base::ExtendBits(value->Index(), kByte, is_signed));
  }
  if (IsInMemory(value)) {
    value = EmitMove(before, value, CreateRegisterForMemoryOperand(value));
  }
  if (!is_signed) {
    return Emitter(before, InstructionModifiers::Unsigned16())(OPCODE_and,
                                                               {value, 255});
  }
  // Moves the sign of the byte to bit 15 and back down with copies of it: 0x01C8, 0xC800, 0xFFC8,
  // which is -56.
  const Emitter s16(before, InstructionModifiers::Signed16());
  return s16(OPCODE_shr, {s16(OPCODE_shl, {value, kByte}), kByte});
}

// --- Loads and stores

// Loads leave the upper half empty. Who computes with bytes does not mind.
void ExtendLoaded(Instruction* load) {
  if (!load->is_signed()) return;
  Operand* const value = load->Output(0);
  std::vector<Instruction*> readers;
  // Collected first, as ReplaceInput() below changes who reads the value. Those who read no more
  // than 8 bits keep the loaded register.
  std::copy_if(value->consumers().begin(), value->consumers().end(),
               std::back_inserter(readers), [value](const Instruction* i) {
                 return BitsRead(*i, value) > kByte;
               });
  if (value->HasHalo()) {
    // Nothing can be computed in the halo. Inside the block it is a byte, which
    // its readers extend.
    const auto blocks = std::partition(
        readers.begin(), readers.end(),
        [](Instruction* reader) { return !IsBlockBoundary(reader); });
    // The partition has put block boundaries last. They get a copy of what was loaded, and leave
    // the list before the extended value goes to the rest.
    for (auto block = blocks; block != readers.end(); ++block) {
      ReplaceInput(
          *block, value,
          EmitMove(*block, value, CreateOperandLike(value), OPCODE_copy));
    }
    readers.erase(blocks, readers.end());
  }
  if (readers.empty()) return;
  Operand* const extended = EmitExtension(
      value, /*is_signed=*/true, load->program()->NextInstruction(load));
  for (Instruction* reader : readers) ReplaceInput(reader, value, extended);
  ImportForAllConsumers(extended);
}

// Who loads an element relies on its upper half, and without a sign on zeros
// there. Readers with a sign extend it themselves.
void ExtendStored(Instruction* store, int input) {
  Operand* const value = store->Input(input);
  // Behind a branch, only one of them may be such a byte.
  const std::vector<const Operand*> origins = GetOrigins(value);
  // Such a byte is left as it is here: the store gets 16 bits, and Emulate8bitArithmetic clears
  // the upper half for a reader of that size. Others are cleared now, among them numbers, which
  // have no producer: 300 is stored as 44.
  const bool is_byte =
      std::all_of(origins.begin(), origins.end(), [](const Operand* origin) {
        const Instruction* const definition = origin->producer();
        return definition != nullptr && definition->width() == kByte &&
               !definition->is_signed();
      });
  if (!is_byte) {
    SetInput(store, input, EmitExtension(value, /*is_signed=*/false, store));
  }
}

// --- Arithmetic

// Bit i stands for input i.
constexpr uint32_t kNone = 0;
constexpr uint32_t kFirst = 0b1;
constexpr uint32_t kSecond = 0b10;
constexpr uint32_t kAll = ~0u;

// What becomes of one opcode. kAny promises nothing about the upper half of the result: 200 + 100
// gives 0x012C, whose low byte 44 is right while the 1 above it isn't part of the byte.
struct ByteRule {
  Opcode opcode;
  // Whose upper halves the result depends on.
  uint32_t extended_inputs;
  // Whether the upper half of the result is right: always, if the instruction
  // is unsigned, or if those of the inputs are.
  enum Result { kAny, kFits, kFitsUnsigned, kPassed } result;
  // Does the same with each half of its registers.
  Opcode halves = OPCODE_NONE;
};

// An input needs extension if its upper half can reach the low byte of the result. In add, mul or
// xor it can't, as a bit there depends on none above it. In shr it moves down, and in slt or div
// it counts as part of the number. An opcode without a row is refused.
constexpr ByteRule kRules[] = {
    {OPCODE_abs, kFirst, ByteRule::kAny, OPCODE_dabs},  // 128 for -128.
    {OPCODE_absadd, kFirst, ByteRule::kAny},
    {OPCODE_add, kNone, ByteRule::kAny, OPCODE_dadd},
    {OPCODE_and, kNone, ByteRule::kAny},
    {OPCODE_avg, kAll, ByteRule::kFits, OPCODE_davg},
    {OPCODE_copy, kNone, ByteRule::kPassed},
    {OPCODE_div, kAll, ByteRule::kFitsUnsigned},  // 128 for -128 / -1.
    {OPCODE_dump, kAll, ByteRule::kAny},
    {OPCODE_mad, kNone, ByteRule::kAny, OPCODE_dmadnn},
    {OPCODE_max, kAll, ByteRule::kFits, OPCODE_dmax},
    {OPCODE_min, kAll, ByteRule::kFits, OPCODE_dmin},
    {OPCODE_mmov, kNone, ByteRule::kPassed},
    {OPCODE_mov, kNone, ByteRule::kPassed},
    {OPCODE_msub, kNone, ByteRule::kAny, OPCODE_dmsubnn},
    {OPCODE_mul, kNone, ByteRule::kAny, OPCODE_dmadnn},
    {OPCODE_not, kNone, ByteRule::kAny},
    {OPCODE_or, kNone, ByteRule::kAny},
    {OPCODE_rdnx, kNone, ByteRule::kAny},
    {OPCODE_rdnxyi, kNone, ByteRule::kAny},
    {OPCODE_rdny, kNone, ByteRule::kAny},
    {OPCODE_rem, kAll, ByteRule::kFits},
    {OPCODE_sel, kFirst, ByteRule::kPassed},
    {OPCODE_seq, kAll, ByteRule::kFits},
    {OPCODE_set, kNone, ByteRule::kPassed},
    {OPCODE_shift, kNone, ByteRule::kAny},
    {OPCODE_shl, kSecond, ByteRule::kAny, OPCODE_dshl},
    {OPCODE_shr, kAll, ByteRule::kFits, OPCODE_dshr},
    {OPCODE_sle, kAll, ByteRule::kFits},
    {OPCODE_slt, kAll, ByteRule::kFits},
    {OPCODE_sne, kAll, ByteRule::kFits},
    {OPCODE_sub, kNone, ByteRule::kAny, OPCODE_dsub},
    {OPCODE_xor, kNone, ByteRule::kAny},
};

// These would change the result, and get lost with the size.
constexpr InstructionModifier kLostModifiers[] = {
    INSTRUCTION_MODIFIER_sat, INSTRUCTION_MODIFIER_ci, INSTRUCTION_MODIFIER_co,
    INSTRUCTION_MODIFIER_ov,  INSTRUCTION_MODIFIER_f1, INSTRUCTION_MODIFIER_f2,
    INSTRUCTION_MODIFIER_f4,  INSTRUCTION_MODIFIER_f8, INSTRUCTION_MODIFIER_f12,
    INSTRUCTION_MODIFIER_f16};

// For kAny, kFits and kFitsUnsigned; the caller works out kPassed from the inputs. A signed div
// gets neither: -128 / -1 leaves 0x0080, but a signed reader of that byte needs 0xFF80.
Emulate8bitArithmetic::Fit FitOfResult(const ByteRule& rule, bool is_signed) {
  return {rule.result == ByteRule::kFits && is_signed,
          rule.result != ByteRule::kAny && !is_signed};
}

// Null if there is none.
const ByteRule* FindRule(const Instruction& instruction) {
  const auto rule = std::find_if(std::begin(kRules), std::end(kRules),
                                 [&instruction](const ByteRule& r) {
                                   return r.opcode == instruction.Opcode();
                                 });
  // A modifier can turn a known opcode into an unknown one. With bytes, add.sat makes 255 of 200 +
  // 100; with 16 bits, it would leave 300.
  const bool is_known =
      rule != std::end(kRules) &&
      std::none_of(std::begin(kLostModifiers), std::end(kLostModifiers),
                   [&instruction](InstructionModifier modifier) {
                     return instruction.HasModifier(modifier);
                   });
  return is_known ? rule : nullptr;
}

// Later passes ask, too. What writes an image may tell more.
void LimitToBytes(const std::string& buffer, InferredValues* values) {
  const Bounds bytes = Bounds::ForBitWidth(kByte, /*is_signed=*/false);
  if (!values->GetBufferBounds(buffer).IsWithin(bytes)) {
    values->SetBufferBounds(buffer, bytes);
  }
}

}  // namespace

void Emulate8bitIO::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->width() != kByte) return;
    switch (instruction->Opcode()) {
      case OPCODE_ldc:
      case OPCODE_lut:
      case OPCODE_input:
        LimitToBytes(instruction->Input(0)->ToString(),
                     &program_->inferred_values());
        ExtendLoaded(instruction);
        break;
      case OPCODE_load:
      case OPCODE_vlddm:
      case OPCODE_vldpm:
        ExtendLoaded(instruction);
        break;
      case OPCODE_store:
        ExtendStored(instruction, 2);
        break;
      case OPCODE_output:
        ExtendStored(instruction, 10);
        break;
      case OPCODE_vstpm:
        break;
      // Leaves before the width changes, so arithmetic is still marked as 8 bits when
      // Emulate8bitArithmetic looks for it.
      default:
        return;
    }
    SetWidth(instruction, 2 * kByte);
  });
}

// The visit can't be broken off, hence the check of status_ for each instruction. Imports wait
// until the end, when the extended values have got their readers.
util::Status Emulate8bitArithmetic::TryTranslate() {
  VisitInstructions([this](Instruction* i) {
    if (status_.ok()) Rewrite(i);
  });
  RETURN_IF_ERROR(status_);
  for (const auto& [key, value] : extended_) ImportForAllConsumers(value);
  return util::OkStatus();
}

// Whoever isn't 8 bits wide reads a whole register, so bytes among its inputs are extended by
// their own sign. Byte instructions without inputs, and def, have nothing to extend and just
// change their width.
void Emulate8bitArithmetic::Rewrite(Instruction* instruction) {
  if (IsBlockBoundary(instruction)) {
    RewriteBlockBoundary(instruction);
  } else if (instruction->width() != kByte) {
    ExtendInputs(instruction, static_cast<int>(instruction->Inputs().size()));
  } else if (instruction->Opcode() != OPCODE_def &&
             !instruction->Inputs().empty()) {
    RewriteArithmetic(instruction);
  } else {
    SetWidth(instruction, 2 * kByte);
  }
}

// Another value can come here, too, that is no byte.
void Emulate8bitArithmetic::RewriteBlockBoundary(Instruction* boundary) {
  const int first_import = GetBlockImportIndex(boundary);
  // What a loop counts with are numbers of 16 bits.
  ExtendInputs(boundary, first_import);
  // There are two ways to carry a byte through a block. With a halo it goes in as it is, and its
  // output counts as a byte again. Without one it is extended in front, and its output, with no
  // entry in bytes_, passes for a number of 16 bits.
  for (int i = first_import; i < boundary->GetNumDataInputs(); ++i) {
    Operand* const input = boundary->Input(i);
    if (boundary->Output(i)->IsRegister() && input->HasHalo()) {
      // Nothing can be computed in the halo, so that readers extend it.
      const std::vector<const Operand*> origins =
          GetOrigins(boundary->Output(i));
      if (std::any_of(origins.begin(), origins.end(),
                      [this](const Operand* origin) {
                        // An origin that was rewritten has lost its 8 bits, but left an entry. One
                        // whose turn is still to come, as at the end of a loop, has no entry but
                        // its old width.
                        return bytes_.count(origin->id()) != 0 ||
                               (origin->producer() != nullptr &&
                                origin->producer()->width() == kByte);
                      })) {
        bytes_[boundary->Output(i)->id()] = Fit();
      }
    } else if (boundary->Output(i)->IsRegister() &&
               bytes_.count(input->id()) != 0) {
      Operand* value = Extend(input, IsSignedValue(input), boundary);
      // Both ends of a block have registers of one type.
      if (value->RegisterType() != input->RegisterType()) {
        value = EmitMove(boundary, value, CreateOperandLike(input));
      }
      SetInput(boundary, i, value);
    }
  }
  SetWidth(boundary, 2 * kByte);
}

void Emulate8bitArithmetic::RewriteArithmetic(Instruction* instruction) {
  const ByteRule* const found = FindRule(*instruction);
  if (found == nullptr) {
    status_ = util::MakeInvalidArgumentStatus()
              << program_->name() << ": Unimplemented code Unable to emulate "
              << *instruction << ". It doesn't go with 8 bits";
    return;
  }
  const ByteRule& rule = *found;
  const bool is_signed = instruction->is_signed();
  const bool uses_halves = uses_halves_ && rule.halves != OPCODE_NONE;
  // But dshr shifts both by the same amount, and needs to know it.
  const bool has_free_half = uses_halves && rule.opcode != OPCODE_shr;
  // With a half to itself, the byte doesn't meet the upper bits, so nothing needs extension.
  const uint32_t extended_inputs = has_free_half ? kNone : rule.extended_inputs;
  // For kPassed: the result fits a kind of reader if each input that may become it does. When sel
  // chooses between some byte and 200, signed readers drop out, as 200 is no signed byte.
  Fit passed = {true, true};
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    Operand* const input = instruction->Input(i);
    if (!input->IsData() || input->IsPredicate()) continue;
    if ((extended_inputs >> i & 1) != 0) {
      SetInput(instruction, i,
               Extend(input, ReadsSign(*instruction), instruction));
    } else {
      const Fit fit = FitOf(input);
      passed.for_signed &= fit.for_signed;
      passed.for_unsigned &= fit.for_unsigned;
    }
  }
  if (instruction->GetNumDataOutputs() > 0 &&
      !instruction->Output(0)->IsPredicate()) {
    // An entry is needed even if nothing fits, since ExtendInputs() takes values without one for
    // full numbers.
    bytes_[instruction->Output(0)->id()] = has_free_half ? Fit()
                                           : rule.result == ByteRule::kPassed
                                               ? passed
                                               : FitOfResult(rule, is_signed);
  }
  if (ShowsDebugOutput()) {
    std::printf("Emulated %s\n", instruction->ToString().c_str());
  }
  SetWidth(instruction, 2 * kByte);
  // shr comes here with extended inputs. Shifting an upper half of 0x00, or of 0xFF with a sign,
  // on its own leaves it as it was, so the noted fit holds for dshr, too.
  if (uses_halves) {
    ReplaceBy(instruction, rule.halves, instruction->Inputs());
  }
}

void Emulate8bitArithmetic::ExtendInputs(Instruction* reader, int count) {
  for (int i = 0; i < count; ++i) {
    Operand* const input = reader->Input(i);
    if (bytes_.count(input->id()) == 0) continue;
    SetInput(reader, i, Extend(input, IsSignedValue(input), reader));
  }
}

Emulate8bitArithmetic::Fit Emulate8bitArithmetic::FitOf(
    const Operand* value) const {
  // 200 fits unsigned readers, -5 signed ones, 100 both and 300 neither. A value without an entry
  // fits neither.
  if (value->ConstantType() == OPERAND_CONSTANT_Constant) {
    const int64_t number = value->Index();
    return {number == base::ExtendBits(number, kByte, true),
            number == base::ExtendBits(number, kByte, false)};
  }
  const auto found = bytes_.find(value->id());
  return found == bytes_.end() ? Fit() : found->second;
}

Operand* Emulate8bitArithmetic::Extend(Operand* value, bool is_signed,
                                       Instruction* reader) {
  const Fit fit = FitOf(value);
  if (is_signed ? fit.for_signed : fit.for_unsigned) return value;
  if (value->producer() == nullptr) {
    return EmitExtension(value, is_signed, reader);
  }
  // The sign is part of the key, as one byte can need both forms: 0xC8 is 200 to one reader and
  // -56 to another. Later readers of the same kind get the same register again.
  Operand*& extended = extended_[{value->id(), is_signed}];
  if (extended == nullptr) {
    extended = EmitExtension(value, is_signed, FirstPlaceToRead(value, reader));
  }
  return extended;
}

}  // namespace korvane::translation
