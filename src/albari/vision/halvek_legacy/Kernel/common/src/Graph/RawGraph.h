#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RAWGRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RAWGRAPH_H_

#include <memory>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Graph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Node.h"

FACE_NAMESPACE_BEGIN

// Joins two nodes, which it knows by their places in the graph.
struct egp_Edge {
  bool operator==(const egp_Edge& edgeA) const {
    return index1 == edgeA.index1 && index2 == edgeA.index2;
  }
  bool operator!=(const egp_Edge& edgeA) const { return !(*this == edgeA); }
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  int32 index1 = 0;
  int32 index2 = 0;
};

// What the numbers mean that choose nodes.
enum egp_NodeRefType { egp_NODE_INDEX = 1, egp_NODE_ID = 2 };

// A graph whose nodes have an id and groups:
//
//   egp_RawNode& nose = graph.addNode();
//   nose.id = 7;
//   graph.connect(graph.nodeIndex(7), graph.nodeIndex(8));
//
// Indices given to node(), edge() and connect() have to exist.
class egp_RawGraph : public egp_Graph {
 public:
  FACE_CLASS_ID(egp_RawGraph)

  egp_RawGraph() = default;
  egp_RawGraph(const egp_RawGraph& graphA) : egp_RawGraph() { *this = graphA; }

  // Keeps the nodes, and what they hold beside id and groups, if the graph is
  // already the same.
  egp_RawGraph& operator=(const egp_RawGraph& graphA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  const ebs_ClassId& nodeClassId() const override {
    return egp_RawNode::staticClassId();
  }
  int32 nodeCount() const override { return static_cast<int32>(nodesE.size()); }
  int32 edgeCount() const override { return static_cast<int32>(edgesE.size()); }
  egp_RawNode& node(int32 indexA) { return *nodesE[indexA]; }
  const egp_RawNode& node(int32 indexA) const { return *nodesE[indexA]; }
  const egp_Edge& edge(int32 indexA) const { return edgesE[indexA]; }

  // Becomes a graph of so many new nodes without edges. Keeps the tag.
  void init(int32 nodeCountA);
  // In front of the node at that index. Edges go on joining the same nodes.
  virtual egp_RawNode& insertNode(int32 indexA);
  egp_RawNode& addNode() { return insertNode(nodeCount()); }
  // The index of the edge between two nodes, which is new if there was none in
  // either direction.
  int32 connect(int32 index1A, int32 index2A);

  // The first node with that id, or -1.
  int32 nodeIndex(int32 idA) const;
  ebs_IntArr nodeIds(ebs_BitField groupsA = egp_ALL_GROUPS) const;
  ebs_IntArr nodeIndices(ebs_BitField groupsA) const;
  // For each id the first node that has it, or -1.
  ebs_IntArr nodeIndices(const ebs_IntArr& idsA) const;

  // Becomes the part of a graph that these nodes span, in the order that they
  // have there. Tells their indices there, if asked to.
  void subGraph(const egp_RawGraph& graphA, const ebs_IntArr& refArrA,
                egp_NodeRefType nodeRefA, ebs_IntArr* indicesA = nullptr);

  // Whether both have as many nodes, joined by the same edges.
  bool hasTopologyOf(const egp_RawGraph& graphA) const;

  ebs_String rawTag;

 protected:
  // Compares tag, nodes and edges, but nothing that derived classes add.
  bool equalsRaw(const egp_RawGraph& graphA) const;

  // Nodes and edges. Text numbers them; beforeNodeA stands before each node.
  void writeElements(esm_OutStream& outA, const char* beforeNodeA = "") const;
  void readElements(esm_InStream& inA);
  // Raises unless it joins two nodes of the graph.
  egp_Edge readEdge(esm_InStream& inA) const;

 private:
  std::unique_ptr<egp_RawNode> newNode() const;

  std::vector<std::unique_ptr<egp_RawNode>> nodesE;
  std::vector<egp_Edge> edgesE;
};

// Tags that take the rest of their line.
void egp_writeTag(esm_OutStream& outA, const char* labelA,
                  const ebs_String& tagA);
void egp_readTag(esm_InStream& inA, const char* labelA, ebs_String& tagA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RAWGRAPH_H_
