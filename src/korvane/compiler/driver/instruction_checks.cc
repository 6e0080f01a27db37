/*
 * Finds mistakes in single instructions of a program's text and returns the first one as an
 * invalid-argument error. CheckOperands looks at the number and kind of operands, CheckNumbers at
 * constants that are too wide, and CheckFormats follows operands back to the instructions that
 * wrote them, to compare integers with floats. The checks share no state and leave the instruction
 * as it is. Where a value can't be known before a job runs, as with registers or unbound symbols,
 * they let it pass.
 */
#include "korvane/compiler/driver/instruction_checks.h"

#include <algorithm>
#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/value_formats.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// Operands that aren't data have no say, and a list without any data counts as scalar.
bool AreScalar(const std::vector<Operand*>& operands) {
  return std::all_of(operands.begin(), operands.end(), [](const Operand* o) {
    return !o->IsData() || o->IsScalar();
  });
}

// Some are taken apart into several with two inputs. A carry belongs to one.
bool TakesMoreInputs(const Instruction& instruction) {
  constexpr uint32_t kReorderable = META_COMMUTATIVE | META_ASSOCIATIVE;
  const std::vector<Operand*>& inputs = instruction.Inputs();
  // Comparing with the whole mask demands both properties. Only if inputs may be swapped and
  // regrouped can a sum of four be computed as several sums of two.
  return (instruction.Meta() & kReorderable) == kReorderable &&
         instruction.GetNumDataOutputs() == 1 &&
         std::none_of(inputs.begin(), inputs.end(), [](const Operand* input) {
           return input->IsPredicate();
         });
}

// What only reads. Without an arrow, its operands look like results.
bool HasNoResult(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_assert:
    case OPCODE_dump:
    case OPCODE_dumpc:
    case OPCODE_dump32:
    case OPCODE_dumpswfp:
    case OPCODE_membar:
      return true;
    default:
      return false;
  }
}

// --- Floats

// The bits of a float, or this.
constexpr int32_t kInteger = 0;

std::string NameOfFormat(int32_t format) {
  return format == kInteger ? "an integer"
                            : absl::StrCat("a float of ", format, " bits");
}

bool IsFloatOfInstruction(const Operand& value) {
  return value.producer() != nullptr && WritesFloat(*value.producer());
}

// Whether a number may stand for a float. Processors take very small ones for
// 0, and integers or floats of fewer bits look like those. Integers below 0
// look like NaN.
bool IsFloat(int64_t bits, int32_t width) {
  // Instructions of 16 bits know those of 32, too.
  const bool is_half = width == 16 && bits >> 16 == 0;
  // The mask drops the sign, so -1.0 is judged like 1.0. At 16 bits, 1.0 is 0x3c00 or 15360, which
  // lies between 1024 and 31744; the integer 1 lies below and is refused. Read as 32 bits, the
  // same 15360 is below 2^23 and refused too. Infinity itself still passes.
  const int64_t magnitude = bits & (is_half ? INT16_MAX : INT32_MAX);
  const int64_t least = is_half ? 1 << 10 : 1 << 23;
  const int64_t infinity = is_half ? 0x7c00 : 0x7f800000;
  return magnitude == 0 || (magnitude >= least && magnitude <= infinity);
}

// The format is kInteger or the width of a float. Cases are settled in order: predicates, symbols
// without a value, numbers, and last the results of other instructions, for which the writer
// decides.
util::Status CheckFormat(const Instruction& reader, int input, int32_t format) {
  const Operand& value = *reader.Input(input);
  if (value.IsPredicate() && format != kInteger) {
    return Refuse(reader, absl::StrCat(value.ToString(), ", a predicate, as ",
                                       NameOfFormat(format)));
  }
  // Parameters come with each job.
  if (value.IsPredicate() || (value.IsSymbol() && !value.IsConstant())) {
    return util::OkStatus();
  }
  const Instruction* const writer = value.producer();
  // Looks through a mov that isn't marked as floating-point and copies a constant. A moved
  // 0x3f800000 can thus be read as an integer or as a float of 32 bits, because its bits are
  // judged and not its writer.
  const bool is_moved_number =
      writer != nullptr && writer->Opcode() == OPCODE_mov &&
      !writer->IsFloatingPoint() && writer->HasConstantInput(0);
  if (value.IsConstant() || is_moved_number) {
    const int64_t number = is_moved_number ? writer->ReadConstantInput(0)
                                           : reader.ReadConstantInput(input);
    if (format == kInteger || IsFloat(number, format)) return util::OkStatus();
    return Refuse(
        reader, absl::StrCat(number, " is not ", NameOfFormat(format),
                             format == 16 ? ", like 1.0,"
                                          : ", like 1.0f (1.0 has 16 bits),"));
  }
  if (writer == nullptr) return util::OkStatus();
  // Width is part of the format, so a float of 16 bits that is read as one of 32 is refused, just
  // like an integer.
  const int32_t actual =
      IsFloatOfInstruction(value) ? writer->width() : kInteger;
  if (actual == format) return util::OkStatus();
  // Both also take floats, if told.
  const bool moves =
      reader.Opcode() == OPCODE_mov || reader.Opcode() == OPCODE_sel;
  const std::string advice =
      moves && format == kInteger && !reader.IsFloatingPoint()
          ? absl::StrCat(" (", reader.Mnemonic(), ".fp takes floats)")
          : "";
  return Refuse(reader,
                absl::StrCat(value.ToString(), ", ", NameOfFormat(actual),
                             " from line ", writer->source_line(), ", as ",
                             NameOfFormat(format), advice));
}

}  // namespace

