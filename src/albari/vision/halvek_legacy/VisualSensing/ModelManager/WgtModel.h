/*
 * Defines a model as a set of cues under string keys, each with a weight. The model owns
 * vmm_WgtCue entries and hands out only the cues, so users see the interface of vcv_Model and ask
 * for weights by position. Both classes are records whose forFields() lists what is stored.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODEL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODEL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/DoubleVec.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/Model.h"

FACE_NAMESPACE_BEGIN

// A cue, and how much it counts.
class vmm_WgtCue : public ebs_TmplRecord<vmm_WgtCue> {
 public:
  FACE_CLASS_ID(vmm_WgtCue)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  // Self may be const or not, so the same list can serve for writing and for reading. Names and
  // order make up the stored form.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cue ref = ", selfA.cueRef);
    visitA("weight =  ", selfA.weight);
  }

  vmm_WgtCue() = default;
  // Holds a copy.
  vmm_WgtCue(const evc_Cue& cueA, double weightA)
      : cueRef(cueA), weight(weightA) {}

  ebs_ObjectRef cueRef;  // An evc_Cue.
  // Counts only in proportion to the others of the model: the manager divides by the sum and takes
  // weights below 0 as 0.
  double weight = 1;
};

// A model whose cues have weights.
class vmm_WgtModel : public ebs_TmplRecord<vmm_WgtModel, vcv_Model> {
 public:
  FACE_CLASS_ID(vmm_WgtModel)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("wgt cue set = ", selfA.wgtCueSetE);
  }
  void free() override { wgtCueSetE.free(); }

  int32 size() const override { return wgtCueSetE.size(); }
  // Refers into the set, so copy the key before removing its entry.
  const ebs_String& key(int32 indexA) const override {
    return wgtCueSetE.key(indexA);
  }
  const evc_Cue& cue(int32 indexA) const override;
  bool contains(const ebs_String& keyA) const override {
    return wgtCueSetE.contains(keyA);
  }
  int32 index(const ebs_String& keyA) const override {
    return wgtCueSetE.find(keyA);
  }
  const evc_Cue& cue(const ebs_String& keyA) const override;
  void remove(const ebs_String& keyA) override { wgtCueSetE.remove(keyA); }
  // Ignores an index out of range.
  void remove(int32 indexA) override;
  // With the weight 1.
  void set(const ebs_String& keyA, const evc_Cue& cueA) override {
    add(keyA, cueA, 1);
  }

  // Replaces what is there.
  void add(const ebs_String& keyA, const evc_Cue& cueA, double weightA);
  // Unlike remove(), this does not check the index itself.
  double weight(int32 indexA) const;
  // All weights, by position.
  ets_DoubleVec wgtVec() const;
  // Takes one weight for each cue, in the order that wgtVec() gives, and raises if the sizes
  // differ.
  void wgtVec(const ets_DoubleVec& vecA);

 private:
  ebs_ObjectSSet wgtCueSetE;  // Of vmm_WgtCue.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_WGTMODEL_H_
