#include "korvane/compiler/testing/arithmetic_check.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "absl/base/casts.h"
#include "gtest/gtest.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/software_float.h"
#include "korvane/compiler/execution/execution.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

// Registers of one lane.
class RegisterFile final : public Memory {
 public:
  int64_t Read(int32_t index, int32_t, int32_t, const char*) override {
    return values_.at(static_cast<size_t>(index));
  }
  void Write(int32_t index, int32_t, int32_t, int64_t value,
             const char*) override {
    const auto place = static_cast<size_t>(index);
    if (place >= values_.size()) values_.resize(place + 1);
    values_[place] = value;
  }
  bool IsReadable(int32_t, int32_t, int32_t) const override { return true; }

 private:
  std::vector<int64_t> values_;
};

class Lane final : public Processor {
 public:
  Lane(Program* program, const ProcessorConfig& config)
      : Processor(program, config) {}

  Memory* GetMemory(RegisterType type) override {
    return &registers_.at(static_cast<size_t>(type));
  }
  void Refuse(const Instruction& instruction, const std::string& why) override {
    ADD_FAILURE() << why << " in " << instruction;
  }

 private:
  std::array<RegisterFile, OPERAND_REGISTER_LAST> registers_;
};

// Those that people get wrong come often.
int64_t RandomNumber(int32_t width, std::mt19937_64* random) {
  constexpr int64_t kLimits[] = {0, 1, -1, -2, 0x7F, 0x80, 0x7FFF, 0x8000};
  const auto number = static_cast<int64_t>((*random)());
  switch (number >> 60 & 7) {
    case 0:
      return kLimits[number & 7];
    case 1:
      return 1 << (number % width & 15);
    case 2:
      return number & 0xFF;
    default:
      return number;
  }
}

void AppendDumped(const Instruction& dump, const ExecutionContext& lane,
                  std::vector<double>* values) {
  const bool is_pair =
      dump.Opcode() == OPCODE_dump32 || dump.Opcode() == OPCODE_dumpswfp;
  for (int i = 0; i < dump.GetNumDataInputs(); i += is_pair ? 2 : 1) {
    const int64_t low = dump.Input(i)->Read(lane);
    const int64_t high = is_pair ? dump.Input(i + 1)->Read(lane) : 0;
    if (dump.Opcode() == OPCODE_dumpswfp) {
      values->push_back(base::SoftwareFloat(static_cast<uint16_t>(low),
                                            static_cast<int16_t>(high))
                            .ToFloat());
    } else if (dump.HasModifier(INSTRUCTION_MODIFIER_fp)) {
      values->push_back(absl::bit_cast<float>(static_cast<uint32_t>(low)));
    } else {
      values->push_back(static_cast<double>(base::ExtendBits(
          is_pair ? high << 16 | (low & 0xFFFF) : low,
          is_pair ? 2 * dump.width() : dump.width(), dump.is_signed())));
    }
  }
}

bool IsDump(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_dump ||
         instruction.Opcode() == OPCODE_dump32 ||
         instruction.Opcode() == OPCODE_dumpswfp;
}

// What the program dumps if its defs have these values.
std::vector<double> Run(const Program& program,
                        const std::vector<int64_t>& numbers,
                        const ExecutionContext& lane) {
  std::vector<double> dumped;
  auto number = numbers.begin();
  for (const Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == OPCODE_def) {
      instruction->Output(0)->Write(lane, *number++);
    } else if (IsDump(*instruction)) {
      AppendDumped(*instruction, lane, &dumped);
    } else {
      Execute(*instruction, lane);
    }
  }
  return dumped;
}

std::vector<const Instruction*> FindDefinitions(const Program& program) {
  std::vector<const Instruction*> definitions;
  std::copy_if(program.instructions().begin(), program.instructions().end(),
               std::back_inserter(definitions),
               [](const Instruction* i) { return i->Opcode() == OPCODE_def; });
  return definitions;
}

bool AreClose(const std::vector<double>& expected,
              const std::vector<double>& actual, double tolerance) {
  if (expected.size() != actual.size()) return false;
  double largest = 0;
  for (const double value : expected) {
    largest = std::max(largest, std::abs(value));
  }
  return std::equal(expected.begin(), expected.end(), actual.begin(),
                    [limit = largest * tolerance](double a, double b) {
                      return std::abs(a - b) <= limit;
                    });
}

}  // namespace

void CheckArithmetic(const ArithmeticCase& arithmetic_case) {
  const std::unique_ptr<Program> before = ReadCode(arithmetic_case.code);
  const std::unique_ptr<Program> after = ReadCode(arithmetic_case.code);
  arithmetic_case.pass(after.get());
  EXPECT_THAT(CodeOf(*after), arithmetic_case.result);

  ProcessorConfig config;
  config.isa_version = arithmetic_case.isa_version;
  Lane before_lane(before.get(), config);
  Lane after_lane(after.get(), config);
  const std::vector<const Instruction*> definitions = FindDefinitions(*before);
  std::mt19937_64 random(1);
  std::vector<int64_t> numbers(definitions.size());
  for (int round = 0; round < arithmetic_case.rounds; ++round) {
    for (size_t i = 0; i < numbers.size(); ++i) {
      const int32_t width = definitions[i]->width();
      const int64_t number = i == 0 && arithmetic_case.tries_all
                                 ? round
                                 : RandomNumber(width, &random);
      numbers[i] = base::ExtendBits(number, width, definitions[i]->is_signed());
    }
    const std::vector<double> expected =
        Run(*before, numbers, {&before_lane, 0, 0});
    const std::vector<double> actual =
        Run(*after, numbers, {&after_lane, 0, 0});
    if (AreClose(expected, actual, arithmetic_case.tolerance)) continue;
    ADD_FAILURE() << testing::PrintToString(actual) << " in place of "
                  << testing::PrintToString(expected) << " for "
                  << testing::PrintToString(numbers) << "\n"
                  << CodeOf(*after);
    return;
  }
}

}  // namespace korvane
