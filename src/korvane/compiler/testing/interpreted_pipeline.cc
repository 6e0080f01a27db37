/*
 * Runs the texts of several programs on the host to find single elements of the images that they
 * write. The constructor parses the texts, gives early parameters their values and turns each
 * program into a Stage, which also describes its images, tables and parameters in the shared
 * data_. At prefers a picture that was shown and otherwise asks the Stage that writes the name.
 * That Stage runs the positions which may reach the element, and their inputs call At again, so
 * work goes backwards from what is wanted. The first fault is kept and ends the running of steps
 * in all Stages; numbers read after it mean nothing.
 */
#include "korvane/compiler/testing/interpreted_pipeline.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "korvane/base/data_type.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/testing/interpreted_arithmetic.h"

namespace korvane {
namespace {

using base::CeilOfRatio;
using base::ExtendBits;
using base::FloorOfRatio;

constexpr int64_t kMaxSteps = 1'000'000;  // For each position.

// An instruction, as it is easy to run.
struct Step {
  // Operands are sorted out once, when the Stage is built, so that a run needs no names for them.
  // The number of a register is an index into contents_, that of a parameter one into parameters_.
  struct Value {
    enum Kind { kNumber, kRegister, kAxis, kParameter } kind;
    int64_t number;  // Itself, or which one.
  };

  const Instruction* instruction;
  korvane::Opcode opcode;
  int32_t width;
  bool is_signed;
  std::vector<Value> inputs;
  std::vector<int> results;  // Registers, or -1.
  // An index into steps_, as pointers would not survive the growth of the vector.
  size_t partner = 0;        // The other end of the block.
  std::string data;          // That it reads or writes.
};

bool IsSum(korvane::Opcode opcode) {
  return opcode == OPCODE_aadd || opcode == OPCODE_aaddfp;
}

bool IsStore(korvane::Opcode opcode) {
  return opcode == OPCODE_output || IsSum(opcode);
}

// Whether pictures are the same without it.
bool IsForDevelopers(korvane::Opcode opcode) {
  switch (opcode) {
    case OPCODE_nop:
    case OPCODE_membar:
    case OPCODE_membarall:
    case OPCODE_memdep:
    case OPCODE_assert:
    case OPCODE_dump:
    case OPCODE_dumpc:
    case OPCODE_dump32:
    case OPCODE_dumpswfp:
      return true;
    default:
      return false;
  }
}

// What a register holds. People leave out the sign where they compute how far
// away a pixel is: after "add st1 <- st0, -1", the register may hold 65535, but
// as an offset it is the pixel to the left.
struct Content {
  int64_t value;
  // ElementOf adds this one to a position, unless the offset is written as a number. OffsetOf
  // carries it from result to result.
  int64_t offset;
};

// The result as an offset, if the register has lost no more than its sign.
int64_t OffsetOf(const Instruction& instruction,
                 const std::vector<Content>& inputs, int64_t value) {
  // A signed result shows its sign already, and after saturation or with fraction bits the result
  // need not be the plain sum or product of the inputs.
  if (instruction.is_signed() ||
      instruction.HasModifier(INSTRUCTION_MODIFIER_sat) ||
      instruction.modifiers().fraction_bits() != 0) {
    return value;
  }
  const int32_t width = instruction.width();
  int64_t offset;
  switch (instruction.Opcode()) {
    case OPCODE_mov:
      offset = inputs[0].offset;
      break;
    case OPCODE_sel:
      // The value decides which input is chosen, but the offset of that input is handed on.
      offset = inputs[inputs[0].value != 0 ? 1 : 2].offset;
      break;
    case OPCODE_add:
      offset = 0;
      for (const Content& input : inputs) offset += input.offset;
      break;
    case OPCODE_sub:
      offset = inputs[0].offset - inputs[1].offset;
      break;
    case OPCODE_mul:
      offset = inputs[0].offset * inputs[1].offset;
      break;
    case OPCODE_shl:
      // The offset may be below 0. Multiplying is defined for that, while older C++ standards
      // leave a left shift of it undefined.
      offset = inputs[0].offset * (int64_t{1} << (inputs[1].value & 15));
      break;
    case OPCODE_mad:
      offset = inputs[0].offset * inputs[1].offset + inputs[2].offset;
      break;
    default:  // Such as "div st1 <- st0, 1".
      if (inputs.empty() || value != ExtendBits(inputs[0].value, width,
                                                /*is_signed=*/false)) {
        return value;
      }
      // The first input came through unchanged, so its lost sign comes along. Other results of
      // such instructions start afresh from their value.
      offset = inputs[0].offset;
  }
  // At 16 bits, 0 plus -1 gives the value 65535 and the offset -1; 65535 with a sign is -1 as
  // well, so -1 is returned. An offset of -40000 leaves 25536, which has lost more than a sign, so
  // the value stands.
  return offset < 0 && offset == ExtendBits(value, width, /*is_signed=*/true)
             ? offset
             : value;
}

// Whether an instruction for bits computes with predicates.
bool IsLogic(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_not:
      return instruction.Output(0)->IsPredicate();
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      // One predicate among the inputs is enough. Without any, the bits are combined first and
      // only the result is compared with 0: 2 and 1 have no bit in common, though both count as
      // true.
      return instruction.Output(0)->IsPredicate() &&
             (instruction.Input(0)->IsPredicate() ||
              instruction.Input(1)->IsPredicate());
    default:
      return false;
  }
}

// Of a memory that each position has for itself.
bool IsPrivate(korvane::Opcode opcode) {
  return opcode == OPCODE_load || opcode == OPCODE_store ||
         opcode == OPCODE_daadd || opcode == OPCODE_daaddfp;
}

}  // namespace

