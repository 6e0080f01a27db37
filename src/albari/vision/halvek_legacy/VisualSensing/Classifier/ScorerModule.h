#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SCORERMODULE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SCORERMODULE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Module.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Makes one score, such as the quality of a face, of what earlier modules have
// found out about it. The score becomes the confidence and an attribute.
class vcl_ScorerModule : public ebs_TmplRecord<vcl_ScorerModule, epi_Module> {
 public:
  FACE_CLASS_ID(vcl_ScorerModule)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("attr selection = ", selfA.attrSelection);
    visitA("scalar map =     ", selfA.scalarMap);
    visitA("score tag = ", selfA.scoreTag);
  }

  ebs_ObjectRef attrSelection;  // What vcl_attrVec takes.
  ebs_ObjectRef scalarMap;      // An ets_ScalarMap of these attributes.
  ebs_String scoreTag;          // Empty to file no attribute.

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLASSIFIER_SCORERMODULE_H_
