#ifndef KORVANE_COMPILER_TRANSLATION_SHEET_REUSE_H_
#define KORVANE_COMPILER_TRANSLATION_SHEET_REUSE_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/sheet_repository.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// A program that walks along rows often loads a sheet that it had one step
// before, only further to the right. This keeps such sheets in registers from
// one round of the loop to the next, as long as there is room.
class SheetReuse final : public BaseTranslation {
 public:
  struct Settings {
    // Whether ShiftOptimization runs on the program: its shifts of kept sheets
    // are shortened, too.
    bool chains_shifts = false;
    // Also keep what the program stores.
    bool reuses_stores = false;
  };

  SheetReuse(Program* program,
             const common::hardware::StencilProcessorDescription& processor,
             const Settings& settings)
      : BaseTranslation(program), processor_(processor), settings_(settings) {}
  void Translate() override;

 private:
  bool CanKeep(const SheetKey& key, const Sheet& sheet) const;
  bool CanReplace(const SheetKey& key, const Sheet& sheet,
                  const Sheet& by) const;
  void Keep(const Sheet& sheet, const SheetKey& replaced_key,
            const Sheet& replaced) const;

  const common::hardware::StencilProcessorDescription processor_;
  const Settings settings_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SHEET_REUSE_H_
