/*
 * Checks that vop_InsertNodesGraphOp puts nodes at weighted sums of other nodes' positions, in
 * place or into a second graph, and names a node it lacks.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/InsertNodesGraphOp.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Node 100 between the eyes, and 3, which may exist, twice as far down.
constexpr char kOp[] = R"(vop_InsertNodesGraphOp 1.00
{ node param = ebs_ObjectISet 1.00 {
    3 = ebs_ObjectISet 1.00 interpret { 2 = 2 }
    100 = ebs_ObjectISet 1.00 interpret { 0 = 0.5 1 = 0.5 }
    101 = ebs_ObjectISet 1.00 interpret { 100 = 0.5 3 = "0.5" }
} })";

egp_SpatialGraph face() {
  egp_SpatialGraph graph;
  graph.addNode(0, {10, 20, 0});
  graph.addNode(1, {30, 20, 4});
  graph.addNode(2, {10, 30, 0});
  return graph;
}

TEST(InsertNodesGraphOpTest, PlacesNodesByOthers) {
  // Reading, writing and reading again covers the written form as well.
  const auto op = readFrom<vop_InsertNodesGraphOp>(
      written(readFrom<vop_InsertNodesGraphOp>(kOp)));
  egp_SpatialGraph graph = face();
  // Starts at the origin to show that an existing node is moved and keeps its index, while 100 and
  // 101 are appended.
  graph.addNode(3, {0, 0, 0});
  op.process(graph);
  ASSERT_EQ(graph.nodeCount(), 6);
  EXPECT_EQ(graph.position(3), ets_Float3DVec(20, 60, 0));
  EXPECT_EQ(graph.node(4).id, 100);
  EXPECT_EQ(graph.position(4), ets_Float3DVec(20, 20, 2));
  // Built on the new places of 100 and 3: 0.5 * (20, 20, 2) + 0.5 * (20, 60, 0).
  EXPECT_EQ(graph.position(5), ets_Float3DVec(20, 40, 1));

  egp_SpatialGraph out;
  // This face has no node 3, so all three are added to its three.
  op.process(face(), out);
  EXPECT_EQ(out.nodeCount(), 6);
}

TEST(InsertNodesGraphOpTest, NeedsTheNodesItNames) {
  const auto op = readFrom<vop_InsertNodesGraphOp>(kOp);
  egp_SpatialGraph graph;
  EXPECT_THAT(errorOf([&] { op.process(graph); }),
              HasSubstr("the graph has no node 2"));
}

}  // namespace

FACE_NAMESPACE_END
