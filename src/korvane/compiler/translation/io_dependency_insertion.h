#ifndef KORVANE_COMPILER_TRANSLATION_IO_DEPENDENCY_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_IO_DEPENDENCY_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Says which accesses to buffers must follow each other, so that later passes
// may change the order of all others. Takes the place of barriers: membarall
// for all buffers, membar for those that it names.
class IODependencyInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_IO_DEPENDENCY_INSERTION_H_
