#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_ENTRIES_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_ENTRIES_H_

#include <cstdint>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Entries of a lane's memory that a program keeps for itself.
inline constexpr char kReserveSpillEntries[] = "__reserve_spill_entries";
inline constexpr char kReserveSheetEntries[] = "__reserve_sheet_entries";
inline constexpr char kReserveScalarEntries[] = "__reserve_scalar_entries";
// Entries for sheets that hold spilled registers.
inline constexpr char kReserveSheetAsSpill[] = "__reserve_sheet_as_spill";

// How many entries can hold sheets. Spilled registers begin behind them.
int32_t GetAvailableSheetEntries(
    const common::hardware::StencilProcessorDescription& processor,
    const Program& program, const TranslatorOptions& options);

// 0 if the program has no such property.
int32_t GetReservedEntries(const Program& program, const char* property);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_ENTRIES_H_
