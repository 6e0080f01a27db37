#include "korvane/compiler/driver/source_checks.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/string_view.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/util/sheet_entries.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

util::Status Refuse(const Instruction& instruction, const std::string& fault) {
  return util::MakeInvalidArgumentStatus()
         << instruction.program()->name() << ": " << fault << " in "
         << instruction;
}

bool AreScalar(const std::vector<Operand*>& operands) {
  return std::all_of(operands.begin(), operands.end(), [](const Operand* o) {
    return !o->IsData() || o->IsScalar();
  });
}

// All bits count, whatever the instruction computes with.
bool IsZero(const Instruction& instruction, int input) {
  return instruction.HasConstantInput(input) &&
         instruction.ReadConstantInput(input) == 0;
}

// --- Arithmetic

// Numbers may have a sign or not.
bool NeedsMoreBits(int64_t number, int32_t width) {
  return number < -(int64_t{1} << (width - 1)) || number >= int64_t{1} << width;
}

util::Status CheckNumbers(const Instruction& instruction) {
  const int32_t width =
      instruction.width() > 0 && !instruction.IsFloatingPoint()
          ? std::min(instruction.width(), 32)
          : 32;
  const bool computes =
      instruction.IsArithmetic() || instruction.Opcode() == OPCODE_loop;
  // A store's other numbers are places.
  const int value =
      instruction.IsStore() ? instruction.GetNumDataInputs() - 1 : -1;
  for (int i = 0; i < static_cast<int>(instruction.Inputs().size()); ++i) {
    const Operand& input = *instruction.Input(i);
    if (input.ConstantType() != OPERAND_CONSTANT_Constant) continue;
    const int32_t bits = computes || i == value ? width : 32;
    if (!NeedsMoreBits(input.Index(), bits)) continue;
    return Refuse(instruction, absl::StrCat(input.Index(), " needs more than ",
                                            bits, " bits"));
  }
  return util::OkStatus();
}

