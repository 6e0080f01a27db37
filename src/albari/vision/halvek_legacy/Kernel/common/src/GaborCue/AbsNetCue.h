#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_ABSNETCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_ABSNETCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"

FACE_NAMESPACE_BEGIN

// A network that has learnt what a place looks like, and tells how much a jet
// is like it by its magnitudes.
class egc_AbsNetCue : public ebs_TmplRecord<egc_AbsNetCue, evc_Cue> {
 public:
  FACE_CLASS_ID(egc_AbsNetCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gabor param = ", selfA.gaborParam);
    visitA("net ref =     ", selfA.netRef);
  }

  // With an egc_APhCue or an egc_AbsCue. Raises without a network.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // To magnitudes.
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  egc_GaborParam gaborParam;
  ebs_ObjectRef netRef;  // An enn_Net.
};

// One for each node of a face.
class egc_AbsNetCueArr
    : public ebs_TmplRecord<egc_AbsNetCueArr, evc_CueCollection> {
 public:
  FACE_CLASS_ID(egc_AbsNetCueArr)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gabor param = ", selfA.gaborParamE);
    visitA("net arr = ", selfA.netArr);
  }

  int32 size() const override { return netArr.size(); }
  // The same object each time, with another network.
  const egc_AbsNetCue& cue(int32 indexA) const override;
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  // Without networks yet.
  void init(int32 nodesA, const egc_GaborParam& gaborParamA);
  const egc_GaborParam& gaborParam() const { return gaborParamE; }

  ebs_ObjectArr netArr;

 private:
  egc_GaborParam gaborParamE;
  mutable ebs_Temporary<egc_AbsNetCue> cueE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GABORCUE_ABSNETCUE_H_
