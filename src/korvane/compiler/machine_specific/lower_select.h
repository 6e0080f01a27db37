#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SELECT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SELECT_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// A sel finds its condition by the number of the register that it chooses
// first. So that one must be a register, and for all lanes if the sel is.
class LowerSelect final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SELECT_H_
