#ifndef KORVANE_COMPILER_TRANSLATION_FRACTIONAL_INPUT_EMULATION_H_
#define KORVANE_COMPILER_TRANSLATION_FRACTIONAL_INPUT_EMULATION_H_

#include <cstdint>
#include <map>
#include <tuple>
#include <vector>

#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Replaces inputs that go over their image by fractions of a pixel for each
// position:
//
//   input t0 <- __in, x, 6144, 0, 4096, y, 6144, 0, 4096, 0;
//
// Sheets bring pixels one after the other, so each lane finds its own some
// lanes away: up to how many depends on the scale. The program shifts the
// sheets by all these distances along x, and each lane selects its column; then
// the same along y for its row.
class FractionalInputEmulation final : public BaseTranslation {
 public:
  // Inputs at several offsets along x share the shifted sheets, which all need
  // room at once, or each makes its own.
  FractionalInputEmulation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      bool shares_sheets = true)
      : BaseTranslation(program),
        processor_(processor),
        shares_sheets_(shares_sheets) {}
  void Translate() override;

 private:
  // How far lanes are from their pixels, along one axis. Sheets lie beside each
  // other, the first one where lane 0 finds its first pixel.
  struct Distances {
    int32_t first;
    int32_t count;
    int32_t sheets;
  };
  // One register for each distance.
  using ShiftedSheets = RegisterVector;

  // Of one component in one block, as long as nothing has to come in between.
  // Inputs with equal offsets along x share the selected columns.
  struct LoadedImage {
    Instruction* stall = nullptr;     // Of the first sheet.
    std::vector<ShiftedSheets> rows;  // One for each row of sheets.
    std::map<std::pair<int32_t, int32_t>, ShiftedSheets> columns;
  };
  using ImageKey = std::tuple<const ProgramBuffer*, int32_t, int32_t,
                              ScaledOffsetOperand, std::vector<int32_t>>;

  // Brings the inputs of each image together: a program may not have room for
  // the shifted sheets of several.
  void GroupByImage();
  ImageKey KeyOf(const Instruction& input, const ProgramBuffer& buffer) const;
  void Emulate(Instruction* input);
  // Loads it when the first input selects its columns: a program may not have
  // room for the shifted sheets of several.
  const ShiftedSheets& GetRow(Instruction* input, const ProgramBuffer& buffer,
                              int32_t row, LoadedImage* image);
  const ShiftedSheets& SelectColumns(Instruction* input,
                                     const ProgramBuffer& buffer,
                                     LoadedImage* image);

  Distances GetDistances(const BufferAxis& axis, int32_t lanes,
                         int32_t halo) const;
  ShiftedSheets Shift(Instruction* before, int32_t axis,
                      const Distances& distances, std::vector<Operand*> sheets,
                      RegisterType type) const;
  Operand* FindDistance(Instruction* input, int32_t axis,
                        const BufferAxis& elements, int32_t first) const;
  Operand* ExtendToHaloRows(Instruction* before, Operand* index) const;

  const common::hardware::StencilProcessorDescription processor_;
  const bool shares_sheets_;
  std::map<ImageKey, LoadedImage> images_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_FRACTIONAL_INPUT_EMULATION_H_
