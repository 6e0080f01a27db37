#ifndef KORVANE_COMPILER_TRANSLATION_CORE_MEMORY_MAPPER_H_
#define KORVANE_COMPILER_TRANSLATION_CORE_MEMORY_MAPPER_H_

#include <array>
#include <cstdint>
#include <string>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Over how many rows of lane groups a look-up table is dealt out. Small ones
// are not.
int32_t CountTablePartitions(const ProgramBuffer& table);

// Such as ". .partition __curve /2,1 halves its room", for errors. Nothing if
// there can't be more partitions.
std::string DescribeMorePartitions(const ProgramBuffer& table);

// Gives buffers their addresses in a stencil processor. Registers that live in
// memory get what is left:
//
//   each lane   | sheets | images | spilled registers | tables, local buffers |
//                                 ^ sheet total       ^ vector top
//   scalar unit | spilled registers                             | constants   |
//
// Buffers that stay in line buffers have size 0 then.
class CoreMemoryMapper final : public FallibleTranslation {
 public:
  CoreMemoryMapper(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor,
      const TranslatorOptions& options)
      : FallibleTranslation(program),
        processor_(processor),
        options_(options) {}
  // An error if the buffers don't fit.
  util::Status TryTranslate() override;

  // How many registers of a type fit into memory. Constants that the program
  // has got since then count, too.
  int32_t CountSheetSlots() const;
  int32_t CountSpillSlots() const;
  int32_t CountScalarSpillSlots() const;

 private:
  int64_t CountEntries(const ProgramBuffer& buffer) const;
  std::string DescribeUse() const;
  std::string DescribeLine(const std::string& buffer) const;
  std::string DescribeLimits(const ProgramBuffer& buffer) const;
  int64_t CountLoadedElements(const ProgramBuffer& buffer) const;
  int32_t ScalarEntries() const;
  util::Status PlaceTypes();
  util::Status ReserveSheetsForSpills();
  void PlaceBuffers();

  const common::hardware::StencilProcessorDescription processor_;
  const TranslatorOptions options_;
  // By ProgramBufferType.
  std::array<int32_t, kProgramBufferTypes> usage_ = {};
  std::array<int32_t, kProgramBufferTypes> bases_ = {};
  int32_t vector_top_ = 0;
  int32_t sheet_top_ = 0;
  int32_t sheet_total_ = 0;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_CORE_MEMORY_MAPPER_H_