// Runs one program. Each position runs once, when somebody wants what it
// writes.
class InterpretedPipeline::Stage {
 public:
  Stage(std::unique_ptr<Program> program, InterpretedPipeline* pipeline)
      : pipeline_(*pipeline), program_(std::move(program)) {
    std::vector<size_t> blocks;
    for (Instruction* instruction : program_->instructions()) {
      AddStep(instruction);
      // Valid until the next AddStep only, since steps_ may move when it grows.
      Step& step = steps_.back();
      if (instruction->IsBlockStart()) blocks.push_back(steps_.size() - 1);
      if (!instruction->IsBlockEnd()) continue;
      if (blocks.empty()) {
        Fail(step, "Ends no block");
        return;
      }
      // Blocks nest, so the one opened last ends first. Both ends learn the index of the other,
      // and jumps in RunAt rely on that.
      step.partner = blocks.back();
      steps_[step.partner].partner = steps_.size() - 1;
      blocks.pop_back();
    }
    // Looks through the finished steps_, so it has to come last.
    FindBorders();
  }

  // Runs whatever may write the element before looking for it, as a sum is complete only when all
  // its positions have run. Whether the question is new depends on x and y alone, because RunFor
  // does not choose by z. An element that nobody reached is 0 if a sum is among the stores, and a
  // fault otherwise.
  int64_t Read(const std::string& image, int64_t x, int64_t y, int64_t z) {
    const bool is_new = read_.insert({image, x, y}).second;
    bool begins_at_0 = false;
    for (const Step& step : steps_) {
      if (!IsStore(step.opcode) || step.data != image) continue;
      if (is_new) RunFor(step, x, y);
      begins_at_0 |= IsSum(step.opcode);
    }
    const auto element = elements_.find(image);
    if (element != elements_.end()) {
      const auto value = element->second.find({z, y, x});
      if (value != element->second.end()) return value->second;
    }
    if (!begins_at_0) {
      pipeline_.AddFault(absl::StrCat("Nobody writes all of ", image));
    }
    return 0;
  }

 private:
  using Place = std::pair<int64_t, int64_t>;
  using Register = std::pair<RegisterType, int64_t>;

  static constexpr int64_t kSheetSize = 16;

  void Fail(const Step& step, const std::string& why) {
    pipeline_.AddFault(absl::StrCat(program_->name(), ": ", why, " in ",
                                    step.instruction->ToString(), " (line ",
                                    step.instruction->source_line(), ")"));
  }

