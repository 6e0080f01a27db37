#ifndef KORVANE_COMPILER_TRANSLATION_MEMORY_DEPENDENCY_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_MEMORY_DEPENDENCY_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Says which accesses to memory must follow each other once loops are
// pipelined: sheets of one buffer in the order of the rounds that they belong
// to, and loads and stores of the processor's own memories where one of the two
// stores. It moves nothing.
class MemoryDependencyInsertion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_MEMORY_DEPENDENCY_INSERTION_H_
