#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TracerRevisor.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr float kScaleThreshold = 2;  // See eim_filterWarp.

// The face as the tracer knows it, turned like this one but for its roll.
egp_SpatialGraph turnedModel(const vlf_Tracer& tracerA,
                             const egp_SpatialGraph& graphA) {
  ets_Float3DVec angles = vde_poseVec(graphA.principalMat, vde_EULER_ZXY);
  angles.z = 0;
  egp_SpatialGraph model;
  tracerA.getRefGraph(model);
  model.transform(vde_poseMat(angles, vde_EULER_ZXY), model.center());
  return model;
}

// The face as the tracer found it in the sample, back in the image.
egp_SpatialGraph foundFace(const vlf_Tracer& tracerA,
                           const vlf_WayPoint& wayPointA,
                           const ets_Float2DAlt& toImageA) {
  const ets_Float3DMat pose = vde_poseMat(
      {wayPointA.tilt, wayPointA.pan, wayPointA.roll}, vde_EULER_ZXY);
  ets_Float3DAlt toImage(toImageA);
  toImage.mat.m[2][2] = std::sqrt(std::abs(toImageA.mat.det()));
  egp_SpatialGraph graph;
  tracerA.getRefGraph(graph);
  graph.map(ets_Float3DAlt({wayPointA.pos.x, wayPointA.pos.y, 0},
                           pose * std::pow(10.0f, wayPointA.lScale)));
  graph.map(toImage);
  // The sample shows it upright.
  graph.principalMat = (toImage.mat * pose).normalizeDet();
  return graph;
}

}  // namespace

float vlf_TracerRevisor::process(const eim_Image& imageA,
                                 const egp_SpatialGraph& inGraphA,
                                 egp_SpatialGraph& outGraphA) const {
  const auto* const image = ebs_cast<eim_ByteImage>(imageA);
  if (image == nullptr) {
    throw ert_Error(
        "float vtr_Revisor::process( const eim_Image& imageA, const "
        "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) "
        "const:imageA (%s) must be eim_ByteImage\n",
        imageA.classId().name);
  }
  const auto& tracer = mainTracerRef.object<vlf_Tracer>();
  const vlf_PatchSize size = tracer.sampleSize();
  if (std::min(size.width, size.height) <= 0 ||
      std::max(size.width, size.height) > eim_MAX_FACE_SIDE) {
    throw ert_Error(
        "float vlf_TracerRevisor::process( ... ) const:\nno sample has %i x %i "
        "pixels",
        size.width, size.height);
  }
  const ets_Float2DVec centre(0.5f * size.width, 0.5f * size.height);
  ets_Float2DAlt toSample =
      egp_alt(inGraphA, turnedModel(tracer, inGraphA), ets_RIGID);
  toSample.vec += centre;
  eim_ByteImage sample;
  eim_filterWarp(sample, *image, toSample, size.width, size.height,
                 kScaleThreshold, true, false);

  vlf_WayPoint wayPoint;
  wayPoint.reset(centre);
  tracer.evaluate(sample, wayPoint);
  if (wayPoint.status != 0 && (minStage == -1 || wayPoint.stage < minStage)) {
    return -1;
  }
  // Each stage that was passed adds at least 1.
  const double margin =
      double{wayPoint.confidence} - static_cast<float>(wayPoint.stage);
  if (postTracerRef.ptr) {
    postTracerRef.object<vlf_Tracer>().evaluate(sample, wayPoint);
  }
  outGraphA = foundFace(tracer, wayPoint, toSample.inverse());
  return static_cast<float>(margin / (margin + 1));
}

template <typename Function>
void vlf_TracerRevisor::forTracers(const Function& functionA) {
  for (ebs_ObjectRef* const ref : {&mainTracerRef, &postTracerRef}) {
    if (ref->ptr) functionA(ref->object<vlf_Tracer>());
  }
}

void vlf_TracerRevisor::setSharedData(ebs_Object* dataA) {
  forTracers([=](vlf_Tracer& tracerA) { tracerA.setSharedData(dataA); });
}

void vlf_TracerRevisor::releaseSharedData(ebs_Object* dataA) {
  forTracers([=](vlf_Tracer& tracerA) { tracerA.releaseSharedData(dataA); });
}

FACE_NAMESPACE_END
