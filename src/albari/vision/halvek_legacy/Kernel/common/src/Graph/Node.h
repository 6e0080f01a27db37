#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BitField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

// Nodes of the graphs that stand for faces. The same id in two graphs means the
// same place of the face; ids below 0 mean none. Each group is a bit, and all
// nodes belong to the last one.
constexpr ebs_BitField egp_ALL_GROUPS{0xFFFFFFFF};

class egp_RawNode : public ebs_Object {
 public:
  FACE_CLASS_ID(egp_RawNode)

  egp_RawNode() = default;
  egp_RawNode(const egp_RawNode&) = default;

  egp_RawNode& operator=(const egp_RawNode&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  // The header may be missing.
  esm_InStream& read(esm_InStream& inA) override;

  // Whether the node is in one of the groups.
  bool isIn(ebs_BitField groupsA) const {
    return (groups & groupsA) != ebs_BitField();
  }
  // Those, and the group of all nodes.
  void setGroups(ebs_BitField groupsA) {
    groups = groupsA | ebs_BitField(0x80000000);
  }

  int32 id = 0;
  ebs_BitField groups{0x80000000};
};

class egp_SpatialNode : public egp_RawNode {
 public:
  FACE_CLASS_ID(egp_SpatialNode)

  egp_SpatialNode() = default;
  egp_SpatialNode(const egp_SpatialNode&) = default;

  egp_SpatialNode& operator=(const egp_SpatialNode&) = default;
  // These take and compare what both have in common.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  ets_Float3DVec position;  // In pixels of the image; z is a depth.
};

class egp_ObjNode : public egp_SpatialNode {
 public:
  FACE_CLASS_ID(egp_ObjNode)

  egp_ObjNode() = default;
  egp_ObjNode(const egp_ObjNode&) = default;

  egp_ObjNode& operator=(const egp_ObjNode&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { objectRef = ebs_ObjectRef(); }

  ebs_ObjectRef objectRef;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODE_H_
