#ifndef KORVANE_COMPILER_TRANSLATION_TABLE_LOOKUP_LOWERING_H_
#define KORVANE_COMPILER_TRANSLATION_TABLE_LOOKUP_LOWERING_H_

#include <cstdint>
#include <map>
#include <tuple>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lets load, store, ldc, lut, daadd and daaddfp go to the addresses that their
// buffers have in the processor's memories:
//
//   load t0 <- __words, st0;      add st1 <- st0, 116; ldp t0 <- st1;
//
// Buffers without an address stay in line buffers; programs move what they need
// of them.
class TableLookupLowering final : public BaseTranslation {
 public:
  TableLookupLowering(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      const TranslatorOptions& options);
  void Translate() override;

 private:
  // Neighbouring constants, loaded together: by block, buffer and address.
  using PageKey =
      std::tuple<int32_t, const ProgramBuffer*, ScaledOffsetOperand>;

  void ShiftBlockConstants();
  void MergeLookups();
  void Lower(Instruction* access);

  Instruction* LowerConstantLoad(Instruction* ldc, const ProgramBuffer& buffer);
  Instruction* LoadFromPage(Instruction* ldc, const ProgramBuffer& buffer);
  Instruction* LowerLoad(Instruction* load, ProgramBuffer* buffer);
  Instruction* LowerStore(Instruction* store, ProgramBuffer* buffer);
  void LowerGroupAddition(Instruction* addition, const ProgramBuffer& buffer);
  void LowerLookup(Instruction* lut, const ProgramBuffer& buffer);
  void LowerMergedLookup(Instruction* lut, const ProgramBuffer& buffer);

  Operand* LoadWord(Instruction* lut, Operand* address) const;
  Operand* Gather(Instruction* lut, int32_t bits, Operand* distance,
                  Operand* address) const;

  const common::hardware::StencilProcessorDescription processor_;
  const int32_t page_size_;
  const bool shifts_block_constants_;
  std::map<PageKey, Instruction*> pages_;  // The stalls that end their loads.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_TABLE_LOOKUP_LOWERING_H_
