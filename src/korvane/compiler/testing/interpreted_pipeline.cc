#include "korvane/compiler/testing/interpreted_pipeline.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <set>
#include <utility>

#include "absl/base/casts.h"
#include "absl/numeric/bits.h"
#include "absl/strings/str_cat.h"
#include "base/half_float.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

using base::CeilOfRatio;
using base::ExtendBits;
using base::FloorOfRatio;

constexpr int64_t kMaxSteps = 1'000'000;  // For each position.

float ToFloat(int64_t bits) {
  return absl::bit_cast<float>(static_cast<uint32_t>(bits));
}
int64_t ToBits(float value) { return absl::bit_cast<uint32_t>(value); }

// Leaves a remainder that is not negative.
int64_t Remainder(int64_t a, int64_t b) {
  const int64_t remainder = a % b;
  return remainder < 0 ? remainder + std::abs(b) : remainder;
}

std::optional<int64_t> ComputeHalf(Opcode opcode, uint16_t a, uint16_t b,
                                   uint16_t c) {
  constexpr uint16_t kSign = 0x8000;
  const bool is_less = base::HalfOrder(a) < base::HalfOrder(b);
  switch (opcode) {
    case OPCODE_absfp:
      return a & ~kSign;
    case OPCODE_addfp:
      return base::HalfAdd(a, b);
    case OPCODE_subfp:
      return base::HalfAdd(a, b ^ kSign);
    case OPCODE_mulfp:
      return base::HalfMultiply(a, b);
    case OPCODE_madfp:
      return base::HalfAdd(base::HalfMultiply(a, b), c);
    case OPCODE_maxfp:
      return is_less ? b : a;
    case OPCODE_minfp:
      return is_less ? a : b;
    case OPCODE_sltfp:
      return is_less;
    default:
      return {};
  }
}

// The inputs have the instruction's width and sign. Nothing if there is no
// result.
std::optional<int64_t> Compute(Opcode opcode, int32_t width, int64_t a,
                               int64_t b, int64_t c) {
  if (opcode >= OPCODE_absfp && opcode <= OPCODE_slefp && width != 32) {
    return ComputeHalf(opcode, static_cast<uint16_t>(a),
                       static_cast<uint16_t>(b), static_cast<uint16_t>(c));
  }
  const bool has_shift = b >= 0 && b < width;
  switch (opcode) {
    case OPCODE_mov:
    case OPCODE_set:
      return a;
    case OPCODE_add:
      return a + b;
    case OPCODE_sub:
      return a - b;
    case OPCODE_mul:
      return a * b;
    case OPCODE_mad:
      return a * b + c;
    case OPCODE_max:
      return std::max(a, b);
    case OPCODE_min:
      return std::min(a, b);
    case OPCODE_abs:
      return std::abs(ExtendBits(a, width, true));
    case OPCODE_absd:
      return std::abs(a - b);
    case OPCODE_avg:
      return (a + b + 1) >> 1;
    case OPCODE_and:
      return a & b;
    case OPCODE_or:
      return a | b;
    case OPCODE_xor:
      return a ^ b;
    case OPCODE_not:
      return ~a;
    case OPCODE_mulhi:
      return a * b >> width;
    case OPCODE_clz:
      return width - absl::bit_width(static_cast<uint32_t>(
                         ExtendBits(a, width, /*is_signed=*/false)));
    case OPCODE_popc:
      return absl::popcount(
          static_cast<uint32_t>(ExtendBits(a, width, /*is_signed=*/false)));
    case OPCODE_pand:
      return a & b;
    case OPCODE_por:
      return a | b;
    case OPCODE_pnot:
      return a == 0;
    case OPCODE_shl:
      return has_shift ? a * (int64_t{1} << b) : 0;
    case OPCODE_shr:
      return has_shift ? a >> b : (a < 0 ? -1 : 0);
    case OPCODE_div:
      if (b == 0) return {};
      return (a - Remainder(a, b)) / b;
    case OPCODE_rem:
      if (b == 0) return {};
      return Remainder(a, b);
    case OPCODE_seq:
      return a == b;
    case OPCODE_sne:
      return a != b;
    case OPCODE_slt:
      return a < b;
    case OPCODE_sle:
      return a <= b;
    case OPCODE_sel:
      return a != 0 ? b : c;
    case OPCODE_absfp:
      return ToBits(std::fabs(ToFloat(a)));
    case OPCODE_addfp:
      return ToBits(ToFloat(a) + ToFloat(b));
    case OPCODE_subfp:
      return ToBits(ToFloat(a) - ToFloat(b));
    case OPCODE_mulfp:
      return ToBits(ToFloat(a) * ToFloat(b));
    case OPCODE_madfp: {
      const volatile float product = ToFloat(a) * ToFloat(b);
      return ToBits(product + ToFloat(c));
    }
    case OPCODE_maxfp:
      return ToBits(std::max(ToFloat(a), ToFloat(b)));
    case OPCODE_minfp:
      return ToBits(std::min(ToFloat(a), ToFloat(b)));
    case OPCODE_sltfp:
      return ToFloat(a) < ToFloat(b);
    default:
      return {};
  }
}

