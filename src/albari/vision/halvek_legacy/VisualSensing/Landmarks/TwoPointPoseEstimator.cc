#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TwoPointPoseEstimator.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

namespace {

struct Point {
  Point(const ebs_ObjectRef& modelA, int32 idA, int32 numberA,
        const egp_SpatialGraph& graphA) {
    const auto* const model = ebs_cast<egp_SpatialGraph>(modelA.ptr);
    const int32 index = model == nullptr ? -1 : model->nodeIndex(idA);
    if (index < 0) {
      throw ert_Error(
          "void vlf_TwoPointPoseEstimator::process( const egp_SpatialGraph& "
          "graphA, ets_Float3DMat& outPoseMatA ) const:\nmissing or incorrect "
          "graph %i",
          numberA);
    }
    inModel = model->position(index);
    const ets_Float3DAlt alt = egp_rigidAlt(*model, graphA);
    inImage = alt.mapVec(inModel);
    scale = static_cast<float>(alt.mat.row(0).norm());
  }

  ets_Float3DVec inModel, inImage;
  float scale;
};

}  // namespace

void vlf_TwoPointPoseEstimator::process(const egp_SpatialGraph& graphA,
                                        ets_Float3DMat& outPoseMatA) const {
  const Point from(graph1, id1, 1, graphA);
  const Point to(graph2, id2, 2, graphA);
  ets_Float3DVec line = to.inImage - from.inImage;
  if (sphericZCorrection) {
    const double length = (to.inModel - from.inModel).norm() * from.scale;
    line.z = static_cast<float>(std::sqrt(
        std::max(length * length - ets_Float2DVec(line).norm2(), 0.0)));
  }
  line.normalize();
  outPoseMatA = {line.z, 0,      -line.x,  //
                 0,      line.z, -line.y,  //
                 line.x, line.y, line.z};
}

FACE_NAMESPACE_END
