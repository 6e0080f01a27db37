#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_RELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_RELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Two cues are as similar as a scalar map finds what their features have in
// common: -1 to 1 become 0 to 1. Without a map, it is the sum of that.
class vfs_ScalarMapRelator
    : public ebs_TmplRecord<vfs_ScalarMapRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfs_ScalarMapRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("scalar map = ", selfA.scalarMap);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  ebs_ObjectRef scalarMap;
};

// Compares a cue with many, then has a vfs_SimNormer look at all similarities.
// Without a relator, the cues compare themselves.
class vfs_RelatorSimNormerArrRelator
    : public ebs_TmplRecord<vfs_RelatorSimNormerArrRelator, evc_ArrRelator> {
 public:
  FACE_CLASS_ID(vfs_RelatorSimNormerArrRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator =    ", selfA.relator);
    visitA("sim normer = ", selfA.simNormer);
  }

  void sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
           ebs_FloatArr& simArrA) const override;

  ebs_ObjectRef relator;
  ebs_ObjectRef simNormer;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_RELATOR_H_
