#ifndef KORVANE_COMPILER_TRANSLATION_SHEET_PRELOAD_H_
#define KORVANE_COMPILER_TRANSLATION_SHEET_PRELOAD_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Loads sheets before a loop whose rounds would load them one after the other,
// such as the components of an image. The loop then chooses among registers.
class SheetPreload final : public BaseTranslation {
 public:
  // The sheets of one loop but the first must not need more registers.
  SheetPreload(Program* program, int32_t max_registers)
      : BaseTranslation(program), max_registers_(max_registers) {}
  void Translate() override;

 private:
  bool CanPreload(const Instruction& load) const;
  void Preload(Instruction* load) const;

  const int32_t max_registers_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SHEET_PRELOAD_H_
