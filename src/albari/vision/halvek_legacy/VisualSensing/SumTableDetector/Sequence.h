#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SEQUENCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SEQUENCE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Feature.h"

FACE_NAMESPACE_BEGIN

// Adds up the activities of several features. After each, there may be so
// little that the window is rejected, or so much that it is accepted.
class vpf_Sequence : public ebs_TmplRecord<vpf_Sequence, vpf_Feature> {
 public:
  FACE_CLASS_ID(vpf_Sequence)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr =  ", selfA.featureArr);
    visitA("acc thr arr =  ", selfA.accThrArr);
    visitA("rej thr arr =  ", selfA.rejThrArr);
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("normalized output = ", selfA.normalizedOutput);
  }

  // Raises unless all are features for such windows, or smaller ones. Then
  // there are none.
  esm_InStream& read(esm_InStream& inA) override;

  int32 patchWidth() const override { return patchWidthE; }
  int32 patchHeight() const override { return patchHeightE; }
  float activity(const vpf_Pixels& pixelsA, float meanA,
                 float invDevA) const override;
  using vpf_Feature::activity;

  ebs_ObjectArr featureArr;
  ebs_FloatArr accThrArr;  // By feature. Both may end before.
  ebs_FloatArr rejThrArr;
  // From -1.5 to 1.5: below -0.5 it was rejected, from 0.5 on accepted.
  bool normalizedOutput = false;

 private:
  int32 patchWidthE = 0;
  int32 patchHeightE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_SUMTABLEDETECTOR_SEQUENCE_H_
