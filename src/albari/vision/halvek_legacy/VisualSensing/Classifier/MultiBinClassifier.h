#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTIBINCLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTIBINCLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"

FACE_NAMESPACE_BEGIN

// Makes one score of those of several classifiers.
class vcl_MultiBinClassifier
    : public ebs_TmplRecord<vcl_MultiBinClassifier, vcl_BinClassifier> {
 public:
  FACE_CLASS_ID(vcl_MultiBinClassifier)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("classifier arr = ", selfA.classifierArr);
    visitA("scalar map =     ", selfA.scalarMap);
    visitA("class tag = ", selfA.tag);
  }

  // Files may list modules in place of the classifiers that these hold.
  esm_InStream& read(esm_InStream& inA) override;

  const char* classTag() const override { return tag.c_str(); }
  float process(const eim_Image& imageA,
                const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArr classifierArr;  // Of vcl_BinClassifier.
  ebs_ObjectRef scalarMap;      // An ets_ScalarMap of their scores.
  ebs_String tag;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_MULTIBINCLASSIFIER_H_
