#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorPrlArr.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetectorSequence.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kFunction[] =
    "float vde_LocalDetectorPrlArr::process( const eim_Image& imageA, const "
    "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const";

struct Result {
  egp_SpatialGraph graph;
  float confidence;
};

std::vector<Result> resultsOf(const ebs_ObjectRef& arrA,
                              const eim_Image& imageA,
                              const egp_SpatialGraph& inGraphA) {
  if (!arrA.ptr) throw ert_Error("%s:\narray is empty", kFunction);
  const auto* const detectors = ebs_cast<ebs_ObjectCollection>(*arrA.ptr);
  if (detectors == nullptr) {
    throw ert_Error("%s:\nwrong array object (%s)", kFunction,
                    arrA.ptr->classId().name);
  }
  if (detectors->size() == 0) {
    throw ert_Error("%s:\narray is empty", kFunction);
  }
  std::vector<Result> results(detectors->size());
  for (int32 i = 0; i < detectors->size(); ++i) {
    const ebs_ObjectPtr& ptr = detectors->element(i);
    const auto* const detector = ebs_cast<vde_LocalDetector>(ptr);
    if (detector == nullptr) {
      throw ert_Error("%s:\narray contains wrong detector object (%s)",
                      kFunction, ptr ? ptr->classId().name : "NULL");
    }
    results[i].confidence =
        detector->process(imageA, inGraphA, results[i].graph);
  }
  return results;
}

Result mostCertain(const std::vector<Result>& resultsA) {
  return *std::max_element(resultsA.begin(), resultsA.end(),
                           [](const Result& aA, const Result& bA) {
                             return aA.confidence < bA.confidence;
                           });
}

Result appended(const std::vector<Result>& resultsA) {
  Result all = resultsA.front();
  for (size_t i = 1; i < resultsA.size(); ++i) {
    const egp_SpatialGraph& graph = resultsA[i].graph;
    for (int32 j = 0; j < graph.nodeCount(); ++j)
      all.graph.addNode() = graph.node(j);
    all.confidence += resultsA[i].confidence;
  }
  all.confidence /= static_cast<float>(resultsA.size());
  return all;
}

Result fused(const std::vector<Result>& resultsA) {
  Result mean{};
  std::vector<float> weights;  // Of the nodes.
  ets_Float3DMat matSum;
  float sum = 0;
  int32 count = 0;
  for (const auto& [graph, confidence] : resultsA) {
    if (!(confidence > 0)) continue;
    sum += confidence;
    ++count;
    matSum += graph.principalMat * confidence;
    for (int32 i = 0; i < graph.nodeCount(); ++i) {
      int32 index = mean.graph.nodeIndex(graph.node(i).id);
      if (index < 0) {
        index = mean.graph.nodeCount();
        mean.graph.addNode(graph.node(i).id, {});
        weights.push_back(0);
      }
      mean.graph.position(index) += graph.position(i) * confidence;
      weights[index] += confidence;
    }
  }
  if (count == 0) return mean;
  mean.graph.principalMat = matSum * (1 / sum);
  for (int32 i = 0; i < mean.graph.nodeCount(); ++i) {
    mean.graph.position(i) *= 1 / weights[i];
  }
  mean.confidence = sum / static_cast<float>(count);
  return mean;
}

}  // namespace

ets_Float2DVec vde_LocalDetectorPrlArr::pose() const {
  const auto* const detectors = ebs_cast<ebs_ObjectCollection>(arr.ptr);
  return detectors != nullptr ? vde_meanPose(*detectors) : ets_Float2DVec();
}

float vde_LocalDetectorPrlArr::process(const eim_Image& imageA,
                                       const egp_SpatialGraph& inGraphA,
                                       egp_SpatialGraph& outGraphA) const {
  const std::vector<Result> results = resultsOf(arr, imageA, inGraphA);
  Result result;
  if (fusionMethod == "" || fusionMethod == "max conf") {
    result = mostCertain(results);
  } else if (fusionMethod == "append nodes") {
    result = appended(results);
  } else if (fusionMethod == "fuse graphs") {
    result = fused(results);
  } else {
    throw ert_Error("%s:\nUnhandled fusion method '%s'", kFunction,
                    fusionMethod.c_str());
  }
  if (result.confidence < 0) result = {inGraphA, 0};
  outGraphA = result.graph;
  return result.confidence;
}

FACE_NAMESPACE_END
