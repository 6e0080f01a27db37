#ifndef KORVANE_COMPILER_TRANSLATION_KERNEL_FUSION_H_
#define KORVANE_COMPILER_TRANSLATION_KERNEL_FUSION_H_

#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Appends the program of a stage to that of another one, so that one processor
// runs both at each place of the image. Where the second one, which is left
// empty, reads what the first one writes, one of the two moves so far that
// everything is written before it is read.
void FuseKernels(const common::hardware::StencilProcessorDescription& processor,
                 Program* upstream, Program* downstream);

// Lets the program read and write all images that many positions further on.
void ShiftProgram(const Pixels& shift, Program* program);

// Moves a program so that its outputs begin at position 0, or just behind it if
// several positions share an element.
class KernelOutputNormalization final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_KERNEL_FUSION_H_
