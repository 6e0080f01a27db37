#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_CONCAT_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_CONCAT_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h. Each takes some concatenations. Those that copy whole
// slices are the fastest.
namespace research::ombrin::flow::opengl {

// Three inputs with 3, 1 and 1 channels, or two with 11 and 5.
util::Status GenerateSpecificConcat(const GenerationContext& context,
                                    GeneratedCode* code);
// Two inputs without a slice that is only partly filled.
util::Status GenerateAlignedConcatByChannels(const GenerationContext& context,
                                             GeneratedCode* code);
// Inputs side by side or one above the other.
util::Status GenerateFlatConcat(const GenerationContext& context,
                                GeneratedCode* code);
// All others along the channels.
util::Status GenerateConcatByAnyChannel(const GenerationContext& context,
                                        GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_CONCAT_SHADERS_H_