  Step::Value ToValue(const Operand& operand, const Step& reader) {
    if (operand.IsRegister()) {
      const Register name = {operand.RegisterType(), operand.Index()};
      // Registers are numbered from 0 as they first appear, whether as input or as output, so that
      // contents_ can be a vector.
      const auto [place, is_new] =
          registers_.try_emplace(name, registers_.size());
      return {Step::Value::kRegister, place->second};
    }
    if (operand.IsPosition()) {
      if (operand.IsScalar() || operand.Index() > 1) {
        Fail(reader, "A position that only processors know");
      }
      return {Step::Value::kAxis, operand.Index()};
    }
    if (operand.IsSymbol()) {
      const std::string name = operand.ToString();
      if (operand.IsConstant()) {
        // The value is fixed here for good, so symbols must be defined before the Stage is built.
        return {Step::Value::kNumber, program_->SymbolValue(name)};
      }
      pipeline_.data_[name].kind = Data::kParameter;
      parameters_.push_back(name);
      return {Step::Value::kParameter,
              static_cast<int64_t>(parameters_.size()) - 1};
    }
    // A literal predicate becomes 0 or 1, the same as one that RunOne puts in a register.
    return {Step::Value::kNumber,
            operand.IsPredicate() ? operand.Index() != 0 : operand.Index()};
  }

  void AddStep(Instruction* added) {
    if (added->Inputs().size() == 1 &&
        (added->Opcode() == OPCODE_i2f || added->Opcode() == OPCODE_f2i)) {
      // Has to precede the rest, since it changes the inputs and the sign that are copied into the
      // step.
      CompleteConversion(added);
    }
    const Instruction& instruction = *added;
    Step step;
    step.instruction = added;
    step.opcode = instruction.Opcode();
    step.width = instruction.width();
    step.is_signed = instruction.is_signed();
    if (IsForDevelopers(step.opcode)) {
      // Kept although it does nothing, because the constructor expects the instruction just added
      // in steps_.back(). Its operands are not looked at, so a parameter that is only dumped does
      // not get into data_.
      steps_.push_back(std::move(step));
      return;
    }
    for (const Operand* input : instruction.Inputs()) {
      if (!input->IsData()) break;
      const bool is_name = instruction.IsMemoryAccess() && input->IsSymbol() &&
                           step.inputs.empty();
      if (is_name) step.data = input->ToString();
      // The name leaves an empty value in its place, which keeps the other inputs at the indices
      // that GRID_INPUT_X and the like stand for.
      step.inputs.push_back(is_name ? Step::Value{} : ToValue(*input, step));
    }
    for (const Operand* output : instruction.Outputs()) {
      step.results.push_back(
          output->IsRegister() ? static_cast<int>(ToValue(*output, step).number)
                               : -1);
    }
    // The compiler's own texts link both ends of a block: each begins with an
    // input and an output for that.
    const bool is_linked =
        !step.results.empty() &&
        (instruction.IsBlockStart()
             ? instruction.Output(0)->RegisterType() == OPERAND_REGISTER_Handle
             : instruction.IsBlockEnd() && !step.inputs.empty());
    if (is_linked) {
      // With the link gone, both kinds of text look alike: input 0 of an if is its condition, and
      // inputs 0 to 2 of a loop are its start, bound and step, ahead of the values for HandOver.
      step.inputs.erase(step.inputs.begin());
      step.results.erase(step.results.begin());
    }
    // A private memory lives in memories_ for one position, so the pipeline hears nothing of it.
    if (!step.data.empty() && !IsPrivate(step.opcode)) Describe(step);
    steps_.push_back(std::move(step));
  }

  void FindBorders() {
    constexpr char kOption[] = "__translator_option_enforce_padding_method";
    if (!program_->properties().HasStringProperty(kOption)) return;
    for (const std::string& entry :
         program_->properties().GetStringProperty(kOption)) {
      // Only the beginning of an image's name has to match, so an entry may serve several inputs.
      // If two entries match, the later one wins.
      const std::pair<std::string, std::string> border =
          absl::StrSplit(entry, ':');
      for (const Step& step : steps_) {
        if (step.opcode == OPCODE_input &&
            absl::StartsWith(step.data, border.first)) {
          pipeline_.data_[step.data].border = border.second;
        }
      }
    }
  }

