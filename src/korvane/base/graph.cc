/*
 * Orders the nodes of a directed graph, finds its cycles and measures longest paths. Nodes are
 * indices, and each edge is kept with both its ends, so that the order can count predecessors and
 * follow successors. ComputeDistances() builds on the topological order and fills a table that
 * Distance() and LongestPath() read. It must therefore run after the nodes and edges are added,
 * and only on a graph without cycles.
 */
#include "korvane/base/graph.h"

#include <algorithm>
#include <deque>

namespace base {
namespace {

// Tarjan's method.
class ComponentSearch {
 public:
  explicit ComponentSearch(const std::vector<std::vector<size_t>>& successors)
      : successors_(successors), visits_(successors.size()) {}

  std::vector<std::vector<size_t>> Run() {
    for (size_t node = 0; node < visits_.size(); ++node) {
      if (visits_[node].order < 0) Visit(node);
    }
    return std::move(components_);
  }

 private:
  struct NodeVisit {
    int32_t order = -1;             // When the node was found.
    int32_t lowest_reachable = -1;  // The earliest such node on the stack.
    bool on_stack = false;
  };

  // Numbers the node, then lets each successor lower the earliest node it can reach. With edges 0
  // to 1 and 1 to 0, node 1 reaches order 0 and stays on the stack; back in node 0 both are popped
  // as {1, 0}.
  void Visit(size_t node) {
    // The reference survives the recursion because the vector has its full size from the start.
    NodeVisit& visit = visits_[node];
    visit = {num_visits_, num_visits_, true};
    ++num_visits_;
    stack_.push_back(node);
    for (const size_t next : successors_[node]) {
      const NodeVisit& other = visits_[next];
      if (other.order < 0) {
        Visit(next);
        visit.lowest_reachable =
            std::min(visit.lowest_reachable, other.lowest_reachable);
      } else if (other.on_stack) {
        visit.lowest_reachable = std::min(visit.lowest_reachable, other.order);
      }
    }
    // Nothing earlier can be reached, so this node and all above it on the stack form a component.
    if (visit.lowest_reachable == visit.order) PopComponent(node);
  }

  void PopComponent(size_t first) {
    std::vector<size_t> component;
    do {
      component.push_back(stack_.back());
      visits_[stack_.back()].on_stack = false;
      stack_.pop_back();
    } while (component.back() != first);
    // Single nodes are left out, even those with an edge to themselves.
    if (component.size() > 1) components_.push_back(std::move(component));
  }

  // Not a copy: the lists must outlive the search.
  const std::vector<std::vector<size_t>>& successors_;
  std::vector<NodeVisit> visits_;
  int32_t num_visits_ = 0;
  std::vector<size_t> stack_;
  std::vector<std::vector<size_t>> components_;
};

}  // namespace

void IndexGraph::AddNode() {
  successors_.emplace_back();
  predecessors_.emplace_back();
}

void IndexGraph::AddEdge(size_t source, size_t dest) {
  successors_[source].push_back(dest);
  predecessors_[dest].push_back(source);
  edges_.emplace_back(source, dest);
}

// Starts with the nodes that have no predecessors and emits others once their last predecessor is
// out. Parallel edges do no harm, as they are counted and taken off once each.
std::vector<size_t> IndexGraph::TopologicalOrder() const {
  std::vector<size_t> order;
  std::vector<size_t> num_missing(size());  // Predecessors, by node.
  std::vector<bool> is_done(size());
  std::deque<size_t> candidates;
  const auto emit = [&](size_t node) {
    order.push_back(node);
    is_done[node] = true;
    for (const size_t next : successors_[node]) {
      --num_missing[next];
      // A node is queued once per incoming edge, perhaps too early. The loop below skips it until
      // nothing is missing, and again once it is done.
      candidates.push_back(next);
    }
  };
  for (size_t node = 0; node < size(); ++node) {
    num_missing[node] = predecessors_[node].size();
  }
  for (size_t node = 0; node < size(); ++node) {
    if (predecessors_[node].empty()) emit(node);
  }
  for (; !candidates.empty(); candidates.pop_front()) {
    const size_t node = candidates.front();
    if (!is_done[node] && num_missing[node] == 0) emit(node);
  }
  // Nodes on a cycle, and those behind it, wait for each other and are never emitted.
  CHECK_EQ(order.size(), size()) << "The graph has a cycle";
  return order;
}

std::vector<std::vector<size_t>> IndexGraph::StronglyConnectedComponents()
    const {
  return ComponentSearch(successors_).Run();
}

int32_t& IndexGraph::DistanceCell(size_t from, size_t to) {
  return distances_[from * num_measured_nodes_ + to];
}

void IndexGraph::ComputeDistances() {
  num_measured_nodes_ = size();
  // -1 stands for no path.
  distances_.assign(size() * size(), -1);
  const std::vector<size_t> order = TopologicalOrder();
  for (size_t i = 0; i < order.size(); ++i) {
    const size_t node = order[i];
    DistanceCell(node, node) = 0;
    for (const size_t next : successors_[node]) {
      // Paths that end here go on.
      for (size_t j = 0; j <= i; ++j) {
        const int32_t distance = DistanceCell(order[j], node);
        if (distance < 0) continue;
        int32_t& longer = DistanceCell(order[j], next);
        longer = std::max(longer, distance + 1);
      }
    }
  }
}

int32_t IndexGraph::Distance(size_t from, size_t to) const {
  // Catches nodes added since the table was made, but not edges.
  CHECK(from < num_measured_nodes_ && to < num_measured_nodes_)
      << "ComputeDistances() did not see all nodes";
  return distances_[from * num_measured_nodes_ + to];
}

std::vector<size_t> IndexGraph::LongestPath(size_t from, size_t to) const {
  std::vector<size_t> path;
  if (Distance(from, to) < 0) return path;
  path.push_back(from);
  // Each step takes the successor with the longest way left, the first one if several are equal.
  // Successors that do not lead to the target have -1 and lose to those that do.
  while (path.back() != to) {
    const std::vector<size_t>& next = successors_[path.back()];
    path.push_back(*std::max_element(next.begin(), next.end(),
                                     [this, to](size_t a, size_t b) {
                                       return Distance(a, to) < Distance(b, to);
                                     }));
  }
  return path;
}

}  // namespace base
