/*
 * Functions that write the shader code of activation operations, each from a node's context into
 * `code`. PReLU and softmax return an error for shapes that do not fit, softmax also for an axis
 * other than the channels; the other three check nothing.
 */
#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_ACTIVATION_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_ACTIVATION_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h.
namespace research::ombrin::flow::opengl {

util::Status GeneratePReLU(const GenerationContext& context,
                           GeneratedCode* code);
util::Status GenerateReLU(const GenerationContext& context,
                          GeneratedCode* code);
util::Status GenerateSigmoid(const GenerationContext& context,
                             GeneratedCode* code);
util::Status GenerateSoftMax(const GenerationContext& context,
                             GeneratedCode* code);
util::Status GenerateTanh(const GenerationContext& context,
                          GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_ACTIVATION_SHADERS_H_
