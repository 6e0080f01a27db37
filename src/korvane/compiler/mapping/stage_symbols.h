#ifndef KORVANE_COMPILER_MAPPING_STAGE_SYMBOLS_H_
#define KORVANE_COMPILER_MAPPING_STAGE_SYMBOLS_H_

#include <cstdint>
#include <map>
#include <string>

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// By the names that programs know them by.
using StageSymbols = std::map<std::string, int64_t>;

// What the program of a stage asks about its part of an image: where its loops
// begin and end, and where the images that it reads do. End symbols name the
// place behind the end.
//
// With `collect_name_only` what isn't known yet is 0; otherwise it ends the
// process. `x_only` leaves out all rows.
StageSymbols CollectStageMetadataSymbols(const PipelineStage& stage,
                                         bool collect_name_only, bool x_only);

// Tells all programs the names, whose values come late.
void DeclareStageMetadataSymbols(Pipeline* pipeline);

// Tells them the values: the steps of their loops, their image regions, and if
// wanted also the symbols above.
void DefineStageMetadataSymbols(Pipeline* pipeline,
                                bool include_buffer_symbols);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_SYMBOLS_H_
