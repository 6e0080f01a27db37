#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_IMAGE3C_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_IMAGE3C_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/Patch.h"

FACE_NAMESPACE_BEGIN

// A camera's image, or a part of it that was halved some times.
struct vcf_Source {
  const eim_SegmLCByteImage* image;
  int32 halvings = 0;
  ets_Int2DVec origin = {};  // In the camera's pixels.
};

// Raises in the name of a function if the colour has a lower resolution.
void vcf_requireFullColor(const eim_SegmLCByteImage& imageA,
                          const char* functionA);

// An image of three channels, side by side, in which features look for faces:
//
//   vcf_Image3C tile;
//   const ets_Float3DVec place = tile.create({&frame}, region, 2, 0);
//   vcf_PatchBuf sums;
//   tile.integrate(sums);
//
// Takes RGB images, and segmented ones whose colour has full resolution.
class vcf_Image3C : public ebs_TmplRecord<vcf_Image3C> {
 public:
  FACE_CLASS_ID(vcf_Image3C)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("width =  ", selfA.width);
    visitA("height = ", selfA.height);
    visitA("data =   ", selfA.data);
    visitA("color format = ", selfA.colorFormat);
  }

  ebs_Object& operator=(const ebs_Object& objectA) override;
  // Raises unless there are just the bytes for that size. Then it is empty.
  esm_InStream& read(esm_InStream& inA) override;
  void free() override;

  // Shows a region, in the camera's pixels, of which so many become one in each
  // direction. What lies beside the image is grey, or fades into grey: see
  // vbs_softenBorder(). Returns where the upper left corner is, and the scale.
  ets_Float3DVec create(const vcf_Source& sourceA, const ets_IntRect& regionA,
                        float scaleA, float softeningA);
  void integrate(vcf_PatchBuf& sumsA) const;

  int32 width = 0;
  int32 height = 0;
  ebs_ByteArr data;
  int32 colorFormat = 1000;  // Only stored: 3 once a camera's image is shown.

 private:
  void size(int32 widthA, int32 heightA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PRECISIONDETECTOR_IMAGE3C_H_
