#ifndef KORVANE_COMPILER_TRANSLATION_MEMORY_FOOTPRINT_REDUCTION_H_
#define KORVANE_COMPILER_TRANSLATION_MEMORY_FOOTPRINT_REDUCTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Where a program keeps rows for itself that it never reads again, it stores
// less of them: the first and the last ones of each sheet can go.
class MemoryFootprintReduction final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_MEMORY_FOOTPRINT_REDUCTION_H_
