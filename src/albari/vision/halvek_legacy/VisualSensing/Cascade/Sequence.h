#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SEQUENCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SEQUENCE_H_

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"

FACE_NAMESPACE_BEGIN

// Several features as one longer cascade: each goes on with the opinion of the
// one before, until one has decided. Self is the class derived from this one,
// Feature the interface of its family.
template <typename Self, typename Feature>
class vbs_TmplSequence : public ebs_TmplRecord<Self, Feature> {
 public:
  using Patch = typename Feature::Patch;
  using Opinion = typename Feature::Opinion;
  using Specs = typename Feature::Specs;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("arr = ", selfA.arrE);
    visitA("active size = ", selfA.activeSizeE);
  }
  // Raises unless all are features. Then there are none.
  esm_InStream& read(esm_InStream& inA) override {
    try {
      ebs_TmplRecord<Self, Feature>::read(inA);
      for (const ebs_ObjectRef& ref : arrE) ref.template object<Feature>();
    } catch (...) {
      arrE.free();
      throw;
    }
    return inA;
  }
  // A copy, of which all stages are used.
  void append(const Feature& featureA) {
    arrE.append().set(featureA);
    resetActiveStages();
  }

  int32 atoms() const override { return sum(&Feature::atoms, arrE.size()); }
  int32 stages() const override { return sum(&Feature::stages, arrE.size()); }
  int32 activeStages() const override {
    return sum(&Feature::activeStages,
               activeSizeE < 0 ? arrE.size() : activeSize());
  }
  // The first of all stages, at least one.
  void activeStages(int32 stagesA) override;
  void resetActiveStages() override {
    forAll([](Feature& featureA) { featureA.resetActiveStages(); });
    activeSizeE = arrE.size();
  }

  // The first feature's. Without one, 1 and 0.
  int32 transRange() const override {
    return arrE.size() == 0 ? 1 : feature(0).transRange();
  }
  int32 patchWidth() const override {
    return arrE.size() == 0 ? 0 : feature(0).patchWidth();
  }
  int32 patchHeight() const override {
    return arrE.size() == 0 ? 0 : feature(0).patchHeight();
  }
  // The last feature's. Raise without one.
  const Specs& specs() const override {
    requireFeatures("const %f_Specs& %s::specs() const");
    return feature(arrE.size() - 1).specs();
  }
  void specs(const Specs& specsA) override {
    requireFeatures("void %s::specs( const %f_Specs& specsA )");
    forAll([&](Feature& featureA) { featureA.specs(specsA); });
  }
  void checkIntegrity() const override {
    for (int32 i = 0; i < arrE.size(); ++i) feature(i).checkIntegrity();
  }

  float activity(const Patch& patchA) const override {
    float activity = 0;
    for (int32 i = 0; i < activeSize(); ++i) {
      activity += feature(i).activity(patchA);
    }
    return activity;
  }
  // Leave the opinion as it is if there are no features. Then test() rejects.
  int32 evaluate(const Patch& patchA, Opinion& opinionA) const override {
    return chain(opinionA, [&](const Feature& featureA) {
      return featureA.evaluate(patchA, opinionA);
    });
  }
  int32 evaluate(const Patch& patchA, float invDevA,
                 Opinion& opinionA) const override {
    return chain(opinionA, [&](const Feature& featureA) {
      return featureA.evaluate(patchA, invDevA, opinionA);
    });
  }
  int32 test(const Patch& patchA) const override {
    Opinion opinion;
    opinion.status = vbs_REJECTED;
    return evaluate(patchA, opinion);
  }
  int32 test(const Patch& patchA, float invDevA) const override {
    Opinion opinion;
    opinion.status = vbs_REJECTED;
    return evaluate(patchA, invDevA, opinion);
  }

  // Those that are not used turn, too.
  void roll(float angleA) override {
    forAll([&](Feature& featureA) { featureA.roll(angleA); });
  }
  void mirror(float angleA) override {
    forAll([&](Feature& featureA) { featureA.mirror(angleA); });
  }

 private:
  int32 activeSize() const { return std::min(activeSizeE, arrE.size()); }
  // All elements were found to be features.
  const Feature& feature(int32 indexA) const {
    return static_cast<const Feature&>(*arrE[indexA].ptr);
  }
  template <typename Function>
  void forAll(const Function& functionA) {
    for (const ebs_ObjectRef& ref : arrE) {
      functionA(static_cast<Feature&>(*ref.ptr));
    }
  }
  int32 sum(int32 (Feature::*countA)() const, int32 sizeA) const {
    int32 sum = 0;
    for (int32 i = 0; i < sizeA; ++i) sum += (feature(i).*countA)();
    return sum;
  }
  template <typename Evaluate>
  int32 chain(const Opinion& opinionA, const Evaluate& evaluateA) const {
    for (int32 i = 0; i < activeSize(); ++i) {
      if (evaluateA(feature(i)) != vbs_PASSED) break;
    }
    return opinionA.status;
  }
  void requireFeatures(const char* signatureA) const {
    if (arrE.size() > 0) return;
    throw vbs_error(signatureA, Self::staticClassId(), "sequence is empty");
  }

  ebs_ObjectArr arrE;
  // How many features are used. If it is negative, none are, but the stages of
  // all count as active.
  int32 activeSizeE = 0;
};

template <typename Self, typename Feature>
void vbs_TmplSequence<Self, Feature>::activeStages(int32 stagesA) {
  if (stagesA < 1) {
    throw vbs_error("void %s::activeStages( int32 stagesA )",
                    Self::staticClassId(), "stagesA <= 0");
  }
  activeSizeE = 0;
  int32 left = stagesA;
  for (const ebs_ObjectRef& ref : arrE) {
    if (left == 0) break;
    Feature& feature = static_cast<Feature&>(*ref.ptr);
    feature.resetActiveStages();
    if (feature.stages() > left) feature.activeStages(left);
    left -= std::min(left, feature.stages());
    ++activeSizeE;
  }
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_SEQUENCE_H_
