#ifndef KORVANE_COMPILER_TRANSLATION_LOOP_MERGING_H_
#define KORVANE_COMPILER_TRANSLATION_LOOP_MERGING_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Makes one loop of neighbours that count alike, and one if of those that ask
// for the same condition, as long as nobody can tell the difference.
class LoopMerging final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;

 private:
  bool MergeBlocksIn(const Instruction* block);
  bool CanMerge(Instruction* first, Instruction* second);
  bool HaveSameCondition(const Instruction* first, const Instruction* second);
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_LOOP_MERGING_H_
