#ifndef KORVANE_COMPILER_TRANSLATION_LOAD_VECTORIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_LOAD_VECTORIZATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Loads two neighbouring scalars at once, where the first has an even address.
class LoadVectorization final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOAD_VECTORIZATION_H_
