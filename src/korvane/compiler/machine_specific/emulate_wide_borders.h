#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_WIDE_BORDERS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_WIDE_BORDERS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Around an image, line buffers show a constant of 16 bits, so programs find it
// in both halves of a wide pixel. Where the halves should differ, programs look
// at the place that they read, and take the constant themselves.
class EmulateWideBorders final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;

 private:
  // Whether what the instruction reads is in the image, along one axis.
  Operand* IsInside(const Instruction* input, int coordinate, const char* first,
                    const char* end, Instruction* before);
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_WIDE_BORDERS_H_
