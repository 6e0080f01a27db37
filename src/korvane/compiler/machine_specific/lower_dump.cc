/*
 * Replaces each dump by an interrupt that carries its values and a stall that waits for the host.
 * ReportInputs turns the values into what the host can read: text for constants, registers or
 * spilled scalars for others, and pairs of halves for dump32. Lower adds these to the interrupt,
 * and those that are data to the stall as well. The dump goes last, because new code is emitted in
 * front of it and its dependencies have to move first.
 */
#include "korvane/compiler/machine_specific/lower_dump.h"

#include <string>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/strings/str_format.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {
namespace {

constexpr char kEndOfLine[] = "\\n";  // The host reads the two characters.

// Predicates are data, too, but have no digits: a constant one is shown by its name, others as 1
// or 0.
bool IsNumber(const Operand* input) {
  return input->IsData() && !input->IsPredicate();
}

std::string DigitsOf(const Instruction& dump, const Operand& constant) {
  // The mask keeps negative numbers to four digits: -1 becomes ffff.
  return absl::StrFormat(
      "%04x", constant.Read(dump.program()->ConstantContext()) & 0xFFFF);
}

// What the host can read of an input.
Operand* Report(Instruction* dump, Operand* input) {
  if (!input->IsData()) return input;
  if (input->IsConstant()) {
    return new StringOperand(absl::StrCat(
        IsNumber(input) ? DigitsOf(*dump, *input) : input->ToString(),
        kEndOfLine));
  }
  const Emitter emit(dump, InstructionModifiers::Unsigned16());
  // Comes before the test for scalars, since a scalar predicate becomes a scalar number, which has
  // to go to memory as well.
  if (input->IsPredicate()) input = emit(OPCODE_sel, {input, 1, 0});
  // Scalars are read from memory.
  return input->IsScalar() && input->IsRegister()
             ? emit.Into(OPERAND_REGISTER_ScalarSpill, OPCODE_mmov, {input})
             : input;
}

// The host reads a number of 32 bits from two places of one kind, so that a
// known half needs a register if the other one has one.
std::vector<Operand*> ReportHalves(Instruction* dump, Operand* low,
                                   Operand* high) {
  if (low->IsConstant() && high->IsConstant()) {
    // The high half comes first in the text, though it is the second input.
    return {new StringOperand(absl::StrCat(DigitsOf(*dump, *high),
                                           DigitsOf(*dump, *low), kEndOfLine))};
  }
  // Constants count as scalars. So the 0 beside st0 goes to a scalar register and on to memory,
  // but beside t0 to a register of the lanes.
  const bool is_scalar = low->IsScalar() && high->IsScalar();
  const auto report = [&](Operand* half) {
    if (half->IsConstant()) half = EmitMove(dump, half, CreateTemp(is_scalar));
    return Report(dump, half);
  };
  Operand* const low_report = report(low);
  return {low_report, report(high)};
}

std::vector<Operand*> ReportInputs(Instruction* dump) {
  std::vector<Operand*> inputs;
  for (Operand* const input : dump->Inputs()) {
    // Dependencies carry no value, and would come between the halves of a number.
    if (input->Type() != OPERAND_TYPE_DEPENDENCY) inputs.push_back(input);
  }
  std::vector<Operand*> reports;
  for (size_t i = 0; i < inputs.size(); ++i) {
    // A number without another number behind it is reported alone: t0, t1, t2 make one pair and a
    // single t2.
    if (dump->Opcode() == OPCODE_dump32 && i + 1 < inputs.size() &&
        IsNumber(inputs[i]) && IsNumber(inputs[i + 1])) {
      const auto halves = ReportHalves(dump, inputs[i], inputs[i + 1]);
      reports.insert(reports.end(), halves.begin(), halves.end());
      ++i;
    } else {
      reports.push_back(Report(dump, inputs[i]));
    }
  }
  return reports;
}

void Lower(Instruction* dump, int number) {
  // Behind those that programs use.
  const int32_t interlock = common::hardware::StencilProcessorDescription()
                                .number_of_register[OPERAND_REGISTER_Interlock];
  const std::vector<Operand*> reports = ReportInputs(dump);
  const Emitter emit(dump, InstructionModifiers::Unsigned16());
  Instruction* const interrupt = emit.EmitInto(
      nullptr, OPCODE_interrupt,
      {CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant, 1),
       number,
       new StringOperand(dump->Opcode() == OPCODE_dump32 ? "32" : "16")});
  // Registers count from 0, so their number names the first one behind them: src8 if there are 8.
  Instruction* const stall = emit.EmitInto(
      nullptr, OPCODE_stall,
      {CreateConstantOperand(OPERAND_CONSTANT_SourceEncoded, interlock)});
  for (Operand* const report : reports) {
    interrupt->AddInput(report);
    // Texts need no register, so the stall reads only data.
    if (report->IsData()) stall->AddInput(report);
  }
  // What came before the dump now comes before the interrupt, and what waited for the dump waits
  // for the stall. The new dependency keeps the two in order, as neither reads a result of the
  // other.
  MoveDependencyInputs(dump, interrupt);
  MoveDependencyOutputs(dump, stall);
  AddDependency(OPERAND_DEPENDENCY_Generic, interrupt, stall);
  RemoveInstruction(dump);
}

}  // namespace

void LowerDump::Translate() {
  int number = 0;
  // Both kinds of dumps share one count, in the order of the visit.
  VisitInstructions([&number](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_dump ||
        instruction->Opcode() == OPCODE_dump32) {
      Lower(instruction, ++number);
    }
  });
}

}  // namespace korvane::translation
