#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Normalization.h"

#include <cmath>
#include <optional>

FACE_NAMESPACE_BEGIN

float vfr_eyeDistance(const egp_SpatialGraph& graphA) {
  std::optional<ets_Float2DVec> eyes[2];
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const egp_SpatialNode& node = graphA.node(i);
    if (node.id == 0 || node.id == 1) {
      eyes[node.id] = ets_Float2DVec(node.position);
    }
    if (eyes[0] && eyes[1]) {
      return static_cast<float>((*eyes[0] - *eyes[1]).norm());
    }
  }
  return -1;
}

void vfr_setEyeDistance(egp_SpatialGraph& graphA, float eyeDistanceA,
                        const char* signatureA) {
  const float distance = vfr_eyeDistance(graphA);
  if (!(distance > 0)) {
    throw ert_Error("%s:\nreference graph has no eye nodes", signatureA);
  }
  graphA.scale(eyeDistanceA / distance, graphA.center());
}

FACE_NAMESPACE_END
