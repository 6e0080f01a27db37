/*
 * Supplies the two steps that vfv_PairFvc leaves open for patches: a check that the cues share one
 * radius, and the normalized patch of a single cue.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/PatchFvc.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"

FACE_NAMESPACE_BEGIN

std::vector<vfv_CueInfo> vfv_PatchFvc::usedCues(const char* functionA) const {
  std::vector<vfv_CueInfo> cues = vfv_PairFvc::usedCues(functionA);
  for (const vfv_CueInfo& cue : cues) {
    // Mirror images are compared too. An empty list never gets here, so cues[0] exists.
    if (cue.radius != cues[0].radius) {
      throw ert_Error("%s:\nradius mismatch", functionA);
    }
  }
  return cues;
}

ets_FloatVec vfv_PatchFvc::featuresOf(const vfv_CueInfo& cueA,
                                      const vfv_CueView& viewA,
                                      const eim_ByteImage& imageA) const {
  constexpr char kFunction[] = "void vfv_PatchFvc::getData(....)";
  // Normalizing has to come before the caller multiplies by the weight of the side, or it would
  // cancel that weight.
  ets_FloatVec vec = vfs_normVec(vfv_patch(cueA, viewA, imageA, kFunction));
  ets_mapVector(cueA.map, vec);
  return vec;
}

FACE_NAMESPACE_END
