/*
 * Declares the functions that write the GLSL of nodes which pad, reshape, slice or enlarge a
 * tensor. All four have the signature of CodeGenerator, so the registry can put them in its table
 * and call them by operation type.
 */
#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h.
namespace research::ombrin::flow::opengl {

util::Status GeneratePad(const GenerationContext& context, GeneratedCode* code);
util::Status GenerateReshape(const GenerationContext& context,
                             GeneratedCode* code);
util::Status GenerateSlice(const GenerationContext& context,
                           GeneratedCode* code);
util::Status GenerateUpsamplingBilinear(const GenerationContext& context,
                                        GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_LAYOUT_SHADERS_H_
