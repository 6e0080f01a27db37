/*
 * Keeps a graph as two lists, nodes and values, in which an id is the position of its entry. A
 * link is written down at both ends, with the node and with the value, and the methods that change
 * links keep the two in step. Erasing empties an entry without removing it, so other ids stay as
 * they are and none is given out twice. The free functions at the end use these methods to merge
 * two neighbouring nodes.
 */
#include "research/ombrin/flow/model.h"

#include <algorithm>

#include "util/task/status_builder.h"

namespace research::ombrin::flow {
namespace {

template <typename T>
bool Contains(const std::vector<T*>& list, const T* element) {
  return std::find(list.begin(), list.end(), element) != list.end();
}

// Keeps the order of the rest, which matters for a node's inputs. Does nothing if the element is
// not there.
template <typename T>
void Remove(std::vector<T*>* list, const T* element) {
  const auto found = std::find(list->begin(), list->end(), element);
  if (found != list->end()) list->erase(found);
}

}  // namespace

// Copies the nodes and values first, then the links. Erased entries stay as empty ones, so ids
// mean the same in both graphs. `copy` loses what it held and must be another model, as it is
// cleared before this one is read.
void Model::CopyTo(Model* copy) const {
  copy->name = name;
  copy->nodes_.clear();
  copy->values_.clear();
  copy->nodes_.resize(nodes_.size());
  copy->values_.resize(values_.size());
  for (size_t id = 0; id < nodes_.size(); ++id) {
    if (nodes_[id].node == nullptr) continue;
    copy->nodes_[id].node = std::make_unique<Node>(*nodes_[id].node);
  }
  for (size_t id = 0; id < values_.size(); ++id) {
    if (values_[id].value == nullptr) continue;
    copy->values_[id].value = std::make_unique<Value>(*values_[id].value);
  }

  // Links point to objects of this graph, so the id is used to find the counterpart, which must
  // exist by now.
  const auto node_copy = [copy](const Node* node) {
    return copy->nodes_[node->id].node.get();
  };
  const auto value_copy = [copy](const Value* value) {
    return copy->values_[value->id].value.get();
  };
  for (size_t id = 0; id < nodes_.size(); ++id) {
    for (const Value* input : nodes_[id].inputs) {
      copy->nodes_[id].inputs.push_back(value_copy(input));
    }
    for (const Value* output : nodes_[id].outputs) {
      copy->nodes_[id].outputs.push_back(value_copy(output));
    }
  }
  for (size_t id = 0; id < values_.size(); ++id) {
    if (values_[id].producer != nullptr) {
      copy->values_[id].producer = node_copy(values_[id].producer);
    }
    for (const Node* consumer : values_[id].consumers) {
      copy->values_[id].consumers.push_back(node_copy(consumer));
    }
  }
}

std::vector<Node*> Model::Nodes() const {
  std::vector<Node*> nodes;
  for (const NodeEntry& entry : nodes_) {
    if (entry.node != nullptr) nodes.push_back(entry.node.get());
  }
  return nodes;
}

std::vector<Value*> Model::Values() const {
  std::vector<Value*> values;
  for (const ValueEntry& entry : values_) {
    if (entry.value != nullptr) values.push_back(entry.value.get());
  }
  return values;
}

// An input is a value without a producer. A new value with no links is thus an input and an output
// at once.
std::vector<Value*> Model::GraphInputs() const {
  std::vector<Value*> inputs;
  for (Value* value : Values()) {
    if (IsInputValue(value->id)) inputs.push_back(value);
  }
  return inputs;
}

std::vector<Value*> Model::GraphOutputs() const {
  std::vector<Value*> outputs;
  for (Value* value : Values()) {
    if (IsOutputValue(value->id)) outputs.push_back(value);
  }
  return outputs;
}

// Returns a copy of the list, so a caller can change links while going through it. An unknown or
// erased id gives an empty list.
std::vector<Value*> Model::NodeInputs(NodeId node) const {
  return node < nodes_.size() ? nodes_[node].inputs : std::vector<Value*>();
}

std::vector<Value*> Model::NodeOutputs(NodeId node) const {
  return node < nodes_.size() ? nodes_[node].outputs : std::vector<Value*>();
}

// An erased entry has no producer either, so the value itself has to be checked first.
bool Model::IsInputValue(ValueId value) const {
  return ValueById(value) != nullptr && values_[value].producer == nullptr;
}

bool Model::IsOutputValue(ValueId value) const {
  return ValueById(value) != nullptr && values_[value].consumers.empty();
}

Node* Model::ProducerOf(ValueId value) const {
  return value < values_.size() ? values_[value].producer : nullptr;
}

std::vector<Node*> Model::ConsumersOf(ValueId value) const {
  return value < values_.size() ? values_[value].consumers
                                : std::vector<Node*>();
}

Node* Model::NodeById(NodeId id) const {
  return id < nodes_.size() ? nodes_[id].node.get() : nullptr;
}

Value* Model::ValueById(ValueId id) const {
  return id < values_.size() ? values_[id].value.get() : nullptr;
}

// The next id is the length of the list, erased entries included. The node is allocated by itself,
// so a Node* stays good while nodes_ grows, whereas a NodeEntry* may not.
Node* Model::AddNode() {
  const auto id = static_cast<NodeId>(nodes_.size());
  nodes_.emplace_back().node.reset(new Node{id, {}});
  return nodes_.back().node.get();
}

Value* Model::AddValue() {
  const auto id = static_cast<ValueId>(values_.size());
  values_.emplace_back().value.reset(new Value{id, {}});
  return values_.back().value.get();
}

// On success `entry` points into values_ and holds until a value is added. On an error it is left
// untouched, so callers must not read it.
util::Status Model::FindValue(ValueId id, ValueEntry** entry) {
  if (id >= values_.size())
    return util::OutOfRangeError("ValueId is out of range");
  if (values_[id].value == nullptr) {
    return util::OutOfRangeError("Value is already deleted");
  }
  *entry = &values_[id];
  return util::OkStatus();
}

util::Status Model::FindNode(NodeId id, NodeEntry** entry) {
  if (id >= nodes_.size())
    return util::OutOfRangeError("NodeId is out of range");
  if (nodes_[id].node == nullptr) {
    return util::OutOfRangeError("Node is already deleted");
  }
  *entry = &nodes_[id];
  return util::OkStatus();
}

util::Status Model::FindLink(NodeId node, ValueId value, NodeEntry** node_entry,
                             ValueEntry** value_entry) {
  RETURN_IF_ERROR(FindValue(value, value_entry));
  return FindNode(node, node_entry);
}

// A value has at most one producer, so it is taken from the node that had it before. Its consumers
// stay linked.
util::Status Model::LinkProducer(NodeId node, ValueId value) {
  NodeEntry* producer;
  ValueEntry* product;
  RETURN_IF_ERROR(FindLink(node, value, &producer, &product));
  if (product->producer == producer->node.get()) {
    return util::InvalidArgumentError(
        "Node is already a producer of the value");
  }
  if (Contains(producer->inputs, product->value.get())) {
    return util::InvalidArgumentError("Node is a consumer of the value");
  }
  if (product->producer != nullptr) {
    Remove(&nodes_[product->producer->id].outputs, product->value.get());
  }
  product->producer = producer->node.get();
  producer->outputs.push_back(product->value.get());
  return util::OkStatus();
}

util::Status Model::UnlinkProducer(ValueId value) {
  ValueEntry* product;
  RETURN_IF_ERROR(FindValue(value, &product));
  if (product->producer == nullptr) {
    return util::InvalidArgumentError("Value does not have a producer");
  }
  Remove(&nodes_[product->producer->id].outputs, product->value.get());
  product->producer = nullptr;
  return util::OkStatus();
}

// The new input goes to the end of the node's list. A value can be there only once, so a sum of a
// value with itself cannot be linked this way.
util::Status Model::LinkConsumer(NodeId node, ValueId value) {
  NodeEntry* consumer;
  ValueEntry* consumed;
  RETURN_IF_ERROR(FindLink(node, value, &consumer, &consumed));
  if (consumed->producer == consumer->node.get()) {
    return util::InvalidArgumentError("Node is a producer of the value");
  }
  if (Contains(consumer->inputs, consumed->value.get())) {
    return util::InvalidArgumentError(
        "Node is already a consumer of the value");
  }
  consumer->inputs.push_back(consumed->value.get());
  consumed->consumers.push_back(consumer->node.get());
  return util::OkStatus();
}

util::Status Model::UnlinkConsumer(NodeId node, ValueId value) {
  NodeEntry* consumer;
  ValueEntry* consumed;
  RETURN_IF_ERROR(FindLink(node, value, &consumer, &consumed));
  if (!Contains(consumer->inputs, consumed->value.get())) {
    return util::InvalidArgumentError("Node is not a consumer of the value");
  }
  Remove(&consumer->inputs, consumed->value.get());
  Remove(&consumed->consumers, consumer->node.get());
  return util::OkStatus();
}

// The values it produced stay without a producer, which makes them inputs of the graph. The other
// ends are unlinked first, as they are found through the entry that is then emptied.
util::Status Model::EraseNode(NodeId node) {
  NodeEntry* entry;
  RETURN_IF_ERROR(FindNode(node, &entry));
  for (const Value* input : entry->inputs) {
    Remove(&values_[input->id].consumers, entry->node.get());
  }
  for (const Value* output : entry->outputs) {
    values_[output->id].producer = nullptr;
  }
  *entry = {};
  return util::OkStatus();
}

// The nodes that read the value stay, and their later inputs move up a place: 1, 2, 3 become 1, 3
// when 2 is erased.
util::Status Model::EraseValue(ValueId value) {
  ValueEntry* entry;
  RETURN_IF_ERROR(FindValue(value, &entry));
  if (entry->producer != nullptr) {
    Remove(&nodes_[entry->producer->id].outputs, entry->value.get());
  }
  for (const Node* consumer : entry->consumers) {
    Remove(&nodes_[consumer->id].inputs, entry->value.get());
  }
  *entry = {};
  return util::OkStatus();
}

// If to_remove turns value 1 into 2 and to_keep reads 2, then to_keep ends up reading 1, and 2 is
// gone. Consumers are checked before anything changes, so that refusal leaves the graph as it was.
// A later error can leave it half changed, for instance when to_keep already reads one of the
// inputs.
util::Status RemovePrecedingNode(Graph* graph, NodeId to_remove,
                                 NodeId to_keep) {
  const std::vector<Value*> outputs = graph->NodeOutputs(to_remove);
  for (const Value* output : outputs) {
    for (const Node* consumer : graph->ConsumersOf(output->id)) {
      if (consumer->id != to_keep) {
        return util::InvalidArgumentError(
            "Output from to_remove node has other consumers");
      }
    }
  }
  for (const Value* input : graph->NodeInputs(to_remove)) {
    RETURN_IF_ERROR(graph->LinkConsumer(to_keep, input->id));
  }
  for (const Value* output : outputs) {
    RETURN_IF_ERROR(graph->EraseValue(output->id));
  }
  return graph->EraseNode(to_remove);
}

// If to_keep produces value 1 and to_remove turns it into 2, then to_keep ends up producing 2, and
// 1 is gone. Whoever reads 2 keeps its link.
util::Status RemoveFollowingNode(Graph* graph, NodeId to_remove,
                                 NodeId to_keep) {
  const std::vector<Value*> inputs = graph->NodeInputs(to_remove);
  for (const Value* input : inputs) {
    const Node* const producer = graph->ProducerOf(input->id);
    // An input of the graph has no producer and is refused as well.
    if (producer == nullptr || producer->id != to_keep) {
      return util::InvalidArgumentError("To_remove node has other inputs");
    }
  }
  for (const Value* input : inputs) {
    RETURN_IF_ERROR(graph->EraseValue(input->id));
  }
  // LinkProducer takes the value off to_remove's own list, so the loop needs the copy that
  // NodeOutputs returns.
  for (const Value* output : graph->NodeOutputs(to_remove)) {
    RETURN_IF_ERROR(graph->LinkProducer(to_keep, output->id));
  }
  return graph->EraseNode(to_remove);
}

}  // namespace research::ombrin::flow
