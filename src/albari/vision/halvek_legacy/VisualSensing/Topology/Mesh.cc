/*
 * Edits, searches and moves a mesh of triangles. Positions, ids and mirror partners are parallel
 * arrays under one node index, and triangles hold three such indices, so adding or removing a node
 * has to touch all of them. The order of a triangle's corners tells which side faces the viewer,
 * and the methods that add triangles next to others keep it consistent. Removal fills the gap with
 * the last element, so indices kept by callers may change. Transforms end in move(), which takes
 * the pose along; fitToGraph() derives such a transform from landmarks.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Mesh.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseAlt.h"

FACE_NAMESPACE_BEGIN

namespace {

using Corners = std::array<int32, 3>;

Corners cornersOf(const ets_Int3DVec& triangleA) {
  return {triangleA.x, triangleA.y, triangleA.z};
}

ets_Int3DVec triangleOf(const Corners& cornersA) {
  return {cornersA[0], cornersA[1], cornersA[2]};
}

bool contains(const ets_Int3DVec& triangleA, int32 nodeA) {
  return triangleA.x == nodeA || triangleA.y == nodeA || triangleA.z == nodeA;
}

// The first of the corners that are the old node becomes the new one.
ets_Int3DVec replaced(const ets_Int3DVec& triangleA, int32 oldA, int32 newA) {
  // The old node must be among the corners: otherwise find() returns end(), which must not be
  // written to. splitEdge() makes sure with contains().
  Corners corners = cornersOf(triangleA);
  *std::find(corners.begin(), corners.end(), oldA) = newA;
  return triangleOf(corners);
}

// The last element takes the place of the removed one.
template <typename Arr>
void removeAt(int32 indexA, Arr& arrA) {
  // The array must not be empty. Whoever refers to the last element by index has to be told of its
  // new place, as removeNode() does.
  const int32 last = arrA.size() - 1;
  arrA[indexA] = arrA[last];
  arrA.size(last, true);
}

// Whether the line through a point crosses an edge between its ends. Works on
// whole pixels, but for the length of the edge.
bool crosses(const ets_Float2DVec& pointA, const ets_Int2DVec& directionA,
             const ets_Float2DVec& startA, const ets_Float2DVec& endA) {
  // The normal is the direction turned by a right angle. toLine is how far the line is from the
  // start, toEnd how far the end is; the line passes between if both have one sign and toLine is
  // shorter. For a point (0,0), direction (10,0) and an edge from (5,-5) to (5,5) they are -50 and
  // -100, so it crosses. A line through an end does not count.
  const ets_Int2DVec normal =
      ets_Int2DVec(directionA.y, 0) - ets_Int2DVec(0, directionA.x);
  const double toLine =
      (ets_Int2DVec(pointA) - ets_Int2DVec(startA)).dotPrd(normal);
  const double toEnd = (endA - startA).dotPrd(normal);
  return toLine * toEnd > 0 && std::abs(toLine) < std::abs(toEnd);
}

}  // namespace

bool vtp_Mesh::operator==(const ebs_Object& objectA) const {
  return ebs_cast<vtp_Mesh>(objectA) != nullptr;
}

esm_InStream& vtp_Mesh::read(esm_InStream& inA) {
  // Read into a copy and checked there, so that a faulty file leaves this mesh as it was. Other
  // methods use the indices without checking them again.
  vtp_Mesh mesh = *this;
  mesh.ebs_TmplRecord::read(inA);
  const int32 count = mesh.nodeCount();
  if (mesh.idArrE.size() != count || mesh.symMapE.size() != count) {
    inA.raiseParseError("%i ids and %i sides do not fit %i nodes",
                        mesh.idArrE.size(), mesh.symMapE.size(), count);
  }
  for (const int32 node : mesh.symMapE) {
    if (node != -1 && !mesh.hasNode(node)) {
      inA.raiseParseError("there is no node %i on the other side", node);
    }
  }
  for (const ets_Int3DVec& t : mesh.triagArrE) {
    if (!mesh.hasNodes(t)) {
      inA.raiseParseError("triangle (%i,%i,%i) lacks a node", t.x, t.y, t.z);
    }
  }
  *this = mesh;
  return inA;
}

void vtp_Mesh::free() {
  posArrE.free();
  idArrE.free();
  symMapE.free();
  triagArrE.free();
}

// Appends to all three arrays, so that they stay equally long. -1 stands for no partner.
int32 vtp_Mesh::addNode(const ets_Float3DVec& positionA, int32 idA) {
  posArrE.append(positionA);
  idArrE.append(idA);
  symMapE.append(-1);
  return nodeCount() - 1;
}

int32 vtp_Mesh::addTriangle(const ets_Int3DVec& nodesA) {
  if (!hasNodes(nodesA)) {
    throw ert_RangeError("%s:\ntriangle (%i,%i,%i) lacks a node",
                         "int32 vtp_Mesh::addTriangle( const ets_Int3DVec& "
                         "nodesA )",
                         nodesA.x, nodesA.y, nodesA.z);
  }
  triagArrE.append(nodesA);
  return triagArrE.size() - 1;
}

void vtp_Mesh::setMirrorNodes(int32 index1A, int32 index2A) {
  if (!hasNode(index1A) || !hasNode(index2A)) {
    throw ert_RangeError("%s:\nthere are no nodes %i and %i",
                         "void vtp_Mesh::setMirrorNodes( int32 index1A, int32 "
                         "index2A )",
                         index1A, index2A);
  }
  // Entered both ways. A node on the middle line may be its own partner.
  symMapE[index1A] = index2A;
  symMapE[index2A] = index1A;
}

void vtp_Mesh::splitEdge(const ets_Int2DVec& edgeA,
                         const ets_Float3DVec& positionA, int32 idA) {
  const int32 node = addNode(positionA, idA);
  // Counted before the loop, which appends. Each triangle at the edge becomes two, with corners
  // replaced in place so that they face as before: (0,1,2) split at edge (0,1) by node 3 gives
  // (3,1,2) and (0,3,2).
  const int32 count = triagArrE.size();
  for (int32 i = 0; i < count; ++i) {
    const ets_Int3DVec old = triagArrE[i];
    if (!contains(old, edgeA.x) || !contains(old, edgeA.y)) continue;
    triagArrE[i] = replaced(old, edgeA.x, node);
    triagArrE.append(replaced(old, edgeA.y, node));
  }
}

void vtp_Mesh::splitTriangle(int32 indexA, const ets_Float3DVec& positionA,
                             int32 idA) {
  if (indexA < 0 || indexA >= triagArrE.size()) {
    throw ert_RangeError("%s:\nthere is no triangle %i",
                         "void vtp_Mesh::splitTriangle( int32 indexA, const "
                         "ets_Float3DVec& positionA, int32 idA )",
                         indexA);
  }
  // Added after the check, so a wrong index leaves no stray node. The node replaces each corner in
  // turn: (0,1,2) and node 3 give (3,1,2), (0,3,2) and (0,1,3).
  const int32 node = addNode(positionA, idA);
  const ets_Int3DVec old = triagArrE[indexA];
  triagArrE[indexA].x = node;
  triagArrE.append({old.x, node, old.z});
  triagArrE.append({old.x, old.y, node});
}

// An edge inside the surface belongs to two triangles. One that belongs to none counts as border,
// too.
bool vtp_Mesh::isBorder(int32 index1A, int32 index2A) const {
  return std::count_if(triagArrE.begin(), triagArrE.end(),
                       [&](const ets_Int3DVec& triangle) {
                         return contains(triangle, index1A) &&
                                contains(triangle, index2A);
                       }) <= 1;
}

// The last corner that is joined to another one by a border edge, or -1.
int32 vtp_Mesh::borderNeighbour(int32 triangleA, int32 nodeA) const {
  int32 neighbour = -1;
  for (const int32 node : cornersOf(triagArrE[triangleA])) {
    if (node != nodeA && isBorder(node, nodeA)) neighbour = node;
  }
  return neighbour;
}

// Between two triangles that meet at one node.
bool vtp_Mesh::closeGap(int32 triangle1A, int32 triangle2A) {
  const ets_Int3DVec t1 = triagArrE[triangle1A];
  const ets_Int3DVec t2 = triagArrE[triangle2A];
  const Corners corners = cornersOf(t1);
  const auto isShared = [&t2](int32 node) { return contains(t2, node); };
  if (std::count_if(corners.begin(), corners.end(), isShared) != 1) {
    return false;
  }
  const int32 shared = *std::find_if(corners.begin(), corners.end(), isShared);
  const int32 node1 = borderNeighbour(triangle1A, shared);
  const int32 node2 = borderNeighbour(triangle2A, shared);
  if (node1 == -1 || node2 == -1 || node1 == node2) return false;
  // Neighbours must run along their common edge in opposite directions. With shared node 0, node1
  // = 2 and node2 = 3, the new (0,2,3) goes from 0 to 2 and a t1 of (0,1,2) from 2 to 0, so
  // nothing is swapped. If t2 then disagrees, no order suits both.
  ets_Int3DVec added(shared, node1, node2);
  if (!commonSurface(t1, added)) std::swap(added.y, added.z);
  if (!commonSurface(t2, added)) return false;
  triagArrE.append(added);
  return true;
}

bool vtp_Mesh::addSurface(const ets_Float2DVec& fromA,
                          const ets_Float2DVec& toA, int32 idA) {
  const int32 start = findTriangle(fromA);
  if (start == -1) return false;
  const int32 end = findTriangle(toA);
  // Both points lie on the surface, so no node is needed. If they are in the same triangle,
  // closeGap() finds three shared corners and refuses.
  if (end != -1) return closeGap(start, end);

  const ets_Int2DVec direction(toA - fromA);
  Corners corners = cornersOf(triagArrE[start]);
  for (int32 i = 0; i < 3; ++i) {
    int32& edgeStart = corners[i];
    int32& edgeEnd = corners[(i + 1) % 3];
    if (!crosses(fromA, direction, ets_Float2DVec(posArrE[edgeStart]),
                 ets_Float2DVec(posArrE[edgeEnd])) ||
        !isBorder(edgeStart, edgeEnd)) {
      continue;
    }
    // In the plane of the triangle, which is not seen edge-on: it was found.
    const ets_Triangle3D plane = triangle(start);
    // Solves the plane's equation for z at the new place: with p1 = (0,0,0), a normal (1,0,1) and
    // toA = (2,0) this is 0 + (-2 * 1) / 1 = -2.
    const ets_Float3DVec normal = plane.normal();
    const ets_Float3DVec way = plane.p1 - ets_Float3DVec(toA);
    const float z =
        plane.p1.z + (way.x * normal.x + way.y * normal.y) / normal.z;
    // Both are references into corners, so this turns the edge around for the new triangle:
    // (0,1,2) with a new node 3 beyond edge (0,1) gives (1,0,3), which faces the same way.
    std::swap(edgeStart, edgeEnd);
    corners[(i + 2) % 3] = addNode({toA.x, toA.y, z}, idA);
    triagArrE.append(triangleOf(corners));
    return true;
  }
  return false;
}

bool vtp_Mesh::removeNode(int32 indexA) {
  if (!hasNode(indexA)) return false;
  for (int32 i = 0; i < triagArrE.size();) {
    // The index stays after a removal, since another triangle has taken that place.
    if (contains(triagArrE[i], indexA)) {
      removeAt(i, triagArrE);
    } else {
      ++i;
    }
  }
  const int32 last = nodeCount() - 1;
  // Must come before the last node moves in: afterwards the same index means that node. Removing
  // node 1 of 5 clears references to 1, and then turns those to 4 into 1, here and in the
  // triangles.
  symMapE.replace(indexA, -1);
  removeAt(indexA, posArrE);
  removeAt(indexA, idArrE);
  removeAt(indexA, symMapE);
  symMapE.replace(last, indexA);
  for (ets_Int3DVec& triangle : triagArrE) {
    for (int32* const node : {&triangle.x, &triangle.y, &triangle.z}) {
      if (*node == last) *node = indexA;
    }
  }
  return true;
}

// True if the triangles run along their common edge in opposite directions, and so show the same
// side: (0,1,2) and (1,0,3) do, (0,1,2) and (0,1,3) do not. Triangles without a common edge are an
// error.
bool vtp_Mesh::commonSurface(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A) {
  const Corners a = cornersOf(t1A);
  const Corners b = cornersOf(t2A);
  for (int32 i = 0; i < 3; ++i) {
    for (int32 j = 0; j < 3; ++j) {
      const int32 nextA = a[(i + 1) % 3];
      const int32 nextB = b[(j + 1) % 3];
      if (a[i] == b[j] && nextA == nextB) return false;
      if (a[i] == nextB && nextA == b[j]) return true;
    }
  }
  throw ert_Error(
      "%s:\ntriangles (%i,%i,%i) and (%i,%i,%i) have no common edge",
      "bool vtp_Mesh::commonSurface( const ets_Int3DVec& t1A, const "
      "ets_Int3DVec& t2A )",
      t1A.x, t1A.y, t1A.z, t2A.x, t2A.y, t2A.z);
}

ets_Triangle3D vtp_Mesh::triangle(int32 indexA) const {
  ets_Triangle3D triangle;
  triangle.set(triagArrE[indexA], posArrE);
  return triangle;
}

bool vtp_Mesh::symTriangle(int32 indexA, ets_Int3DVec& nodesA) const {
  const ets_Int3DVec& nodes = triagArrE[indexA];
  const ets_Int3DVec mirrored(symMapE[nodes.x], symMapE[nodes.y],
                              symMapE[nodes.z]);
  // One corner without a partner is enough to fail; nodesA is left alone then.
  if (contains(mirrored, -1)) return false;
  nodesA = mirrored;
  return true;
}

int32 vtp_Mesh::findTriangle(const ets_Float2DVec& pointA) const {
  for (int32 i = 0; i < triagArrE.size(); ++i) {
    const ets_Triangle3D candidate = triangle(i);
    // Triangles seen from behind are skipped. Where several overlap, the first in the array wins,
    // not the nearest.
    if (candidate.normal().z > 0 && candidate.containsXY(pointA)) return i;
  }
  return -1;
}

float vtp_Mesh::distance(int32 id1A, int32 id2A) const {
  const int32 index1 = idArrE.find(id1A);
  const int32 index2 = idArrE.find(id2A);
  constexpr const char* kSignature =
      "float vtp_Mesh::distance( int32 id1A, int32 id2A ) const";
  // find() gives the size of the array for an id that is missing.
  if (index1 == nodeCount()) {
    throw ert_Error("%s:\nid1 (%i) not in mesh", kSignature, id1A);
  }
  if (index2 == nodeCount()) {
    throw ert_Error("%s:\nid2 (%i) not in mesh", kSignature, id2A);
  }
  return static_cast<float>((posArrE[index1] - posArrE[index2]).norm());
}

ets_Float3DVec vtp_Mesh::center() const {
  ets_Double3DVec sum;
  for (const ets_Float3DVec& position : posArrE) sum += position;
  // The maximum keeps an empty mesh from dividing by zero.
  return ets_Float3DVec(sum *= 1.0 / std::max(nodeCount(), 1));
}

ets_FloatRect vtp_Mesh::bounds() const {
  constexpr float kMax = std::numeric_limits<float>::max();
  // Starts inside out, so that the first node sets all sides; an empty mesh returns it like this.
  ets_FloatRect rect(kMax, kMax, -kMax, -kMax);
  for (const ets_Float3DVec& position : posArrE) {
    rect.set(std::min(rect.vecMin.x, position.x),
             std::min(rect.vecMin.y, position.y),
             std::max(rect.vecMax.x, position.x),
             std::max(rect.vecMax.y, position.y));
  }
  return rect;
}

egp_SpatialGraph vtp_Mesh::graph(bool withEdgesA) const {
  egp_SpatialGraph graph;
  for (int32 i = 0; i < nodeCount(); ++i) {
    // Edges are joined by mesh index, so with them each node has to go in, even one without a
    // landmark, or the indices would shift.
    if (withEdgesA || idArrE[i] >= 0) graph.addNode(idArrE[i], posArrE[i]);
  }
  if (withEdgesA) {
    for (const ets_Int3DVec& triangle : triagArrE) {
      graph.connect(triangle.x, triangle.y);
      graph.connect(triangle.y, triangle.z);
      graph.connect(triangle.z, triangle.x);
    }
  }
  graph.principalMat = principalAltE.mat;
  return graph;
}

// Moves the nodes by the map and the pose by its affine part, which goes on the left because it is
// applied after what is there.
template <typename Map>
void vtp_Mesh::move(const Map& mapA, const ets_Float3DAlt& altA) {
  for (ets_Float3DVec& position : posArrE) {
    // Reads from a copy, as the result is written to the position itself.
    mapA.map(ets_Float3DVec(position), position);
  }
  principalAltE = altA * principalAltE;
}

void vtp_Mesh::translate(const ets_Float3DVec& offsetA) {
  transform(ets_Float3DAlt(offsetA, ets_Float3DMat().setIdentity()));
}

void vtp_Mesh::scale(float factorA, const ets_Float3DVec& centerA) {
  transform(ets_Float3DMat().setIdentity() * factorA, centerA);
}

void vtp_Mesh::transform(const ets_Float3DMat& matA,
                         const ets_Float3DVec& centerA) {
  // The shift keeps the center in place: doubling about x = 10 gives 10 - 20 = -10, and 10 goes to
  // 20 - 10.
  transform(ets_Float3DAlt(centerA - matA.mapVec(centerA), matA));
}

void vtp_Mesh::transform(const ets_Float3DAlt& altA) { move(altA, altA); }

void vtp_Mesh::transform(const ege_RBFMap3D& mapA) { move(mapA, mapA.alt()); }

ege_RBFMap3D vtp_Mesh::fitToGraph(const egp_SpatialGraph& graphA) {
  ege_Cluster3D from;
  ege_Cluster3D to;
  for (int32 i = 0; i < nodeCount(); ++i) {
    const int32 landmark = idArrE[i] == -1 ? -1 : graphA.nodeIndex(idArrE[i]);
    if (landmark == -1) continue;
    from.add(posArrE[i]);
    to.add(graphA.position(landmark));
  }
  // For two or three landmarks the map is taken from the poses of both graphs instead. Four points
  // that are not in one plane carry it in full, so they replace the landmarks on both sides.
  if (from.size() == 2 || from.size() == 3) {
    from = ege_Cluster3D();
    for (const ets_Float3DVec& corner :
         {ets_Float3DVec(0, 0, 0), {100, 0, 0}, {0, 100, 0}, {0, 0, 100}}) {
      from.add(corner);
    }
    to = from;
    to.map(vde_poseAlt(graph(false), graphA));
  }
  // What was found in an image has no depths of its own.
  if (std::all_of(to.begin(), to.end(), [&to](const ets_Float3DVec& placeA) {
        return placeA.z == to[0].z;
      })) {
    // Turns the mesh's own points to match the flat places, and takes just the depths from there;
    // x and y stay as found.
    const ets_Float3DAlt turn = ege_rigidAlt(from, ege_Cluster2D(to));
    for (int32 i = 0; i < to.size(); ++i) to[i].z = turn.mapVec(from[i]).z;
  }
  ege_RBFMap3D map;
  map.setType(ege_RBF_LINEAR);
  map.setAltType(ets_RIGID);
  map.setSrcCluster(from);
  map.setDstCluster(to);
  map.init();
  transform(map);
  // Has to follow transform(), which moves the pose, too: set earlier, the graph's pose would be
  // moved once more.
  principalAltE = ets_Float3DAlt(graphA.center(), graphA.principalMat);
  return map;
}

FACE_NAMESPACE_END
