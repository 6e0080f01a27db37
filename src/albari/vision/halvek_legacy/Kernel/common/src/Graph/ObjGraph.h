#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_OBJGRAPH_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_OBJGRAPH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// A face whose nodes hold an object each, such as what the image looks like
// there.
//
// Assigning a graph without objects keeps those that are there if both have the
// same topology.
class egp_ObjGraph : public egp_SpatialGraph {
 public:
  FACE_CLASS_ID(egp_ObjGraph)

  egp_ObjGraph() = default;
  egp_ObjGraph(const egp_ObjGraph& graphA) : egp_ObjGraph() { *this = graphA; }

  egp_ObjGraph& operator=(const egp_ObjGraph& graphA);
  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Also copies what the objects would only share.
  ebs_Object& copy(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;
  void free() override;

  const ebs_ClassId& nodeClassId() const override {
    return egp_ObjNode::staticClassId();
  }
  egp_ObjNode& node(int32 indexA) {
    return static_cast<egp_ObjNode&>(egp_RawGraph::node(indexA));
  }
  const egp_ObjNode& node(int32 indexA) const {
    return static_cast<const egp_ObjNode&>(egp_RawGraph::node(indexA));
  }
  // The node gets a copy of the generic object.
  egp_ObjNode& insertNode(int32 indexA) override;
  egp_ObjNode& addNode() { return insertNode(nodeCount()); }

  using egp_SpatialGraph::paint;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;

  ebs_String objTag;
  ebs_ObjectRef genericObjectRef;
  ebs_ObjectRef globalObjectRef;  // Belongs to the face as a whole.

 private:
  // Without the objects.
  void assignSpatial(const egp_SpatialGraph& graphA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_OBJGRAPH_H_
