#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MULTIPLY_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MULTIPLY_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// The processor multiplies two numbers of 16 bits, cuts off a fraction, rounds
// and adds, all in one instruction. This pass finds where programs do so in
// steps:
//
//   mul.b32 t2 <- t0, t1;
//   shr.b32 t3 <- t2, 8;       ->   madnn.f8 t5 <- t0, t1, t4;
//   add t5 <- t3, t4;
//
// Values in between must not have other readers.
class LowerMultiply final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MULTIPLY_H_
