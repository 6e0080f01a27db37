#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_RECTGENDERFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_RECTGENDERFEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GenderFeature.h"

FACE_NAMESPACE_BEGIN

// Has a trained feature look at an upright window over the face, where the eyes
// and one more landmark say that it is.
class vgc_RectGenderFeature
    : public ebs_TmplRecord<vgc_RectGenderFeature, vgc_GenderFeature> {
 public:
  FACE_CLASS_ID(vgc_RectGenderFeature)
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("feature arr = ", selfA.featureArr);
    visitA("patch width = ", selfA.patchWidth);
    visitA("patch height = ", selfA.patchHeight);
    visitA("scale step = ", selfA.scaleStep);
    visitA("border width = ", selfA.borderWidth);
    visitA("border height = ", selfA.borderHeight);
    visitA("ref graph = ", selfA.refGraph);
    visitA("use subimage = ", selfA.useSubimage, 101);
  }

  // 0 for faces that are smaller than the window, or that the image does not
  // show.
  float value(const eim_ByteImage& imageA,
              const egp_SpatialGraph& graphA) const override;

  ebs_ObjectArr featureArr;  // The first one is a vpf_Feature.
  int32 patchWidth = 28;     // Of its window.
  int32 patchHeight = 28;
  float scaleStep = 1.18921f;  // Only stored: the face tells its scale.
  int32 borderWidth = 2;       // Of what is cut out about the window.
  int32 borderHeight = 2;
  egp_SpatialGraph refGraph;  // In the window.
  bool useSubimage = false;   // Evens out the brightness of the face first.

 private:
  float valueAt(const eim_ByteImage& imageA,
                const ets_Float3DVec& positionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_GENDERCLASSIFIER_RECTGENDERFEATURE_H_
