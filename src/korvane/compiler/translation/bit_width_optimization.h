#ifndef KORVANE_COMPILER_TRANSLATION_BIT_WIDTH_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_BIT_WIDTH_OPTIMIZATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Computes with 16 bits in place of 32 where all values are known to fit. The
// program's bounds must have been inferred.
class BitWidthOptimization final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_BIT_WIDTH_OPTIMIZATION_H_