// An instruction, as it is easy to run.
struct Step {
  struct Value {
    enum Kind { kNumber, kRegister, kAxis, kParameter } kind;
    int64_t number;  // Itself, or which one.
  };

  const Instruction* instruction;
  korvane::Opcode opcode;
  int32_t width;
  bool is_signed;
  std::vector<Value> inputs;
  int result = -1;     // The register.
  size_t partner = 0;  // The other end of the block.
  std::string data;    // That it reads or writes.
};

bool IsStore(korvane::Opcode opcode) {
  return opcode == OPCODE_output || opcode == OPCODE_aadd;
}

// Of a memory that each position has for itself.
bool IsPrivate(korvane::Opcode opcode) {
  return opcode == OPCODE_load || opcode == OPCODE_store;
}

}  // namespace

// Runs one program. Each position runs once, when somebody wants what it
// writes.
class InterpretedPipeline::Stage {
 public:
  Stage(std::unique_ptr<Program> program, InterpretedPipeline* pipeline)
      : pipeline_(*pipeline), program_(std::move(program)) {
    std::vector<size_t> blocks;
    for (const Instruction* instruction : program_->instructions()) {
      AddStep(*instruction);
      Step& step = steps_.back();
      if (instruction->IsBlockStart()) blocks.push_back(steps_.size() - 1);
      if (!instruction->IsBlockEnd()) continue;
      if (blocks.empty()) {
        Fail(step, "Ends no block");
        return;
      }
      step.partner = blocks.back();
      steps_[step.partner].partner = steps_.size() - 1;
      blocks.pop_back();
    }
  }