  // Whoever wrote a number says how wide it is, and whether an integer has a
  // sign. Another block may have written one with more bits, so 0 stands for 16
  // or as many as it needs.
  void CompleteConversion(Instruction* conversion) const {
    const Instruction* const writer = conversion->Input(0)->producer();
    const Instruction& source = writer == nullptr ? *conversion : *writer;
    // Read before the modifier is removed below, because source is the conversion itself when its
    // input has no producer.
    const bool is_signed = source.is_signed();
    const bool to_float = conversion->Opcode() == OPCODE_i2f;
    // An integer of 8 bits adds 0 for i2f and one of 32 bits adds 32. For f2i, the width of the
    // float is added as it is.
    conversion->AddInput(program_->GetConstantOperand(
        to_float && source.width() <= 16 ? 0 : source.width()));
    // The sign of an f2i belongs to the integer that it makes, so it stays.
    if (!to_float) return;
    conversion->RemoveModifier(INSTRUCTION_MODIFIER_s);
    if (is_signed) conversion->AddModifier(INSTRUCTION_MODIFIER_s);
  }

  // Tables have the type that the program declares, or else the sign of their
  // first reader and the bits of the widest.
  void DescribeTable(const Step& step) {
    Data& data = pipeline_.data_[step.data];
    const auto type = program_->symbol_table().GetExternalType(step.data);
    if (common::software::HasSize(type)) {
      data.width = 8 * common::software::GetDataTypeSizeInBytes(type);
      // This and the next line depend on the order of the enumeration.
      data.is_signed = type <= common::software::DATA_TYPE_INT32;
      data.is_float = type >= common::software::DATA_TYPE_FLOAT16;
    } else if (data.kind == Data::kTable) {
      // Readers of 8 and 16 bits make a table of 16. The sign stays that of the first.
      data.width = std::max(data.width, std::min(step.width, 32));
    } else {
      data.width = std::min(step.width, 32);
      data.is_signed = step.is_signed;
      data.is_float = step.instruction->IsFloatingPoint();
    }
    // Set after the branches, as they tell by it whether a reader came before.
    data.kind = Data::kTable;
    data.is_read = true;
  }

  void Describe(const Step& step) {
    if (step.opcode == OPCODE_lut || step.opcode == OPCODE_ldc) {
      return DescribeTable(step);
    }
    Data& data = pipeline_.data_[step.data];
    const bool writes = IsStore(step.opcode);
    (writes ? data.is_written : data.is_read) = true;
    data.is_sum |= IsSum(step.opcode);
    // Counts readers and writers alike and is not limited to 32, because Store wraps sums at this
    // width.
    data.most_bits = std::max(data.most_bits, step.width);
    // The host's images are as wide as their widest reader.
    if (writes || (!data.is_written && step.width == data.most_bits)) {
      data.width = std::min(step.width, 32);  // The compiler refuses more.
      data.is_signed = step.is_signed;
      data.is_float = step.instruction->IsFloatingPoint();
    }
    if (!writes) return;
    pipeline_.writers_[step.data] = this;
    data.x = AxisOf(step, GRID_INPUT_X);
    data.y = AxisOf(step, GRID_INPUT_Y);
    // ElementOf divides by these. After the fault RunAt executes no step, so it never gets there.
    if (data.x.divisor < 1 || data.y.divisor < 1) Fail(step, "No divisor");
  }

  // Both must be plain numbers in the program: for a register, this would return its index.
  static Data::Axis AxisOf(const Step& step, int input) {
    return {step.inputs[input + GRID_SCALE].number,
            step.inputs[input + GRID_DIVISOR].number};
  }

  // All positions at which a store may reach an element.
  void RunFor(const Step& store, int64_t element_x, int64_t element_y) {
    const Span columns = PositionsFor(store, GRID_INPUT_X, element_x);
    const Span rows = PositionsFor(store, GRID_INPUT_Y, element_y);
    for (int64_t y = rows.first; y < rows.end; ++y) {
      for (int64_t x = columns.first; x < columns.end; ++x) {
        // One run performs all stores of the program, for all its images. Running a position again
        // would add to its sums twice.
        if (positions_.insert({x, y}).second) Run(x, y);
      }
    }
  }

