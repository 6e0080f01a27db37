#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_NODEGROUP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_NODEGROUP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/Node.h"

// What settings mean that choose nodes by the bit of their group: -1 are all
// nodes.
inline ebs_BitField vfh_nodeGroup(int32 bitA) {
  if (bitA == -1) return egp_ALL_GROUPS;
  ebs_BitField group;
  group.setBit(bitA, true);
  return group;
}

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_NODEGROUP_H_
