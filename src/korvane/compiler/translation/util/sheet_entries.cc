/*
 * Works out how many halo memory entries are left for sheets once spilled registers have taken
 * theirs, from both the translator options and the program's own properties.
 */
#include "korvane/compiler/translation/util/sheet_entries.h"

#include "base/check.h"

namespace korvane::translation {

int32_t GetAvailableSheetEntries(
    const common::hardware::StencilProcessorDescription& processor,
    const Program& program, const TranslatorOptions& options) {
  const int32_t total = processor.private_memory_halo_entries -
                        static_cast<int32_t>(options.reserve_sheet_as_spill);
  // Without this property there is nothing to compare, so kReserveSheetEntries is not read at all.
  if (!program.properties().HasIntegerProperty(kReserveSheetAsSpill)) {
    return total;
  }
  const int32_t reserve = GetReservedEntries(program, kReserveSheetAsSpill);
  CHECK_GE(reserve, 0) << ".property reserve_sheet_as_spill cannot have "
                          "negative values = "
                       << reserve << ".";
  // Other reserved sheet entries limit the reserve, but are not subtracted from the result. Of 64
  // entries with 60 reserved, 4 are available: a reserve of 4 returns 60, and 8 ends the process.
  const int32_t available =
      total - GetReservedEntries(program, kReserveSheetEntries);
  CHECK_LE(reserve, available)
      << ".property reserve_sheet_as_spill tries to reserve " << reserve
      << " sheet entries as spill entries, but system only has " << available
      << " sheet entries available";
  return total - reserve;
}

int32_t GetReservedEntries(const Program& program, const char* property) {
  return program.properties().HasIntegerProperty(property)
             ? program.properties().GetIntegerProperty(property)
             : 0;
}

}  // namespace korvane::translation
