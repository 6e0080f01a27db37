/*
 * Gets a similarity from the map, the inner relator or the cues, and then adjusts it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ScalarMapRelator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

float vfr_ScalarMapRelator::sim(const evc_Cue& cue1A,
                                const evc_Cue& cue2A) const {
  const evc_Relator cuesThemselves;
  const evc_Relator& inner =
      relator.ptr ? relator.object<evc_Relator>() : cuesThemselves;
  const auto innerSim = [&] {
    if (!scalarMap.ptr) return inner.sim(cue1A, cue2A);
    ets_FloatVec vec;
    inner.vec(cue1A, cue2A, vec);
    return scalarMap.object<ets_ScalarMap>().map(vec);
  };
  // The offset comes before the factor: 3.5 with 0.5 and 0.25 gives 1.
  return (innerSim() + simOffset) * simFactor;
}

FACE_NAMESPACE_END
