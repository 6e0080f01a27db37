#include "korvane/compiler/driver/program_checks.h"

#include <cstdint>
#include <tuple>

#include "base/check.h"
#include "base/log.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

util::Status CheckIsBasic(const Instruction& instruction) {
  const Opcode opcode = instruction.Opcode();
  if (opcode == OPCODE_satu || opcode == OPCODE_shrw || opcode == OPCODE_shlw ||
      (opcode == OPCODE_avg && instruction.is_signed())) {
    return util::MakeInvalidArgumentStatus()
           << instruction << " requires the Pelmar extended ISA";
  }
  for (const Instruction* child : instruction.Children()) {
    RETURN_IF_ERROR(CheckIsBasic(*child));
  }
  return util::OkStatus();
}

}  // namespace

util::Status CheckExtendedIsa(const Program& program,
                              const TranslatorOptions& options) {
  if (options.pelmar_extended_isa) return util::OkStatus();
  for (const Instruction* instruction : program.instructions()) {
    RETURN_IF_ERROR(CheckIsBasic(*instruction)) << "in " << program.name();
  }
  return util::OkStatus();
}

util::Status CheckEmulation(const Program& program,
                            const TranslatorOptions& options) {
  for (const Instruction* i : program.instructions()) {
    const bool is_float = i->IsFloatingPoint();
    for (const auto& [needs_it, is_on, option] :
         {std::tuple(is_float, options.emulate_floating_point,
                     "emulate_floating_point"),
          std::tuple(i->width() == 8, options.emulate_8bit, "emulate_8bit"),
          std::tuple(i->width() > 16 && !is_float, options.emulate_32bit,
                     "emulate_32bit")}) {
      if (is_on || !needs_it) continue;
      return util::MakeInvalidArgumentStatus()
             << program.name() << ": " << *i << " needs " << option << "=1";
    }
  }
  return util::OkStatus();
}

void CheckSizeModifiers(const Program& program) {
  for (const Instruction* instruction : program.instructions()) {
    for (const InstructionModifier size :
         {INSTRUCTION_MODIFIER_b8, INSTRUCTION_MODIFIER_b32,
          INSTRUCTION_MODIFIER_b64}) {
      CHECK(!instruction->HasModifier(size)) << *instruction;
    }
  }
}

std::string FindUndefinedSymbol(const Program& program, int32_t* line) {
  for (const Instruction* word : program.instructions()) {
    for (const Operand* input : word->Inputs()) {
      if (!input->IsSymbol() || program.HasSymbol(input->ToString())) continue;
      *line = word->source_line();
      for (const Instruction* child : word->Children()) {
        if (child->HasInput(input)) *line = child->source_line();
      }
      return input->ToString();
    }
  }
  return "";
}

bool CheckSymbolsDefined(const Program& program) {
  int32_t line;
  const std::string name = FindUndefinedSymbol(program, &line);
  if (name.empty()) return true;
  LOG(ERROR) << "Undefined symbol " << name << " in program " << program.name();
  return false;
}

void CheckSymbolsAndDropDependencies(Program* program) {
  CHECK(CheckSymbolsDefined(*program)) << "Missing symbols.";
  for (Instruction* instruction : program->instructions()) {
    instruction->FinalizeOperands();
  }
}

}  // namespace korvane::translation
