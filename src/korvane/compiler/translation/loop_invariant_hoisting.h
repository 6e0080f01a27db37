#ifndef KORVANE_COMPILER_TRANSLATION_LOOP_INVARIANT_HOISTING_H_
#define KORVANE_COMPILER_TRANSLATION_LOOP_INVARIANT_HOISTING_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Lets a program read its images as rarely as possible: takes inputs, and loads
// of sheets with their stalls, out of all blocks that make no difference to
// what they read.
class LoopInvariantHoisting final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOP_INVARIANT_HOISTING_H_
