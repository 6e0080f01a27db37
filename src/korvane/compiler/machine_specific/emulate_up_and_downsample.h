#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_UP_AND_DOWNSAMPLE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_UP_AND_DOWNSAMPLE_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Sheets are transferred element by element, so that neighbouring lanes hold
// neighbouring elements. Where several positions of the program share an
// element of a buffer, this pass packs the values together before they are
// stored, and spreads them after they were loaded.
class EmulateUpAndDownsample final : public BaseTranslation {
 public:
  EmulateUpAndDownsample(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      const TranslatorOptions& options)
      : BaseTranslation(program),
        simd_width_(processor.simd_width),
        simd_height_(processor.simd_height),
        stride_x_(options.custom_stride_x),
        stride_y_(options.custom_stride_y),
        emulates_upsample_(options.emulate_upsample) {}

  void Translate() override;

 private:
  // How many lanes there are for one element.
  struct Factors {
    int64_t x;
    int64_t y;
  };
  Factors GetFactors(const ProgramBuffer& buffer) const;
  void PackStored(Instruction* stsheet, const ProgramBuffer& buffer) const;
  void SpreadLoaded(Instruction* ldsheet, const ProgramBuffer& buffer) const;

  const int64_t simd_width_;
  const int64_t simd_height_;
  const int64_t stride_x_;
  const int64_t stride_y_;
  const bool emulates_upsample_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_EMULATE_UP_AND_DOWNSAMPLE_H_
