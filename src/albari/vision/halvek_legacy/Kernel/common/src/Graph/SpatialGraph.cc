/*
 * Adds a position for each node, a tag and a principal matrix to what the raw graph does when it
 * copies, compares, stores and picks out nodes. In each of these the raw graph's part runs first,
 * as it settles the nodes that the loops here then index. Text of the current version is read by
 * readText, while binary data and version 1.00 share the end of read(). The geometry goes through
 * clusters, which are copies of the positions.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 101;

}  // namespace

egp_SpatialGraph& egp_SpatialGraph::operator=(const egp_SpatialGraph& graphA) {
  if (this == &graphA) return *this;
  egp_RawGraph::operator=(graphA);
  spatialTag = graphA.spatialTag;
  principalMat = graphA.principalMat;
  for (int32 i = 0; i < nodeCount(); ++i) position(i) = graphA.position(i);
  return *this;
}

ebs_Object& egp_SpatialGraph::operator=(const ebs_Object& objectA) {
  const auto* const graph = ebs_cast<egp_SpatialGraph>(objectA);
  return graph != nullptr ? *this = *graph : egp_RawGraph::operator=(objectA);
}

bool egp_SpatialGraph::operator==(const ebs_Object& objectA) const {
  if (!egp_RawGraph::operator==(objectA)) return false;
  const auto* const graph = ebs_cast<egp_SpatialGraph>(objectA);
  // A graph without positions counts as equal once the raw parts agree.
  if (graph == nullptr) return true;
  for (int32 i = 0; i < nodeCount(); ++i) {
    if (position(i) != graph->position(i)) return false;
  }
  return spatialTag == graph->spatialTag && principalMat == graph->principalMat;
}

void egp_SpatialGraph::free() {
  egp_RawGraph::free();
  spatialTag.clear();
}

// Text has a line for each node and edge. Version 1.00 was like that of the raw
// graph.
esm_OutStream& egp_SpatialGraph::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, egp_SpatialGraph::staticClassId(), kVersion, true);
  // Binary data has no labels, so read() has to take the fields in just this order.
  if (!outA.isText()) {
    outA << rawTag << spatialTag << principalMat;
    writeElements(outA);
    return outA;
  }
  outA << "raw tag = " << rawTag << " spatial tag = " << spatialTag
       << "\nprincipal mat = " << principalMat << "\n";
  // Without nodes the whole section is left out, end mark included. readText allows for that by
  // asking for the heading before it enters its loop.
  if (nodeCount() > 0) outA << "nodes: \n";
  for (int32 i = 0; i < nodeCount(); ++i) {
    outA << ebs_format("  id = %4i ", node(i).id).c_str()
         << "bf = " << node(i).groups << " pos = " << position(i) << "\n";
  }
  if (nodeCount() > 0) outA << "end_of_nodes\n";
  if (edgeCount() > 0) outA << "edges: \n";
  for (int32 i = 0; i < edgeCount(); ++i) outA << "  " << edge(i) << "\n";
  if (edgeCount() > 0) outA << "end_of_edges\n";
  return outA;
}

esm_InStream& egp_SpatialGraph::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  const int32 version =
      ebs_version(inA, egp_SpatialGraph::staticClassId(), kVersion, true);
  // The number 101 stands in the data as 1.01. Only text of that version leaves here; what follows
  // has to suit both binary data and the older text.
  if (version > 100 && inA.isText()) {
    readText(inA);
    return inA;
  }
  if (version > 100) {
    inA >> rawTag >> spatialTag;
  } else {
    // Tags of version 1.00 have no quotes: the line "raw tag = a b" gives "a b".
    egp_readTag(inA, "raw tag =", rawTag);
    egp_readTag(inA, "spatial tag =", spatialTag);
  }
  ebs_readField(inA, "principal matrix =", principalMat);
  readElements(inA);
  return inA;
}

void egp_SpatialGraph::readText(esm_InStream& inA) {
  // Nodes are appended below, so those from before have to go first.
  free();
  ebs_readField(inA, "raw tag =", rawTag);
  ebs_readField(inA, "spatial tag =", spatialTag);
  ebs_readField(inA, "principal mat =", principalMat);
  if (inA.accept("nodes:")) {
    while (!inA.accept("end_of_nodes")) {
      egp_SpatialNode& node = addNode();
      ebs_BitField groups;
      ebs_readField(inA, "id = ", node.id);
      ebs_readField(inA, "bf = ", groups);
      ebs_readField(inA, "pos = ", node.position);
      // The bits go through setGroups and not straight into the node, because they are changed on
      // the way: 0X1 in text becomes 0X80000001.
      node.setGroups(groups);
    }
  }
  if (inA.accept("edges:")) {
    while (!inA.accept("end_of_edges")) {
      const egp_Edge edge = readEdge(inA);
      // Edges name nodes by index, so they can only come after the nodes. A repeat adds nothing,
      // even the other way round: 0, 1 and then 1, 0 leave one edge.
      connect(edge.index1, edge.index2);
    }
  }
}

void egp_SpatialGraph::subGraph(const egp_SpatialGraph& graphA,
                                const ebs_IntArr& refArrA,
                                egp_NodeRefType nodeRefA,
                                ebs_IntArr* indicesA) {
  // Taking nodes from itself needs a copy, as the raw graph's subGraph replaces the nodes whose
  // positions are still to be read.
  if (this == &graphA) {
    subGraph(egp_SpatialGraph(graphA), refArrA, nodeRefA, indicesA);
    return;
  }
  ebs_IntArr indices;
  egp_RawGraph::subGraph(graphA, refArrA, nodeRefA, &indices);
  for (int32 i = 0; i < nodeCount(); ++i) {
    position(i) = graphA.position(indices[i]);
  }
  // Set last, so indicesA may be the same array as refArrA.
  if (indicesA != nullptr) *indicesA = indices;
}

void egp_SpatialGraph::setPositions(const ege_Cluster2D& clusterA) {
  for (int32 i = 0; i < nodeCount(); ++i) position(i) = clusterA[i];
}

ets_Float3DVec egp_SpatialGraph::center(ebs_BitField groupsA) const {
  return cluster3D(nodeIndices(groupsA)).center();
}

ets_FloatRect egp_SpatialGraph::boundingBox(ebs_BitField groupsA) const {
  return cluster2D(groupsA).boundingBox();
}

ege_Cluster2D egp_SpatialGraph::cluster2D(const ebs_IntArr& indicesA) const {
  return ege_Cluster2D(cluster3D(indicesA));
}

ege_Cluster3D egp_SpatialGraph::cluster3D(const ebs_IntArr& indicesA) const {
  ege_Cluster3D cluster;
  // std::transform writes over elements that are there already, so the size has to be set before.
  cluster.size(indicesA.size());
  std::transform(indicesA.begin(), indicesA.end(), cluster.begin(),
                 [this](int32 index) { return position(index); });
  return cluster;
}

// Goes around the outside, always on to the node that turns the way least.
ets_FloatPolygon egp_SpatialGraph::convexHull() const {
  ets_FloatPolygon hull;
  if (nodeCount() == 0) return hull;
  int32 current = 0;
  for (int32 i = nodeCount() - 1; i > 0; --i) {
    if (position(i).y < position(current).y) current = i;
  }
  std::vector<int32> path;
  // From a node with the least y no other lies further up, so the first way can be measured
  // against the x axis. For the corners of a square from (0, 0) to (4, 4), the dot product with
  // (4, 0) is 1 and wins over 0.71 for (4, 4) and 0 for (0, 4).
  ets_Float2DVec direction(1, 0);
  auto start = path.end();
  while (start == path.end()) {
    path.push_back(current);
    const ets_Float2DVec from(position(current));
    float straightest = -1;
    ets_Float2DVec next;
    for (int32 i = nodeCount() - 1; i >= 0; --i) {
      const ets_Float2DVec way = ets_Float2DVec(position(i)) - from;
      // Nodes in the same place give no direction and cannot be normalized. If all are in one
      // place, current stays as it is, is found in the path, and the hull is that one point.
      if (way.x == 0 && way.y == 0) continue;
      const ets_Float2DVec towards = way.normalized();
      if (towards.dotPrd(direction) <= straightest) continue;
      straightest = towards.dotPrd(direction);
      next = towards;
      current = i;
    }
    direction = next;
    // Has to be looked up anew each time, since push_back can make old iterators invalid. A node
    // that is not found is new to the path, so the loop ends after at most nodeCount() turns.
    start = std::find(path.begin(), path.end(), current);
  }
  // The way may close at a later node than the first, for instance if the first lies between two
  // others on the lowest side. What came before is then no corner and is left out.
  for (; start != path.end(); ++start) {
    hull.append(ets_Float2DVec(position(*start)));
  }
  return hull;
}

float egp_SpatialGraph::roll() const {
  // Works on a copy with columns of length 1, so the size of the head does not count and the
  // matrix itself stays.
  return ets_Float3DMat(principalMat).normalizeColumns().spinAngle();
}

FACE_NAMESPACE_END
