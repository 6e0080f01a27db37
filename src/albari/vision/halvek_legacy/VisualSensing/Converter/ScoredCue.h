#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SCOREDCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SCOREDCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Another cue and how good it is. Relators get the other one.
class vcv_ScoredCue : public ebs_TmplRecord<vcv_ScoredCue, evc_Cue> {
 public:
  FACE_CLASS_ID(vcv_ScoredCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cue ref = ", selfA.cueRef);
    visitA("score =   ", selfA.scoreE);
  }

  float score() const override { return scoreE; }
  void score(float scoreA) override { scoreE = scoreA; }
  float sim(const evc_Cue& cueA, const evc_Relator& relatorA) const override;
  using evc_Cue::sim;

  ebs_ObjectRef cueRef;

 private:
  float scoreE = 0;
};

// The cue that a scored one holds. Others are that themselves.
const evc_Cue& vcv_unscored(const evc_Cue& cueA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_SCOREDCUE_H_
