/*
 * Gives a searcher without an implementation of its own its behaviour: assigning and searching
 * raise an error that names the class, while the preparation counts as finished.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Searcher.h"

FACE_NAMESPACE_BEGIN

void evc_Searcher::assign(const ebs_ObjectCollection&, const evc_Relator&) {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "void evc_Searcher::assign( const ebs_ObjectCollection& "
                  "cueArrA, const evc_Relator& relatorA )",
                  classId().name);
}

// Tells 1 at once, so that a loop running while progress is below 1 ends after a single call.
int32 evc_Searcher::clusterStep(float* progressPtrA) {
  if (progressPtrA != nullptr) *progressPtrA = 1;
  return 0;
}

int32 evc_Searcher::search(const evc_Cue&, int32, ebs_IntArr&,
                           ebs_FloatArr&) const {
  throw ert_Error("%s:\nfunction is not implemented in %s",
                  "int32 evc_Searcher::search( const evc_Cue& probeA, int32 "
                  "sizeA,\tebs_IntArr& idxArrA, ebs_FloatArr& simArrA ) const",
                  classId().name);
}

FACE_NAMESPACE_END
