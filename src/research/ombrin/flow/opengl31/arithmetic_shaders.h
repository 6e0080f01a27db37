/*
 * Declares the generators of shaders that add, mask, scale and subtract tensors element by
 * element: each takes a node's context, hands its shader back through code and reports by its
 * status whether that worked.
 */
#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_ARITHMETIC_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_ARITHMETIC_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h.
namespace research::ombrin::flow::opengl {

util::Status GenerateAdd(const GenerationContext& context, GeneratedCode* code);
util::Status GenerateApplyMask(const GenerationContext& context,
                               GeneratedCode* code);
util::Status GenerateMultiplyScalar(const GenerationContext& context,
                                    GeneratedCode* code);
util::Status GenerateSubtract(const GenerationContext& context,
                              GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_ARITHMETIC_SHADERS_H_
