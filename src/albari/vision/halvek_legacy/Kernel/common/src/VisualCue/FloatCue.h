#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_FLOATCUE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_FLOATCUE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// A vector of features. Two vectors of the same length are as similar as their
// product is large: the logistic function takes it to 0..1, and the centre of
// that function to 0.5.
class evc_FloatCue : public ebs_TmplRecord<evc_FloatCue, evc_Cue> {
 public:
  FACE_CLASS_ID(evc_FloatCue)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec = ", selfA.features);
    visitA("format id = ", selfA.format, 101);
    visitA("fermi center = ", selfA.fermiCenter, 102);
    visitA("fermi factor = ", selfA.fermiFactor, 102);
  }
  void free() override { features.free(); }

  int32 formatId() const override { return format; }
  // Of vectors with different lengths, the longer one is cut, and what is left
  // of it brought to length 1.
  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  // With several cues, which takes less time than one after the other.
  void sims(const evc_Cue* const* cuesA, int32 countA, float* simsA) const;
  // The products of the single features.
  void vec(const evc_Cue& cueA, ets_FloatVec& vecA) const override;

  ets_FloatVec features;
  int32 format = 0;
  float fermiCenter = 0;
  float fermiFactor = 20;

 private:
  float simOf(const evc_FloatCue& cueA, float productA) const;
  const evc_FloatCue& comparable(const evc_Cue& cueA,
                                 const char* signatureA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_FLOATCUE_H_
