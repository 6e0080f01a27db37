#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_PREDICATES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_PREDICATES_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Some instructions have no field for a predicate. They find it by the number
// of a data register that they read, too. This pass gives such predicates and
// registers to one instruction alone, so that they can get the same number.
// Memory takes no predicates, but 0 and 1.
class LowerPredicates final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

// Once data registers have their numbers: a flag's writer and its reader may
// ask for two, because the value that it belongs to was away in between. Then
// it is copied.
void FollowMovedValues(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_PREDICATES_H_
