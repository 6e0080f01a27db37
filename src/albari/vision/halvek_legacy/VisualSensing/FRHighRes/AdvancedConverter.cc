/*
 * Turns the patches around the landmarks of a face into one feature vector and stores it in the
 * carrier. Each patch is mapped and normalized by itself, then the joined vector is mapped and
 * normalized as a whole.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/AdvancedConverter.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/ConverterSteps.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Patches.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/NormVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

void vfh_AdvancedConverter::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  // Goes first, as the patches are cut from the carrier it works on.
  vcv_placeLandmarks(landmarker, carrier);
  const vfh_Patches patches(
      carrier, {refGraph, eyeDistance, patchWidth, patchBit, warpImage},
      "void vfh_AdvancedConverter::inProcess() const");
  evc_FloatCue cue;
  cue.fermiFactor = 4;
  eim_ByteImage patch;
  for (int32 i = 0; i < patches.size(); ++i) {
    patches.copyTo(i, patch);
    ets_FloatVec vec = vfs_normVec(patch);
    ets_mapVector(localMap, vec);
    // Follows the map, which can shift the mean, and precedes normalize(), as it changes the
    // length.
    vfh_subtractMean(vec);
    cue.features.append(vec.normalize());
  }
  ets_mapVector(globalMap, cue.features);
  // Four patches of length 1 join to a vector of length 2, and globalMap may change that again.
  cue.features.normalize();
  vcv_storeCue(cue, carrier);
}

FACE_NAMESPACE_END
