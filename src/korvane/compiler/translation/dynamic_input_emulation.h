#ifndef KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_
#define KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Replaces inputs whose offset, or buffer, is only known at run time:
//
//   input t0 <- __in[x+st0][y][0];
//
// Where few offsets are possible, the program reads all these pixels and
// selects one. Otherwise it loads a sheet from the place that it has computed,
// which must be the same for all lanes.
class DynamicInputEmulation final : public FallibleTranslation {
 public:
  // How far the places of pixels are apart that are read to select one: the
  // product of both axes,
  static constexpr double kMaxRegion = 16;
  // and how many there are.
  static constexpr double kMaxCandidates = 40;

  DynamicInputEmulation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : FallibleTranslation(program), processor_(processor) {}
  // An error if lanes choose among too many places.
  util::Status TryTranslate() override;

 private:
  // The offsets that are possible along an axis.
  struct Offsets {
    // Where they are not limited, the program's author has to know.
    bool AreMultiplesOf(int64_t divisor) const;

    int64_t first;
    int64_t step;
    double count;
  };

  util::Status Emulate(Instruction* input);
  Offsets FindOffsets(const Operand* offset) const;
  void SelectPixel(Instruction* input, const Offsets& x, const Offsets& y);
  void LoadSheet(Instruction* input);

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_
