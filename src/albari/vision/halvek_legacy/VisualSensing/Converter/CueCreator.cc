/*
 * Makes an object of the class that cueClassId() names, which must be an evc_Cue, and has
 * process() fill it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/CueCreator.h"

FACE_NAMESPACE_BEGIN

ebs_ObjectRef vcv_CueCreator::createCue(const eim_Image& imageA,
                                        const egp_SpatialGraph& graphA,
                                        float scoreA) const {
  ebs_ObjectRef ref(cueClassId());
  process(imageA, graphA, scoreA, ref.object<evc_Cue>());
  return ref;
}

FACE_NAMESPACE_END
