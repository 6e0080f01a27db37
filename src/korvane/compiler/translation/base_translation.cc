/*
 * Holds what passes share: the refusal of cloned programs, a walk that bears changes to the
 * program, and the step from a returned error to a failed check.
 */
#include "korvane/compiler/translation/base_translation.h"

#include "base/check.h"

namespace korvane::translation {

BaseTranslation::BaseTranslation(Program* program) : program_(program) {
  CHECK(!program->is_cloned()) << program->name();
}

void BaseTranslation::VisitInstructions(
    absl::FunctionRef<void(Instruction*)> visitor) {
  Instruction* next = nullptr;
  for (Instruction* instruction = program_->FirstInstruction();
       instruction != nullptr; instruction = next) {
    // Fetched before the visit, which may remove this instruction but must leave the next one in
    // place.
    next = program_->NextInstruction(instruction);
    visitor(instruction);
  }
}

void FallibleTranslation::Translate() {
  const util::Status status = TryTranslate();
  CHECK(status.ok()) << status.message();
}

}  // namespace korvane::translation