// The fault is a fragment that runs on into " in " and the instruction. It therefore has no full
// stop, and ends in a comma where a clause has to be closed.
util::Status Refuse(const Instruction& instruction, const std::string& fault) {
  return util::MakeInvalidArgumentStatus()
         << instruction.program()->name() << ": " << fault << " in "
         << instruction;
}

// Registers are never zero here, as their values aren't known. A float of -0.0 isn't either,
// because its sign bit is set.
bool IsZero(const Instruction& instruction, int input) {
  return instruction.HasConstantInput(input) &&
         instruction.ReadConstantInput(input) == 0;
}

// Faults that any instruction can have come first. After the early return further down, only
// arithmetic and the two conversions are left, with at least one expected input.
util::Status CheckOperands(const Instruction& instruction) {
  if (instruction.HasModifier(INSTRUCTION_MODIFIER_b64)) {
    return Refuse(instruction, "More than 32 bits");
  }
  if ((instruction.Opcode() == OPCODE_terminate ||
       instruction.Opcode() == OPCODE_nop) &&
      instruction.GetNumDataInputs() + instruction.GetNumDataOutputs() > 0) {
    return Refuse(instruction, "Operands without a use");
  }
  if (HasNoResult(instruction) && !instruction.Outputs().empty()) {
    return Refuse(instruction,
                  absl::StrCat("No arrow, as in ",
                               OpcodeName(instruction.Opcode()), " <- t0,"));
  }
  if (!instruction.Children().empty()) {
    return Refuse(instruction, "A pair, which only the compiler makes,");
  }
  if (instruction.Opcode() == OPCODE_daadd ||
      instruction.Opcode() == OPCODE_daaddfp) {
    return Refuse(instruction,
                  "A sum that only the compiler makes, in place of load, add "
                  "and store,");
  }
  for (const InstructionModifier suffix :
       {INSTRUCTION_MODIFIER_sat, INSTRUCTION_MODIFIER_co,
        INSTRUCTION_MODIFIER_ov}) {
    if (instruction.HasModifier(suffix) &&
        (instruction.IsLoad() || IsImageAccess(&instruction))) {
      return Refuse(instruction, "A suffix that only arithmetic knows");
    }
  }
  for (const Operand* input : instruction.Inputs()) {
    if (input->Type() != OPERAND_TYPE_PLACEHOLDER) continue;
    return Refuse(
        instruction,
        absl::StrCat(input->ToString(), ", which only the compiler fills,"));
  }
  // Moves between kinds of registers, and numbers in two registers, come from
  // the compiler.
  constexpr uint32_t kOthers = META_SHIFT_NETWORK | META_WIDE;
  const auto expected =
      static_cast<int>(LeastOperands(instruction.Opcode()).inputs);
  // These may also read how wide the number is.
  const bool converts =
      instruction.Opcode() == OPCODE_i2f || instruction.Opcode() == OPCODE_f2i;
  // Leaving at an expected count of 0 lets the next steps treat an instruction without inputs as a
  // mistake.
  if ((!instruction.IsArithmetic() && !converts) ||
      (instruction.Meta() & kOthers) != 0 || expected == 0) {
    return util::OkStatus();
  }
  const bool reads_carry = instruction.HasModifier(INSTRUCTION_MODIFIER_ci);
  const bool writes_flag = instruction.HasModifier(INSTRUCTION_MODIFIER_co) ||
                           instruction.HasModifier(INSTRUCTION_MODIFIER_ov);
  // A carry that is read and a flag that is written are operands as well, though not of the
  // operation itself: a sum of two numbers and a carry has three data inputs and counts as two.
  const int inputs = instruction.GetNumDataInputs() - reads_carry;
  const int outputs = instruction.GetNumDataOutputs() - writes_flag;
  // Has to come before the test for too few inputs: without an arrow all operands are taken for
  // results, and a message about missing inputs would mislead.
  if (inputs == 0) return Refuse(instruction, "No arrow, as in t0 <- t1,");
  if (inputs < expected) return Refuse(instruction, "Too few inputs");
  // A conversion may have one input more than expected, for the width.
  if (inputs > expected + converts && !TakesMoreInputs(instruction)) {
    return Refuse(instruction, "Too many inputs");
  }
  if (outputs != 1) return Refuse(instruction, "Not one result");
  const Operand& result = *instruction.Output(0);
  // Looking at the last output too takes in a flag that follows the result.
  if (!result.IsRegister() || !instruction.Outputs().back()->IsRegister()) {
    return Refuse(instruction, "No register for a result");
  }
  if (result.IsPredicate() && (instruction.Meta() & META_PREDICATE) == 0 &&
      !HasTrait(instruction.Opcode(), TRAIT_GIVES_PREDICATES)) {
    return Refuse(instruction, "A number as a predicate");
  }
  if (result.IsScalar() && !AreScalar(instruction.Inputs())) {
    return Refuse(instruction, "One register for all pixels");
  }
  const bool divides =
      instruction.Opcode() == OPCODE_div || instruction.Opcode() == OPCODE_rem;
  return divides && IsZero(instruction, 1)
             ? Refuse(instruction, "Division by 0")
             : util::OkStatus();
}

