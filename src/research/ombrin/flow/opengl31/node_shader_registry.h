#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_REGISTRY_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_REGISTRY_H_

#include <memory>

#include "research/ombrin/flow/opengl31/shader_code.h"

namespace research::ombrin::flow::opengl {

// Knows how to write the code of every operation that the engine can run. Fails
// with all the reasons if nothing suits a node.
std::unique_ptr<NodeShader> NewNodeShaderRegistry();

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_NODE_SHADER_REGISTRY_H_
