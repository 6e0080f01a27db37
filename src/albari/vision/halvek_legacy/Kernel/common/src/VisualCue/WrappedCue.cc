/*
 * Lets cues stand in for others: one takes over a cue assigned to it, another compares templates
 * held elsewhere.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/WrappedCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

ebs_Object& evc_IdCue::operator=(const ebs_Object& objectA) {
  // Another numbered cue, or an object that is no cue, is assigned as a record; only other cues go
  // into cueRef.
  if (ebs_cast<evc_Cue>(objectA) == nullptr ||
      ebs_cast<evc_IdCue>(objectA) != nullptr) {
    return ebs_TmplRecord::operator=(objectA);
  }
  cueRef.set(objectA);
  return *this;
}

float evc_ExtCue::sim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float evc_ExtCue::sim( const evc_Cue& cueA ) const";
  const auto& cue = ebs_convert<evc_ExtCue>(cueA, kSignature);
  // Both pointers are checked before evc_sim() reads a word.
  return evc_sim(requireData(kSignature), cue.requireData(kSignature));
}

const uint32* evc_ExtCue::requireData(const char* signatureA) const {
  if (data != nullptr) return data;
  throw ert_Error("%s:\nevc_ExtCue::dataPtrE is NULL", signatureA);
}

FACE_NAMESPACE_END
