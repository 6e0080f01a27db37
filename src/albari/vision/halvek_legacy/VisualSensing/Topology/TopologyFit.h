#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGYFIT_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGYFIT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Detection.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Topology.h"

FACE_NAMESPACE_BEGIN

// Finds the face that fits best to what detectors saw in an image: how it is
// turned, how large it is, and then its shape.
//
//   ets_Float3DMat pose;
//   fit.setTopology(topology, lastFace);
//   if (fit.process(detection, pose, face) < vtp_NO_FIT) ...
//
// Fits return the energy of the shape that they find, or more than vtp_NO_FIT
// if the detections do not determine one. Detections need the ids of the
// topology.
class vtp_TopologyFit
    : public ebs_TmplRecord<vtp_TopologyFit, vde_PoseEstimator> {
 public:
  FACE_CLASS_ID(vtp_TopologyFit)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("topology =         ", selfA.topology);
    visitA("default std dev =  ", selfA.defaultStdDev);
    visitA("rigid iterations = ", selfA.rigidIterations);
    visitA("isotropic fit =    ", selfA.isotropicFit);
  }

  // The topology in the size that a graph has in its image.
  void setTopology(const vtp_Topology& topologyA,
                   const egp_SpatialGraph& graphA);

  // The scaled rotation that takes the topology closest to what was seen.
  ets_Float3DMat rigidMat(const vtp_Detection& detectionA) const;
  ets_Float3DMat rigidMat(const egp_SpatialGraph& graphA) const;
  // The same without the scale.
  void process(const egp_SpatialGraph& graphA,
               ets_Float3DMat& outPoseMatA) const override;
  using vde_PoseEstimator::process;
  // The rotation, and then the shape. Both stay as they are if there is no fit.
  float process(const vtp_Detection& detectionA, ets_Float3DMat& rigidA,
                egp_SpatialGraph& graphA) const;

  // The shape, by the full precisions or the isotropic ones.
  static float fit(const vtp_Topology& topologyA,
                   const vtp_Detection& detectionA, ets_FloatVec& shapeA);
  static float fitIsotropic(const vtp_Topology& topologyA,
                            const vtp_Detection& detectionA,
                            ets_FloatVec& shapeA);
  // The scaled rotation, in so many steps, by at least three landmarks. Returns
  // what is left of the distances.
  static float fitRigid(const vtp_Topology& topologyA,
                        const vtp_Detection& detectionA, int32 iterationsA,
                        ets_Float3DMat& rigidA);

  ebs_ObjectRef topology;   // A vtp_Topology.
  float defaultStdDev = 1;  // Of the nodes of graphs, in pixels.
  int32 rigidIterations = 10;
  bool isotropicFit = false;
};

constexpr float vtp_NO_FIT = 1e30f;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_TOPOLOGYFIT_H_
