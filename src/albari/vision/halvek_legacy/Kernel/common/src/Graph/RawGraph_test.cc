/*
 * Checks looking up, joining, cutting and storing plain graphs. Most lookups and cuts use a path
 * of four nodes in which two share the id 5, so that ids and indices cannot be mixed up unnoticed.
 * The last tests read handwritten text, first a valid one without node headers, then broken ones
 * that have to raise a certain error.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RawGraph.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Ids 5, 3, 5, 8; a path along the nodes.
egp_RawGraph makePath() {
  egp_RawGraph path;
  path.rawTag = "a path";
  for (const int32 id : {5, 3, 5, 8}) path.addNode().id = id;
  for (int32 i = 0; i < 3; ++i) path.connect(i, i + 1);
  path.node(1).setGroups(kEyes);
  return path;
}

TEST(RawGraphTest, FindsNodes) {
  const egp_RawGraph path = makePath();
  EXPECT_EQ(path.nodeIndex(5), 0);
  EXPECT_EQ(path.nodeIndex(4), -1);
  EXPECT_THAT(path.nodeIds(kEyes), ElementsAre(3));
  EXPECT_THAT(path.nodeIds(), ElementsAre(5, 3, 5, 8));
  EXPECT_THAT(path.nodeIndices(kEyes), ElementsAre(1));
  // The second 5 gives 0 again, because an id leads to the first node that has it.
  EXPECT_THAT(path.nodeIndices(path.nodeIds()), ElementsAre(0, 1, 0, 3));
  ebs_IntArr unknown;
  unknown.append(7);
  EXPECT_THAT(path.nodeIndices(unknown), ElementsAre(-1));
}

TEST(RawGraphTest, JoinsTwoNodesOnce) {
  egp_RawGraph path = makePath();
  // Edge 1 joins 1 and 2 already, so asking in the other direction finds it and adds nothing.
  // Joining 3 and 0 is new and becomes edge 3.
  EXPECT_EQ(path.connect(2, 1), 1);
  EXPECT_EQ(path.edgeCount(), 3);
  EXPECT_EQ(path.connect(3, 0), 3);
  // Nodes 1 to 3 become 2 to 4, so edge 0-1 turns into 0-2 and 3-0 into 4-0.
  path.insertNode(1);
  EXPECT_EQ(path.edge(0), (egp_Edge{0, 2}));
  EXPECT_EQ(path.edge(3), (egp_Edge{4, 0}));
  // There are five nodes now; 5 would still append, and 6 is the first index refused.
  EXPECT_THAT(errorOf([&] { path.insertNode(6); }), HasSubstr("out of range"));
}

TEST(RawGraphTest, GivesPartsOfGraphs) {
  const egp_RawGraph path = makePath();
  ebs_IntArr refs, indices;
  // Neither the order nor the repeated 3 shows in the result.
  for (const int32 ref : {3, 2, 3}) refs.append(ref);
  egp_RawGraph part;
  part.subGraph(path, refs, egp_NODE_INDEX, &indices);
  EXPECT_THAT(indices, ElementsAre(2, 3));
  EXPECT_THAT(part.nodeIds(), ElementsAre(5, 8));
  EXPECT_EQ(part.edgeCount(), 1);

  refs.clear();
  // As an id, 5 means nodes 0 and 2. They are joined just by way of node 1, so no edge is left. As
  // an index, 5 is beyond the four nodes and raises.
  refs.append(5);
  part.subGraph(path, refs, egp_NODE_ID, &indices);
  EXPECT_THAT(indices, ElementsAre(0, 2));
  EXPECT_EQ(part.edgeCount(), 0);
  EXPECT_THAT(errorOf([&] { part.subGraph(path, refs, egp_NODE_INDEX); }),
              HasSubstr("no node '5' of '4'"));
}

TEST(RawGraphTest, IsStored) {
  egp_RawGraph path;
  path.rawTag = "two nodes";
  path.addNode().id = 7;
  path.addNode();
  path.connect(1, 0);
  // The edge stays 1, 0 as it was given to connect(). The empty lines come from the nodes, which
  // end their own line before the graph adds another break.
  EXPECT_EQ(written(path),
            "egp_RawGraph 1.00 raw tag = two nodes\n"
            "number of nodes = 2\n"
            "node index 0: egp_RawNode id = 7\n"
            "group bit field = 0X80000000\n\n"
            "node index 1: egp_RawNode id = 0\n"
            "group bit field = 0X80000000\n\n"
            "number of edges = 1\n"
            "edge index 0: connection 1, 0\n");
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    EXPECT_EQ(readFrom<egp_RawGraph>(written(path, ioType), ioType), path);
  }
}

TEST(RawGraphTest, ReadsNodesWithoutHeader) {
  const auto graph = readFrom<egp_RawGraph>(
      "egp_RawGraph 1.00 raw tag =\nnumber of nodes = 1 node index 0: id = 4 "
      "group bit field = no groups number of edges = 0");
  EXPECT_EQ(graph.node(0).id, 4);
  // Reading "no groups" still leaves the node in the group of all nodes, or isIn() would be false
  // even for all bits.
  EXPECT_TRUE(graph.node(0).isIn(egp_ALL_GROUPS));
}

// The text goes on where the count of nodes is due, and error is a part of the message that must
// come.
struct BrokenCase {
  const char* name;
  const char* text;
  const char* error;
};

class BrokenGraphTest : public testing::TestWithParam<BrokenCase> {};

TEST_P(BrokenGraphTest, IsRefused) {
  const std::string text = "egp_RawGraph 1.00 raw tag =\nnumber of nodes = ";
  EXPECT_THAT(errorOf([&] { readFrom<egp_RawGraph>(text + GetParam().text); }),
              HasSubstr(GetParam().error));
}

// The edge cases have a single node, so 0 is the one valid index and both neighbours, 1 and -1,
// are tried. The last two fail at the count, before any node is read.
INSTANTIATE_TEST_SUITE_P(
    RawGraph, BrokenGraphTest,
    testing::Values(
        BrokenCase{"WrongNode", "1 node index 1: id = 1",
                   "wrong node index '1' read; '0' expected"},
        BrokenCase{"EdgeToNowhere",
                   "1 node index 0: id = 1 group bit field = 0X1 number of "
                   "edges = 1 edge index 0: connection 0, 1",
                   "an edge joins node '1' of '1'"},
        BrokenCase{"NegativeEdge",
                   "1 node index 0: id = 1 group bit field = 0X1 number of "
                   "edges = 1 edge index 0: connection -1, 0",
                   "an edge joins node '-1' of '1'"},
        BrokenCase{"TooManyNodes", "2000000000", "no room for 2000000000"},
        BrokenCase{"NegativeCount", "-1", "no room for -1"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace

FACE_NAMESPACE_END
