#ifndef KORVANE_COMPILER_TRANSLATION_SPECIALIZE_BROADCAST_H_
#define KORVANE_COMPILER_TRANSLATION_SPECIALIZE_BROADCAST_H_

#include <map>

#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/sheet_repository.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lets all lanes read one pixel without loading a sheet for it. The 4 x 4 block
// around it comes into scalar memory, once for all broadcasts from there:
//
//   input t0 <- __in[x][y][0];            ldsheet interlock1000, ... <- __in;
//   broadcast t1 <- t0, 5, 0, 16, 16; →   stall ...;
//                                         vldu st0 <- 1, ...;  mov t1 <- st0;
//
// What is a scalar already is only moved.
class SpecializeBroadcast final : public BaseTranslation {
 public:
  SpecializeBroadcast(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}
  void Translate() override;

 private:
  void ReadFromBlock(Instruction* broadcast);
  const StalledIo& GetBlock(const SheetKey& key, Instruction* broadcast,
                            int32_t size);

  const common::hardware::StencilProcessorDescription processor_;
  std::map<SheetKey, StalledIo> blocks_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SPECIALIZE_BROADCAST_H_
