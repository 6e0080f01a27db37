#ifndef KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_
#define KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_

#include <vector>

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
// which must be the same for all lanes. Inputs at fractions keep such offsets:
// see FractionalInputEmulation.
class DynamicInputEmulation final : public FallibleTranslation {
 public:
  // How far the places of pixels are apart that are read to select one: the
  // product of both axes,
  static constexpr double kMaxRegion = 16;
  // and how many there are. Along one axis, more of them are still cheaper than
  // a sheet for each.
  static constexpr double kMaxCandidates = 40;
  // How many sheets a program keeps for that where it could do without.
  static constexpr double kMaxSheets = 24;

  DynamicInputEmulation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : FallibleTranslation(program), processor_(processor) {}
  // An error if lanes choose among too many places.
  util::Status TryTranslate() override;
  // Whether these are few, with so many columns and rows.
  static bool CanSelect(double columns, double rows) {
    return (columns - 1) * (rows - 1) < kMaxRegion &&
           columns * rows <= kMaxCandidates;
  }

 private:
  // The offsets that are possible along an axis.
  struct Offsets {
    int64_t first;
    int64_t step;
    double count;
  };

  // What one input reads.
  struct Place {
    Operand* x;
    Operand* y;
    Operand* z;
  };

  util::Status Emulate(Instruction* input);
  Offsets FindOffsets(const Operand* offset, const BufferAxis& axis) const;
  void SelectPixel(Instruction* input, const Offsets& x, const Offsets& y);
  // New inputs in front of this one, one for each place.
  std::vector<Instruction*> ReadAll(Instruction* input,
                                    const std::vector<Place>& places);
  // Which of the offsets the input has at that place of its own.
  Operand* IndexOf(Instruction* input, int place, const Offsets& offsets);
  void ReplaceByOne(Instruction* input, Operand* index,
                    const std::vector<Instruction*>& candidates);
  void LoadSheets(Instruction* input);
  void LoadSheet(Instruction* input);
  // Gives the readers of the input one of these pixels.
  void Select(Instruction* input, Operand* index,
              const std::vector<Operand*>& pixels);

  const common::hardware::StencilProcessorDescription processor_;
  double num_sheets_ = 0;  // That the program keeps to select pixels.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_DYNAMIC_INPUT_EMULATION_H_
