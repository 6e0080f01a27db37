#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/VbfLandmarker.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalDetector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Alignment.h"

FACE_NAMESPACE_BEGIN

void vfr_VbfLandmarker::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const auto& image = carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE);
  // A copy: other carriers may hold the graph, too.
  ebs_ObjectRef faceRef(carrier.object(epi_MAIN_SPATIAL_GRAPH));
  auto& face = faceRef.object<egp_SpatialGraph>();
  const float confidence = place(image, face);
  carrier.set(epi_MAIN_SPATIAL_GRAPH).set(face);
  if (sdkGraph.ptr) {
    egp_SpatialGraph graph = sdkGraph.object<egp_SpatialGraph>();
    vfs_bendGraph(face, graph);
    carrier.set(epi_TOOLKIT_GRAPH).set(graph);
  }
  carrier.confidence(confidence);
  carrier.setTopFlag(true);
}

float vfr_VbfLandmarker::place(const eim_ByteImage& imageA,
                               egp_SpatialGraph& faceA) const {
  constexpr char kFunction[] = "void vfr_VbfLandmarker::inProcess() const";
  if (!detector.ptr) throw ert_Error("%s:\ndetector is missing", kFunction);
  if (const auto* const single = ebs_cast<vbf_LocalDetector>(*detector.ptr)) {
    return single->process(imageA, faceA, faceA);
  }
  const auto* const several = ebs_cast<ebs_ObjectCollection>(*detector.ptr);
  if (several == nullptr || several->size() == 0) {
    throw ert_Error("%s:\nIncorrect detector attached '%s'", kFunction,
                    detector.ptr->classId().name);
  }
  float sum = 0;
  for (int32 i = 0; i < several->size(); ++i) {
    sum +=
        several->elementAs<vbf_LocalDetector>(i).process(imageA, faceA, faceA);
  }
  return sum / static_cast<float>(several->size());
}

FACE_NAMESPACE_END
