#ifndef RESEARCH_OMBRIN_FLOW_MODEL_H_
#define RESEARCH_OMBRIN_FLOW_MODEL_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "research/ombrin/flow/operations.h"
#include "research/ombrin/flow/shape.h"
#include "util/task/status.h"

// A neural network as a directed graph: nodes carry one operation each, values
// one tensor each.
//
//   Model model;
//   Value* const input = model.AddValue();
//   input->tensor = {"image", {1, 192, 192, 3}};
//   Node* const relu = model.AddNode();
//   relu->operation = {ToString(OperationType::kReLU), ReLUAttributes()};
//   RETURN_IF_ERROR(model.LinkConsumer(relu->id, input->id));
//
// Values without a producer are the graph's inputs, values without consumers
// its outputs.
namespace research::ombrin::flow {

using NodeId = uint32_t;
using ValueId = uint32_t;

// What a value holds when the model runs: 32-bit floats.
struct TensorRef {
  std::string name;
  BHWC shape;
};

struct Value {
  const ValueId id;
  TensorRef tensor;
};

struct Node {
  const NodeId id;
  Operation operation;
};

// The graph owns its nodes and values; a pointer is valid until its node or
// value is erased. Ids count up from 0 and are never reused. Lists come in the
// order of ids or, around one node or value, in the order of linking. An id
// that the graph does not know gives an empty list, false or null, and an error
// where something shall change. A failed change leaves the graph as it was.
class Graph {
 public:
  virtual ~Graph() = default;

  virtual std::vector<Node*> Nodes() const = 0;
  virtual std::vector<Value*> Values() const = 0;
  virtual std::vector<Value*> GraphInputs() const = 0;
  virtual std::vector<Value*> GraphOutputs() const = 0;

  virtual std::vector<Value*> NodeInputs(NodeId node) const = 0;
  virtual std::vector<Value*> NodeOutputs(NodeId node) const = 0;

  virtual bool IsInputValue(ValueId value) const = 0;
  virtual bool IsOutputValue(ValueId value) const = 0;
  virtual Node* ProducerOf(ValueId value) const = 0;  // Null if there is none.
  virtual std::vector<Node*> ConsumersOf(ValueId value) const = 0;

  virtual Node* NodeById(NodeId id) const = 0;
  virtual Value* ValueById(ValueId id) const = 0;

  virtual Node* AddNode() = 0;
  virtual Value* AddValue() = 0;

  // Takes the value away from the node that produced it before.
  virtual util::Status LinkProducer(NodeId node, ValueId value) = 0;
  virtual util::Status UnlinkProducer(ValueId value) = 0;
  // A node consumes a value once at most, and none that it produces.
  virtual util::Status LinkConsumer(NodeId node, ValueId value) = 0;
  virtual util::Status UnlinkConsumer(NodeId node, ValueId value) = 0;

  // With all links. What else they led to stays.
  virtual util::Status EraseNode(NodeId node) = 0;
  virtual util::Status EraseValue(ValueId value) = 0;
};

// Threads may read a model together; a writer needs it alone.
class Model : public Graph {
 public:
  Model() = default;
  Model(const Model&) = delete;
  Model& operator=(const Model&) = delete;

  // Replaces all of `copy`. Ids, links and their order stay the same.
  void CopyTo(Model* copy) const;

  std::vector<Node*> Nodes() const override;
  std::vector<Value*> Values() const override;
  std::vector<Value*> GraphInputs() const override;
  std::vector<Value*> GraphOutputs() const override;
  std::vector<Value*> NodeInputs(NodeId node) const override;
  std::vector<Value*> NodeOutputs(NodeId node) const override;
  bool IsInputValue(ValueId value) const override;
  bool IsOutputValue(ValueId value) const override;
  Node* ProducerOf(ValueId value) const override;
  std::vector<Node*> ConsumersOf(ValueId value) const override;
  Node* NodeById(NodeId id) const override;
  Value* ValueById(ValueId id) const override;
  Node* AddNode() override;
  Value* AddValue() override;
  util::Status LinkProducer(NodeId node, ValueId value) override;
  util::Status UnlinkProducer(ValueId value) override;
  util::Status LinkConsumer(NodeId node, ValueId value) override;
  util::Status UnlinkConsumer(NodeId node, ValueId value) override;
  util::Status EraseNode(NodeId node) override;
  util::Status EraseValue(ValueId value) override;

  std::string name;

 private:
  struct ValueEntry {
    Node* producer = nullptr;
    std::vector<Node*> consumers;
    std::unique_ptr<Value> value;  // Null once erased.
  };
  struct NodeEntry {
    std::vector<Value*> inputs;
    std::vector<Value*> outputs;
    std::unique_ptr<Node> node;  // Null once erased.
  };

  util::Status FindValue(ValueId id, ValueEntry** entry);
  util::Status FindNode(NodeId id, NodeEntry** entry);
  util::Status FindLink(NodeId node, ValueId value, NodeEntry** node_entry,
                        ValueEntry** value_entry);

  std::vector<ValueEntry> values_;  // By id.
  std::vector<NodeEntry> nodes_;    // By id.
};

// Removes a node whose outputs feed only `to_keep`, which takes over its
// inputs, or one whose inputs all come from `to_keep`, which takes over its
// outputs. The graph is unchanged if the node has other neighbours on that
// side.
util::Status RemovePrecedingNode(Graph* graph, NodeId to_remove,
                                 NodeId to_keep);
util::Status RemoveFollowingNode(Graph* graph, NodeId to_remove,
                                 NodeId to_keep);

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_MODEL_H_
