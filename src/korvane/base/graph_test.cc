/*
 * Tests Graph through a fixture with four stages, a to d. Make() builds a graph of all four from
 * two-letter edge names, and Names() turns a list of nodes back into a string, so that whole
 * orders and paths compare as text. The graphs hold pointers to the fixture's stages. Distances
 * are read only after ComputeDistances(), except where a test wants the crash.
 */
#include "korvane/base/graph.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace base {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Stage {
  const std::string& name() const { return text; }
  std::string text;
};

// Links named nodes: {"ab", "bc"} is a -> b -> c.
class GraphTest : public testing::Test {
 protected:
  // Adds all four nodes whatever the edges say, so nodes without an edge still appear in the
  // results.
  Graph<Stage*> Make(const std::vector<std::string>& edges) {
    Graph<Stage*> graph(std::vector<Stage*>{&a_, &b_, &c_, &d_});
    for (const std::string& edge : edges) {
      graph.AddEdge(Find(edge[0]), Find(edge[1]));
    }
    return graph;
  }
  // Only 'a' to 'd' are valid; other letters would index outside the array.
  Stage* Find(char name) { return nodes_[name - 'a']; }

  static std::string Names(const std::vector<Stage*>& nodes) {
    std::string names;
    for (const Stage* node : nodes) names += node->name();
    return names;
  }

  Stage a_{"a"}, b_{"b"}, c_{"c"}, d_{"d"};
  Stage* const nodes_[4] = {&a_, &b_, &c_, &d_};
};

TEST_F(GraphTest, OrdersNodesBehindTheirPredecessors) {
  EXPECT_EQ(Names(Make({"ab", "ac", "bd", "cd"}).TopologicalOrder()), "abcd");
  EXPECT_EQ(Names(Make({"dc", "cb", "ba"}).TopologicalOrder()), "dcba");
  // Both roots come first, so b is ready when a's successors are looked at.
  EXPECT_EQ(Names(Make({"ab", "ac", "db"}).TopologicalOrder()), "adbc");
  // The repeated edge does not list b twice. It comes last because a, c and d have no
  // predecessors.
  EXPECT_EQ(Names(Make({"ab", "ab"}).TopologicalOrder()), "acdb");
}

TEST_F(GraphTest, FindsGroupsThatReachEachOther) {
  const Graph<Stage*> graph = Make({"ab", "ba", "bc", "cd", "dc"});
  EXPECT_TRUE(graph.HasCycle());
  std::vector<std::string> components;
  for (const auto& component : graph.StronglyConnectedComponents()) {
    components.push_back(Names(component));
  }
  // The group that the other one leads to comes first: b -> c connects them.
  EXPECT_THAT(components, ElementsAre("dc", "ba"));
  EXPECT_FALSE(Make({"ab", "bc", "ac"}).HasCycle());
  // An edge from a node to itself is no cycle here, yet ComputeDistances() refuses it below.
  EXPECT_FALSE(Make({"aa"}).HasCycle());
}

TEST_F(GraphTest, MeasuresLongestPaths) {
  // The direct edge a -> c is added first, so a search that stopped at the first path would answer
  // 1, not 2.
  Graph<Stage*> graph = Make({"ac", "ab", "bc"});
  graph.ComputeDistances();
  EXPECT_EQ(graph.Distance(&a_, &c_), 2);
  EXPECT_EQ(Names(graph.LongestPath(&a_, &c_)), "abc");
  EXPECT_EQ(graph.Distance(&a_, &a_), 0);
  EXPECT_EQ(Names(graph.LongestPath(&a_, &a_)), "a");
  EXPECT_EQ(graph.Distance(&c_, &a_), -1);
  EXPECT_THAT(graph.LongestPath(&a_, &d_), IsEmpty());

  Graph<Stage*> diamond = Make({"ab", "ac", "bd", "cd"});
  diamond.ComputeDistances();
  // Both paths have two edges; the one through b wins the tie.
  EXPECT_EQ(Names(diamond.LongestPath(&a_, &d_)), "abd");
}

TEST_F(GraphTest, ListsNodesAndEdges) {
  Graph<Stage*> graph(std::vector<Stage*>{&b_, &a_});
  graph.AddEdge(&b_, &a_);
  EXPECT_EQ(graph.ToString(),
            "Graph: \n  node: b\n  node: a\n  edge: b -> a\n");
}

TEST_F(GraphTest, EmptyGraphHasNothing) {
  Graph<Stage*> graph;
  EXPECT_THAT(graph.TopologicalOrder(), IsEmpty());
  EXPECT_FALSE(graph.HasCycle());
  // Nothing to compare: it only has to return.
  graph.ComputeDistances();
}

using GraphDeathTest = GraphTest;

TEST_F(GraphDeathTest, RefusesCyclesAndStrangers) {
  EXPECT_DEATH(Make({"ab", "ba"}).TopologicalOrder(), "cycle");
  EXPECT_DEATH(Make({"aa"}).ComputeDistances(), "cycle");
  Graph<Stage*> graph;
  graph.AddNode(&a_);
  EXPECT_DEATH(graph.AddNode(&a_), "Duplicate node: ");
  EXPECT_DEATH(graph.AddEdge(&b_, &a_), "Source doesn't exist in graph: ");
  EXPECT_DEATH(graph.AddEdge(&a_, &b_), "Dest doesn't exist in graph");
  // a_ is in the graph, so the lookup succeeds and the missing ComputeDistances() is what ends the
  // program.
  EXPECT_DEATH(graph.Distance(&a_, &a_), "did not see all nodes");
}

}  // namespace
}  // namespace base
