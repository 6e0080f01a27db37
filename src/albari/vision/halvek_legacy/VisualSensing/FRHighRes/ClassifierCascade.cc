/*
 * Scores a vector by asking classifiers in order and stopping at the first whose answer leaves its
 * band of thresholds. A classifier is either a weight vector, used by dot product, or a scalar
 * map. If all answers stay inside their bands, the mean of their positions gives the result.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ClassifierCascade.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Band.h"

FACE_NAMESPACE_BEGIN

namespace {

float classify(const ebs_ObjectRef& classifierA, const ets_FloatVec& vecA) {
  const auto* const weights = ebs_cast<ets_FloatVec>(classifierA.ptr);
  return weights != nullptr ? weights->dotPrd(vecA)
                            : classifierA.object<ets_ScalarMap>().map(vecA);
}

}  // namespace

float vfh_ClassifierCascade::map(const ets_FloatVec& vecA) const {
  const int32 count = classifiers.size();
  // Surplus thresholds are accepted, missing ones throw before a classifier is asked.
  if (upperThresholds.size() < count || lowerThresholds.size() < count) {
    throw ert_Error(
        "float vfh_ClassifierCascade::map( const ets_FloatVec& vecA ) "
        "const:\n%i classifiers, but %i and %i thresholds",
        count, lowerThresholds.size(), upperThresholds.size());
  }
  if (count == 0) return 0;
  float sum = 0;
  for (int32 i = 0; i < count; ++i) {
    const float result = classify(classifiers[i], vecA);
    const float lower = lowerThresholds[i];
    const float upper = upperThresholds[i];
    // With a lower threshold of 0, an answer of -2 gives -0.5 - 2 * 0.25 = -1. An answer equal to
    // a threshold is still unsure.
    if (result < lower) return -0.5f + (result - lower) * 0.25f;
    if (result > upper) return 0.5f + (result - upper) * 0.25f;
    sum += vfh_position(result, lower, upper);
  }
  return sum / static_cast<float>(count) - 0.5f;
}

FACE_NAMESPACE_END
