#ifndef KORVANE_COMPILER_TRANSLATION_SHIFT_INSERTION_H_
#define KORVANE_COMPILER_TRANSLATION_SHIFT_INSERTION_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lets inputs that read neighbours share one: the lanes exchange its values.
//
//   input t0 <- __in[x+st1][y][0];        input s0 <- __in[x+st1][y][0];
//   input t1 <- __in[x+st1+1][y][0];  →   shift s1 <- s0, 1, 0;
//
// Inputs share one if it reaches them with the halo of the lane array. Those at
// places that are known are left to the sheets that they are loaded with.
class ShiftInsertion final : public BaseTranslation {
 public:
  ShiftInsertion(Program* program,
                 const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}
  void Translate() override;

 private:
  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SHIFT_INSERTION_H_
