#ifndef KORVANE_COMPILER_TRANSLATION_LOWER_LOOPS_H_
#define KORVANE_COMPILER_TRANSLATION_LOWER_LOOPS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Makes a block_start and a block_end of every loop and if. These have a
// predicate to skip the block and one to repeat it, and leave values where they
// are: from here on, what a block carries must stay in its registers. A block
// that was a loop keeps the counter's bounds in place of the counter.
class LowerLoops final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOWER_LOOPS_H_