  struct Span {
    int64_t first, end;
  };
  // Turns ElementOf around: position * scale + offset must lie from element * divisor up to, but
  // not including, (element + 1) * divisor. With scale 1, divisor 2 and offset 0, element 3 comes
  // from positions 6 and 7. With scale 2, divisor 1 and offset 1, position 2 writes element 5, and
  // the span for element 4 is empty.
  Span PositionsFor(const Step& store, int input, int64_t element) const {
    const auto [scale, divisor] = AxisOf(store, input);
    const Step::Value& offset = store.inputs[input + GRID_OFFSET];
    // Loops choose among few.
    const bool is_known = offset.kind == Step::Value::kNumber;
    // An offset from a register is only known during the run, so it is taken to lie within 16 of
    // 0. With scale and divisor 1, element 0 then needs positions -16 to 16. Those that turn out
    // to write elsewhere do no harm, as their elements are kept for later reads.
    const int64_t least = is_known ? offset.number : -16;
    const int64_t most = is_known ? offset.number : 16;
    return {CeilOfRatio(element * divisor - most, scale),
            CeilOfRatio((element + 1) * divisor - least, scale)};
  }

  // It has 16 bits unless the program declares 32 and the reader has them, too.
  // The sign is the reader's. For 32 bits, a declared one comes first.
  Content ReadParameter(const std::string& name, const Step& reader) {
    const auto type = program_->symbol_table().GetExternalType(name);
    const bool is_declared = common::software::HasSize(type);
    const bool is_wide =
        is_declared && common::software::GetDataTypeSizeInBytes(type) == 4;
    // Only a declared, narrower parameter read with 32 bits brings its own sign: a -1 of
    // DATA_TYPE_INT16 stays -1 for an unsigned reader, where an undeclared one becomes 65535.
    const bool is_signed = is_declared && !is_wide && reader.width == 32
                               ? type == common::software::DATA_TYPE_INT8 ||
                                     type == common::software::DATA_TYPE_INT16
                               : reader.is_signed;
    const int64_t number = pipeline_.At(name, 0, 0, 0);
    return {
        ExtendBits(number, is_wide && reader.width == 32 ? 32 : 16, is_signed),
        number};
  }

  Content ContentOf(const Step& step, size_t input) {
    // An operand that is left out counts as 0.
    if (input >= step.inputs.size()) return {};
    const Step::Value& value = step.inputs[input];
    int64_t number = value.number;
    switch (value.kind) {
      case Step::Value::kNumber:
        // Of 16 bits, 65535 is also -1.
        return {number, number >> 15 == 1 && step.width == 16
                            ? number - (1 << 16)
                            : number};
      case Step::Value::kAxis:
        number = number == 0 ? x_ : y_;
        break;
      case Step::Value::kParameter:
        return ReadParameter(parameters_[number], step);
      case Step::Value::kRegister:
        if (contents_[number].has_value()) return *contents_[number];
        Fail(step, "A register that nobody has written");
        return {};
    }
    return {number, number};
  }
  int64_t ValueOf(const Step& step, size_t input) {
    return ContentOf(step, input).value;
  }

  // Scales the position, adds the offset and divides, rounding down rather than towards 0: at
  // position 0 with scale 1, offset -1 and divisor 2, the element is -1.
  int64_t ElementOf(const Step& step, int input) {
    int64_t position = ValueOf(step, input);
    if (step.instruction->HasModifier(input == GRID_INPUT_X
                                          ? INSTRUCTION_MODIFIER_flip_x
                                          : INSTRUCTION_MODIFIER_flip_y)) {
      // Mirrors within a sheet: 0 becomes 15, and 17 in the next sheet becomes 30.
      position ^= kSheetSize - 1;
    }
    // A number that stands there means itself: of 4096ths, 40960 are 10
    // columns.
    const Step::Value& offset = step.inputs[input + GRID_OFFSET];
    // ContentOf would make -24576 of 40960 at 16 bits, which is 6 columns to the left.
    return FloorOfRatio(position * ValueOf(step, input + GRID_SCALE) +
                            (offset.kind == Step::Value::kNumber
                                 ? offset.number
                                 : ContentOf(step, input + GRID_OFFSET).offset),
                        ValueOf(step, input + GRID_DIVISOR));
  }

  void Run(int64_t x, int64_t y) {
    // The registers and memories belong to a single position, so a second run inside the first
    // would overwrite them. It can come about through other programs, too, when one of them reads
    // this one's output for its own.
    if (is_running_)
      return pipeline_.AddFault("A program reads what it writes");
    is_running_ = true;
    RunAt(x, y);
    is_running_ = false;
  }

