/*
 * Runs a transformation over the graph, node by node or along chains. A chain pass keeps the
 * starting points in to_visit_, with seen_ to stop them from being queued twice. Search slides a
 * window along a chain, while NextInChain finds the next node or queues those where new chains
 * begin. After a change the search goes back to the node before it.
 */
#include "research/ombrin/flow/graph_transformer.h"

#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"

namespace research::ombrin::flow {
namespace {

std::string TextOf(const std::vector<Node*>& sequence) {
  return absl::StrJoin(sequence, "+", [](std::string* text, const Node* node) {
    absl::StrAppend(text, node->id);
  });
}

}  // namespace

bool GraphTransformer::Apply(const std::string& name,
                             NodeTransformation* transformation) {
  std::vector<NodeId> ids;
  // Ids and not pointers, because the transformation may delete nodes that are still to come.
  for (const Node* node : graph_->Nodes()) ids.push_back(node->id);
  for (const NodeId id : ids) {
    Node* const node = graph_->NodeById(id);
    if (node == nullptr) continue;
    const TransformResult result = transformation->ApplyToNode(node, graph_);
    if (result.status == TransformStatus::kInvalid) return false;
    Report(name, absl::StrCat(id), result);
  }
  return true;
}

bool GraphTransformer::Apply(const std::string& name,
                             SequenceTransformation* transformation) {
  VisitFirstNodes();
  bool valid = true;
  while (valid && !to_visit_.empty()) {
    Node* const start = graph_->NodeById(to_visit_.front());
    to_visit_.pop_front();
    // The node may have been deleted while it waited in the queue.
    if (start != nullptr) valid = Search(name, transformation, start);
  }
  // Both must be empty for the next pass: an id left in seen_ would keep Visit from queueing that
  // node.
  to_visit_.clear();
  seen_.clear();
  return valid;
}

bool GraphTransformer::Search(const std::string& name,
                              SequenceTransformation* transformation,
                              Node* start) {
  const size_t length = transformation->SequenceLength();
  std::vector<Node*> chain;
  for (Node* node = start; node != nullptr; node = NextInChain(*node)) {
    chain.push_back(node);
    // With length 2, the nodes 0, 1, 2 give 0+1 and then 1+2.
    if (chain.size() > length) chain.erase(chain.begin());
    if (chain.size() < length) continue;

    // Names and producer are taken before the call, which may delete the nodes or change their
    // links.
    const std::string nodes = TextOf(chain);
    const NodeId first = chain.front()->id;
    const std::vector<Value*> inputs = graph_->NodeInputs(first);
    const Node* const producer =
        inputs.empty() ? nullptr : graph_->ProducerOf(inputs[0]->id);
    const TransformResult result =
        transformation->ApplyToNodesSequence(chain, graph_);
    if (result.status == TransformStatus::kInvalid) return false;
    Report(name, nodes, result);
    if (result.status != TransformStatus::kApplied) continue;

    // The change may have made a new chain with what comes before it.
    seen_.erase(first);
    if (producer != nullptr) {
      VisitAgain(*producer);
    } else {
      // No node comes before it, so the search begins anew at the graph's inputs, where seen_ no
      // longer holds `first` back.
      VisitFirstNodes();
    }
    return true;
  }
  return true;
}

Node* GraphTransformer::NextInChain(const Node& node) {
  std::vector<Node*> successors;
  bool branches = false;
  for (const Value* output : graph_->NodeOutputs(node.id)) {
    for (Node* consumer : graph_->ConsumersOf(output->id)) {
      successors.push_back(consumer);
      // Two outputs may lead to the same node, which is no branch.
      if (consumer != successors[0]) branches = true;
    }
  }
  if (successors.empty()) return nullptr;
  if (branches) {
    for (const Node* successor : successors) Visit(*successor);
    return nullptr;
  }
  for (const Value* input : graph_->NodeInputs(successors[0]->id)) {
    if (graph_->ProducerOf(input->id) != &node) {
      // A node where branches meet starts a chain of its own, and seen_ keeps the second branch
      // from queueing it again.
      Visit(*successors[0]);
      return nullptr;
    }
  }
  return successors[0];
}

void GraphTransformer::Visit(const Node& node) {
  if (seen_.insert(node.id).second) to_visit_.push_back(node.id);
}

void GraphTransformer::VisitAgain(const Node& node) {
  seen_.erase(node.id);
  Visit(node);
}

void GraphTransformer::VisitFirstNodes() {
  for (const Value* input : graph_->GraphInputs()) {
    for (const Node* consumer : graph_->ConsumersOf(input->id)) {
      Visit(*consumer);
    }
  }
}

// A kSkipped result passes in silence, and kInvalid has ended the pass before this is called.
void GraphTransformer::Report(const std::string& name, const std::string& nodes,
                              const TransformResult& result) {
  if (reporter_ == nullptr) return;
  if (result.status == TransformStatus::kDeclined) {
    reporter_->ReportDeclined(name, nodes, result.message);
  } else if (result.status == TransformStatus::kApplied) {
    reporter_->ReportApplied(name, nodes, result.message);
  }
}

}  // namespace research::ombrin::flow
