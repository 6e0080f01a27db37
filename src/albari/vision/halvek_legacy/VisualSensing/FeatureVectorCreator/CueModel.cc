/*
 * Adds up the jets of a model, and pairs each base cue with its mirror image.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueModel.h"

FACE_NAMESPACE_BEGIN

int32 vfv_CueModel::totalJetSize() const {
  int32 total = 0;
  for (int32 i = 0; i < size(); ++i) total += jetSize(i);
  return total;
}

// Index 5 gives base cue 2, mirrored, because 5 is odd. The change is made to a copy, so the base
// model stays as it is.
vfv_CueInfo vfv_SymCueModel::cue(int32 indexA) const {
  vfv_CueInfo cue = baseModel.object<vfv_CueModel>().cue(indexA / 2);
  return indexA % 2 == 0 ? cue : cue.mirror(xCenter);
}

FACE_NAMESPACE_END
