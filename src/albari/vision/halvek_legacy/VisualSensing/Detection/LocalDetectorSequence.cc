#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

ets_Float2DVec vde_meanPose(const ebs_ObjectCollection& detectorsA) {
  ets_Float2DVec sum;
  for (int32 i = 0; i < detectorsA.size(); ++i) {
    sum += detectorsA.elementAs<vde_LocalDetector>(i).pose();
  }
  const int32 count = std::max(detectorsA.size(), 1);
  return sum * (1 / static_cast<float>(count));
}

ets_Float2DVec vde_LocalDetectorSequence::pose() const {
  return vde_meanPose(sequence);
}

float vde_LocalDetectorSequence::process(const eim_Image& imageA,
                                         const egp_SpatialGraph& inGraphA,
                                         egp_SpatialGraph& outGraphA) const {
  egp_SpatialGraph graph = inGraphA;
  float sum = 0;
  for (int32 i = 0; i < sequence.size(); ++i) {
    const ebs_ObjectPtr& ptr = sequence.element(i);
    const auto* const detector = ebs_cast<vde_LocalDetector>(ptr);
    if (detector == nullptr) {
      throw ert_Error(
          "float vde_LocalDetectorSequence::process( .... ):\nsequenceE[%i] is "
          "%s (must be vde_LocalDetector)",
          i, ptr ? ptr->classId().name : "NULL");
    }
    sum += detector->process(imageA, graph, graph);
  }
  outGraphA = graph;
  return sequence.size() > 0 ? sum / static_cast<float>(sequence.size()) : 0;
}

FACE_NAMESPACE_END
