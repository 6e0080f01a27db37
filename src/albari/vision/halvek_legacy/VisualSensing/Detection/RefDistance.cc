#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"

FACE_NAMESPACE_BEGIN

float vde_RefDistance::distance(const egp_SpatialGraph& graphA) const {
  int32 first = -1;
  int32 second = -1;
  for (int32 i = 0; i < graphA.nodeCount() && (first < 0 || second < 0); ++i) {
    if (graphA.node(i).id == id1) {
      first = i;
    } else if (graphA.node(i).id == id2) {
      second = i;
    }
  }
  if (first < 0 || second < 0) return -1;
  return static_cast<float>(
      (graphA.position(first) - graphA.position(second)).norm());
}

FACE_NAMESPACE_END
