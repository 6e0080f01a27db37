#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MESH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MESH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"

FACE_NAMESPACE_BEGIN

// The surface of a face in space: nodes, some of which are landmarks and have
// their id, joined by triangles.
//
//   vtp_Mesh mesh = averageFace;
//   mesh.fitToGraph(landmarks);
//   const int32 triangle = mesh.findTriangle(touchedPoint);
//
// A triangle is seen from the front if the z of its normal is positive. Each
// node may know the one on the other side of the face.
class vtp_Mesh : public ebs_TmplRecord<vtp_Mesh> {
 public:
  FACE_CLASS_ID(vtp_Mesh)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("pos arr =       ", selfA.posArrE);
    visitA("id arr =        ", selfA.idArrE);
    visitA("sym map =       ", selfA.symMapE);
    visitA("triag arr =     ", selfA.triagArrE);
    visitA("principal alt = ", selfA.principalAltE);
  }
  using ebs_TmplRecord::operator=;
  // Equals all meshes.
  bool operator==(const ebs_Object& objectA) const override;
  // Raises if triangles or sides name nodes that are not there.
  esm_InStream& read(esm_InStream& inA) override;
  // Keeps the principal map.
  void free() override;

  int32 nodeCount() const { return posArrE.size(); }
  const ets_Float3DVecArr& positions() const { return posArrE; }
  const ebs_IntArr& ids() const { return idArrE; }  // -1 for no landmark.
  // The node on the other side, or -1.
  int32 mirrorNode(int32 indexA) const { return symMapE[indexA]; }
  const ets_Int3DVecArr& triangles() const { return triagArrE; }
  // All that the mesh was moved by.
  const ets_Float3DAlt& principalAlt() const { return principalAltE; }

  // These return the index of what is new, and raise for nodes that are not
  // there.
  virtual int32 addNode(const ets_Float3DVec& positionA, int32 idA);
  int32 addTriangle(const ets_Int3DVec& nodesA);
  void setMirrorNodes(int32 index1A, int32 index2A);

  // Put a new node onto an edge, which halves the triangles there, or into a
  // triangle, which becomes three.
  void splitEdge(const ets_Int2DVec& edgeA, const ets_Float3DVec& positionA,
                 int32 idA);
  void splitTriangle(int32 indexA, const ets_Float3DVec& positionA, int32 idA);
  // Adds a triangle at the border, from a point on the mesh to another one: to
  // a new node there, or across the gap if that is on the mesh, too. False if
  // no triangle fits.
  bool addSurface(const ets_Float2DVec& fromA, const ets_Float2DVec& toA,
                  int32 idA);
  // With its triangles. The last node takes its place. False if there is none.
  virtual bool removeNode(int32 indexA);

  // Whether two triangles with a common edge show the same side. Raises if they
  // have none.
  static bool commonSurface(const ets_Int3DVec& t1A, const ets_Int3DVec& t2A);

  ets_Triangle3D triangle(int32 indexA) const;
  // The same triangle on the other side of the face, seen from behind. False if
  // a node has no other side.
  bool symTriangle(int32 indexA, ets_Int3DVec& nodesA) const;
  // The first triangle seen from the front that covers the point, or -1.
  int32 findTriangle(const ets_Float2DVec& pointA) const;
  // In space. Raises if an id is missing.
  float distance(int32 id1A, int32 id2A) const;
  ets_Float3DVec center() const;
  // In the image. Turned inside out if there are no nodes.
  ets_FloatRect bounds() const;
  // The landmarks; or with edges all nodes.
  egp_SpatialGraph graph(bool withEdgesA) const;

  void translate(const ets_Float3DVec& offsetA);
  void scale(float factorA, const ets_Float3DVec& centerA = {});
  void transform(const ets_Float3DMat& matA, const ets_Float3DVec& centerA);
  void transform(const ets_Float3DAlt& altA);
  void transform(const ege_RBFMap3D& mapA);
  // Moves the landmarks to those of a face, and what lies between them along.
  // Returns the map that did it, for other meshes.
  ege_RBFMap3D fitToGraph(const egp_SpatialGraph& graphA);

 private:
  bool hasNode(int32 indexA) const {
    return 0 <= indexA && indexA < nodeCount();
  }
  bool hasNodes(const ets_Int3DVec& nodesA) const {
    return hasNode(nodesA.x) && hasNode(nodesA.y) && hasNode(nodesA.z);
  }
  // Whether at most one triangle has the edge.
  bool isBorder(int32 index1A, int32 index2A) const;
  int32 borderNeighbour(int32 triangleA, int32 nodeA) const;
  bool closeGap(int32 triangle1A, int32 triangle2A);
  template <typename Map>
  void move(const Map& mapA, const ets_Float3DAlt& altA);

  ets_Float3DVecArr posArrE;
  ebs_IntArr idArrE;
  ebs_IntArr symMapE;
  ets_Int3DVecArr triagArrE;
  ets_Float3DAlt principalAltE = ets_Float3DAlt().setIdentity();
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_MESH_H_
