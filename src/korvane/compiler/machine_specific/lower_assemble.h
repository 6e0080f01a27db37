#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ASSEMBLE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ASSEMBLE_H_

#include <array>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// An assemble cuts one sheet out of four that lie side by side and below each
// other. Each sheet is shifted to its place; then every lane finds out in which
// quadrant it lies, and takes the value from there. Lanes of a group read
// memory together, so that there is one load for each quadrant that a group can
// touch.
class LowerAssemble final : public BaseTranslation {
 public:
  LowerAssemble(Program* program,
                const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  // Where the result begins in the four sheets, and where these meet.
  struct Split {
    int32_t x0, x1, y0, y1;
  };
  using Sheets = std::array<Operand*, 4>;

  void Lower(Instruction* assemble) const;
  // Two sheets side by side, of which all lanes see enough.
  Operand* JoinNeighbours(Instruction* assemble) const;
  Sheets MoveSheets(Instruction* assemble, const Split& split) const;
  Operand* SelectQuadrants(Instruction* assemble, const Split& split,
                           const Sheets& sheets) const;

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ASSEMBLE_H_
