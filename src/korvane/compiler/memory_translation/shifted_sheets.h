#ifndef KORVANE_COMPILER_MEMORY_TRANSLATION_SHIFTED_SHEETS_H_
#define KORVANE_COMPILER_MEMORY_TRANSLATION_SHIFTED_SHEETS_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

namespace korvane::translation {

// How far one instruction can shift.
struct ShiftLimits {
  int32_t x;
  int32_t y;
};

// One sheet, in registers that hold it at different offsets:
//
//   ShiftedSheets sheets(limits, 0, 0, loaded);
//   Operand* right_neighbours = sheets.ShiftTo(1, 0, instruction);
//
// Each shift begins with the nearest register that there is, and all stay for
// those to come.
class ShiftedSheets {
 public:
  // The register holds the sheet at this offset.
  ShiftedSheets(const ShiftLimits& limits, int64_t x, int64_t y, Operand* sheet)
      : limits_(limits), states_({{x, y, sheet}}) {}

  // Links what is needed before the instruction, which must stand in the same
  // block or deeper.
  Operand* ShiftTo(int64_t x, int64_t y, Instruction* before);

 private:
  struct State {
    int64_t x;
    int64_t y;
    Operand* sheet;
  };

  const State& FindNearest(int64_t x, int64_t y,
                           const Instruction* before) const;
  State Shift(const State& from, int64_t dx, int64_t dy, Instruction* before);

  ShiftLimits limits_;
  std::vector<State> states_;  // The newest is the last.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MEMORY_TRANSLATION_SHIFTED_SHEETS_H_