// Bytes are cut on purpose.
util::Status CheckNumbers(const Instruction& instruction) {
  const int32_t width = std::min(instruction.width(), 32);
  const bool computes =
      instruction.IsArithmetic() || instruction.Opcode() == OPCODE_loop;
  if (width < 16 || instruction.IsFloatingPoint() ||
      !(computes || instruction.IsStore())) {
    return util::OkStatus();
  }
  const int inputs = instruction.GetNumDataInputs();
  // The other numbers of a store are places.
  for (int i = computes ? 0 : inputs - 1; i < inputs; ++i) {
    if (!instruction.HasConstantInput(i)) continue;
    const int64_t number = instruction.ReadConstantInput(i);
    // Signed and unsigned readings are both allowed: at 16 bits, -32768 to 65535. 65536 >> 16 is 1
    // and refused, while a negative number stays negative when shifted and is caught by the first
    // test alone. The 64-bit 1 keeps the shift by 31 from overflowing.
    if (number < -(int64_t{1} << (width - 1)) || number >> width > 0) {
      return Refuse(instruction,
                    absl::StrCat(number, " needs more than ", width, " bits"));
    }
  }
  return util::OkStatus();
}

util::Status CheckFormats(const Instruction& reader) {
  const Opcode opcode = reader.Opcode();
  const int inputs = reader.GetNumDataInputs();
  if (inputs == 0 || HasNoResult(reader)) return util::OkStatus();
  if (opcode == OPCODE_i2f || opcode == OPCODE_f2i) {
    // A width that isn't a constant is read as 0 and let through, as is one that isn't given.
    const int64_t bits = inputs > 1 ? reader.ReadConstantInputOr(1, 0) : 0;
    if (bits != 0 && bits != 16 && bits != 32) {
      return Refuse(reader, absl::StrCat("A number of ", bits, " bits"));
    }
  }
  if (opcode == OPCODE_i2f) return CheckFormat(reader, 0, kInteger);
  if (opcode == OPCODE_f2i) {
    const Instruction* const writer = reader.Input(0)->producer();
    // Without a width of its own, f2i takes its input to be as wide as the writer made it, so only
    // an integer can then be at odds with it.
    const int32_t width = (writer != nullptr ? writer : &reader)->width();
    const int64_t format =
        inputs > 1 ? reader.ReadConstantInputOr(1, width) : width;
    // The lower bound of 16 also keeps the format from becoming 0, which CheckFormat would take
    // for kInteger.
    return CheckFormat(reader, 0, std::max(static_cast<int32_t>(format), 16));
  }
  // Blocks may carry anything.
  const int end = IsBlockBoundary(&reader)
                      ? std::min(inputs, GetBlockImportIndex(&reader))
                      : inputs;
  for (int i = 0; i < end; ++i) {
    // Asked for each operand, since a single instruction can read floats next to integers.
    RETURN_IF_ERROR(CheckFormat(
        reader, i, ReadsFloat(reader, i) ? reader.width() : kInteger));
  }
  return util::OkStatus();
}

}  // namespace korvane::translation
