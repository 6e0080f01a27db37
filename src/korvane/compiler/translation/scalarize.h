#ifndef KORVANE_COMPILER_TRANSLATION_SCALARIZE_H_
#define KORVANE_COMPILER_TRANSLATION_SCALARIZE_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Computes once what all lanes would compute alike. A broadcast into a scalar
// register says that only the first lane's value counts:
//
//   add t0 <- x, 1;                        add st1 <- sx, 1;
//   broadcast st0 <- t0, 0, 0, 1, 1;   →
//
// Programs that do so with more than positions must have a start address
// alignment: the first lane is only known if sheets begin at whole steps.
class Scalarize final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;

 private:
  void AskForScalars();
  void UseScalars();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SCALARIZE_H_
