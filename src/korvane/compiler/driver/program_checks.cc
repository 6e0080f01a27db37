/*
 * Refuses programs that hold something the target can't run or that a pass should have replaced.
 * What an author can cause comes back as an invalid argument status, from CheckExtendedIsa and
 * CheckEmulation. Size modifiers or undefined symbols that are still there at the end stop the
 * process through a CHECK instead. The checks stop at the first offender and leave the program as
 * it is; only CheckSymbolsAndDropDependencies changes it, once its symbols have passed.
 */
#include "korvane/compiler/driver/program_checks.h"

#include <cstdint>
#include <string_view>
#include <tuple>

#include "base/check.h"
#include "base/log.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

// Calls itself for the children, so that a word is refused for any of its slots. The error then
// shows the slot, not the whole word.
util::Status CheckIsBasic(const Instruction& instruction) {
  const Opcode opcode = instruction.Opcode();
  // Signedness matters for avg alone: avg.s is refused here, while a plain avg passes.
  if (opcode == OPCODE_satu || opcode == OPCODE_shrw || opcode == OPCODE_shlw ||
      (opcode == OPCODE_avg && instruction.is_signed()) ||
      instruction.HasModifier(INSTRUCTION_MODIFIER_co) ||
      instruction.HasModifier(INSTRUCTION_MODIFIER_ov)) {
    return util::MakeInvalidArgumentStatus()
           << instruction << " requires the Pelmar extended ISA";
  }
  for (const Instruction* child : instruction.Children()) {
    RETURN_IF_ERROR(CheckIsBasic(*child));
  }
  return util::OkStatus();
}

// What to write in place of a suffix that words can't have. Empty if it has
// none.
std::string_view FindRemedy(const Instruction& i) {
  switch (i.Opcode()) {
    case OPCODE_add:
    case OPCODE_sub:
      // A carry input is refused for either sign. Of the two outputs, signed numbers can't have
      // .co and unsigned ones can't have .ov, so add.s.co gets the remedy and add.co doesn't.
      return i.HasModifier(INSTRUCTION_MODIFIER_ci) ||
                     i.HasModifier(i.is_signed() ? INSTRUCTION_MODIFIER_co
                                                 : INSTRUCTION_MODIFIER_ov)
                 ? "There are .co and .s.ov; sel adds a carry"
                 : "";
    case OPCODE_mul:
    case OPCODE_mad:
    case OPCODE_msub: {
      const int32_t fraction = i.modifiers().fraction_bits();
      return fraction == 0 || fraction == 8 || fraction == 12
                 ? ""
                 : "There are .f8 and .f12; .b32 has others, too";
    }
    default:
      return "";
  }
}

}  // namespace

util::Status CheckExtendedIsa(const Program& program,
                              const TranslatorOptions& options) {
  if (options.pelmar_extended_isa) return util::OkStatus();
  for (const Instruction* instruction : program.instructions()) {
    // CheckIsBasic knows only the instruction, so the program's name is added here.
    RETURN_IF_ERROR(CheckIsBasic(*instruction)) << "in " << program.name();
  }
  return util::OkStatus();
}

util::Status CheckEmulation(const Program& program,
                            const TranslatorOptions& options) {
  for (const Instruction* i : program.instructions()) {
    const bool is_float = i->IsFloatingPoint();
    // Each row holds whether the instruction needs the option, whether it is on, and its name for
    // the message. The first row that fails decides the message. Floats are left out of the last
    // row, so addfp.b32 asks for emulate_floating_point only, and add.b32 for emulate_32bit.
    for (const auto& [needs_it, is_on, option] :
         {std::tuple(is_float, options.emulate_floating_point,
                     "emulate_floating_point"),
          std::tuple(i->width() == 8, options.emulate_8bit, "emulate_8bit"),
          std::tuple(i->Opcode() == OPCODE_mulhi,
                     options.use_specialized_multiplies,
                     "use_specialized_multiplies"),
          std::tuple(i->width() > 16 && !is_float, options.emulate_32bit,
                     "emulate_32bit")}) {
      if (is_on || !needs_it) continue;
      return util::MakeInvalidArgumentStatus()
             << program.name() << ": " << *i << " needs " << option << "=1";
    }
    // Reached only when no option is missing. No option helps here, so the message says what to
    // write instead.
    const std::string_view remedy = FindRemedy(*i);
    if (!remedy.empty()) {
      return util::MakeInvalidArgumentStatus()
             << program.name() << ": Can't compile " << *i << ". " << remedy;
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

// Sets the line only when it returns a name; after an empty result it holds whatever the caller
// put there.
std::string FindUndefinedSymbol(const Program& program, int32_t* line) {
  for (const Instruction* word : program.instructions()) {
    for (const Operand* input : word->Inputs()) {
      if (!input->IsSymbol() || program.HasSymbol(input->ToString())) continue;
      *line = word->source_line();
      // A word's own line is the fallback. A child that reads the symbol replaces it, and with
      // several such children the last one wins.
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
  // The name is logged before the CHECK fails, whose own text doesn't contain it. Operands are
  // finalized only after all symbols are known to be defined.
  CHECK(CheckSymbolsDefined(*program)) << "Missing symbols.";
  for (Instruction* instruction : program->instructions()) {
    instruction->FinalizeOperands();
  }
}

}  // namespace korvane::translation
