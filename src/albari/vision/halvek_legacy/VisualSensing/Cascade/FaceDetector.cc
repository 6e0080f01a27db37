#include "albari/vision/halvek_legacy/VisualSensing/Cascade/FaceDetector.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

int32 vbs_hitLimit(int32 sensitivityA) { return std::max(1 - sensitivityA, 1); }

void vbs_placeGraph(const egp_SpatialGraph& refGraphA, int32 widthA,
                    int32 heightA, const vde_DetInfo& infoA,
                    egp_SpatialGraph& graphA) {
  graphA = refGraphA;
  const ets_Float3DMat pose =
      vde_poseMat({infoA.tilt, infoA.pan, infoA.roll}, vde_EULER_ZYX);
  graphA.transform(pose, {widthA * 0.5f, heightA * 0.5f, 0});
  graphA.scale(infoA.uls.z, ets_Float3DVec());
  graphA.translate(ets_Float2DVec(infoA.uls));
  graphA.principalMat = pose;
}

FACE_NAMESPACE_END
