/*
 * Keeps cues with their weights in a set of vmm_WgtCue entries, reached by key or by position.
 * Weights can be read and replaced as one vector, whose elements stand in the order of the
 * positions.
 */
#include "albari/vision/halvek_legacy/VisualSensing/ModelManager/WgtModel.h"

FACE_NAMESPACE_BEGIN

const evc_Cue& vmm_WgtModel::cue(int32 indexA) const {
  return wgtCueSetE.elementAs<vmm_WgtCue>(indexA).cueRef.object<evc_Cue>();
}

const evc_Cue& vmm_WgtModel::cue(const ebs_String& keyA) const {
  return wgtCueSetE.objectRef(keyA)
      .object<vmm_WgtCue>()
      .cueRef.object<evc_Cue>();
}

void vmm_WgtModel::remove(int32 indexA) {
  // The key is copied because key() refers into the set, from which the entry is about to go. An
  // index out of range does nothing.
  if (indexA >= 0 && indexA < size()) remove(ebs_String(key(indexA)));
}

void vmm_WgtModel::add(const ebs_String& keyA, const evc_Cue& cueA,
                       double weightA) {
  // The entry is made as a vmm_WgtCue, so the cast holds.
  auto& wgtCue = static_cast<vmm_WgtCue&>(
      wgtCueSetE.set(keyA, vmm_WgtCue::staticClassId()));
  wgtCue.cueRef.set(cueA);
  wgtCue.weight = weightA;
}

double vmm_WgtModel::weight(int32 indexA) const {
  return wgtCueSetE.elementAs<vmm_WgtCue>(indexA).weight;
}

ets_DoubleVec vmm_WgtModel::wgtVec() const {
  ets_DoubleVec vec;
  vec.size(size(), false);
  for (int32 i = 0; i < size(); ++i) vec[i] = weight(i);
  return vec;
}

void vmm_WgtModel::wgtVec(const ets_DoubleVec& vecA) {
  // Checked before any weight changes, so a mismatch leaves the model as it was.
  if (vecA.size() != size()) {
    throw ert_Error(
        "void vmm_WgtModel::wgtVec( const ets_DoubleVec& vecA ):\nsize "
        "mismatch");
  }
  for (int32 i = 0; i < size(); ++i) {
    wgtCueSetE.objectRef(key(i)).object<vmm_WgtCue>().weight = vecA[i];
  }
}

FACE_NAMESPACE_END
