#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALGRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALGRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/RawGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Polygon.h"

FACE_NAMESPACE_BEGIN

class eim_Image;

// A face: nodes at positions in the image, with a depth, and the way the head
// is turned.
//
//   face.rotate(-face.roll(), face.center(), face);
//   const ets_FloatRect eyes = face.boundingBox(kEyeGroup);
//
// What moves nodes takes those in the given groups. Only when these are all
// nodes does the principal matrix follow, and never a translation. Where there
// is a srcA, the nodes of that graph are moved and put into this one; it needs
// as many.
class egp_SpatialGraph : public egp_RawGraph {
 public:
  FACE_CLASS_ID(egp_SpatialGraph)

  egp_SpatialGraph() = default;
  egp_SpatialGraph(const egp_SpatialGraph& graphA) : egp_SpatialGraph() {
    *this = graphA;
  }
  // Raises if the object is no graph.
  explicit egp_SpatialGraph(const ebs_Object& objectA) : egp_SpatialGraph() {
    *this = objectA;
  }

  egp_SpatialGraph& operator=(const egp_SpatialGraph& graphA);
  // These take and compare what both have in common.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  const ebs_ClassId& nodeClassId() const override {
    return egp_SpatialNode::staticClassId();
  }
  egp_SpatialNode& node(int32 indexA) {
    return static_cast<egp_SpatialNode&>(egp_RawGraph::node(indexA));
  }
  const egp_SpatialNode& node(int32 indexA) const {
    return static_cast<const egp_SpatialNode&>(egp_RawGraph::node(indexA));
  }
  egp_SpatialNode& insertNode(int32 indexA) override {
    return static_cast<egp_SpatialNode&>(egp_RawGraph::insertNode(indexA));
  }
  egp_SpatialNode& addNode() { return insertNode(nodeCount()); }
  egp_SpatialNode& addNode(int32 idA, const ets_Float3DVec& positionA) {
    egp_SpatialNode& node = addNode();
    node.id = idA;
    node.position = positionA;
    return node;
  }
  void subGraph(const egp_SpatialGraph& graphA, const ebs_IntArr& refArrA,
                egp_NodeRefType nodeRefA, ebs_IntArr* indicesA = nullptr);

  ets_Float3DVec& position(int32 indexA) { return node(indexA).position; }
  const ets_Float3DVec& position(int32 indexA) const {
    return node(indexA).position;
  }
  void setPosition(int32 indexA, const ets_Float3DVec& positionA) {
    position(indexA) = positionA;
  }
  // Point by point, with depth 0. There have to be enough.
  void setPositions(const ege_Cluster2D& clusterA);

  // Without nodes, the origin and an empty rectangle there.
  ets_Float3DVec center(ebs_BitField groupsA = egp_ALL_GROUPS) const;
  ets_FloatRect boundingBox(ebs_BitField groupsA = egp_ALL_GROUPS) const;
  ege_Cluster2D cluster2D(ebs_BitField groupsA = egp_ALL_GROUPS) const {
    return cluster2D(nodeIndices(groupsA));
  }
  ege_Cluster2D cluster2D(const ebs_IntArr& indicesA) const;
  ege_Cluster3D cluster3D(const ebs_IntArr& indicesA) const;
  ets_FloatPolygon convexHull() const;
  // How far the head is turned in the image, in radians.
  float roll() const;

  egp_SpatialGraph& translate(const ets_Float3DVec& offsetA,
                              ebs_BitField groupsA = egp_ALL_GROUPS);
  egp_SpatialGraph& translate(const ets_Float2DVec& offsetA,
                              ebs_BitField groupsA = egp_ALL_GROUPS) {
    return translate(ets_Float3DVec(offsetA), groupsA);
  }
  egp_SpatialGraph& scale(float factorA, const ets_Float3DVec& centerA,
                          const egp_SpatialGraph& srcA,
                          ebs_BitField groupsA = egp_ALL_GROUPS);
  egp_SpatialGraph& scale(float factorA, const ets_Float3DVec& centerA,
                          ebs_BitField groupsA = egp_ALL_GROUPS) {
    return scale(factorA, centerA, *this, groupsA);
  }
  // In the image. Nodes of other groups keep their own position.
  egp_SpatialGraph& rotate(double angleA, const ets_Float3DVec& centerA,
                           const egp_SpatialGraph& srcA,
                           ebs_BitField groupsA = egp_ALL_GROUPS);
  egp_SpatialGraph& transform(const ets_Float3DMat& matA,
                              const ets_Float3DVec& centerA,
                              const egp_SpatialGraph& srcA,
                              ebs_BitField groupsA = egp_ALL_GROUPS);
  egp_SpatialGraph& transform(const ets_Float3DMat& matA,
                              const ets_Float3DVec& centerA,
                              ebs_BitField groupsA = egp_ALL_GROUPS) {
    return transform(matA, centerA, *this, groupsA);
  }
  // Becomes srcA first if it is another graph.
  egp_SpatialGraph& map(const ets_Float3DAlt& altA,
                        const egp_SpatialGraph& srcA,
                        ebs_BitField groupsA = egp_ALL_GROUPS);
  egp_SpatialGraph& map(const ets_Float3DAlt& altA,
                        ebs_BitField groupsA = egp_ALL_GROUPS) {
    return map(altA, *this, groupsA);
  }
  egp_SpatialGraph& map(const ets_VectorMap3D& mapA,
                        ebs_BitField groupsA = egp_ALL_GROUPS);
  // Sets the depth to 0.
  egp_SpatialGraph& mapXY(const ets_VectorMap2D& mapA,
                          ebs_BitField groupsA = egp_ALL_GROUPS);

  // Becomes a graph in the pixels of an image of the given size that shows the
  // section. Keeps its principal matrix.
  egp_SpatialGraph& rescale(const egp_SpatialGraph& srcA,
                            const ets_IntRect& sectionA, int32 widthA,
                            int32 heightA);
  // Becomes srcA, moved as the nodes of one graph moved to those of another,
  // which has the same nodes in the same order. Sets the depth to 0, unless
  // there is only one node to go by.
  egp_SpatialGraph& warpSimilarXY(const egp_SpatialGraph& srcA,
                                  const egp_SpatialGraph& refGraphA,
                                  const egp_SpatialGraph& warpedRefGraphA,
                                  ebs_BitField groupsA = egp_ALL_GROUPS);
  // Takes the depth of each node from an image, in which 0 means unknown: the
  // mean of the closest known pixels, at least so many, times the factor.
  egp_SpatialGraph& import(const eim_Image& imageA, float factorA,
                           int32 minAveragePixelsA);

  using egp_RawGraph::paint;
  void paint(const egr_Graphics& graphicsA) const { paint(graphicsA, 0, 0); }
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  // The columns of the principal matrix, from the centre.
  void paintAxes(int32 xA, int32 yA, const egr_Graphics& graphicsA) const;

  // The axes of the head in the image, with its size.
  ets_Float3DMat principalMat = ets_Float3DMat().setIdentity();
  ebs_String spatialTag;

 private:
  template <typename Move>
  bool moveNodes(const egp_SpatialGraph& srcA, ebs_BitField groupsA,
                 const Move& move, bool keepsOthersA = false);
  template <typename Map>
  void mapPrincipalMat(const Map& map);
  void readText(esm_InStream& inA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_SPATIALGRAPH_H_
