#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MultiClassifier.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ShiftedWindows.h"

FACE_NAMESPACE_BEGIN

const char* vlf_MultiClassifier::classTag(int32 classIdxA) const {
  if (classIdxA < 0 || classIdxA >= tagList.size()) {
    throw ert_RangeError(
        "const char* vlf_MultiClassifier::classTag( int32 classIdxA ) "
        "const:\nno class %i",
        classIdxA);
  }
  return tagList[classIdxA].c_str();
}

float vlf_MultiClassifier::process(const eim_Image& imageA,
                                   const egp_SpatialGraph& graphA,
                                   ebs_FloatArr& scoresA, int32* classIdxA,
                                   float* scoreA) const {
  constexpr char kFunction[] =
      "float vlf_MultiClassifier::process( .... ) const";
  const auto& features = ebs_require<ebs_ObjectCollection>(
      featureArr.ptr, kFunction,
      featureArr.ptr ? "invalid feature array" : "feature array missing");
  if (features.size() == 0) {
    throw ert_Error("%s:\nno features available", kFunction);
  }
  const vlf_ShiftedWindows windows(imageA, graphA, patchTrafo, patchSize,
                                   border, kFunction);
  ets_FloatVec scores;
  for (int32 i = 0; i < features.size(); ++i) {
    scores.append(
        windows.mean(ebs_require<vlf_Feature>(features.element(i), kFunction,
                                              "invalid feature"),
                     stageBase));
  }
  ets_mapVector(vectorMap, scores);
  if (scores.size() == 0 || scores.size() != tagList.size()) {
    throw ert_Error("%s:\nnumber of tags mismatch", kFunction);
  }
  for (float& score : scores) {
    score = static_cast<float>(
        std::tanh(0.5 * (double{confFactor} * score + confOffset)));
  }
  scoresA = scores;
  if (classIdxA != nullptr) *classIdxA = scores.maxIndex();
  if (scoreA == nullptr) return scores.max();
  if (classValMap.ptr)
    *scoreA = classValMap.object<ets_ScalarMap>().map(scores);
  return confMap.ptr ? confMap.object<ets_ScalarMap>().map(scores)
                     : scores.max();
}

FACE_NAMESPACE_END
