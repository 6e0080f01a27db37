#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

// Several cues of one face, made in different ways. Alone, two of them are as
// similar as their parts on average, as far as both have them.
//
// As a template it has those of the parts one after the other, behind
//
//   0  length in bytes
//   1  number of this class
//   2  0
//   3  number of parts
//   4  what brings the sum of all words to 0xFFFFFFFF
class vfr_FusedCue : public ebs_TmplRecord<vfr_FusedCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vfr_FusedCue)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cue arr = ", selfA.parts);
  }
  void collectivate() override { parts.collectivate(); }
  void free() override { parts.free(); }

  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;

  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;

  ebs_ObjectArr parts;
};

// Compares the parts of such cues, each with a relator of its own. Their
// similarities count by weights; negative ones do not count at all. Or a map
// decides, which gets the similarities times their weights.
class vfr_FusedRelator : public ebs_TmplRecord<vfr_FusedRelator, evc_Relator> {
 public:
  FACE_CLASS_ID(vfr_FusedRelator)
  static constexpr ebs_RecordTraits kRecord{103};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("relator arr = ", selfA.relators);
    visitA("weight arr = ", selfA.weights);
    visitA("scl map = ", selfA.scalarMap, 101);
  }
  // Version 1.02 also had settings for clusters.
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override { relators.collectivate(); }
  void free() override;

  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override;
  // Both need as many parts as there are weights.
  float sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
            int32 arr2SizeA) const override;
  // The similarities times their weights.
  void vec(const evc_Cue& cue1A, const evc_Cue& cue2A,
           ets_FloatVec& vecA) const override;

  ebs_ObjectArr relators;
  ebs_FloatArr weights;
  ebs_ObjectRef scalarMap;  // An ets_ScalarMap, or none.

 private:
  ebs_FloatArr simsOfParts(const evc_Cue& cue1A, const evc_Cue& cue2A,
                           const char* signatureA) const;
  ets_FloatVec weighted(const ebs_FloatArr& simsA) const;
  float join(const ebs_FloatArr& simsA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_FUSEDCUE_H_
