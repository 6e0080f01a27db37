#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SYNONYMS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SYNONYMS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// The last names that only the compiler has, such as copy and mul, become those
// of the hardware. Registers already have their numbers.
class LowerSynonyms final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SYNONYMS_H_
