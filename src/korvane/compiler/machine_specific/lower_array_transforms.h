#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ARRAY_TRANSFORMS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ARRAY_TRANSFORMS_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Instructions that spread values over the lane array or gather them, such as
// expand, become steps whose distance doubles: in step i, only the lanes move
// that have bit i in their place.
//
//   lane          0 1 2 3 4 5 6 7
//   compact by 2  a . b . c . d .
//   step 0        a b b c c d d .   lanes with bit 0 look 1 lane ahead,
//   step 1        a b c d           those with bit 1 look 2 lanes ahead
class LowerArrayTransforms final : public BaseTranslation {
 public:
  LowerArrayTransforms(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  // How many lanes stand for one along an axis.
  struct Factors {
    int32_t x;
    int32_t y;
  };
  Factors ReadFactors(const Instruction& instruction, int first_input) const;

  Operand* Compact(Instruction* compact) const;
  Operand* Expand(Instruction* expand) const;
  Operand* Broadcast(Instruction* broadcast) const;
  Operand* Butterfly(Instruction* butterfly) const;
  // Every lane gets what the first one of its factor has.
  Operand* Spread(Instruction* instruction, Operand* value, int32_t axis,
                  int32_t factor) const;

  // Lanes that have the bit read another one; the others keep what they have,
  // or take the fallback.
  struct Step {
    int32_t axis;
    int32_t distance;
    int32_t bit;
    Operand* fallback = nullptr;
  };
  Operand* Move(Instruction* instruction, Operand* value,
                const Step& step) const;
  // Of this factor, in the lanes that a value has.
  int32_t CountTiles(const Operand& value, int32_t axis, int32_t factor) const;
  int32_t Lanes(int32_t axis) const {
    return axis == 0 ? processor_.simd_width : processor_.simd_height;
  }

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_ARRAY_TRANSFORMS_H_
