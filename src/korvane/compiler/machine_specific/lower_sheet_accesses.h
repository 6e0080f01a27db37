#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHEET_ACCESSES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHEET_ACCESSES_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// Line buffers and lanes exchange data through sheet generators. Each has 16
// registers that describe a transfer: which buffer, how much, in what steps. A
// startio adds the place in the image, and starts it.
namespace korvane::translation {

// Makes every transfer a startio, and writes the registers before it:
//
//   ldsheet interlock2, s0 <- __in, st0, st1, 0, spt, ...;
//
// becomes
//
//   mov shg32 <- 512;   ...   mov shg41 <- 0;
//   startio interlock2, s0 <- spt, 0, st1, st0, null, null, null, shg32, ...;
//
// What is only known once the program has its place in the pipeline, such as
// the address of a line buffer, stands there as a symbol.
class LowerSheetAccesses final : public BaseTranslation {
 public:
  LowerSheetAccesses(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  void Lower(Instruction* transfer) const;
  // A generator still needs its registers until the last transfer is done.
  void WaitBeforeWrites() const;

  const common::hardware::StencilProcessorDescription processor_;
};

// Writes into the registers where in the lanes a transfer begins, once
// registers and spills have their numbers.
class PatchStartioTargets final : public BaseTranslation {
 public:
  // Spills lie behind the sheets in the lanes' memory.
  PatchStartioTargets(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      int32_t sheet_entries)
      : BaseTranslation(program),
        processor_(processor),
        sheet_entries_(sheet_entries) {}

  void Translate() override;

 private:
  void Patch(Instruction* startio) const;

  const common::hardware::StencilProcessorDescription processor_;
  const int32_t sheet_entries_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHEET_ACCESSES_H_
