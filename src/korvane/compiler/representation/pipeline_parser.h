#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_PARSER_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_PARSER_H_

#include <memory>
#include <string_view>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program.h"
#include "util/task/status.h"

namespace korvane {

// These add a compute stage for every program, in its order. The stages still
// have to be connected. After an error the pipeline is as it was before.

// Of a text as in isa_parser.h.
util::Status ParsePipelineFromString(std::string_view text, Pipeline* pipeline);

// Of a stored pipeline, in the order of its ids. It must have programs only, as
// text. The new stages take the next free ids.
util::Status AddProgramsFromPipelineIr(const pipeline_ir::PipelineIr& ir,
                                       Pipeline* pipeline);

// The only program of a text that this library has written itself: an error
// ends the process.
std::unique_ptr<Program> ParseStageProgram(std::string_view text);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_PARSER_H_
