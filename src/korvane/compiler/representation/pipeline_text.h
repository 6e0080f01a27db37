#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_TEXT_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_TEXT_H_

#include <ostream>
#include <string>

#include "korvane/compiler/representation/pipeline.h"

namespace korvane {

// The stages with their buffers, for logs.
std::string PipelineToString(const Pipeline& pipeline);

// A picture of the pipeline for Graphviz: "dot -Tsvg". The simple one has no
// tables, constants and local buffers. False if the file can't be written.
[[nodiscard]] bool WritePipelineDot(const Pipeline& pipeline, bool is_simple,
                                    const std::string& file_name);

// All programs as text, which isa_parser.h reads. With their symbols resolved
// they are for people only, and no longer what they were.
void PrintPrograms(const Pipeline& pipeline, const ProgramTextOptions& options,
                   std::ostream* stream);
void ResolveSymbolsInPrograms(Pipeline* pipeline);
// Into a file with this name and ".visa" or ".pisa". False if it can't be
// written.
[[nodiscard]] bool WritePrograms(const Pipeline& pipeline,
                                 const std::string& base_name);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_TEXT_H_
