#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Cue.h"

FACE_NAMESPACE_BEGIN

// Many cues in one, such as those of all places of a face. Two collections are
// as similar as their cues on average, as far as both have them. Any other cue
// is compared with all.
class evc_CueCollection : public evc_Cue {
 public:
  FACE_CLASS_ID(evc_CueCollection)

  virtual int32 size() const = 0;
  // The next call may overwrite it.
  virtual const evc_Cue& cue(int32 indexA) const = 0;

  float sim(const evc_Cue& cueA) const override;
  using evc_Cue::sim;
  float disp(const evc_Cue& cueA, ets_Float2DVec& vecA) const override;
  // Cue by cue. The other one needs as many.
  ets_Float2DVecArr& dispArr(const evc_CueCollection& collA,
                             ets_Float2DVecArr& vecArrA,
                             ebs_FloatArr& simArrA) const;
  // As the first cue does.
  ebs_ObjectPtr createTrafo(int32 precisionA) const override;

  // Raises if there are fewer.
  void requireSize(int32 sizeA) const;

 private:
  template <typename Function>
  float mean(const evc_Cue& cueA, const Function& functionA) const;
};

// Cues of any class, which it owns.
class evc_CueArr : public evc_CueCollection {
 public:
  FACE_CLASS_ID(evc_CueArr)

  evc_CueArr() = default;
  evc_CueArr(const evc_CueArr&) = default;

  evc_CueArr& operator=(const evc_CueArr&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override {
    return *this = ebs_convert<evc_CueArr>(objectA);
  }
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override { cues.collectivate(); }
  void free() override { cues.free(); }

  int32 size() const override { return cues.size(); }
  const evc_Cue& cue(int32 indexA) const override {
    return cues.elementAs<evc_Cue>(indexA);
  }

  // Behind its header, a template has those of the cues.
  int32 exportSize() const override;
  int32 exportArr(uint32* arrA, int32 arrSizeA) const override;
  int32 importArr(const uint32* arrA, int32 arrSizeA) override;

  ebs_ObjectArr cues;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_CUEARR_H_
