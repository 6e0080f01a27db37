#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODEGROUP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODEGROUP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Node.h"

FACE_NAMESPACE_BEGIN

// The nodes that a setting means which is the number of a group: -1 for all,
// and none for numbers that no group has.
inline ebs_BitField egp_nodeGroup(int32 numberA) {
  if (numberA == -1) return egp_ALL_GROUPS;
  ebs_BitField group;
  group.setBit(numberA, true);
  return group;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_NODEGROUP_H_
