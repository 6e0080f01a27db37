#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_UTIL_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_UTIL_H_

#include <cstdint>
#include <string>
#include <vector>

#include "research/ombrin/flow/opengl31/shader_code.h"
#include "research/ombrin/flow/operations.h"
#include "research/ombrin/flow/shape.h"
#include "util/task/status.h"

// What the functions that write the GLSL of nodes have in common. Each of them
// takes the nodes of one operation type, or some of these, and fills `code`,
// which is empty. Its GLSL finds
//
//   gid                              the invocation's place in the workload
//   linear_index                     the same as a single number
//   $workload_x$ ... $workload_z$    the size of the workload
//   $input_data_0[...]$ ...          the tensors in PHWC4 order
//   $output_data_0[...] = ...$ ...
//   value_0 ...                      for IOStructure::kAuto: the inputs'
//                                    elements at linear_index, or zeros, and
//                                    in the end those of the outputs
//
// Channels that fill up the last slice may hold any finite number. Parameters
// and objects become global variables, which GLSL ES does not let share a name
// with one of its functions.
namespace research::ombrin::flow::opengl {

using CodeGenerator = util::Status (*)(const GenerationContext& context,
                                       GeneratedCode* code);

std::vector<BHWC> InputShapes(const GenerationContext& context);
BHWC OutputShape(const GenerationContext& context);

// Whether the inputs all have the height, width or channels of the first.
bool HaveEqualSize(const std::vector<BHWC>& shapes, int32_t BHWC::*dimension);

// Code that only changes value_0.
void SetElementwiseCode(std::string source, GeneratedCode* code);

// A constant for the GPU. The last element is filled up with zeros.
Object MakeReadonlyObject(const std::vector<float>& data);
Object MakeReadonlyObject(const Object::Size& size,
                          const std::vector<float>& data);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_UTIL_H_
