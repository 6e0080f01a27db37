#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_COPY_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_COPY_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Once registers have their places, some values live in memory. An mmov takes
// them there or back, but not from one place in memory to another; instructions
// that read neighbours do neither. This pass puts registers in between:
//
//   rdnxyi spill0 <- sheet1, ...;    ->    mmov s0 <- sheet1;
//                                          rdnxyi t0 <- s0, ...;
//                                          mmov spill0 <- t0;
class LowerMemoryCopy final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_COPY_H_
