#ifndef KORVANE_COMPILER_TRANSLATION_DEAD_STORE_ELIMINATION_H_
#define KORVANE_COMPILER_TRANSLATION_DEAD_STORE_ELIMINATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Removes transfers to images that a program only keeps for itself, and does
// not read any more. Inputs and outputs must be transfers already.
class DeadStoreElimination final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_DEAD_STORE_ELIMINATION_H_
