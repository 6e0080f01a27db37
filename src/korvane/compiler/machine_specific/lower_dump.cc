#include "korvane/compiler/machine_specific/lower_dump.h"

#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {
namespace {

constexpr char kEndOfLine[] = "\\n";  // The host reads the two characters.

// What the host can read of an input.
Operand* Report(Instruction* dump, Operand* input) {
  if (!input->IsData()) return input;
  if (input->IsConstant()) {
    return new StringOperand(
        input->IsPredicate()
            ? absl::StrCat(input->ToString(), kEndOfLine)
            : absl::StrFormat(
                  "%04x%s",
                  input->Read(dump->program()->ConstantContext()) & 0xFFFF,
                  kEndOfLine));
  }
  const Emitter emit(dump, InstructionModifiers::Unsigned16());
  if (input->IsPredicate()) input = emit(OPCODE_sel, {input, 1, 0});
  // Scalars are read from memory.
  return input->IsScalar() && input->IsRegister()
             ? emit.Into(OPERAND_REGISTER_ScalarSpill, OPCODE_mmov, {input})
             : input;
}

void Lower(Instruction* dump, int number) {
  // Behind those that programs use.
  const int32_t interlock = common::hardware::StencilProcessorDescription()
                                .number_of_register[OPERAND_REGISTER_Interlock];
  std::vector<Operand*> reports;
  for (Operand* const input : dump->Inputs()) {
    if (input->IsData() || input->Type() != OPERAND_TYPE_DEPENDENCY) {
      reports.push_back(Report(dump, input));
    }
  }
  const Emitter emit(dump, InstructionModifiers::Unsigned16());
  Instruction* const interrupt = emit.EmitInto(
      nullptr, OPCODE_interrupt,
      {CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, 1),
       number,
       new StringOperand(dump->Opcode() == OPCODE_dump32 ? "32" : "16")});
  Instruction* const stall = emit.EmitInto(
      nullptr, OPCODE_stall,
      {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, interlock)});
  for (Operand* const report : reports) {
    interrupt->AddInput(report);
    if (report->IsData()) stall->AddInput(report);
  }
  MoveDependencyInputs(dump, interrupt);
  MoveDependencyOutputs(dump, stall);
  AddDependency(OPERAND_DEPENDENCY_Generic, interrupt, stall);
  RemoveInstruction(dump);
}

}  // namespace

void LowerDump::Translate() {
  int number = 0;
  VisitInstructions([&number](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_dump ||
        instruction->Opcode() == OPCODE_dump32) {
      Lower(instruction, ++number);
    }
  });
}

}  // namespace korvane::translation
