#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_POPCOUNT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_POPCOUNT_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Counts the ones in 16 bits for processors without popc: adds neighbouring
// bits, then pairs, nibbles and bytes.
class EmulatePopcount final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_POPCOUNT_H_
