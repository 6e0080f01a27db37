#ifndef RESEARCH_OMBRIN_FLOW_GRAPH_TRANSFORMER_H_
#define RESEARCH_OMBRIN_FLOW_GRAPH_TRANSFORMER_H_

#include <cstdint>
#include <deque>
#include <string>
#include <unordered_set>
#include <vector>

#include "research/ombrin/flow/model.h"

// Rewrites a graph step by step:
//
//   NullTransformationReporter reporter;
//   GraphTransformer transformer(&graph, &reporter);
//   if (!transformer.Apply("remove_noop", &remove_noop)) return false;
namespace research::ombrin::flow {

enum class TransformStatus : int32_t {
  kSkipped = 0,   // Does not concern the transformation.
  kDeclined = 1,  // Does, but cannot be done here. The graph is unchanged.
  kApplied = 2,
  kInvalid = 3,  // The graph may be broken.
};

struct TransformResult {
  TransformStatus status = TransformStatus::kSkipped;
  std::string message;
};

class NodeTransformation {
 public:
  virtual ~NodeTransformation() = default;
  virtual TransformResult ApplyToNode(Node* node, Model* graph) = 0;
};

// Concerns chains: nodes each of which feeds only the next, while the next
// takes all its inputs from it.
class SequenceTransformation {
 public:
  virtual ~SequenceTransformation() = default;
  virtual int32_t SequenceLength() const = 0;  // In nodes, at least 1.
  virtual TransformResult ApplyToNodesSequence(
      const std::vector<Node*>& sequence, Model* graph) = 0;
};

// Hears what became of a node, or of a chain such as "4+5".
class TransformationReporter {
 public:
  virtual ~TransformationReporter() = default;
  virtual void ReportDeclined(const std::string& transformation,
                              const std::string& nodes,
                              const std::string& message) = 0;
  virtual void ReportApplied(const std::string& transformation,
                             const std::string& nodes,
                             const std::string& message) = 0;
};

class NullTransformationReporter : public TransformationReporter {
 public:
  void ReportDeclined(const std::string&, const std::string&,
                      const std::string&) override {}
  void ReportApplied(const std::string&, const std::string&,
                     const std::string&) override {}
};

// Uses graph and reporter, which the caller keeps. The reporter may be null.
class GraphTransformer {
 public:
  GraphTransformer(Model* graph, TransformationReporter* reporter)
      : graph_(graph), reporter_(reporter) {}

  // To every node that is there now.
  // False if the graph may be broken; then nobody should use it any more.
  [[nodiscard]] bool Apply(const std::string& name,
                           NodeTransformation* transformation);

  // To every chain that starts behind an input of the graph, until nothing
  // changes.
  [[nodiscard]] bool Apply(const std::string& name,
                           SequenceTransformation* transformation);

 private:
  // Follows the nodes from `start` to the next branch, change or end.
  bool Search(const std::string& name, SequenceTransformation* transformation,
              Node* start);
  // The only node that `node` feeds, if it has no other inputs. Otherwise null,
  // and searches will start at what comes next.
  Node* NextInChain(const Node& node);
  void Visit(const Node& node);
  void VisitAgain(const Node& node);
  void VisitFirstNodes();
  void Report(const std::string& name, const std::string& nodes,
              const TransformResult& result);

  Model* const graph_;
  TransformationReporter* const reporter_;
  std::deque<NodeId> to_visit_;
  std::unordered_set<NodeId> seen_;  // Were or are among those to visit.
};

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_GRAPH_TRANSFORMER_H_
