#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_BRANCH_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_BRANCH_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Writes the addresses of instruction words into branches. Until then, a
// vbranch stands in front of the word where a block ends or begins, and leads
// to the other end: back to the first word of a loop, or behind the last one of
// a block that is skipped.
class LowerBranch final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_BRANCH_H_
