#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PatchSize.h"

FACE_NAMESPACE_BEGIN

class vlf_PatchSize : public vbs_TmplPatchSize<vlf_PatchSize> {
 public:
  FACE_CLASS_ID(vlf_PatchSize)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =           ", selfA.width);
    visitA("height =          ", selfA.height);
  }

  using vbs_TmplPatchSize::vbs_TmplPatchSize;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_
