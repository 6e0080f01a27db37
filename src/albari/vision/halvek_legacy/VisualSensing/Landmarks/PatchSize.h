#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// The size of an image patch in pixels. Text may be short: "( 24, 32 )".
class vlf_PatchSize : public ebs_TmplRecord<vlf_PatchSize> {
 public:
  FACE_CLASS_ID(vlf_PatchSize)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =           ", selfA.width);
    visitA("height =          ", selfA.height);
  }

  vlf_PatchSize() = default;
  vlf_PatchSize(int32 widthA, int32 heightA) : width(widthA), height(heightA) {}

  esm_InStream& read(esm_InStream& inA) override;

  int32 width = 0;
  int32 height = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_PATCHSIZE_H_
