#ifndef KORVANE_COMPILER_MEMORY_TRANSLATION_IO_TRANSLATION_H_
#define KORVANE_COMPILER_MEMORY_TRANSLATION_IO_TRANSLATION_H_

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "korvane/compiler/memory_translation/shifted_sheets.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/sheet_repository.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// A property of programs whose images are in line buffers.
inline constexpr char kOptionUseLineBufferIo[] = "__option_use_linebuffer_io";

// Programs read and write pixels at offsets from their own place. Processors
// move sheets, the pixels of all lanes at once:
//
//   input t0 <- __in[x+1][y][0];     ldsheet interlock0, sheet0 <- __in, ...;
//                                    stall sheet0 <- interlock0, sheet0;
//                                    mmov s0 <- sheet0;
//                                    shift s1 <- s0, 1, 0;
//
// With the option use_line_buffer_io, line buffers bring the sheets and take
// them. Without, they lie in the lanes' own memory, and buffers must have their
// addresses there.
class InputOutputTranslation final : public BaseTranslation {
 public:
  InputOutputTranslation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      const TranslatorOptions& options)
      : BaseTranslation(program), processor_(processor), options_(options) {}
  void Translate() override;

 private:
  // Accesses with one id use one sheet.
  struct SheetId {
    const ProgramBuffer* buffer;
    ScaledOffsetOperand channel;  // Of all components, if lanes choose.
    bool has_lane_channel;
    // Which of the elements that each position has; 0 if it has one.
    int64_t phase;
    // How far the sheet is from the place of the program.
    int32_t x;
    int32_t y;
    Instruction* block;
  };
  struct SheetOrder {
    bool operator()(const SheetId& a, const SheetId& b) const;
  };
  struct LoadedSheet {
    std::vector<Operand*> phases;
    std::vector<Instruction*> stalls;
  };
  struct StoredSheet {
    Instruction* transfer;
    Instruction* stall;
    std::vector<int32_t> awaited;  // Its outputs' dependencies.
  };

  void AddChoice(const Instruction& access);
  SheetId IdOf(Instruction* access) const;
  void SetDistance(const Instruction& access, SheetId* id) const;

  void TranslateInput(Instruction* input);
  ShiftedSheets LoadSheetStack(Instruction* input, const SheetId& id, int64_t x,
                               int64_t y);
  ShiftedSheets& GetSheet(Instruction* input, const SheetId& id);
  const LoadedSheet& LoadFromLineBuffer(Instruction* input, const SheetId& id);
  LoadedSheet LoadSheet(Instruction* input, const SheetId& id);
  void WaitForStalls(Instruction* access,
                     const std::vector<Instruction*>& stalls);

  void TranslateOutput(Instruction* output);
  // Sheets that were loaded before the program wrote their buffer are old.
  void ForgetSheets(const ProgramBuffer& buffer);
  void StoreInLane(Instruction* output, const SheetId& id);
  void StoreToLineBuffer(Instruction* output, const SheetId& id);
  StoredSheet CreateStore(Instruction* output, const ProgramBuffer& buffer);

  Operand* LaneAddress(Instruction* access, const SheetId& id) const;
  Operand* PositionAt(const Instruction* access, int32_t axis) const;
  ShiftLimits GetShiftLimits() const;

  const common::hardware::StencilProcessorDescription processor_;
  const TranslatorOptions options_;
  std::unique_ptr<SheetRepository> repository_;  // Null if not wanted.
  // The components that lanes choose among.
  std::map<const ProgramBuffer*, Bounds> choices_;
  std::map<SheetId, ShiftedSheets, SheetOrder> sheets_;
  std::map<SheetId, LoadedSheet, SheetOrder> loaded_;
  std::map<SheetId, StoredSheet, SheetOrder> stored_;
  std::set<Instruction*> known_stalls_;  // Of loads with their dependencies.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MEMORY_TRANSLATION_IO_TRANSLATION_H_
