#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINSWITCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINSWITCH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/Switch.h"

FACE_NAMESPACE_BEGIN

// Answers yes or no, as 1 or 0: whether another switch chooses a certain way,
// or whether a classifier gives at least a certain score.
class vcl_BinSwitch : public ebs_TmplRecord<vcl_BinSwitch, vcl_Switch> {
 public:
  FACE_CLASS_ID(vcl_BinSwitch)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("processor = ", selfA.processor);
    visitA("decision =  ", selfA.decision);
  }

  int32 numberOfCases() const override { return 2; }
  // A classifier needs the image.
  int32 process(const egp_SpatialGraph& graphA) const override;
  int32 process(const eim_Image& imageA,
                const egp_SpatialGraph& graphA) const override;

  ebs_ObjectRef processor;  // A vcl_Switch or a vcl_BinClassifier.
  float decision = 0;       // The way, rounded, or the score.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_BINSWITCH_H_
