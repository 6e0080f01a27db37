#include "albari/vision/halvek_legacy/VisualSensing/Detection/LandmarkerModule.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphOperator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/BoxParam.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LightEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseAlt.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/SurfaceEstimator.h"

FACE_NAMESPACE_BEGIN

namespace {

// The template moved onto the landmarks, which may be others.
egp_SpatialGraph fitted(const egp_SpatialGraph& templateA,
                        const egp_SpatialGraph& landmarksA) {
  egp_SpatialGraph graph = templateA;
  const int32 common = egp_CommonNodes(graph, landmarksA).indices1.size();
  if (common == 2 || common == 3) {
    graph.map(vde_poseAlt(graph, landmarksA));
    graph.transform({1, 0, 0, 0, 1, 0, 0, 0, 0}, {});  // Without depths.
  } else {
    ege_RBFMap3D map;
    egp_rbfMap3D(graph, landmarksA, map, ets_RIGID, ege_RBF_LINEAR);
    graph.map(map);
  }
  graph.principalMat = landmarksA.principalMat;
  return graph;
}

}  // namespace

void vde_LandmarkerModule::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const eim_ImagePtr image = vde_imageOf(carrier, allowColor);
  if (!localDetector.ptr) {
    throw ert_Error(
        "void vfr_VdeLandmarker::inProcess() const:\ndetector is missing");
  }
  // A copy: other carriers may hold the graph, too.
  ebs_ObjectRef graphRef(carrier.object(epi_MAIN_SPATIAL_GRAPH));
  auto& graph = graphRef.object<egp_SpatialGraph>();
  float confidence =
      localDetector.object<vde_LocalDetector>().process(*image, graph, graph);
  if (graphOperator.ptr) {
    graphOperator.object<egp_GraphOperator>().process(graph);
  }
  if (poseEstimator.ptr) {
    ets_Float3DMat poseMat;
    poseEstimator.object<vde_PoseEstimator>().process(*image, graph, poseMat);
    graph.principalMat = poseMat;
  }
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(graph);

  if (lightEstimator.ptr) {
    carrier.set(epi_LIGHT_INFO)
        .set(lightEstimator.object<vde_LightEstimator>().estimate(*image,
                                                                  graph));
  }
  if (surfaceEstimator.ptr) {
    carrier.set(epi_SURFACE_GRAPH)
        .set(surfaceEstimator.object<vde_SurfaceEstimator>().surface(graph));
  }
  carrier.set(epi_POSE_INFO)
      .set(vde_poseFloatVec(vde_poseVec(graph.principalMat, vde_EULER_ZXY)));
  const egp_SpatialGraph toolkitGraph =
      sdkGraph.ptr ? fitted(sdkGraph.object<egp_SpatialGraph>(), graph) : graph;
  carrier.set(epi_TOOLKIT_GRAPH).set(toolkitGraph);
  if (boxParam.ptr) {
    carrier.set(epi_TOOLKIT_BOUNDING_BOX)
        .set(boxParam.object<vde_BoxParam>().box(toolkitGraph));
  }

  if (confMap.ptr) {
    confidence = confMap.object<ets_ScalarOperator>().map(confidence);
  }
  carrier.confidence(confidence);
  carrier.own<ebs_ObjectSSet>(epi_ATTRIBUTES)
      .set("lm-conf", ebs_makeObj<ebs_FloatObj>(confidence));
  carrier.set(epi_LM_ID).set(
      ebs_makeObj<ebs_IntObj>(static_cast<int32>(moduleId)));
  carrier.setTopFlag(true);
}

FACE_NAMESPACE_END
