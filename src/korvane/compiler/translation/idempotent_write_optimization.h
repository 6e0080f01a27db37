#ifndef KORVANE_COMPILER_TRANSLATION_IDEMPOTENT_WRITE_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_IDEMPOTENT_WRITE_OPTIMIZATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Leaves out writes that repeat what the registers of the sheet generator hold
// already, and takes those of outer values out of loops. A startio changes
// register values itself, so nothing passes it.
class IdempotentWriteOptimization final : public BaseTranslation {
 public:
  // Any type of register that keeps its value until the next write.
  IdempotentWriteOptimization(
      Program* program,
      RegisterType register_type = OPERAND_REGISTER_SheetGenerator)
      : BaseTranslation(program), register_type_(register_type) {}
  void Translate() override;

 private:
  const RegisterType register_type_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_IDEMPOTENT_WRITE_OPTIMIZATION_H_
