#ifndef KORVANE_COMPILER_TRANSLATION_DEAD_CODE_ELIMINATION_H_
#define KORVANE_COMPILER_TRANSLATION_DEAD_CODE_ELIMINATION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Removes instructions whose results nobody reads, and loops that never run. A
// choice that is known becomes a move.
class DeadCodeElimination final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

// Only the last of these. No processor has a sel with a known condition.
void MoveKnownChoices(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_DEAD_CODE_ELIMINATION_H_
