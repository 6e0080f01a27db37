/*
 * Appends the second node's shader source to the first node's and removes the second node from the
 * graph. CanFuse decides whether the pair qualifies; MergeCode then renames what the second node
 * brings and moves it over. The merged node keeps the first one's input form and workload, and its
 * output stays automatic, so it can be the first of a further pair and a chain collapses step by
 * step.
 */
#include "research/ombrin/flow/opengl31/fuse_auto_output_with_inline.h"

#include <iterator>
#include <string>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "research/ombrin/flow/opengl31/rename.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status_builder.h"

namespace research::ombrin::flow::opengl {
namespace {

// Whether one shader can bind what both nodes need.
bool HasRoom(const GeneratedCode& code1, const GeneratedCode& code2,
             size_t input_count, size_t max_objects) {
  // A second node without objects adds no binding, so it passes even if the first is at the limit
  // already. Otherwise, with a limit of 4, two nodes of one object each and one input just fit: 1
  // + 1 + 1 + 1.
  constexpr size_t kOutputCount = 1;
  const size_t object_count =
      code1.objects.size() + code2.objects.size() + input_count + kOutputCount;
  return code2.objects.empty() || object_count <= max_objects;
}

// How the first node reads its input does not matter, since its code still runs first and
// unchanged.
bool CanFuse(const Model& graph, const Node& node1, const Node& node2,
             size_t max_objects) {
  const auto& code1 = node1.operation.As<CompiledNodeAttributes>().code;
  const auto& code2 = node2.operation.As<CompiledNodeAttributes>().code;
  return code1.output == IOStructure::kAuto &&
         code2.input == IOStructure::kAuto &&
         code2.output == IOStructure::kAuto &&
         code1.workload == code2.workload &&
         graph.NodeOutputs(node1.id).size() == 1 &&
         graph.NodeInputs(node2.id).size() == 1 &&
         graph.NodeOutputs(node2.id).size() == 1 &&
         HasRoom(code1, code2, graph.NodeInputs(node1.id).size(), max_objects);
}

// Each node's code keeps its variables to itself.
std::string Block(const std::string& source) {
  return absl::StrCat("\n{\n", source, "\n}\n");
}

template <typename T>
void MoveToEnd(std::vector<T>* from, std::vector<T>* to) {
  to->insert(to->end(), std::make_move_iterator(from->begin()),
             std::make_move_iterator(from->end()));
}

util::Status MergeCode(CompiledNodeAttributes* from,
                       CompiledNodeAttributes* to) {
  // Numbering goes on from the names that `to` already has. If it holds one object and one
  // parameter, the next names get 2 and 3, so that two nodes' "clip" do not collide. Renaming
  // precedes the moves, so that source, objects and parameters agree.
  size_t number = to->code.objects.size() + to->code.parameters.size();
  RETURN_IF_ERROR(Rename(
      [&number](const std::string& name) {
        return absl::StrCat(name, number++);
      },
      &from->code));
  to->code.source_code += Block(from->code.source_code);
  MoveToEnd(&from->code.objects, &to->code.objects);
  MoveToEnd(&from->code.parameters, &to->code.parameters);
  MoveToEnd(&from->node_indices, &to->node_indices);
  return util::OkStatus();
}

}  // namespace

TransformResult FuseAutoOutputWithInline::ApplyToNodesSequence(
    const std::vector<Node*>& sequence, Model* graph) {
  Node* const node1 = sequence[0];
  Node* const node2 = sequence[1];
  if (!CanFuse(*graph, *node1, *node2, max_objects_)) return {};

  Operation& operation1 = node1->operation;
  Operation& operation2 = node2->operation;
  auto& attr1 = operation1.As<CompiledNodeAttributes>();
  // A "+" in the type shows that the source consists of blocks already; another pair of braces
  // would enclose them all. This must be read before the type grows below.
  const bool was_fused = absl::StrContains(operation1.type, "+");
  if (!was_fused) attr1.code.source_code = Block(attr1.code.source_code);
  if (!MergeCode(&operation2.As<CompiledNodeAttributes>(), &attr1).ok()) {
    return {TransformStatus::kInvalid, "Unable to merge two nodes"};
  }
  absl::StrAppend(&operation1.type, "+", operation2.type);
  // Copied because the message below needs it after the node's removal.
  const NodeId id2 = node2->id;
  if (!RemoveFollowingNode(graph, id2, node1->id).ok()) {
    return {TransformStatus::kInvalid,
            absl::StrCat("Unable to remove node ", id2)};
  }
  return {TransformStatus::kApplied, ""};
}

}  // namespace research::ombrin::flow::opengl
