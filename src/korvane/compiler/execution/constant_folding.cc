/*
 * Replaces instructions with known inputs by the constant they compute. FoldConstant works from an
 * operand back through its producers and folds the innermost first. EvaluateConstant runs an
 * instruction through the ordinary Execute on a ResultCatcher, once for each ISA version, and
 * keeps a result only if all versions agree on it and IsExact finds no rounding in it. Whatever
 * fails a test stays in the program as it was.
 */
#include "korvane/compiler/execution/constant_folding.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>

#include "korvane/base/half_arithmetic.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane {
namespace {

using common::hardware::IsaVersion;
using common::hardware::kIsaVersions;

// Catches what one instruction writes, wherever that is.
class ResultCatcher final : public Processor, public Memory {
 public:
  // Processor takes a mutable program, hence the cast. Nothing in this class changes the program.
  ResultCatcher(const Program& program, IsaVersion isa_version)
      : Processor(const_cast<Program*>(&program), ConfigFor(isa_version)) {}

  // Nothing if the instruction was refused.
  std::optional<int64_t> result() const { return result_; }

  // Every register type leads back to this object, so Write sees the output whichever register it
  // goes to. There is room for one result only, which is why EvaluateConstant insists on a single
  // output.
  Memory* GetMemory(RegisterType) override { return this; }
  void Refuse(const Instruction&, const std::string&) override {
    // The flag outlasts the reset: a value written before the refusal is dropped here, and one
    // written after it is ignored by Write.
    is_refused_ = true;
    result_.reset();
  }

  int64_t Read(int32_t, int32_t, int32_t, const char*) override { return 0; }
  void Write(int32_t, int32_t, int32_t, int64_t value, const char*) override {
    if (!is_refused_) result_ = value;
  }
  bool IsReadable(int32_t, int32_t, int32_t) const override { return true; }

 private:
  static ProcessorConfig ConfigFor(IsaVersion isa_version) {
    ProcessorConfig config;
    // One lane has to stand for all. Instructions whose result differs between lanes are kept out
    // by DependsOnLane.
    config.lanes_x = config.lanes_y = 1;
    config.isa_version = isa_version;
    return config;
  }

  bool is_refused_ = false;
  std::optional<int64_t> result_;
};

// Symbols of buffers are places that may still change.
bool IsKnown(const Program& program, const Operand& operand) {
  // A symbol's value counts only if the program has the symbol and does not bind it late.
  if (!operand.IsSymbol()) return operand.IsConstant();
  const std::string name = operand.ToString();
  return !program.HasIOBufferWithName(name) && program.HasSymbol(name) &&
         !program.IsLateBoundSymbol(name);
}

// Reads inputs as constants, so it may be called only once all of them are known.
bool DependsOnLane(const Program& program, const Instruction& instruction) {
  const auto read = [&](int index) {
    return instruction.Input(index)->Read(program.ConstantContext());
  };
  switch (instruction.Opcode()) {
    case OPCODE_makehalo:
      // With equal inputs, it makes no difference which of them a lane gets.
      return read(0) != read(1);
    case OPCODE_butterfly:  // May change the sign for half of the lanes.
      return read(3) != 0 && read(0) != 0;
    default:
      return false;
  }
}

// --- Floats
//
// Programs compute with more digits than halves have, and with fewer than other
// floats, and they round down. So only what needs no rounding is known.

bool HasFewDigits(double number) {
  constexpr int kHalfDigits = 11;
  int exponent;
  // frexp brings the number to a fraction from 0.5 up to 1, so 11 binary digits become a whole
  // number. 2050 gives 1025 and passes; 2049 gives 1024.5 and fails. The exponent is ignored, so
  // the range has to be checked elsewhere. NaN fails, as it equals nothing.
  const double digits = std::ldexp(std::frexp(number, &exponent), kHalfDigits);
  return digits == std::trunc(digits);
}

// Instructions for halves also take longer numbers, such as "2.5f".
bool TakesLongFloat(const Instruction& instruction) {
  if (!instruction.IsFloatingPoint() || instruction.width() != 16) return false;
  for (int i = 0; i < instruction.GetNumDataInputs(); ++i) {
    if (!instruction.Input(i)->IsPredicate() &&
        !base::IsHalf(instruction.ReadConstantInput(i))) {
      return true;
    }
  }
  return false;
}

bool IsExact(const Instruction& instruction, int64_t result) {
  const auto read = [&](int input) -> double {
    // A missing input reads as 0, which has few digits, so the test at the end suits two inputs as
    // well as three.
    return input < instruction.GetNumDataInputs()
               ? base::KnownFloat(instruction.ReadConstantInput(input))
               : 0;
  };
  const int64_t integer_width = instruction.GetNumDataInputs() > 1
                                    ? instruction.ReadConstantInput(1)
                                    : instruction.width();
  double number;
  switch (instruction.Opcode()) {
    case OPCODE_i2f:
      // The sign matters: 16 bits that are all ones are -1 if signed, which is exact, but 65535 if
      // not, which needs 16 digits and is left alone.
      number = static_cast<double>(base::ExtendBits(
          instruction.ReadConstantInput(0), static_cast<int32_t>(integer_width),
          instruction.is_signed()));
      return base::KnownFloat(result) == number && HasFewDigits(number);
    case OPCODE_f2i:
      number = base::KnownFloat(instruction.ReadConstantInput(0));
      // Folds whole numbers up to 32767 either way. 2.5 fails because no integer result equals it.
      return number == static_cast<double>(result) &&
             std::abs(number) <= INT16_MAX;
    case OPCODE_addfp:
      number = read(0) + read(1);
      break;
    case OPCODE_subfp:
      number = read(0) - read(1);
      break;
    case OPCODE_mulfp:
      number = read(0) * read(1);
      break;
    case OPCODE_madfp:
      number = read(0) * read(1);
      // The product must be exact by itself, even if the sum is. 33 * 65 = 2145 needs 12 digits,
      // so adding -97 is not folded although it makes 2048.
      if (!HasFewDigits(number)) return false;
      number += read(2);
      break;
    case OPCODE_divfp:
      number = read(0) / read(1);
      break;
    case OPCODE_sltfp:
      // The result is a truth value, with no number to compare it to, so the inputs alone decide.
      return HasFewDigits(read(0)) && HasFewDigits(read(1)) &&
             !TakesLongFloat(instruction);
    default:
      return !TakesLongFloat(instruction);
  }
  // Comparing with the executed result also catches numbers that have few digits but do not fit
  // the output.
  return base::KnownFloat(result) == number && HasFewDigits(read(0)) &&
         HasFewDigits(read(1)) && HasFewDigits(read(2)) && HasFewDigits(number);
}

}  // namespace

