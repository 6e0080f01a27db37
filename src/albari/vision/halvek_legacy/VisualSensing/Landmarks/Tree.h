#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TREE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TREE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

FACE_NAMESPACE_BEGIN

// Features as decision trees. The activity of one feature decides which feature
// looks at the window next, and adds to that one's.
class vlf_Branch : public ebs_TmplRecord<vlf_Branch, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_Branch)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("eval = ", selfA.eval);
    visitA("thr =  ", selfA.thr);
    visitA("pos =  ", selfA.pos);
    visitA("neg =  ", selfA.neg);
  }

  const vlf_Specs& specs() const override;
  int32 patchWidth() const override;
  int32 patchHeight() const override;

  float activity(const vlf_Patch& patchA) const override;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  void roll(float angleA) override;
  void mirror(float angleA) override;
  using vlf_Feature::evaluate;
  using vlf_Feature::specs;

  ebs_ObjectRef eval;  // The feature that decides.
  float thr = 0;
  // The next features, for activities from the threshold on and below. Without
  // one the window passes, or is rejected.
  ebs_ObjectRef pos;
  ebs_ObjectRef neg;
};

// A whole tree with specs of its own. Without a root every window passes.
class vlf_Tree : public ebs_TmplRecord<vlf_Tree, vlf_Feature> {
 public:
  FACE_CLASS_ID(vlf_Tree)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("root =  ", selfA.root);
    visitA("specs = ", selfA.specsE);
  }

  int32 activeStages() const override { return -1; }  // Not known.
  const vlf_Specs& specs() const override { return specsE; }
  void specs(const vlf_Specs& specsA) override { specsE = specsA; }
  int32 patchWidth() const override;
  int32 patchHeight() const override;

  float activity(const vlf_Patch& patchA) const override;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  // Rejects what no feature looks at, unless there is no root.
  int32 test(const vlf_Patch& patchA) const override;
  int32 test(const vlf_Patch& patchA, float) const override {
    return test(patchA);
  }
  void roll(float angleA) override;
  void mirror(float angleA) override;
  using vlf_Feature::activeStages;
  using vlf_Feature::evaluate;

  ebs_ObjectRef root;  // A vlf_Branch, or another feature.

 private:
  vlf_Specs specsE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TREE_H_
