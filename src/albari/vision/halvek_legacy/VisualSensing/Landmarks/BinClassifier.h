#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_BINCLASSIFIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_BINCLASSIFIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Classifier/BinClassifier.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"

FACE_NAMESPACE_BEGIN

class vlf_Feature;

// Says how much a face has of something by a feature that was trained for it,
// such as for open eyes.
class vlf_BinClassifier
    : public ebs_TmplRecord<vlf_BinClassifier, vcl_BinClassifier> {
 public:
  FACE_CLASS_ID(vlf_BinClassifier)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tag =            ", selfA.tag);
    visitA("patch size =     ", selfA.patchSize);
    visitA("border =         ", selfA.border);
    visitA("feature switch = ", selfA.featureSwitch, 102);
    visitA("patch trafo =    ", selfA.patchTrafo);
    visitA("feature =        ", selfA.feature);
    visitA("stage base =     ", selfA.stageBase);
    visitA("conf operator =  ", selfA.confOperator);
  }

  esm_InStream& read(esm_InStream& inA) override;

  const char* classTag() const override { return tag.c_str(); }
  float process(const eim_Image& imageA,
                const egp_SpatialGraph& graphA) const override;

  ebs_String tag;
  vlf_PatchSize patchSize;  // Of the feature's window.
  int32 border = 0;         // By how many pixels it may miss the face.
  // A vcl_Switch, or none. With it, the feature is an ebs_ObjectCollection of
  // which it chooses one.
  ebs_ObjectRef featureSwitch;
  ebs_ObjectRef patchTrafo;    // A vde_ImageTrafo that cuts the face out.
  ebs_ObjectRef feature;       // A vlf_Feature.
  float stageBase = 0;         // See vlf_weigh.
  ebs_ObjectRef confOperator;  // An ets_ScalarOperator for the score, or none.

 private:
  const vlf_Feature& choose(const eim_Image& imageA,
                            const egp_SpatialGraph& graphA) const;
};

// The same by a feature for it and one against it.
class vlf_BinSymClassifier
    : public ebs_TmplRecord<vlf_BinSymClassifier, vcl_BinClassifier> {
 public:
  FACE_CLASS_ID(vlf_BinSymClassifier)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("tag = ", selfA.tag);
    visitA("patch size =    ", selfA.patchSize);
    visitA("border =        ", selfA.border);
    visitA("patch trafo =   ", selfA.patchTrafo);
    visitA("pos feature =   ", selfA.posFeature);
    visitA("neg feature =   ", selfA.negFeature);
    visitA("stage base =    ", selfA.stageBase);
    visitA("conf operator = ", selfA.confOperator);
  }

  esm_InStream& read(esm_InStream& inA) override;

  const char* classTag() const override { return tag.c_str(); }
  float process(const eim_Image& imageA,
                const egp_SpatialGraph& graphA) const override;

  ebs_String tag;
  vlf_PatchSize patchSize;
  int32 border = 0;
  ebs_ObjectRef patchTrafo;
  ebs_ObjectRef posFeature;  // Two of vlf_Feature.
  ebs_ObjectRef negFeature;
  float stageBase = 0;
  ebs_ObjectRef confOperator;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_BINCLASSIFIER_H_