// Some are taken apart into several with two inputs. A carry belongs to one.
bool TakesMoreInputs(const Instruction& instruction) {
  constexpr uint32_t kReorderable = META_COMMUTATIVE | META_ASSOCIATIVE;
  const std::vector<Operand*>& inputs = instruction.Inputs();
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
  if (!instruction.IsArithmetic() || (instruction.Meta() & kOthers) != 0 ||
      expected == 0) {
    return util::OkStatus();
  }
  const bool reads_carry = instruction.HasModifier(INSTRUCTION_MODIFIER_ci);
  const bool writes_flag = instruction.HasModifier(INSTRUCTION_MODIFIER_co) ||
                           instruction.HasModifier(INSTRUCTION_MODIFIER_ov);
  const int inputs = instruction.GetNumDataInputs() - reads_carry;
  const int outputs = instruction.GetNumDataOutputs() - writes_flag;
  if (inputs == 0) return Refuse(instruction, "No arrow, as in t0 <- t1,");
  if (inputs < expected) return Refuse(instruction, "Too few inputs");
  if (inputs > expected && !TakesMoreInputs(instruction)) {
    return Refuse(instruction, "Too many inputs");
  }
  if (outputs != 1) return Refuse(instruction, "Not one result");
  const Operand& result = *instruction.Output(0);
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

// --- Floats

// The bits of a float, or this.
constexpr int32_t kInteger = 0;

std::string NameOfFormat(int32_t format) {
  return format == kInteger ? "an integer"
                            : absl::StrCat("a float of ", format, " bits");
}

// Its result is 1 or 0.
bool ComparesFloats(const Instruction& instruction) {
  return instruction.Opcode() >= OPCODE_seqfp &&
         instruction.Opcode() <= OPCODE_slefp;
}

bool IsFloatOfInstruction(const Operand& value) {
  const Instruction* const writer = value.producer();
  return writer != nullptr && writer->IsFloatingPoint() &&
         !ComparesFloats(*writer);
}

// Whether a number may stand for a float. Processors take very small ones for
// 0, and integers or floats of fewer bits look like those. Integers below 0
// look like NaN.
bool IsFloat(int64_t bits, int32_t width) {
  // Instructions of 16 bits know those of 32, too.
  const bool is_half = width == 16 && bits >> 16 == 0;
  const int64_t magnitude = bits & (is_half ? INT16_MAX : INT32_MAX);
  const int64_t least = is_half ? 1 << 10 : 1 << 23;
  const int64_t infinity = is_half ? 0x7c00 : 0x7f800000;
  return magnitude == 0 || (magnitude >= least && magnitude <= infinity);
}

util::Status CheckFormat(const Instruction& reader, int input, int32_t format) {
  const Operand& value = *reader.Input(input);
  if (value.IsPredicate() && format != kInteger) {
    return Refuse(reader, absl::StrCat(value.ToString(), ", a predicate, as ",
                                       NameOfFormat(format)));
  }
  if (value.IsPredicate() || value.IsSymbol()) return util::OkStatus();
  const Instruction* const writer = value.producer();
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

// No processor sees what a register holds.
util::Status CheckFormats(const Instruction& reader) {
  const Opcode opcode = reader.Opcode();
  const int inputs = reader.GetNumDataInputs();
  if (HasNoResult(reader) && !reader.IsFloatingPoint() &&
      std::any_of(reader.Inputs().begin(), reader.Inputs().end(),
                  [](const Operand* o) { return IsFloatOfInstruction(*o); })) {
    return Refuse(reader, "A float, which needs f2i.s before it is shown,");
  }
  if (inputs == 0) return util::OkStatus();
  if (opcode == OPCODE_i2f) return CheckFormat(reader, 0, kInteger);
  if (opcode == OPCODE_f2i) {
    const Instruction* const writer = reader.Input(0)->producer();
    const bool is_float = writer != nullptr && writer->IsFloatingPoint();
    const int64_t format = inputs > 1 ? reader.ReadConstantInputOr(1, 32)
                           : is_float ? writer->width()
                                      : 32;
    return CheckFormat(reader, 0, static_cast<int32_t>(format));
  }
  const int32_t format = reader.IsFloatingPoint() ? reader.width() : kInteger;
  if (!reader.IsArithmetic() && !reader.IsStore()) return util::OkStatus();
  // A store's other inputs are places.
  for (int i = reader.IsStore() ? inputs - 1 : 0; i < inputs; ++i) {
    const bool is_condition = i == 0 && opcode == OPCODE_sel;
    RETURN_IF_ERROR(CheckFormat(reader, i, is_condition ? kInteger : format));
  }
  return util::OkStatus();
}

// --- Images

util::Status CheckAxis(const Instruction& access, int coordinate) {
  const bool is_column = coordinate == GRID_INPUT_X;
  const Operand& position = *access.Input(coordinate + GRID_POSITION);
  if (!position.IsPosition() || position.Index() != (is_column ? 0 : 1)) {
    return Refuse(access, is_column ? "A column without x, as in [x+st0],"
                                    : "A row without y, as in [y+st0],");
  }
  const int scale = coordinate + GRID_SCALE;
  const int offset = coordinate + GRID_OFFSET;
  const int divisor = coordinate + GRID_DIVISOR;
  if (!access.Input(scale)->IsScalar()) {
    return Refuse(access, "A scale that differs from pixel to pixel");
  }
  if (access.ReadConstantInputOr(scale, 1) < 1) {
    return Refuse(access, "A scale below 1");
  }
  if (!access.HasConstantInput(divisor)) {
    return Refuse(access, "An unknown divisor");
  }
  const int64_t cell = access.ReadConstantInput(divisor);
  if (cell < 1) return Refuse(access, "A divisor below 1");
  if (access.Opcode() == OPCODE_aadd && cell % 16 != 0 &&
      !base::is_power_of_two(cell)) {
    return Refuse(access,
                  "Cells that aren't 1, 2, 4, 8 or a multiple of 16 pixels "
                  "wide and high,");
  }
  if (access.Opcode() == OPCODE_output && cell != 1 &&
      !access.IsConstantInt(scale, 1)) {
    return Refuse(access, "A fraction, which only input knows,");
  }
  if (NeedsMoreBits(access.ReadConstantInput(divisor), 16)) {
    return Refuse(access, "A divisor of more than 16 bits");
  }
  constexpr int64_t kMaxOffset = INT16_MAX;
  if (std::abs(access.ReadConstantInputOr(offset, 0)) /
          access.ReadConstantInput(divisor) >
      kMaxOffset) {
    return Refuse(access, "An offset beyond any image");
  }
  return util::OkStatus();
}

// Lanes only keep so many elements for a position that lies between some.
util::Status CheckRatio(const Instruction& input) {
  constexpr int64_t kMaxRatio = 6;
  for (const int coordinate : {GRID_INPUT_X, GRID_INPUT_Y}) {
    const int64_t scale = input.ReadConstantInputOr(coordinate + GRID_SCALE, 1);
    const int64_t divisor = input.ReadConstantInput(coordinate + GRID_DIVISOR);
    if (scale % divisor == 0 || scale < kMaxRatio * divisor) continue;
    return Refuse(input, absl::StrCat("A fraction above ", kMaxRatio,
                                      ", which takes two stages,"));
  }
  return util::OkStatus();
}

util::Status CheckImageAccess(const Instruction& access) {
  RETURN_IF_ERROR(CheckAxis(access, GRID_INPUT_X));
  RETURN_IF_ERROR(CheckAxis(access, GRID_INPUT_Y));
  // Sheets skip no more elements along an axis, and lanes keep all elements of
  // their position at once.
  constexpr int64_t kMaxScale = 32;
  const auto has_fraction = [&access](int coordinate) {
    const int64_t scale =
        access.ReadConstantInputOr(coordinate + GRID_SCALE, 1);
    return scale % access.ReadConstantInput(coordinate + GRID_DIVISOR) != 0 &&
           !access.IsConstantInt(coordinate + GRID_SCALE, 1);
  };
  // Fractions need the sheets around these, too.
  const bool is_fractional =
      has_fraction(GRID_INPUT_X) || has_fraction(GRID_INPUT_Y);
  const int64_t max_elements = is_fractional ? 16 : 64;
  const auto count = [&access](int coordinate) {
    return access.ReadConstantInputOr(coordinate + GRID_SCALE, 1) /
           access.ReadConstantInput(coordinate + GRID_DIVISOR);
  };
  const int64_t columns = count(GRID_INPUT_X), rows = count(GRID_INPUT_Y);
  if (std::max(columns, rows) > kMaxScale) {
    return Refuse(access, absl::StrCat("More than ", kMaxScale,
                                       " elements along an axis for each "
                                       "position, which takes two stages,"));
  }
  if (columns * rows > max_elements) {
    return Refuse(access, absl::StrCat("More than ", max_elements,
                                       " elements for each position",
                                       is_fractional ? " at a fraction" : "",
                                       ", which takes two stages,"));
  }
  if (access.ReadConstantInputOr(GRID_INPUT_Z, 0) < 0) {
    return Refuse(access, "A component below 0");
  }
  if (access.Opcode() == OPCODE_input) {
    RETURN_IF_ERROR(CheckRatio(access));
    const Operand& pixels = *access.Output(0);
    if (pixels.IsScalar()) return Refuse(access, "One register for all pixels");
    if (pixels.IsPredicate()) return Refuse(access, "Pixels as a predicate");
  }
  if (access.Input(GRID_INPUT_Z)->IsScalar()) return util::OkStatus();
  if (access.Opcode() == OPCODE_output) {
    return Refuse(access, "A component that differs from pixel to pixel");
  }
  return is_fractional && access.Opcode() == OPCODE_input
             ? Refuse(access,
                      "A component that differs from pixel to pixel, at a "
                      "fraction that needs a stage of its own,")
             : util::OkStatus();
}

// Whether both have the same elements for each position.
bool HaveSameRatio(const Instruction& a, const Instruction& b) {
  const auto is_same = [&a, &b](int coordinate) {
    const int scale = coordinate + GRID_SCALE;
    const int divisor = coordinate + GRID_DIVISOR;
    return !a.HasConstantInput(scale) || !b.HasConstantInput(scale) ||
           a.ReadConstantInput(scale) * b.ReadConstantInput(divisor) ==
               b.ReadConstantInput(scale) * a.ReadConstantInput(divisor);
  };
  return is_same(GRID_INPUT_X) && is_same(GRID_INPUT_Y);
}

// What an access takes its buffer for. Each kind has a memory of its own.
absl::string_view KindOfBuffer(const Instruction& access) {
  if (IsImageAccess(&access)) return "an image";
  switch (access.Opcode()) {
    case OPCODE_lut:
      return "a table for lut";
    case OPCODE_ldc:
      return "constants for ldc";
    default:
      return "a memory";
  }
}

// Whether it should say which image or memory it accesses, and doesn't. A
// program may also choose one when it runs.
bool MissesBuffer(const Instruction& instruction) {
  constexpr uint32_t kTransfer = META_HIGH_LEVEL | META_LINE_BUFFER;
  if ((!instruction.IsLoad() && !instruction.IsStore()) ||
      (instruction.Meta() & kTransfer) != META_HIGH_LEVEL) {
    return false;
  }
  if (instruction.Inputs().empty()) return true;
  const Operand& buffer = *instruction.Input(0);
  return !buffer.IsSymbol() && (buffer.producer() == nullptr ||
                                buffer.producer()->Opcode() != OPCODE_sel);
}

// --- Blocks

// Texts that the compiler has written give the block a handle.
int FirstOperandOf(const Instruction& start) {
  return !start.Outputs().empty() &&
         start.Output(0)->RegisterType() == OPERAND_REGISTER_Handle;
}

bool HaveSameCounter(const Instruction& a, const Instruction& b) {
  return a.Opcode() == OPCODE_loop && b.Opcode() == OPCODE_loop &&
         a.Output(FirstOperandOf(a))->ToString() ==
             b.Output(FirstOperandOf(b))->ToString();
}

util::Status CheckBlockStart(const Instruction& start) {
  const int first = FirstOperandOf(start);
  const int inputs = start.GetNumDataInputs() - first;
  if (start.Opcode() == OPCODE_if) {
    if (inputs < 1) return Refuse(start, "No condition, as in if <- sp0,");
    if (!start.Input(first)->IsScalar()) {
      return Refuse(start,
                    "A condition that differs from pixel to pixel, which only "
                    "sel knows,");
    }
    return start.Input(first)->RegisterType() == OPERAND_REGISTER_ScalarTemp ||
                   start.Input(first)->IsSymbol()
               ? Refuse(start, "A number as a condition")
               : util::OkStatus();
  }
  if (start.Opcode() != OPCODE_loop) return util::OkStatus();
  // The start, the limit and the step.
  if (inputs < 3) return Refuse(start, "Too few inputs");
  if (inputs > 3 && first == 0) return Refuse(start, "Too many inputs");
  if (start.GetNumDataOutputs() == first) return Refuse(start, "No counter");
  const Operand& counter = *start.Output(first);
  if (counter.IsPredicate() || !counter.IsScalar() ||
      !start.Input(first)->IsScalar() || !start.Input(first + 1)->IsScalar() ||
      !start.Input(first + 2)->IsScalar()) {
    return Refuse(start, "Rounds that aren't counted by scalar numbers");
  }
  if (IsZero(start, first + 2)) return Refuse(start, "An endless loop");
  if (!start.HasConstantInput(first) || !start.HasConstantInput(first + 1) ||
      !start.HasConstantInput(first + 2)) {
    return util::OkStatus();
  }
  const int64_t step = start.ReadConstantInput(first + 2);
  if (step < 0) {
    return Refuse(start, "Rounds that are counted down, and not up,");
  }
  constexpr int64_t kMaxRounds = UINT16_MAX;
  const int64_t length =
      start.ReadConstantInput(first + 1) - start.ReadConstantInput(first);
  return length > kMaxRounds * step
             ? Refuse(start, absl::StrCat("More than ", kMaxRounds, " rounds"))
             : util::OkStatus();
}

// Names an image, a memory or a table.
bool UsesBuffer(const Instruction& instruction) {
  return (instruction.IsLoad() || instruction.IsStore()) &&
         !instruction.Inputs().empty() && instruction.Input(0)->IsSymbol();
}

using Names = std::set<std::string>;

// All that the programs of a pipeline use.
Names FindBuffers(const Pipeline& pipeline) {
  Names names;
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    const Program& program = *stage->program();
    for (const std::string& name : program.GetBufferNames()) names.insert(name);
    for (const Instruction* instruction : program.instructions()) {
      if (UsesBuffer(*instruction)) {
        names.insert(instruction->Input(0)->ToString());
      }
    }
  }
  return names;
}

class SourceChecker {
 public:
  SourceChecker(const Program& program, const Names& buffers)
      : program_(program), buffers_(buffers) {
    for (const Instruction* instruction : program.instructions()) {
      if (!UsesBuffer(*instruction)) continue;
      const std::string name = instruction->Input(0)->ToString();
      users_.emplace(name, instruction);
      if (!instruction->IsStore()) continue;
      stored_[name].insert(instruction->ReadConstantInputOr(1, kAnyWord));
      if (instruction->Opcode() == OPCODE_output) outputs_.insert(name);
    }
  }

  util::Status Check() {
    RETURN_IF_ERROR(CheckProperties());
    const Instruction* last = nullptr;
    for (const Instruction* instruction : program_.instructions()) {
      if (last != nullptr && last->Opcode() == OPCODE_terminate) {
        return Refuse(*instruction, "Something behind the terminate");
      }
      RETURN_IF_ERROR(CheckOperands(*instruction));
      RETURN_IF_ERROR(CheckNames(*instruction));
      RETURN_IF_ERROR(CheckBlocks(*instruction));
      RETURN_IF_ERROR(CheckRegisters(*instruction));
      RETURN_IF_ERROR(CheckNumbers(*instruction));
      RETURN_IF_ERROR(CheckFormats(*instruction));
      last = instruction;
    }
    if (!blocks_.empty()) return Refuse(*blocks_.back(), "No end of the block");
    if (last == nullptr || last->Opcode() != OPCODE_terminate) {
      return util::MakeInvalidArgumentStatus()
             << program_.name() << ": No terminate at the end";
    }
    if (std::none_of(
            program_.instructions().begin(), program_.instructions().end(),
            [](const Instruction* writer) { return writer->IsStore(); })) {
      return util::MakeInvalidArgumentStatus()
             << program_.name()
             << ": No output, such as output __out[x][y][0] <- t0";
    }
    return util::OkStatus();
  }

 private:
  static constexpr int64_t kAnyWord = -1;

  util::Status RefuseProperty(const std::string& name,
                              const std::string& fault) const {
    return util::MakeInvalidArgumentStatus()
           << program_.name() << ": " << name << " " << fault;
  }

  util::Status CheckProperties() const {
    constexpr const char* kNumbers[] = {
        kStartAddressAlignmentX,       kStartAddressAlignmentY,
        kStartAddressAlignmentXOffset, kStartAddressAlignmentYOffset,
        kReserveSpillEntries,          kReserveSheetEntries,
        kReserveScalarEntries,         kReserveSheetAsSpill};
    for (const auto& [name, value] : program_.properties().integers()) {
      const bool is_reserve = absl::StartsWith(name, "__reserve_");
      if ((is_reserve ||
           absl::StartsWith(name, "__start_address_alignment_")) &&
          std::find(std::begin(kNumbers), std::end(kNumbers), name) ==
              std::end(kNumbers)) {
        return RefuseProperty(name, "is no property");
      }
      if (is_reserve && value < 0) {
        return RefuseProperty(name, absl::StrCat("can't be ", value));
      }
    }
    for (const auto& [name, symbol] : program_.symbol_table().symbols()) {
      if (!NeedsMoreBits(symbol.value, 32)) continue;
      return RefuseProperty(
          name, absl::StrCat("can't be ", symbol.value, ", with 32 bits"));
    }
    const StartAddressAlignment start = program_.GetStartAddressAlignment();
    for (const auto& [name, size, offset] :
         {std::tuple(kStartAddressAlignmentX, start.x, start.x_offset),
          std::tuple(kStartAddressAlignmentY, start.y, start.y_offset)}) {
      if (offset >= 0 && offset < size) continue;
      return RefuseProperty(
          name, absl::StrCat("can't be ", size, " with an offset of ", offset));
    }
    for (const auto& [name, entries] : program_.properties().strings()) {
      if (absl::StartsWith(name, "__start_address_alignment_")) {
        return RefuseProperty(name, "is a number");
      }
      if (!absl::StartsWith(name, "__translator_option_")) continue;
      for (const std::string& entry : entries) {
        // An option for an image names the beginning of that image's name. It
        // may stand in any stage.
        const std::string image = entry.substr(0, entry.find(':'));
        const auto buffer = buffers_.lower_bound(image);
        if (absl::StartsWith(image, "__") &&
            (buffer == buffers_.end() || !absl::StartsWith(*buffer, image))) {
          return RefuseProperty(name,
                                "is for " + image + ", which no stage uses");
        }
      }
    }
    return util::OkStatus();
  }

  // Of images, memories and tables.
  util::Status CheckNames(const Instruction& instruction) const {
    const bool has_buffer = UsesBuffer(instruction);
    for (size_t i = has_buffer; i < instruction.Inputs().size(); ++i) {
      const std::string input =
          instruction.Input(static_cast<int>(i))->ToString();
      // A program may choose between images, and wait for one.
      if (instruction.Opcode() == OPCODE_sel ||
          instruction.Opcode() == OPCODE_membar || users_.count(input) == 0) {
        continue;
      }
      return Refuse(instruction, input + " as a number");
    }
    if (MissesBuffer(instruction)) {
      return Refuse(instruction, "No name of an image or a memory");
    }
    if (!has_buffer) return util::OkStatus();
    if (!instruction.IsStore() && (instruction.GetNumDataOutputs() != 1 ||
                                   !instruction.Output(0)->IsRegister())) {
      return Refuse(instruction, "Not one result");
    }
    const std::string name = instruction.Input(0)->ToString();
    if (program_.HasSymbol(name) &&
        program_.symbol_table().GetSymbol(name).kind == SYMBOL_EXTERNAL) {
      return Refuse(instruction, name + ", which .set makes a number,");
    }
    const Instruction& first = *users_.at(name);
    if (KindOfBuffer(first) != KindOfBuffer(instruction)) {
      return Refuse(
          instruction,
          absl::StrCat(name, " as ", KindOfBuffer(instruction), ", which is ",
                       KindOfBuffer(first), " in line ", first.source_line(),
                       " and needs another name,"));
    }
    if (instruction.Opcode() == OPCODE_input && outputs_.count(name) != 0) {
      return Refuse(instruction, "The stage's own output " + name +
                                     ", which only others can read,");
    }
    if (IsImageAccess(&instruction)) {
      RETURN_IF_ERROR(CheckImageAccess(instruction));
      return HaveSameRatio(first, instruction)
                 ? util::OkStatus()
                 : Refuse(instruction,
                          absl::StrCat(name,
                                       " at two ratios, this and that of line ",
                                       first.source_line(), ","));
    }
    if (instruction.Opcode() == OPCODE_ldc &&
        !instruction.Input(1)->IsScalar()) {
      return Refuse(instruction,
                    "A word that differs from pixel to pixel, which only lut "
                    "reads,");
    }
    if (instruction.ReadConstantInputOr(1, 0) < 0) {
      return Refuse(instruction, "A word below 0");
    }
    if (instruction.Opcode() != OPCODE_load ||
        !instruction.HasConstantInput(1)) {
      return util::OkStatus();
    }
    const auto stored = stored_.find(name);
    return stored == stored_.end() || stored->second.count(kAnyWord) != 0 ||
                   stored->second.count(instruction.ReadConstantInput(1)) != 0
               ? util::OkStatus()
               : Refuse(instruction, "A word that nobody stores");
  }

  util::Status CheckBlocks(const Instruction& instruction) {
    if (instruction.IsBlockStart()) {
      constexpr size_t kMaxDepth = 500;  // Compiled within seconds.
      if (blocks_.size() == kMaxDepth) {
        return Refuse(instruction, absl::StrCat("More than ", kMaxDepth,
                                                " blocks around each other"));
      }
      RETURN_IF_ERROR(CheckBlockStart(instruction));
      for (const Instruction* block : blocks_) {
        if (HaveSameCounter(*block, instruction)) {
          return Refuse(instruction, "The counter of the loop around it");
        }
      }
      blocks_.push_back(&instruction);
      return util::OkStatus();
    }
    if (instruction.Opcode() == OPCODE_terminate && !blocks_.empty()) {
      return Refuse(*blocks_.back(), "No end of the block");
    }
    if (!instruction.IsBlockEnd()) return util::OkStatus();
    if (blocks_.empty()) return Refuse(instruction, "Nothing to end");
    const Instruction& start = *blocks_.back();
    blocks_.pop_back();
    return instruction.Opcode() == EndOpcodeOf(start)
               ? util::OkStatus()
               : Refuse(start, "The wrong end of a block that begins");
  }

  // What a loop reads may come from its last round.
  util::Status CheckRegisters(const Instruction& instruction) {
    for (const Operand* input : instruction.Inputs()) {
      if (IsVariable(*input) && written_.count(input->ToString()) == 0) {
        unwritten_.emplace(input->ToString(), &instruction);
      }
    }
    for (const Operand* output : instruction.Outputs()) {
      if (IsVariable(*output)) written_.insert(output->ToString());
    }
    const bool is_in_loop = std::any_of(
        blocks_.begin(), blocks_.end(),
        [&instruction](const Instruction* block) {
          return block->Opcode() == OPCODE_loop && block != &instruction;
        });
    if (is_in_loop) return util::OkStatus();
    for (const auto& [name, reader] : unwritten_) {
      if (reader == &instruction || written_.count(name) == 0) {
        return Refuse(*reader, name + ", which nothing has written,");
      }
    }
    unwritten_.clear();
    return util::OkStatus();
  }

  const Program& program_;
  const Names& buffers_;
  // By buffer: who uses it first, and the words that are stored there.
  std::map<std::string, const Instruction*> users_;
  std::map<std::string, std::set<int64_t>> stored_;
  std::set<std::string> outputs_;           // Images, but no sums.
  std::vector<const Instruction*> blocks_;  // Those that have not ended yet.
  std::set<std::string> written_;           // Registers.
  // Those that were read before, each with the first reader.
  std::map<std::string, const Instruction*> unwritten_;
};

}  // namespace

util::Status CheckSources(const Pipeline& pipeline) {
  const Names buffers = FindBuffers(pipeline);
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    if (stage->program()->Type() != PROGRAM_VISA) continue;
    RETURN_IF_ERROR(SourceChecker(*stage->program(), buffers).Check());
  }
  return util::OkStatus();
}

}  // namespace korvane::translation
