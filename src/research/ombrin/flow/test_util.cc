/*
 * Builds graphs one operation at a time and writes them as text to compare. The returned ids serve
 * as inputs of later operations, so a graph grows from its inputs to its outputs.
 */
#include "research/ombrin/flow/test_util.h"

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "base/check.h"

namespace research::ombrin::flow {
namespace {

std::string TextOf(const std::vector<Value*>& values) {
  return absl::StrJoin(values, ",", [](std::string* text, const Value* value) {
    absl::StrAppend(text, value->id);
  });
}

}  // namespace

ValueId AddOperation(OperationType type, const std::any& attributes,
                     const std::vector<ValueId>& inputs, const BHWC& output,
                     Model* graph) {
  Node* const node = graph->AddNode();
  node->operation = {ToString(type), attributes};
  for (const ValueId input : inputs) {
    // Links in the order of `inputs`; a link that the graph refuses ends the test at once.
    CHECK(graph->LinkConsumer(node->id, input).ok());
  }
  Value* const value = graph->AddValue();
  value->tensor.shape = output;
  CHECK(graph->LinkProducer(node->id, value->id).ok());
  return value->id;
}

ValueId AddInput(const BHWC& shape, Model* graph) {
  Value* const value = graph->AddValue();
  value->tensor.shape = shape;
  return value->id;
}

std::string TextOf(const Model& graph) {
  // Nodes come in the order of Nodes(), so the text also shows where a transformation put them.
  return absl::StrJoin(
      graph.Nodes(), " ", [&graph](std::string* text, const Node* node) {
        absl::StrAppend(text, node->operation.type, "(",
                        TextOf(graph.NodeInputs(node->id)),
                        ")=", TextOf(graph.NodeOutputs(node->id)));
      });
}

}  // namespace research::ombrin::flow
