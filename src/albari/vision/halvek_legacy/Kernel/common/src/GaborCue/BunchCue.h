#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_BUNCHCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_BUNCHCUE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"

FACE_NAMESPACE_BEGIN

// The jets that many faces have at the same place, such as open and closed
// eyes. A new jet is compared with the one that fits best:
//
//   ets_Float2DVec offset;
//   const float similarity = eyes.disp(seen, offset);
//
// Where none of them fits at all, and where there are none, both are 0.
class egc_APhBunchCue
    : public ebs_TmplRecord<egc_APhBunchCue, egc_APhHomCueArr> {
 public:
  FACE_CLASS_ID(egc_APhBunchCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};

  // Takes the jets of any egc_APhHomCueArr.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  // With an egc_APhCue or an egc_AbsCue, by magnitudes.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // The other operations take an egc_APhCue.
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override;
  // By only some components, as egc_APhCue::rangeDisp().
  float rangeDisp(const egc_APhCue& cueA, int32 startA, int32 sizeA,
                  ets_Float2DVec& vecA) const;
  // Only with this fraction of the jets, but at least one: those that are best
  // by magnitudes.
  float fastDisp(const egc_APhCue& cueA, float fractionA,
                 ets_Float2DVec& vecA) const;
  float rangeFastDisp(const egc_APhCue& cueA, float fractionA, int32 startA,
                      int32 sizeA, ets_Float2DVec& vecA) const;
};

// A bunch for each node of a face.
class egc_APhBunchCueArr : public evc_CueCollection {
 public:
  FACE_CLASS_ID(egc_APhBunchCueArr)

  egc_APhBunchCueArr() = default;
  egc_APhBunchCueArr(const egc_APhBunchCueArr&) = default;
  egc_APhBunchCueArr& operator=(const egc_APhBunchCueArr&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override {
    return *this = ebs_convert<egc_APhBunchCueArr>(objectA);
  }
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  // Empty bunches.
  void init(int32 nodesA, const egc_GaborParam& gaborParamA);
  int32 size() const override { return static_cast<int32>(bunchesE.size()); }
  const egc_APhBunchCue& cue(int32 indexA) const override {
    return bunchesE[static_cast<size_t>(indexA)];
  }
  // Of jets with the same wavelets.
  void setBunch(int32 indexA, const egc_APhHomCueArr& jetsA);
  const egc_GaborParam& gaborParam() const { return gaborParamE; }

 private:
  egc_GaborParam gaborParamE;
  std::vector<egc_APhBunchCue> bunchesE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_BUNCHCUE_H_
