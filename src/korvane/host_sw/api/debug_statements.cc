#include "korvane/host_sw/api/debug_statements.h"

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/base/parse_number.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

namespace imx_internal {
namespace {

using korvane::Instruction;
using korvane::Operand;

// The inputs of an interrupt: its predicate, its number, the width of values as
// "\"16\"", and what is to be printed.
enum Input : size_t { kNumber = 1, kWidth = 2, kFirstToken = 3 };

// The instruction itself, or the first such one of a word. Null if there is
// none.
const Instruction* FindInterrupt(const Instruction& instruction) {
  if (instruction.Opcode() == korvane::OPCODE_interrupt) return &instruction;
  if (instruction.Opcode() != korvane::OPCODE_VLIW) return nullptr;
  for (const Instruction* child : instruction.Children()) {
    if (child->Opcode() == korvane::OPCODE_interrupt) return child;
  }
  return nullptr;
}

// Nothing if the interrupt does not print anything.
std::optional<int32_t> ReadWidth(const std::vector<Operand*>& inputs) {
  if (inputs.size() <= kWidth || !inputs[kNumber]->IsConstant()) {
    return std::nullopt;
  }
  const std::string text = inputs[kWidth]->ToString();
  if (text.size() < 2) return std::nullopt;
  return base::ParseInteger<int32_t>(
      std::string_view(text).substr(1, text.size() - 2), 10);
}

}  // namespace

std::map<int32_t, DebugStatement> FindDebugStatements(
    const korvane::Program& program) {
  std::map<int32_t, DebugStatement> statements;
  for (const Instruction* instruction : program.instructions()) {
    const Instruction* const interrupt = FindInterrupt(*instruction);
    if (interrupt == nullptr) continue;
    const auto& inputs = interrupt->Inputs();
    // Programs may have interrupts of their own.
    const std::optional<int32_t> width = ReadWidth(inputs);
    if (!width.has_value()) continue;
    DebugStatement& statement = statements[static_cast<int32_t>(
        inputs[kNumber]->Read(program.ConstantContext()))];
    statement.width = *width;
    for (size_t i = kFirstToken; i < inputs.size(); ++i) {
      const Operand& input = *inputs[i];
      if (input.Type() == korvane::OPERAND_TYPE_DEPENDENCY) continue;
      const std::string text = input.ToString();
      statement.tokens.push_back(input.IsConstant() ? '"' + text + "\\n\""
                                                    : text);
    }
  }
  return statements;
}

}  // namespace imx_internal
