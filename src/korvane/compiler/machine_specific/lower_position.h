#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_POSITION_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_POSITION_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Lanes only know their place in the lane array. For x and y, this pass adds
// the position of the array in the image, once for each block:
//
//   add t1 <- x, t0;             rdstat t2 <- src0;
//                          ->    add.s t3 <- sx, t2;
//                                add t1 <- t3, t0;
class LowerPosition final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_POSITION_H_
