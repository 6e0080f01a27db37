#include "albari/vision/halvek_legacy/VisualSensing/Detection/LinearPoseEstimator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

void vde_LinearPoseEstimator::process(const egp_SpatialGraph& graphA,
                                      ets_Float3DMat& outPoseMatA) const {
  if (!refGraph.ptr) {
    throw ert_Error(
        "void vde_LinearPoseEstimator::process( const egp_SpatialGraph& "
        "graphA, ets_Float3DMat& outPoseMatA ) const:\nref graph missing");
  }
  outPoseMatA = egp_rigidAlt(refGraph.object<egp_SpatialGraph>(), graphA).mat;
  const float scale = static_cast<float>(outPoseMatA.row(0).norm());
  // A single landmark shows no turn.
  outPoseMatA =
      scale > 0 ? outPoseMatA * (1 / scale) : ets_Float3DMat().setIdentity();
}

FACE_NAMESPACE_END