  void RunAt(int64_t x, int64_t y) {
    x_ = x;
    y_ = y;
    // Emptied, not set to 0, so that ContentOf notices a register that was not written at this
    // position.
    contents_.assign(registers_.size(), std::nullopt);
    memories_.clear();
    int64_t count = 0;
    for (size_t i = 0; i < steps_.size() && pipeline_.fault_.empty(); ++i) {
      const Step& step = steps_[i];
      if (++count > kMaxSteps) return Fail(step, "Runs on and on");
      switch (step.opcode) {
        case OPCODE_terminate:
          // What was stored up to here stays.
          return;
        case OPCODE_loop:
          if (!BeginRound(step, step, ReadBound(step, ContentOf(step, 0)))) {
            // The end of the loop is passed over as well, since ++i follows.
            i = step.partner;
          }
          break;
        case OPCODE_endloop: {
          const Step& start = steps_[step.partner];
          const Content& counter = *contents_[start.results[0]];
          // Counter and step are read anew, so a block that writes to their registers changes the
          // course of the loop.
          int64_t next = ReadBound(start, counter) + ValueOf(start, 2);
          // The block may have moved it below 0, and left out the sign.
          if (next > 0 && counter.offset < 0) {
            // An unsigned counter of 16 bits that was moved to -1 holds 65535. Plus 1 that is
            // 65536, which is cut to 0, and the loop starts over from there.
            next = ExtendBits(next, start.width, start.is_signed);
          }
          if (BeginRound(start, step, next)) {
            // Continues with the first step of the block. The loop's own step is not run again, as
            // BeginRound has done its work.
            i = step.partner;
          }
          break;
        }
        case OPCODE_if: {
          const bool is_true = ValueOf(step, 0) != 0;
          // If the block is skipped, its end is too, so the results of the end get their values
          // from here.
          HandOver(step, is_true ? step : steps_[step.partner], 1);
          if (!is_true) i = step.partner;
          break;
        }
        case OPCODE_endif:
          HandOver(step, step, 1);
          break;
        case OPCODE_output:
        case OPCODE_aadd:
          Store(step);
          break;
        case OPCODE_store:
          memories_[{step.data, ValueOf(step, 1)}] =
              step.instruction->IsFloatingPoint()
                  ? ValueOf(step, 2)
                  : ExtendBits(ValueOf(step, 2), step.width, step.is_signed);
          break;
        default:
          if (!IsForDevelopers(step.opcode)) RunOne(step);
      }
    }
  }

  // Values that a block's end takes from before or within it, behind those
  // that belong to the block itself.
  void HandOver(const Step& from, const Step& to, size_t first) {
    // Reads everything before it writes anything. In an exchange of 1 and 2, writing at once would
    // leave the same number in both registers.
    std::vector<std::pair<int, Content>> values;
    for (size_t i = first; i < std::min(from.inputs.size(), to.results.size());
         ++i) {
      if (to.results[i] < 0) continue;
      values.emplace_back(to.results[i], ContentOf(from, i));
    }
    for (const auto& [place, content] : values) contents_[place] = content;
  }

  // A loop with a sign finds one in numbers that were computed without, too.
  static int64_t ReadBound(const Step& loop, const Content& number) {
    return loop.is_signed ? ExtendBits(number.value, loop.width, true)
                          : number.value;
  }

  // Comes from the start or the end of a loop. False if the loop is over.
  bool BeginRound(const Step& loop, const Step& from, int64_t counter) {
    // The first counter that fails is still stored: from 0 below 10 in steps of 3, the rounds see
    // 0, 3, 6 and 9, and 12 remains.
    const bool goes_on = counter < ReadBound(loop, ContentOf(loop, 1));
    const Step& end = steps_[loop.partner];
    const Step& to = goes_on || end.results.empty() ? loop : end;
    // Comes before the counter is set, because a value may be taken from the counter's register
    // and then means the round just finished.
    HandOver(from, to, 3);
    contents_[to.results[0]] = {counter, counter};
    return goes_on;
  }

