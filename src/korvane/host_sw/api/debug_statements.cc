#include "korvane/host_sw/api/debug_statements.h"

#include <string>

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

}  // namespace

std::map<int32_t, DebugStatement> FindDebugStatements(
    const korvane::Program& program) {
  std::map<int32_t, DebugStatement> statements;
  for (const Instruction* instruction : program.instructions()) {
    const Instruction* const interrupt = FindInterrupt(*instruction);
    if (interrupt == nullptr) continue;
    const auto& inputs = interrupt->Inputs();
    DebugStatement& statement = statements[static_cast<int32_t>(
        inputs[kNumber]->Read(program.ConstantContext()))];
    const std::string width = inputs[kWidth]->ToString();
    statement.width =
        base::StringToInt32(width.substr(1, width.size() - 2), 10);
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
