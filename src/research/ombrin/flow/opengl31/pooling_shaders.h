#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_POOLING_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_POOLING_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h. Maxima take two nodes: the first one writes where in
// its window each maximum is, the second one gets it from there. Unpooling puts
// values back to such places. A place counts the window's elements row by row;
// the 0.1 added to it keeps it in place when it is read as an integer.
namespace research::ombrin::flow::opengl {

util::Status GeneratePooling(const GenerationContext& context,
                             GeneratedCode* code);
util::Status GenerateMaxPoolingIndices(const GenerationContext& context,
                                       GeneratedCode* code);
util::Status GenerateMaxUnpooling(const GenerationContext& context,
                                  GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_POOLING_SHADERS_H_
