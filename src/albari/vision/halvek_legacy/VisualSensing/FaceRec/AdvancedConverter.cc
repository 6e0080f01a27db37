/*
 * Turns an image with its landmarks into a cue of features. inProcess places the landmarks, lets
 * the creator compute the features from the image and the graph in the carrier, and then maps,
 * cuts and normalizes them in that order before it stores them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/AdvancedConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kInProcess =
    "void vfr_AdvancedConverter::inProcess() const";

}  // namespace

void vfr_AdvancedConverter::inProcess() {
  placeLandmarks();
  epi_CommonDCR& carrier = commonDCR();
  const auto& featureCreator = ebs_require<vfr_FeatureVectorCreator>(
      creator.ptr, kInProcess, "wrong or missing feature vector creator");

  evc_FloatCue cue;
  cue.format = cueFormatId;
  // A starting value: the mapper comes next, and the converter's own settings come last and win
  // unless they are -1.
  cue.fermiFactor = 4;
  const float weight = featureCreator.process(
      carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE),
      carrier.object<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH), cue.features);
  if (const ebs_ObjectSet* const set = mapper(kInProcess)) map(*set, cue);
  if (fermiCenter != -1) cue.fermiCenter = fermiCenter;
  if (fermiFactor != -1) cue.fermiFactor = fermiFactor;
  // Cut after mapping, so outDim counts mapped features, and before the norm, so length 1 holds
  // for those that are kept.
  cut(cue.features, outDim);
  const float length = cue.features.norm();
  if (normalizeVec) cue.features.normalize();

  if (createObjectCue) {
    storeObjectCue(cue.features, length);
  } else {
    storeFloatCue(cue);
  }
  if (createConfCue) {
    throw ert_Error("%s:\ncreateConfCueE no longer suppported", kInProcess);
  }
  if (setConfidence) carrier.confidence(weight);
}

void vfr_AdvancedConverter::storeObjectCue(const ets_FloatVec& featuresA,
                                           float lengthA) {
  ebs_ObjectSet set;
  if (cueBits == 32) {
    set.set(0, featuresA);
  } else {
    set.set(0, ets_CompactVec(featuresA, cueBits));
  }
  // Keeps the scale that normalizing takes away: features 3, 4 go in as 0.6, 0.8 with length 5.
  set.set(1, ebs_makeObj<ebs_FloatObj>(lengthA));
  evc_ObjectCue cue;
  cue.objectRef.set(set);
  storeCue(cue);
}

FACE_NAMESPACE_END
