#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_MOVE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_MOVE_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Gives the registers that live in memory their addresses: first the sheets,
// then what was spilled. Instructions that name them become loads and stores:
//
//   mmov t0 <- spill3;                       ldp t0 <- memimm(67);
//   vldpm t1 <- t2, 7, t3, 1, sheet0, ...    ldpm t1 <- t2, memimm(7), t3;
//
// The program consists of instruction words, and has been through
// MakePatchable.
class LowerMemoryMove final : public BaseTranslation {
 public:
  // How many entries of the lanes' memory sheets may take.
  LowerMemoryMove(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      int32_t sheet_entries)
      : BaseTranslation(program),
        processor_(processor),
        sheet_entries_(sheet_entries) {}

  void Translate() override;

 private:
  void CheckCapacity() const;
  int64_t AddressOf(const Operand* operand) const;

  // These return what takes the instruction's place; null if it stays.
  Instruction* LowerVectorAccess(Instruction* access);
  Instruction* LowerMove(Instruction* move);
  Instruction* LowerVectorLoad(Instruction* load);
  Instruction* LowerVectorStore(Instruction* store);
  Instruction* LowerScalarVectorLoad(Instruction* load);

  // Adds an address to the place that the instruction reads.
  void PatchAddress(Instruction* access, int input, int64_t address);

  const common::hardware::StencilProcessorDescription processor_;
  const int32_t sheet_entries_;
  // What was added to each computation of a place, by the instruction's id.
  std::map<int32_t, int64_t> patched_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MEMORY_MOVE_H_