std::optional<int64_t> EvaluateConstant(const Program& program,
                                        const Instruction& instruction) {
  const std::vector<Operand*>& inputs = instruction.Inputs();
  // The order matters: the outputs are counted before the first is looked at, and DependsOnLane
  // comes last because it needs known inputs.
  if (instruction.HasSideEffects() || instruction.IsMemoryAccess() ||
      !instruction.Children().empty() || instruction.Outputs().size() != 1 ||
      !instruction.Output(0)->IsRegister() ||
      !std::all_of(
          inputs.begin(), inputs.end(),
          [&](const Operand* input) { return IsKnown(program, *input); }) ||
      DependsOnLane(program, instruction)) {
    return {};
  }
  const auto result_on = [&](IsaVersion version) {
    // A new catcher for each version, so that a refusal by one does not carry over to the next.
    ResultCatcher catcher(program, version);
    Execute(instruction, {&catcher, 0, 0});
    return catcher.result();
  };
  const std::optional<int64_t> result = result_on(kIsaVersions[0]);
  // A refusal is an empty result and differs from any value, so one version that refuses is enough
  // to prevent folding. If all refuse, they agree, and the test of the result below stops it.
  const bool is_same_everywhere =
      std::all_of(std::begin(kIsaVersions) + 1, std::end(kIsaVersions),
                  [&](IsaVersion other) { return result_on(other) == result; });
  return is_same_everywhere && result && IsExact(instruction, *result)
             ? result
             : std::nullopt;
}

Operand* CreateConstantFor(const Operand& output, int64_t value) {
  if (!output.IsPredicate()) {
    return CreateNumber(value);
  }
  return CreateConstantOperand(output.IsScalar()
                                   ? OPERAND_CONSTANT_ScalarPredicateConstant
                                   : OPERAND_CONSTANT_PredicateConstant,
                               value);
}

// Callers must go on with the operand that is returned, because folding deletes the producer of
// the old one. Inputs that were folded on the way stay folded even if this value cannot be.
Operand* FoldConstant(Program* program, Operand* value) {
  Instruction* const producer = value->producer();
  if (producer == nullptr || producer->IsLinked()) return value;
  // Folding an input replaces it in this very list, so each turn looks it up again by index. For
  // (1 + 2) * 4, the sum becomes 3 first, and only then are all inputs of the product known.
  for (size_t i = 0; i < producer->Inputs().size(); ++i) {
    FoldConstant(program, producer->Inputs()[i]);
  }
  const std::optional<int64_t> result = EvaluateConstant(*program, *producer);
  if (!result) return value;
  // The constant is made and put in place before the producer goes, since its kind is taken from
  // the old operand.
  Operand* const constant = CreateConstantFor(*value, *result);
  ReplaceAllUses(value, constant);
  delete producer;
  return constant;
}

}  // namespace korvane
