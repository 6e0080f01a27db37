#ifndef KORVANE_BASE_GRAPH_H_
#define KORVANE_BASE_GRAPH_H_

#include <cstddef>
#include <cstdint>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/check.h"

namespace base {

// A directed graph of the numbers 0, 1, 2 and so on, which Graph below
// translates into objects.
class IndexGraph {
 public:
  size_t size() const { return successors_.size(); }
  const std::vector<std::pair<size_t, size_t>>& edges() const { return edges_; }

  void AddNode();
  void AddEdge(size_t source, size_t dest);

  // As the functions of Graph.
  std::vector<size_t> TopologicalOrder() const;
  std::vector<std::vector<size_t>> StronglyConnectedComponents() const;
  void ComputeDistances();
  int32_t Distance(size_t from, size_t to) const;
  std::vector<size_t> LongestPath(size_t from, size_t to) const;

 private:
  int32_t& DistanceCell(size_t from, size_t to);

  // By node, in the order of the edges.
  std::vector<std::vector<size_t>> successors_;
  std::vector<std::vector<size_t>> predecessors_;
  std::vector<std::pair<size_t, size_t>> edges_;

  std::vector<int32_t> distances_;  // A row for each node that paths start at.
  size_t num_measured_nodes_ = 0;
};

// A directed graph of objects that it does not own, such as the stages of a
// pipeline. T is a pointer.
//
//   Graph<Stage*> graph(stages);
//   for (const Link& link : links) graph.AddEdge(link.from, link.to);
//   if (!graph.HasCycle()) Run(graph.TopologicalOrder());
//
// All results follow the order in which nodes and edges were added, never that
// of addresses. Edges may repeat.
template <typename T>
class Graph {
 public:
  Graph() = default;
  template <typename Nodes>
  explicit Graph(const Nodes& nodes) {
    for (const T& node : nodes) AddNode(node);
  }

  const std::vector<T>& nodes() const { return nodes_; }

  void AddNode(T node) {
    CHECK(index_.emplace(node, nodes_.size()).second) << "Duplicate node: ";
    nodes_.push_back(node);
    graph_.AddNode();
  }
  void AddEdge(T source, T dest) {
    CHECK(index_.count(source) > 0)
        << "Source doesn't exist in graph: " << source;
    CHECK(index_.count(dest) > 0) << "Dest doesn't exist in graph";
    graph_.AddEdge(IndexOf(source), IndexOf(dest));
  }

  // Every node behind all of its predecessors. The graph must have no cycle,
  // not even an edge from a node to itself.
  std::vector<T> TopologicalOrder() const {
    return ToNodes(graph_.TopologicalOrder());
  }

  // The groups of two and more nodes that can all reach each other.
  std::vector<std::vector<T>> StronglyConnectedComponents() const {
    std::vector<std::vector<T>> components;
    for (const auto& component : graph_.StronglyConnectedComponents()) {
      components.push_back(ToNodes(component));
    }
    return components;
  }
  // Does not count edges from a node to itself.
  bool HasCycle() const {
    return !graph_.StronglyConnectedComponents().empty();
  }

  // Measures the graph as it is now, for the functions below. It must have no
  // cycle, as above.
  void ComputeDistances() { graph_.ComputeDistances(); }
  // The edges on the longest path; -1 if there is none.
  int32_t Distance(T from, T to) const {
    return graph_.Distance(IndexOf(from), IndexOf(to));
  }
  // With both ends. Empty if there is none.
  std::vector<T> LongestPath(T from, T to) const {
    return ToNodes(graph_.LongestPath(IndexOf(from), IndexOf(to)));
  }

  // For nodes that have a name().
  std::string ToString() const {
    std::string text = "Graph: \n";
    for (const T& node : nodes_) {
      text.append("  node: ").append(node->name()).append("\n");
    }
    for (const auto& [source, dest] : graph_.edges()) {
      text.append("  edge: ").append(nodes_[source]->name());
      text.append(" -> ").append(nodes_[dest]->name()).append("\n");
    }
    return text;
  }

 private:
  size_t IndexOf(T node) const {
    const auto found = index_.find(node);
    CHECK(found != index_.end()) << node;
    return found->second;
  }
  std::vector<T> ToNodes(const std::vector<size_t>& indices) const {
    std::vector<T> nodes;
    for (const size_t index : indices) nodes.push_back(nodes_[index]);
    return nodes;
  }

  std::vector<T> nodes_;
  std::unordered_map<T, size_t> index_;  // Into nodes_.
  IndexGraph graph_;
};

}  // namespace base

#endif  // KORVANE_BASE_GRAPH_H_