  std::optional<int64_t> Load(const Step& step) {
    if (step.opcode == OPCODE_input) {
      // Running other programs changes nothing here.
      const int64_t x = ElementOf(step, GRID_INPUT_X);
      const int64_t y = ElementOf(step, GRID_INPUT_Y);
      return pipeline_.At(step.data, x, y, ValueOf(step, GRID_INPUT_Z));
    }
    if (!IsPrivate(step.opcode)) {
      // A table has one axis, and its index takes the place of z.
      return pipeline_.At(step.data, 0, 0, ValueOf(step, 1));
    }
    const auto word = memories_.find({step.data, ValueOf(step, 1)});
    // A word that this position has not stored is no result, and RunOne makes a fault of that.
    if (word == memories_.end()) return {};
    return word->second;
  }

  void RunOne(const Step& step) {
    const Instruction& instruction = *step.instruction;
    std::vector<Content> inputs;
    std::vector<int64_t> values;
    // With a name, input 0 is only a placeholder, and Load fetches the others that it needs.
    if (step.data.empty()) {
      for (size_t i = 0; i < step.inputs.size(); ++i) {
        inputs.push_back(ContentOf(step, i));
        values.push_back(inputs.back().value);
      }
    }
    const bool is_logic = IsLogic(instruction);
    if (is_logic) {
      for (int64_t& value : values) {
        // Now each is 0 or 1, judged only by the bits within the width.
        value = ExtendBits(value, step.width, step.is_signed) != 0;
      }
    }
    std::optional<int64_t> result =
        step.data.empty() ? InterpretArithmetic(instruction, values)
                          : Load(step);
    if (!result.has_value() || step.results.empty() || step.results[0] < 0) {
      return Fail(step, "No result");
    }
    if (step.results.size() > 1 && step.results[1] >= 0) {
      // Taken from the full result, before saturation and cutting lose what went beyond the width.
      const int64_t flag = InterpretFlag(instruction, *result);
      contents_[step.results[1]] = {flag, flag};
    }
    if (instruction.HasModifier(INSTRUCTION_MODIFIER_sat) &&
        !instruction.IsFloatingPoint()) {
      // At 16 bits the range is -32768 to 32767 with a sign and 0 to 65535 without. An unsigned
      // 70000 becomes 65535 here; cut first, it would be 4464.
      const int64_t end = int64_t{1} << (step.width - step.is_signed);
      result = std::clamp(*result, step.is_signed ? -end : 0, end - 1);
    }
    int64_t value = instruction.IsFloatingPoint()
                        ? *result
                        : ExtendBits(*result, step.width, step.is_signed);
    if (instruction.Output(0)->IsPredicate()) {
      // Inverting all bits of 1 leaves a number other than 0, so for logic only the lowest bit
      // tells the answer.
      value = is_logic ? value & 1 : value != 0;
    }
    // What was loaded counts as it stands: 65535 from an image is no -1.
    const int64_t offset =
        step.data.empty() ? OffsetOf(instruction, inputs, value) : value;
    contents_[step.results[0]] = {value, offset};
  }

  // Whether it sets the elements that it shares with others along an axis: the
  // first one in a sheet does.
  bool SetsElement(const Step& step, int input) {
    const auto [scale, divisor] = AxisOf(step, input);
    // With divisor 2, positions 6 and 7 share element 3 and only 6 sets it. With divisor 64, the
    // first position of each sheet does, and the one that runs last prevails.
    return scale != 1 ||
           ValueOf(step, input) % std::min(divisor, kSheetSize) == 0;
  }

  void Store(const Step& step) {
    // Only an output chooses among the positions that share an element. A sum needs the part of
    // each.
    if (step.opcode == OPCODE_output &&
        !(SetsElement(step, GRID_INPUT_X) && SetsElement(step, GRID_INPUT_Y))) {
      return;
    }
    const int64_t value =
        ExtendBits(ValueOf(step, GRID_INPUT_VALUE), step.width, step.is_signed);
    // The key has the order z, y, x, the same as in Read.
    int64_t& element = elements_[step.data][{ValueOf(step, GRID_INPUT_Z),
                                             ElementOf(step, GRID_INPUT_Y),
                                             ElementOf(step, GRID_INPUT_X)}];
    switch (step.opcode) {
      case OPCODE_aadd:
        // If somebody reads the sum with 32 bits, additions of 16 bits can carry on beyond 65535.
        // The width is complete by now, as all Stages are built before one runs.
        element =
            ExtendBits(element + value, pipeline_.data_[step.data].most_bits,
                       step.is_signed);
        break;
      default:
        element = value;
    }
  }

