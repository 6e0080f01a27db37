#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PATCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PATCH_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Element.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/PatchSize.h"

FACE_NAMESPACE_BEGIN

class vcf_PatchSize : public vbs_TmplPatchSize<vcf_PatchSize> {
 public:
  FACE_CLASS_ID(vcf_PatchSize)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =  ", selfA.width);
    visitA("height = ", selfA.height);
  }

  using vbs_TmplPatchSize::vbs_TmplPatchSize;
};

// The sums of all pixels, and of their squares, above and to the left of each
// corner of a pixel. Each place has four numbers: the three channels, and 0.
class vcf_PatchBuf : public ebs_TmplRecord<vcf_PatchBuf> {
 public:
  FACE_CLASS_ID(vcf_PatchBuf)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("lin = ", selfA.lin);
    visitA("sqr = ", selfA.sqr);
  }

  ebs_IntArr lin;  // Both wrap around, which differences do not notice.
  ebs_IntArr sqr;
};

// A window of an image that features look at, through the sums of its pixels.
// These have to outlive it. A stored patch has lost them.
class vcf_Patch : public ebs_TmplRecord<vcf_Patch> {
 public:
  FACE_CLASS_ID(vcf_Patch)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =     ", selfA.width);
    visitA("height =    ", selfA.height);
    visitA("img width = ", selfA.imgWidth);
    visitA("img height = ", selfA.imgHeight);
    visitA("int width = ", selfA.intWidth);
    visitA("x =         ", selfA.x);
    visitA("y =         ", selfA.y);
  }

  vcf_Patch() = default;
  // Has to lie inside the image.
  vcf_Patch(const vcf_PatchSize& sizeA, int32 xA, int32 yA, int32 imgWidthA,
            int32 imgHeightA, const vcf_PatchBuf& sumsA);

  esm_InStream& read(esm_InStream& inA) override;

  // Stays where it is, and returns false, if it would leave the image.
  bool move(int32 dxA, int32 dyA);

  vbs_Window window() const { return {sums, sqSums, 4, intWidth}; }

  int32 width = 0;
  int32 height = 0;
  int32 imgWidth = 0;  // Of the image.
  int32 imgHeight = 0;
  int32 intWidth = 0;  // From one row of the sums to the next.
  int32 x = 0;
  int32 y = 0;
  const uint32* sums = nullptr;  // At the upper left corner, as are these.
  const uint32* sqSums = nullptr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_PATCH_H_
