#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VdeLandmarker.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Attributes.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Frame.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseEstimator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/LocalDetector.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kInProcess[] = "void vfr_VdeLandmarker::inProcess() const";

// What old files have in place of a detector: several, each of which may be a
// collection itself.
vde_LocalDetectorSequence sequenceOf(const ebs_ObjectCollection& detectorsA) {
  vde_LocalDetectorSequence all;
  for (int32 i = 0; i < detectorsA.size(); ++i) {
    const auto& detector = detectorsA.elementAs<ebs_Object>(i);
    if (ebs_cast<ebs_ObjectCollection>(detector) != nullptr) {
      vpf_LocalDetector merged;
      merged.copy(detector);
      all.sequence.append(merged);
    } else if (ebs_cast<vde_LocalDetector>(detector) != nullptr) {
      all.sequence.append(detector);
    } else {
      throw ert_Error(
          "esm_InStream& vfr_VdeLandmarker::read( esm_InStream& inA "
          "):\nInvalid detector object (%s)",
          detector.classId().name);
    }
  }
  return all;
}

}  // namespace

esm_InStream& vfr_VdeLandmarker::read(esm_InStream& inA) {
  constexpr int32 kLastWithCollections = 101;
  epi_Module::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  forFields(*this, ebs_FieldReader{inA, version});
  if (version <= kLastWithCollections && detector.ptr) {
    const auto* const detectors = ebs_cast<ebs_ObjectCollection>(*detector.ptr);
    if (detectors != nullptr) detector.set(sequenceOf(*detectors));
  }
  return inA;
}

void vfr_VdeLandmarker::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const eim_ImagePtr image = vde_imageOf(carrier, allowColor);
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kInProcess);
  const auto* const placer = ebs_cast<vde_LocalDetector>(*detector.ptr);
  if (placer == nullptr) {
    throw ert_Error("%s:\nIncorrect detector attached '%s'", kInProcess,
                    detector.ptr->classId().name);
  }
  // A copy: other carriers may hold the graph, too.
  ebs_ObjectRef faceRef(carrier.object(epi_MAIN_SPATIAL_GRAPH));
  auto& face = faceRef.object<egp_SpatialGraph>();
  const float certainty = placer->process(*image, face, face);
  if (poseEstimator.ptr) {
    const auto* const estimator =
        ebs_cast<vde_PoseEstimator>(*poseEstimator.ptr);
    if (estimator == nullptr) {
      throw ert_Error("%s:\nIncorrect pose estimator attached '%s'", kInProcess,
                      poseEstimator.ptr->classId().name);
    }
    estimator->process(*image, face, face.principalMat);
    carrier.set(epi_POSE_INFO)
        .set(vde_poseFloatVec(vde_poseVec(face.principalMat, vde_EULER_ZXY)));
  }
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(face);
  if (sdkGraph.ptr) carrier.set(epi_TOOLKIT_GRAPH).set(graphForUsers(face));

  // Even powers must not turn doubts into certainty.
  const float confidence =
      certainty > 0 ? std::pow(certainty, confExp) : certainty;
  carrier.confidence(confidence);
  vcl_setAttribute(carrier.own<ebs_ObjectSSet>(epi_ATTRIBUTES), "lm-conf",
                   confidence);
  carrier.setTopFlag(true);
}

egp_SpatialGraph vfr_VdeLandmarker::graphForUsers(
    const egp_SpatialGraph& faceA) const {
  egp_SpatialGraph graph = sdkGraph.object<egp_SpatialGraph>();
  if (depthSdkGraph) graph.transform(faceA.principalMat, graph.center());
  vfs_bendGraph(faceA, graph);
  graph.principalMat = faceA.principalMat;
  return graph;
}

FACE_NAMESPACE_END