  InterpretedPipeline& pipeline_;
  const std::unique_ptr<Program> program_;
  std::vector<Step> steps_;
  std::map<Register, int> registers_;
  std::vector<std::string> parameters_;
  std::map<std::string, Elements> elements_;  // By image.
  std::set<Place> positions_;                 // Where it has run.
  std::set<std::tuple<std::string, int64_t, int64_t>> read_;  // Of elements_.

  // Of the position where it runs.
  bool is_running_ = false;
  int64_t x_ = 0;
  int64_t y_ = 0;
  std::vector<std::optional<Content>> contents_;  // Of registers.
  std::map<std::pair<std::string, int64_t>, int64_t> memories_;
};

InterpretedPipeline::InterpretedPipeline(
    const std::vector<std::string>& programs,
    std::function<int64_t(const std::string&)> parameters)
    : parameters_of_host_(std::move(parameters)) {
  // All texts are parsed before the first Stage is built, since a parameter found in one program
  // is defined in the others, too. If one cannot be parsed, there are no Stages at all.
  std::vector<std::unique_ptr<Program>> parsed;
  for (const std::string& text : programs) {
    auto program = ParseProgramFromString(text);
    if (!program.ok()) {
      AddFault(absl::StrCat(text.substr(0, text.find('\n')), " ",
                            program.status().message()));
      return;
    }
    parsed.push_back(*std::move(program));
  }
  // Must precede the Stages, which take over the values of constants as they are built.
  if (parameters_of_host_ != nullptr) DefineEarlyParameters(parsed);
  for (std::unique_ptr<Program>& program : parsed) {
    stages_.push_back(std::make_unique<Stage>(std::move(program), this));
  }
}

// Stands here because deleting a Stage needs its full definition.
InterpretedPipeline::~InterpretedPipeline() = default;

// Belongs before the first read. Stages keep the elements they have computed and do not run a
// position again for a new picture.
void InterpretedPipeline::Show(const std::string& name, Picture picture) {
  pictures_[name] = std::move(picture);
}

int64_t InterpretedPipeline::At(const std::string& name, int64_t x, int64_t y,
                                int64_t z) {
  const auto picture = pictures_.find(name);
  if (picture != pictures_.end()) return picture->second(x, y, z);
  return WrittenAt(name, x, y, z);
}

// Passes over a picture shown under this name, so a program's own result can be had beside it. The
// inputs of that program still go through At.
int64_t InterpretedPipeline::WrittenAt(const std::string& name, int64_t x,
                                       int64_t y, int64_t z) {
  const auto writer = writers_.find(name);
  if (writer != writers_.end()) return writer->second->Read(name, x, y, z);
  AddFault(absl::StrCat("Nobody writes ", name));
  return 0;
}

// All programs get them, even those that have a constant of that name. Of those
// that leave it to each job, the compiler says so.
void InterpretedPipeline::DefineEarlyParameters(
    const std::vector<std::unique_ptr<Program>>& programs) {
  for (const auto& program : programs) {
    for (const Instruction* instruction : program->instructions()) {
      if (IsForDevelopers(instruction->Opcode())) continue;
      for (const Operand* input : instruction->Inputs()) {
        const bool is_name = instruction->IsMemoryAccess() &&
                             input == instruction->Inputs().front();
        const std::string name = input->ToString();
        // A symbol that the program does not know has no value yet, so it is an early parameter.
        // The name of a memory is none.
        if (!input->IsSymbol() || is_name || program->HasSymbol(name)) continue;
        data_[name].kind = Data::kParameter;
        data_[name].is_early = true;
      }
    }
  }
  // No Stage exists yet, so data_ holds nothing but the early parameters found above.
  for (const auto& [name, data] : data_) {
    for (const auto& program : programs) {
      if (program->HasSymbol(name) && program->IsLateBoundSymbol(name))
        continue;
      program->DefineSymbol(name, parameters_of_host_(name));
    }
  }
}

void InterpretedPipeline::AddFault(const std::string& fault) {
  // Only the first is kept, since the zeros returned after it can cause others that would mislead.
  if (fault_.empty()) fault_ = fault;
}

}  // namespace korvane