  int64_t Read(const std::string& image, int64_t x, int64_t y, int64_t z) {
    bool begins_at_0 = false;
    for (const Step& step : steps_) {
      if (!IsStore(step.opcode) || step.data != image) continue;
      RunFor(step, x, y);
      begins_at_0 |= step.opcode == OPCODE_aadd;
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

  void Fail(const Step& step, const std::string& why) {
    pipeline_.AddFault(absl::StrCat(program_->name(), ": ", why, " in ",
                                    step.instruction->ToString()));
  }

  Step::Value ToValue(const Operand& operand) {
    if (operand.IsRegister()) {
      const auto [place, is_new] = registers_.try_emplace(
          {operand.RegisterType(), operand.Index()}, registers_.size());
      return {Step::Value::kRegister, place->second};
    }
    if (operand.IsPosition()) return {Step::Value::kAxis, operand.Index()};
    if (operand.IsSymbol()) {
      const std::string name = operand.ToString();
      if (operand.IsConstant()) {
        return {Step::Value::kNumber, program_->SymbolValue(name)};
      }
      pipeline_.data_[name].kind = Data::kParameter;
      parameters_.push_back(name);
      return {Step::Value::kParameter,
              static_cast<int64_t>(parameters_.size()) - 1};
    }
    return {Step::Value::kNumber, operand.Index()};
  }

  void AddStep(const Instruction& instruction) {
    Step step;
    step.instruction = &instruction;
    step.opcode = instruction.Opcode();
    step.width = instruction.width();
    step.is_signed = instruction.is_signed();
    for (const Operand* input : instruction.Inputs()) {
      const bool is_name = instruction.IsMemoryAccess() && input->IsSymbol() &&
                           step.inputs.empty();
      if (is_name) step.data = input->ToString();
      step.inputs.push_back(is_name ? Step::Value{} : ToValue(*input));
    }
    const bool converts =
        step.opcode == OPCODE_i2f || step.opcode == OPCODE_f2i;
    if (converts && step.inputs.size() == 1) {
      const Instruction* const writer = instruction.Input(0)->producer();
      step.inputs.push_back(
          {Step::Value::kNumber, writer == nullptr ? 32 : writer->width()});
    }
    if (!instruction.Outputs().empty()) {
      step.result =
          static_cast<int>(ToValue(*instruction.Outputs().front()).number);
    }
    if (!step.data.empty() && !IsPrivate(step.opcode)) Describe(step);
    steps_.push_back(std::move(step));
  }

  void Describe(const Step& step) {
    Data& data = pipeline_.data_[step.data];
    const bool writes = IsStore(step.opcode);
    (writes ? data.is_written : data.is_read) = true;
    data.width = step.width;
    data.is_signed = step.is_signed;
    if (step.opcode == OPCODE_lut || step.opcode == OPCODE_ldc) {
      data.kind = Data::kTable;
      return;
    }
    data.num_components = std::max(
        data.num_components, static_cast<int32_t>(LastComponentOf(step)) + 1);
    if (!writes) return;
    pipeline_.writers_[step.data] = this;
    data.x = AxisOf(step, GRID_INPUT_X);
    data.y = AxisOf(step, GRID_INPUT_Y);
  }

  // Where a loop or the pixels choose it, "loop", "and" or "min" say how many
  // there are.
  static int64_t LastComponentOf(const Step& access) {
    const Step::Value& component = access.inputs[GRID_INPUT_Z];
    if (component.kind == Step::Value::kNumber) return component.number;
    const Instruction* const choice =
        access.instruction->Input(GRID_INPUT_Z)->producer();
    if (choice == nullptr || choice->Inputs().size() < 2 ||
        !choice->Input(1)->IsConstant()) {
      return 0;
    }
    switch (choice->Opcode()) {
      case OPCODE_loop:
        return choice->Input(1)->Index() - 1;
      case OPCODE_and:
      case OPCODE_min:
        return choice->Input(1)->Index();
      default:
        return 0;
    }
  }

  static Data::Axis AxisOf(const Step& step, int input) {
    return {step.inputs[input + GRID_SCALE].number,
            step.inputs[input + GRID_DIVISOR].number};
  }

  // All positions at which a store reaches an element.
  void RunFor(const Step& store, int64_t element_x, int64_t element_y) {
    const auto first = [&store](int input, int64_t element) {
      const auto [scale, divisor] = AxisOf(store, input);
      return CeilOfRatio(
          element * divisor - store.inputs[input + GRID_OFFSET].number, scale);
    };
    for (int64_t y = first(GRID_INPUT_Y, element_y);
         y < first(GRID_INPUT_Y, element_y + 1); ++y) {
      for (int64_t x = first(GRID_INPUT_X, element_x);
           x < first(GRID_INPUT_X, element_x + 1); ++x) {
        if (positions_.insert({x, y}).second) Run(x, y);
      }
    }
  }

  int64_t ValueOf(const Step& step, size_t input) {
    if (input >= step.inputs.size()) return 0;
    const Step::Value& value = step.inputs[input];
    switch (value.kind) {
      case Step::Value::kNumber:
        return value.number;
      case Step::Value::kAxis:
        return value.number == 0 ? x_ : y_;
      case Step::Value::kParameter:
        return pipeline_.At(parameters_[value.number], 0, 0, 0);
      case Step::Value::kRegister:
        break;
    }
    const std::optional<int64_t>& content = contents_[value.number];
    if (!content.has_value()) Fail(step, "A register that nobody has written");
    return content.value_or(0);
  }

  int64_t ElementOf(const Step& step, int input) {
    const int64_t divisor = ValueOf(step, input + GRID_DIVISOR);
    return FloorOfRatio(
        ValueOf(step, input) * ValueOf(step, input + GRID_SCALE) +
            ValueOf(step, input + GRID_OFFSET),
        divisor);
  }

  void Run(int64_t x, int64_t y) {
    if (is_running_)
      return pipeline_.AddFault("A program reads what it writes");
    is_running_ = true;
    RunAt(x, y);
    is_running_ = false;
  }

  void RunAt(int64_t x, int64_t y) {
    x_ = x;
    y_ = y;
    contents_.assign(registers_.size(), std::nullopt);
    memories_.clear();
    int64_t count = 0;
    for (size_t i = 0; i < steps_.size() && pipeline_.fault_.empty(); ++i) {
      const Step& step = steps_[i];
      if (++count > kMaxSteps) return Fail(step, "Runs on and on");
      switch (step.opcode) {
        case OPCODE_terminate:
          return;
        case OPCODE_loop:
          contents_[step.result] = ValueOf(step, 0);
          if (ValueOf(step, 0) >= ValueOf(step, 1)) i = step.partner;
          break;
        case OPCODE_endloop: {
          const Step& start = steps_[step.partner];
          std::optional<int64_t>& counter = contents_[start.result];
          *counter += ValueOf(start, 2);
          if (*counter < ValueOf(start, 1)) i = step.partner;
          break;
        }
        case OPCODE_if:
          if (ValueOf(step, 0) == 0) i = step.partner;
          break;
        case OPCODE_endif:
          break;
        case OPCODE_output:
        case OPCODE_aadd:
          Store(step);
          break;
        case OPCODE_store:
          memories_[{step.data, ValueOf(step, 1)}] =
              ExtendBits(ValueOf(step, 2), step.width, step.is_signed);
          break;
        default:
          RunOne(step);
      }
    }
  }

  void RunOne(const Step& step) {
    const auto convert = [&step](int64_t value) {
      return ExtendBits(value, step.width, step.is_signed);
    };
    std::optional<int64_t> result;
    switch (step.opcode) {
      case OPCODE_input: {
        // Running other programs changes nothing here.
        const int64_t x = ElementOf(step, GRID_INPUT_X);
        const int64_t y = ElementOf(step, GRID_INPUT_Y);
        result = pipeline_.At(step.data, x, y, ValueOf(step, GRID_INPUT_Z));
        break;
      }
      case OPCODE_lut:
      case OPCODE_ldc:
        result = pipeline_.At(step.data, 0, 0, ValueOf(step, 1));
        break;
      case OPCODE_load: {
        const auto word = memories_.find({step.data, ValueOf(step, 1)});
        if (word != memories_.end()) result = word->second;
        break;
      }
      case OPCODE_i2f: {
        const int64_t integer =
            ExtendBits(ValueOf(step, 0), static_cast<int32_t>(ValueOf(step, 1)),
                       step.is_signed);
        result = step.width == 16 ? IntToHalf(integer)
                                  : ToBits(static_cast<float>(integer));
        break;
      }
      case OPCODE_f2i: {
        const int64_t bits = ValueOf(step, 0);
        result = ValueOf(step, 1) == 16
                     ? base::HalfToInt(static_cast<uint16_t>(bits))
                     : static_cast<int64_t>(ToFloat(bits));
        break;
      }
      default:
        result = Compute(step.opcode, step.width, convert(ValueOf(step, 0)),
                         convert(ValueOf(step, 1)), convert(ValueOf(step, 2)));
        if (step.opcode == OPCODE_mul || step.opcode == OPCODE_mad) {
          const InstructionModifiers& modifiers = step.instruction->modifiers();
          const int64_t addend = convert(ValueOf(step, 2));
          result = ((*result - addend + modifiers.rounding_addend()) >>
                    modifiers.fraction_bits()) +
                   addend;
        }
    }
    if (!result.has_value()) return Fail(step, "No result");
    if (step.instruction->HasModifier(INSTRUCTION_MODIFIER_sat)) {
      const int64_t end = int64_t{1} << (step.width - step.is_signed);
      result = std::clamp(*result, step.is_signed ? -end : 0, end - 1);
    }
    contents_[step.result] = convert(*result);
  }

  void Store(const Step& step) {
    const int64_t value =
        ExtendBits(ValueOf(step, GRID_INPUT_VALUE), step.width, step.is_signed);
    int64_t& element = elements_[step.data][{ValueOf(step, GRID_INPUT_Z),
                                             ElementOf(step, GRID_INPUT_Y),
                                             ElementOf(step, GRID_INPUT_X)}];
    element = step.opcode == OPCODE_output
                  ? value
                  : ExtendBits(element + value, step.width, step.is_signed);
  }

  InterpretedPipeline& pipeline_;
  const std::unique_ptr<Program> program_;
  std::vector<Step> steps_;
  std::map<std::pair<RegisterType, int64_t>, int> registers_;
  std::vector<std::string> parameters_;
  std::map<std::string, Elements> elements_;  // By image.
  std::set<Place> positions_;                 // Where it has run.

  // Of the position where it runs.
  bool is_running_ = false;
  int64_t x_ = 0;
  int64_t y_ = 0;
  std::vector<std::optional<int64_t>> contents_;  // Of registers.
  std::map<std::pair<std::string, int64_t>, int64_t> memories_;
};

InterpretedPipeline::InterpretedPipeline(
    const std::vector<std::string>& programs) {
  for (const std::string& text : programs) {
    auto program = ParseProgramFromString(text);
    if (!program.ok()) {
      AddFault(std::string(program.status().message()));
      return;
    }
    stages_.push_back(std::make_unique<Stage>(*std::move(program), this));
  }
}

InterpretedPipeline::~InterpretedPipeline() = default;

void InterpretedPipeline::Show(const std::string& name, Picture picture) {
  pictures_[name] = std::move(picture);
}

int64_t InterpretedPipeline::At(const std::string& name, int64_t x, int64_t y,
                                int64_t z) {
  const auto picture = pictures_.find(name);
  if (picture != pictures_.end()) return picture->second(x, y, z);
  return WrittenAt(name, x, y, z);
}

int64_t InterpretedPipeline::WrittenAt(const std::string& name, int64_t x,
                                       int64_t y, int64_t z) {
  const auto writer = writers_.find(name);
  if (writer != writers_.end()) return writer->second->Read(name, x, y, z);
  AddFault(absl::StrCat("Nobody writes ", name));
  return 0;
}

void InterpretedPipeline::AddFault(const std::string& fault) {
  if (fault_.empty()) fault_ = fault;
}

}  // namespace korvane
