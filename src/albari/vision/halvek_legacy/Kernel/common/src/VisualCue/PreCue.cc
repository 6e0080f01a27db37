/*
 * Supplies the fallback for pre-cues without a stored graph and the creation of a pre-cue as a new
 * object.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/PreCue.h"

FACE_NAMESPACE_BEGIN

void evc_PreCue::getGraph(egp_SpatialGraph&) const {
  throw ert_Error(
      "%s:\nFunction is not available in %s",
      "virtual void evc_PreCue::getGraph( egp_SpatialGraph& graphA ) const",
      classId().name);
}

ebs_ObjectRef evc_PreCueCreator::createPreCue(const eim_Image& imageA,
                                              const egp_SpatialGraph& graphA,
                                              int32 idA) const {
  // The object must exist first, since the virtual overload only fills a pre-cue of the class
  // named here.
  ebs_ObjectRef ref(preCueClassId());
  createPreCue(imageA, graphA, idA, ref.object<evc_PreCue>());
  return ref;
}

FACE_NAMESPACE_END
