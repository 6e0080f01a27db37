/*
 * Keeps the nodes and edges of a graph, and copies, compares, stores and cuts them. Nodes are
 * owned through pointers and made by newNode() from the virtual nodeClassId(), so derived graphs
 * get their own kind of node from the same code. Edges name nodes by index, which is why
 * insertNode() and subGraph() renumber them and readEdge() checks them. Code here that assigns or
 * compares nodes calls the egp_RawNode operators by name, which leaves aside what derived nodes
 * add.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RawGraph.h"

#include <algorithm>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

// In binary form, without a header.
constexpr int64 kNodeSize = 8;
constexpr int64 kEdgeSize = 8;

// Text numbers its elements, and the numbers have to run 0, 1, 2 and so on without a gap. Binary
// data holds no such numbers, so nothing is read there.
void expectIndex(esm_InStream& inA, const ebs_ClassId& classIdA,
                 const char* elementA, int32 indexA) {
  if (!inA.isText()) return;
  inA.expect(elementA);
  inA.expect("index");
  int32 index;
  inA >> index;
  inA.expect(":");
  if (index == indexA) return;
  throw ert_Error(
      "%s::read( esm_InStream& inA ): wrong %s index '%i' read; '%i' expected",
      classIdA.name, elementA, index, indexA);
}

}  // namespace

esm_OutStream& egp_Edge::write(esm_OutStream& outA) const {
  if (!outA.isText()) return outA << index1 << index2;
  return outA << "connection " << index1 << ", " << index2;
}

esm_InStream& egp_Edge::read(esm_InStream& inA) {
  ebs_readField(inA, "connection ", index1);
  return ebs_readField(inA, ",", index2);
}

// The end of the line ends the tag, in binary form too. A line break within it would cut it short
// on reading and leave the rest to be taken for the next field, so a copy with spaces instead is
// written.
void egp_writeTag(esm_OutStream& outA, const char* labelA,
                  const ebs_String& tagA) {
  if (outA.isText()) outA << labelA << " ";
  ebs_String(tagA).replace("\n", " ").writeRaw(outA) << "\n";
}

void egp_readTag(esm_InStream& inA, const char* labelA, ebs_String& tagA) {
  if (inA.isText()) {
    inA.expect(labelA);
    // Drops the space that egp_writeTag() puts behind the label. Spaces at the start of a tag are
    // therefore lost in text but kept in binary form.
    inA.skipSpaces();
  }
  tagA.readLine(inA);
}

egp_RawGraph& egp_RawGraph::operator=(const egp_RawGraph& graphA) {
  if (this == &graphA) return *this;
  egp_Graph::operator=(graphA);
  // Going on would replace the nodes by new ones and lose what derived nodes hold, so an equal
  // graph is left as it is.
  if (equalsRaw(graphA)) return *this;
  rawTag = graphA.rawTag;
  init(graphA.nodeCount());
  // Has to follow init(), which clears the edges.
  edgesE = graphA.edgesE;
  for (int32 i = 0; i < nodeCount(); ++i) {
    node(i).egp_RawNode::operator=(graphA.node(i));
  }
  return *this;
}

ebs_Object& egp_RawGraph::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<egp_RawGraph>(objectA);
}

bool egp_RawGraph::operator==(const ebs_Object& objectA) const {
  const auto* const graph = ebs_cast<egp_RawGraph>(objectA);
  return graph != nullptr && equalsRaw(*graph);
}

// The topology is checked before the nodes because std::equal reads as many nodes from the other
// graph as this one has. Naming egp_RawNode::operator== avoids the virtual call, which would
// compare positions or objects too.
bool egp_RawGraph::equalsRaw(const egp_RawGraph& graphA) const {
  return rawTag == graphA.rawTag && hasTopologyOf(graphA) &&
         std::equal(nodesE.begin(), nodesE.end(), graphA.nodesE.begin(),
                    [](const auto& a, const auto& b) {
                      return a->egp_RawNode::operator==(*b);
                    });
}

// Order and direction of the edges count: 0-1 and 1-0 differ here, though connect() takes them for
// the same edge.
bool egp_RawGraph::hasTopologyOf(const egp_RawGraph& graphA) const {
  return nodeCount() == graphA.nodeCount() && edgesE == graphA.edgesE;
}

esm_OutStream& egp_RawGraph::write(esm_OutStream& outA) const {
  ebs_Object::write(outA) << ebs_version100();
  egp_writeTag(outA, "raw tag =", rawTag);
  writeElements(outA);
  return outA;
}

esm_InStream& egp_RawGraph::read(esm_InStream& inA) {
  ebs_Version version;
  ebs_Object::read(inA) >> version;
  ebs_version100().checkNewer(version, egp_RawGraph::staticClassId());
  egp_readTag(inA, "raw tag =", rawTag);
  readElements(inA);
  return inA;
}

// Binary form is the node count, the nodes, the edge count and the edges, with no labels between
// them. Nodes write themselves through their virtual write(), so derived ones add their own
// fields.
void egp_RawGraph::writeElements(esm_OutStream& outA,
                                 const char* beforeNodeA) const {
  const bool isText = outA.isText();
  const char* const end = isText ? "\n" : "";
  if (isText) outA << "number of nodes = ";
  outA << nodeCount() << end;
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (isText) outA << beforeNodeA << "node index " << i << ": ";
    outA << node(i) << end;
  }
  if (isText) outA << "number of edges = ";
  outA << edgeCount() << end;
  for (int32 i = 0; i < edgeCount(); ++i) {
    if (isText) outA << "edge index " << i << ": ";
    outA << edge(i) << end;
  }
}

void egp_RawGraph::readElements(esm_InStream& inA) {
  // If reading the count fails, the graph is left empty rather than with its old nodes.
  init(0);
  if (inA.isText()) inA.expect("number of nodes =");
  // The nodes are made before any is read, so a wild count has to be refused first. readCount()
  // gets the bytes that a node takes at least; a count of 2000000000 in a short text raises an
  // error.
  init(inA.readCount(kNodeSize));
  for (int32 i = 0; i < nodeCount(); ++i) {
    expectIndex(inA, classId(), "node", i);
    inA >> node(i);
  }
  if (inA.isText()) inA.expect("number of edges =");
  const int32 edges = inA.readCount(kEdgeSize);
  for (int32 i = 0; i < edges; ++i) {
    expectIndex(inA, classId(), "edge", i);
    // The nodes are there already, so readEdge() can check against their number. Edges are
    // appended without connect(), which keeps their stored indices even if two join the same
    // nodes.
    edgesE.push_back(readEdge(inA));
  }
}

egp_Edge egp_RawGraph::readEdge(esm_InStream& inA) const {
  egp_Edge edge;
  inA >> edge;
  // Later code, such as subGraph(), uses these indices without a check. In a graph of one node, 0
  // passes while 1 and -1 raise.
  for (const int32 index : {edge.index1, edge.index2}) {
    if (index >= 0 && index < nodeCount()) continue;
    inA.raiseParseError(
        "%s::read( esm_InStream& inA ): an edge joins node '%i' of '%i'",
        classId().name, index, nodeCount());
  }
  return edge;
}

void egp_RawGraph::free() {
  rawTag.clear();
  init(0);
}

// The class is checked before create() because the static_cast below could not notice a wrong one.
// The caller owns the node. In a base constructor the virtual nodeClassId() would give the class
// of the base, so derived graphs have to fill themselves in their own constructors.
std::unique_ptr<egp_RawNode> egp_RawGraph::newNode() const {
  const ebs_ClassId& cid = nodeClassId();
  if (!cid.isDerivedFrom(egp_RawNode::staticClassId())) {
    throw ert_Error(
        "egp_NodePtr::create( const ebs_ClassId& classIdA ): request to create "
        "a class '%s' that is not derived from egp_RawNode",
        cid.name);
  }
  return std::unique_ptr<egp_RawNode>(static_cast<egp_RawNode*>(cid.create()));
}

void egp_RawGraph::init(int32 nodeCountA) {
  edgesE.clear();
  nodesE.clear();
  for (int32 i = 0; i < nodeCountA; ++i) nodesE.push_back(newNode());
}

// An index equal to nodeCount() appends and changes no edge. Otherwise indices from indexA on move
// up by one: inserting at 1 turns edge 0-1 into 0-2. References to other nodes stay valid, as the
// vector moves just the pointers.
egp_RawNode& egp_RawGraph::insertNode(int32 indexA) {
  if (indexA < 0 || indexA > nodeCount()) {
    throw ert_RangeError(
        "egp_RawGraph::insertNode( int32 indexA ): indexA '%i' is out of range "
        "[0, %i]",
        indexA, nodeCount());
  }
  for (egp_Edge& edge : edgesE) {
    if (edge.index1 >= indexA) ++edge.index1;
    if (edge.index2 >= indexA) ++edge.index2;
  }
  return **nodesE.insert(nodesE.begin() + indexA, newNode());
}

int32 egp_RawGraph::connect(int32 index1A, int32 index2A) {
  const egp_Edge wanted{index1A, index2A};
  const egp_Edge reversed{index2A, index1A};
  const auto found = std::find_if(
      edgesE.begin(), edgesE.end(),
      [&](const egp_Edge& edge) { return edge == wanted || edge == reversed; });
  // Taken before push_back(), which may invalidate the iterator. If nothing was found it is the
  // old edge count, just where the new edge goes. An edge that was found keeps its direction.
  const auto index = static_cast<int32>(found - edgesE.begin());
  if (found == edgesE.end()) edgesE.push_back(wanted);
  return index;
}

int32 egp_RawGraph::nodeIndex(int32 idA) const {
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (node(i).id == idA) return i;
  }
  return -1;
}

ebs_IntArr egp_RawGraph::nodeIds(ebs_BitField groupsA) const {
  ebs_IntArr ids;
  for (const auto& node : nodesE) {
    if (node->isIn(groupsA)) ids.append(node->id);
  }
  return ids;
}

ebs_IntArr egp_RawGraph::nodeIndices(ebs_BitField groupsA) const {
  ebs_IntArr indices;
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (node(i).isIn(groupsA)) indices.append(i);
  }
  return indices;
}

// Sorting by id, then index, lets a binary search find the lowest index of an id. Ids 5, 3, 5, 8
// become (3,1), (5,0), (5,2), (8,3): looking for 5 stops at (5,0) and gives 0, while 7 stops at
// (8,3), whose id differs, and gives -1.
ebs_IntArr egp_RawGraph::nodeIndices(const ebs_IntArr& idsA) const {
  std::vector<std::pair<int32, int32>> known;  // Id and index.
  for (int32 i = 0; i < nodeCount(); ++i) known.emplace_back(node(i).id, i);
  std::sort(known.begin(), known.end());
  ebs_IntArr indices;
  for (const int32 id : idsA) {
    const auto found =
        std::lower_bound(known.begin(), known.end(), std::make_pair(id, 0));
    const bool exists = found != known.end() && found->first == id;
    indices.append(exists ? found->second : -1);
  }
  return indices;
}

// Everything needed is gathered in local copies before init() drops the old nodes, so graphA may
// be this graph itself. The new nodes take over id and groups alone, and rawTag stays as it was.
void egp_RawGraph::subGraph(const egp_RawGraph& graphA,
                            const ebs_IntArr& refArrA, egp_NodeRefType nodeRefA,
                            ebs_IntArr* indicesA) {
  if (nodeRefA != egp_NODE_INDEX && nodeRefA != egp_NODE_ID) {
    throw ert_Error(
        "egp_RawGraph::subGraph( const egp_RawGraph& graphA, const ebs_IntArr& "
        "refArrA, egp_NodeRefType nodeRefA ): nodeRefA must be egp_NODE_INDEX "
        "or egp_NODE_ID");
  }
  // Where the nodes come in the new graph, or -1.
  std::vector<int32> newIndices(graphA.nodeCount(), -1);
  std::vector<int32> refs(refArrA.begin(), refArrA.end());
  // The binary search below needs the order, and the range check needs just the two ends. Unknown
  // indices raise, but unknown ids are passed over.
  std::sort(refs.begin(), refs.end());
  if (nodeRefA == egp_NODE_INDEX && !refs.empty() &&
      (refs.front() < 0 || refs.back() >= graphA.nodeCount())) {
    throw ert_RangeError("egp_RawGraph::subGraph(): no node '%i' of '%i'",
                         refs.front() < 0 ? refs.front() : refs.back(),
                         graphA.nodeCount());
  }
  std::vector<egp_RawNode> nodes;
  ebs_IntArr indices;
  // Walking through graphA gives its order and takes a node once, however often it is asked for.
  // An id that several nodes share takes all of them.
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32 ref = nodeRefA == egp_NODE_INDEX ? i : graphA.node(i).id;
    if (!std::binary_search(refs.begin(), refs.end(), ref)) continue;
    newIndices[i] = indices.size();
    indices.append(i);
    nodes.push_back(graphA.node(i));
  }
  std::vector<egp_Edge> edges;
  for (const egp_Edge& edge : graphA.edgesE) {
    // Taking nodes 2 and 3 of the path 0-1-2-3 makes newIndices -1, -1, 0, 1. Edge 2-3 becomes
    // 0-1, while 1-2 becomes -1 and 0 and is dropped.
    const egp_Edge moved{newIndices[edge.index1], newIndices[edge.index2]};
    if (moved.index1 >= 0 && moved.index2 >= 0) edges.push_back(moved);
  }
  init(indices.size());
  edgesE = edges;
  for (int32 i = 0; i < nodeCount(); ++i) {
    node(i).egp_RawNode::operator=(nodes[i]);
  }
  if (indicesA != nullptr) *indicesA = indices;
}

FACE_NAMESPACE_END
