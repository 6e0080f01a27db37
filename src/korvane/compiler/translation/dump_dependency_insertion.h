#ifndef KORVANE_COMPILER_TRANSLATION_DUMP_DEPENDENCY_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_DUMP_DEPENDENCY_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Keeps dump and dumpc where the author of a program has put them: one after
// the other, and before the outputs that follow.
class DumpDependencyInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_DUMP_DEPENDENCY_INSERTION_H_
