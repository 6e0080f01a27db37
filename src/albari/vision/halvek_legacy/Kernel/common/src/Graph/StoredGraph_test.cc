// Spatial graphs in files, whole and broken.
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/ObjGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

// Differs on purpose from what write() gives: no blank after the headings, groups without their
// highest bit, and the same edge twice, once each way. Reading has to take all of this.
constexpr char kDemo[] =
    "egp_SpatialGraph 1.01\n"
    "raw tag = \"\" spatial tag = \"demo\"\n"
    "principal mat = ets_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), ( 0, 0, 1 ) )\n"
    "nodes:\n"
    "  id =    7 bf = 0X1 pos = ( 1, 2, 3 )\n"
    "  id =    9 bf = 0X0 pos = ( 4, 6, 0 )\n"
    "end_of_nodes\n"
    "edges:\n"
    "  connection 0, 1\n"
    "  connection 1, 0\n"
    "end_of_edges\n";

TEST(StoredGraphTest, HoldsAFace) {
  ebs_ObjectRef ref;
  readFrom(kDemo, ref);
  const egp_SpatialGraph graph = ref.object<egp_SpatialGraph>();
  // Each node gets the highest bit when it is read, even one whose groups are given as 0X0.
  EXPECT_EQ(graph.node(0).groups.bits, 0x80000001);
  EXPECT_EQ(graph.node(1).groups.bits, 0x80000000);
  EXPECT_EQ(graph.edgeCount(), 1);
  EXPECT_EQ(graph.boundingBox(), ets_FloatRect(1, 2, 4, 6));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // The reference is not told which class to expect; it has to find that in the data, in both
    // forms.
    readFrom(written(graph, ioType), ref, ioType);
    EXPECT_EQ(*ref.object(), readFrom<egp_SpatialGraph>(kDemo));
  }
}

TEST(StoredGraphTest, IsWrittenToTheBlank) {
  // The text comes back in its settled form, with the highest group bit set and the second edge
  // gone. Ids are padded to four places, hence the row of blanks before the 7.
  EXPECT_EQ(written(readFrom<egp_SpatialGraph>(kDemo)),
            "egp_SpatialGraph 1.01\n"
            "raw tag = \"\" spatial tag = \"demo\"\n"
            "principal mat = ets_Float3DMat ( ( 1, 0, 0 ), ( 0, 1, 0 ), "
            "( 0, 0, 1 ) )\n"
            "nodes: \n"
            "  id =    7 bf = 0X80000001 pos = ( 1, 2, 3 )\n"
            "  id =    9 bf = 0X80000000 pos = ( 4, 6, 0 )\n"
            "end_of_nodes\n"
            "edges: \n"
            "  connection 0, 1\n"
            "end_of_edges\n");
  const egp_SpatialGraph empty;
  // Without nodes there is no section for them, and reading has to manage without it.
  EXPECT_THAT(written(empty), testing::Not(testing::HasSubstr("nodes")));
  EXPECT_EQ(readFrom<egp_SpatialGraph>(written(empty)), empty);
}

// Neither a quote nor a line break may end a tag before its end.
TEST(StoredGraphTest, KeepsToItsTags) {
  egp_SpatialGraph spatial;
  egp_ObjGraph withObjects;
  spatial.addNode().id = 7;
  withObjects.addNode().id = 7;
  // Both classes are tested through the same base pointer, as each has its own way of being
  // stored.
  for (egp_SpatialGraph* const graph :
       {&spatial, static_cast<egp_SpatialGraph*>(&withObjects)}) {
    graph->rawTag = "a \"wide\"\nface";
    graph->spatialTag = "\"\n";
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      ebs_ObjectRef ref;
      readFrom(written<ebs_Object>(*graph, ioType), ref, ioType);
      // The node comes after the tags in the data, so it is only found if reading stopped at the
      // right end of each tag. Of the raw tag itself only the start is checked.
      EXPECT_EQ(ref.object<egp_SpatialGraph>().nodeIds().size(), 1);
      EXPECT_EQ(ref.object<egp_SpatialGraph>().node(0).id, 7);
      EXPECT_THAT(ref.object<egp_SpatialGraph>().rawTag.str(),
                  testing::StartsWith("a "));
    }
  }
}

TEST(StoredGraphTest, MayHaveTheFirstVersion) {
  // The old form has tags without quotes, another label for the matrix and counts in place of end
  // marks. Its position has two numbers, so the depth becomes 0.
  const auto graph = readFrom<egp_SpatialGraph>(
      "egp_SpatialGraph 1.00\nraw tag = a b\nspatial tag = c\n"
      "principal matrix = ( ( 2, 0, 0 ), ( 0, 2, 0 ), ( 0, 0, 2 ) )\n"
      "number of nodes = 1\nnode index 0: egp_SpatialNode id = 3\n"
      "group bit field = 0X2\nposition ( 1, 2 )\nnumber of edges = 0\n");
  EXPECT_EQ(graph.rawTag, "a b");
  EXPECT_EQ(graph.spatialTag, "c");
  EXPECT_EQ(graph.position(0), ets_Float3DVec(1, 2, 0));
  EXPECT_EQ(graph.principalMat.m[0][0], 2);
}

// Reads data that may be broken. It raises, or gives a graph that works.
template <typename Graph>
void tryToRead(const std::string& dataA, esm_IOType ioTypeA) {
  Graph graph;
  // An error is fine here. What counts is the state of the graph afterwards, which may be filled
  // only in part.
  errorOf([&] { readFrom(dataA, graph, ioTypeA); });
  // Visits the position of every node, so a node that cannot be used would show up here.
  graph.cluster2D();
  for (int32 i = 0; i < graph.edgeCount(); ++i) {
    for (const int32 index : {graph.edge(i).index1, graph.edge(i).index2}) {
      // Edges are used as indices into the nodes without further checks, so both ends have to be
      // in range.
      ASSERT_TRUE(index >= 0 && index < graph.nodeCount());
    }
  }
}

TEST(StoredGraphTest, SurvivesBrokenData) {
  forDamagedData(makeFace(), &tryToRead<egp_SpatialGraph>);
  egp_ObjGraph objGraph;
  // The cast picks the assignment from any object, by which a graph of another class takes what
  // both have in common.
  static_cast<ebs_Object&>(objGraph) = makeFace();
  forDamagedData(objGraph, &tryToRead<egp_ObjGraph>);
}

TEST(GraphPtrTest, HoldsAnyGraphOrNone) {
  egp_GraphPtr ptr;
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    // Set again for each form, so that reading "none" has a graph to clear. Both texts are made
    // before that, since the pointer is empty afterwards.
    ptr = makeFace().clone();
    const std::string data = written(ptr, ioType);
    const std::string none = written(egp_GraphPtr(), ioType);
    readFrom(none, ptr, ioType);
    EXPECT_FALSE(ptr);
    readFrom(data, ptr, ioType);
    EXPECT_EQ(*ptr, makeFace());
  }
  // A node can be cloned like a graph, but the pointer has to refuse it by its class at run time.
  EXPECT_THAT(errorOf([&] { ptr = egp_SpatialNode().clone(); }),
              testing::HasSubstr("cannot convert 'egp_SpatialNode&' into "
                                 "'egp_Graph&'"));
}

}  // namespace

FACE_NAMESPACE_END
