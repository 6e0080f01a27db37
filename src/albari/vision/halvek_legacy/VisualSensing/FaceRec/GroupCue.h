#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GROUPCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GROUPCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

FACE_NAMESPACE_BEGIN

// Cues of one person, or of some who belong together. A group is as similar to
// others as its best member, at least 0.
class vfr_GroupCue : public ebs_TmplRecord<vfr_GroupCue, evc_CueCollection> {
 public:
  FACE_CLASS_ID(vfr_GroupCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cue arr = ", selfA.cues);
  }
  void free() override { cues.free(); }

  int32 size() const override { return cues.size(); }
  const evc_Cue& cue(int32 indexA) const override {
    return cues.elementAs<evc_Cue>(indexA);
  }

  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;

  ebs_ObjectArr cues;
};

// Compares groups with cues and with other groups: member by member, in which
// way another relator may decide, and then all members as one.
class vfr_GroupRelator : public ebs_TmplRecord<vfr_GroupRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_GroupRelator)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("sim type = ", selfA.simType);
    visitA("neg sim handling = ", selfA.ignoresNegatives, 101);
    visitA("sub relator = ", selfA.subRelator);
  }
  // Version 1.00 had another field, which means nothing any more.
  esm_InStream& read(esm_InStream& inA) override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  vfr_GroupSimType simType = vfr_GS_MAX;
  // Only members with similarities from 0 on count; without any, the group gets
  // -1. For means only.
  bool ignoresNegatives = false;
  ebs_ObjectRef subRelator;  // For two single cues, or none.

 private:
  float simOfGroup(const ebs_FloatArr& simsA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GROUPCUE_H_
