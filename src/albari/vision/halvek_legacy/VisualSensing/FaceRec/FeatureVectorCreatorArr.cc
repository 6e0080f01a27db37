/*
 * Runs each creator on the same image and graph, appends their vectors in list order, then
 * normalizes and maps the joined vector if asked to.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreatorArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

float vfr_FeatureVectorCreatorArr::process(const eim_Image& imageA,
                                           const egp_SpatialGraph& graphA,
                                           ets_FloatVec& vecA) const {
  ets_FloatVec joined;
  ets_FloatVec part;
  float weights = 0;
  for (int32 i = 0; i < creators.size(); ++i) {
    const float weight =
        creators.elementAs<vcv_FeatureVectorCreator>(i).process(imageA, graphA,
                                                                part);
    // Lengths 3 and 1 with weights 1 and 0.2 give 3.2 / 4 = 0.8 in the end.
    weights += weight * static_cast<float>(part.size());
    if (weightByConfidence) part *= weight;
    joined.append(part);
  }
  // Written only after the loop, so a creator that throws leaves vecA as it was.
  vecA = joined;
  if (normalizeVector) vecA.normalize();
  ets_mapVector(vectorMap, vecA);
  return joined.size() > 0 ? weights / static_cast<float>(joined.size()) : 0;
}

FACE_NAMESPACE_END
