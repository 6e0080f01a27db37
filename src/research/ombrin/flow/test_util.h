#ifndef RESEARCH_OMBRIN_FLOW_TEST_UTIL_H_
#define RESEARCH_OMBRIN_FLOW_TEST_UTIL_H_

#include <any>
#include <string>
#include <vector>

#include "research/ombrin/flow/model.h"

// Builds and reads small graphs in tests.
namespace research::ombrin::flow {

// Adds a node with one output and returns that.
ValueId AddOperation(OperationType type, const std::any& attributes,
                     const std::vector<ValueId>& inputs, const BHWC& output,
                     Model* graph);

// A value that nothing produces.
ValueId AddInput(const BHWC& shape, Model* graph);

// Each node with the ids of its inputs and outputs: "add(0,1)=2 relu(2)=3".
std::string TextOf(const Model& graph);

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_TEST_UTIL_H_
