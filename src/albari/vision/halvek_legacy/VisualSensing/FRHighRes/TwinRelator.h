#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINRELATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINRELATOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Band.h"

FACE_NAMESPACE_BEGIN

// Compares the first cues of twins, and where that leaves doubts, the second
// ones, too.
class vfh_TwinRelator : public ebs_TmplRecord<vfh_TwinRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_TwinRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("rel 1 ref =  ", selfA.relator1);
    visitA("rel 2 ref =  ", selfA.relator2);
    vfh_TwinBand::forFields(selfA.band, visitA);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  // Here, both relators have to be there.
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;

  // An evc_Relator each. Without one, the cues decide.
  ebs_ObjectRef relator1;
  ebs_ObjectRef relator2;
  vfh_TwinBand band;
};

// Compares a cue with many others in two ways. The second one has a say where
// the first leaves doubts, unless it says less than 0.
class vfh_TwinArrRelator
    : public ebs_TmplRecord<vfh_TwinArrRelator, evc_ArrRelator> {
 public:
  FACE_CLASS_ID(vfh_TwinArrRelator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("rel 1 ref =        ", selfA.relator1);
    visitA("sim normer 1 ref = ", selfA.normer1);
    visitA("rel 2 ref =        ", selfA.relator2);
    visitA("sim normer 2 ref = ", selfA.normer2);
    vfh_TwinBand::forFields(selfA.band, visitA);
  }

  void sim(const evc_Cue& cueA, const ebs_ObjectCollection& cueArrA,
           ebs_FloatArr& simArrA) const override;

  ebs_ObjectRef relator1;  // An evc_Relator or an evc_ArrRelator.
  ebs_ObjectRef relator2;  // An evc_Relator.
  // Each a vfs_SimNormer, if any: of what the first one says, and of the
  // result.
  ebs_ObjectRef normer1;
  ebs_ObjectRef normer2;
  vfh_TwinBand band;
};

// Compares only the first cues of twins.
class vfh_TwinCue1Relator
    : public ebs_TmplRecord<vfh_TwinCue1Relator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_TwinCue1Relator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator = ", selfA.relator);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  ebs_ObjectRef relator;  // As above.
};

// Compares only the second cues of twins. -1 if one is missing.
class vfh_TwinCue2Relator
    : public ebs_TmplRecord<vfh_TwinCue2Relator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfh_TwinCue2Relator)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator = ", selfA.relator);
  }

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  using evc_Relator::sim;

  ebs_ObjectRef relator;  // As above.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_TWINRELATOR_H_
