#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHORTIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHORTIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ScalarImage.h"

FACE_NAMESPACE_BEGIN

// The integers that cues are computed from. Numbers lose their fraction and all
// but the low 16 bits. Sections can be copied from short, byte and float images
// only.
class eim_ShortImage : public eim_ScalarImage<eim_ShortImage, int16> {
 public:
  FACE_CLASS_ID(eim_ShortImage)

  eim_ShortImage() = default;
  eim_ShortImage(const eim_ShortImage&) = default;

  eim_ShortImage& operator=(const eim_ShortImage&) = default;
  // Takes all images of pixels but chroma and phases, and the brightness of a
  // segmented one.
  eim_ShortImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;

  eim_ImageType type() const override { return eim_SHORT_IMAGE; }

  // Wrap around. They take short, integer, byte and float images.
  eim_ShortImage& operator+=(const eim_Image& imageA) override;
  eim_ShortImage& operator-=(const eim_Image& imageA) override;
  eim_ShortImage& operator*=(const eim_Image& imageA) override;

  // Scales the range from minA to maxA of one part of complex numbers to -32767
  // to 32767.
  eim_ShortImage& import(const eim_Image& imageA, ebs_CmplConvType typeA,
                         float minA, float maxA);

  // The low eight bits, and what is negative black.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SHORTIMAGE_H_
