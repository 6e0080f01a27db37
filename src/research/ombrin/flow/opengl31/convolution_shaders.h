/*
 * Declares the generators that turn a convolution or a fully connected node into shader code, with
 * weights and bias as objects.
 */
#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_CONVOLUTION_SHADERS_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_CONVOLUTION_SHADERS_H_

#include "research/ombrin/flow/opengl31/node_shader_util.h"

// See node_shader_util.h. GenerateConvolution() takes every convolution;
// GenerateConvolution1x1() only those that change single pixels, but makes
// faster code.
namespace research::ombrin::flow::opengl {

util::Status GenerateConvolution(const GenerationContext& context,
                                 GeneratedCode* code);
// Returns an Unimplemented error for others, before changing `code`.
util::Status GenerateConvolution1x1(const GenerationContext& context,
                                    GeneratedCode* code);
// Only the prepended padding is read.
util::Status GenerateConvolutionTransposed(const GenerationContext& context,
                                           GeneratedCode* code);
// The weights' `o` counts output channels per input channel.
util::Status GenerateDepthwiseConvolution(const GenerationContext& context,
                                          GeneratedCode* code);
// The kernel's height and width must be 1; this is not checked.
util::Status GenerateFullyConnected(const GenerationContext& context,
                                    GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_CONVOLUTION_SHADERS_H_
