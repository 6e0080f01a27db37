#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CLASSIFIERCASCADE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CLASSIFIERCASCADE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Classifiers that are asked one after the other until one is sure: below its
// lower threshold it rejects, above the upper one it accepts. The result is
// below -0.5 for what was rejected, above 0.5 for what was accepted, and
// between them for what left all of them unsure.
class vfh_ClassifierCascade
    : public ebs_TmplRecord<vfh_ClassifierCascade, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vfh_ClassifierCascade)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cl arr = ", selfA.classifiers);
    visitA("ut arr = ", selfA.upperThresholds);
    visitA("lt arr = ", selfA.lowerThresholds);
  }

  // As an object of its class: in files it is no ets_ScalarMap.
  bool operator==(const ebs_Object& objectA) const override {
    return ebs_Object::operator==(objectA);
  }

  float map(const ets_FloatVec& vecA) const override;

  // Each an ets_ScalarMap, or an ets_FloatVec to multiply with. Each needs both
  // thresholds.
  ebs_ObjectArr classifiers;
  ebs_FloatArr upperThresholds;
  ebs_FloatArr lowerThresholds;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_CLASSIFIERCASCADE_H_
