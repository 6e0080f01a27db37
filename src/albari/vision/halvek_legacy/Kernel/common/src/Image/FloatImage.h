#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FLOATIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FLOATIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ScalarImage.h"

FACE_NAMESPACE_BEGIN

// What networks, filters and transforms work on. Takes byte, float and integer
// images, and the magnitudes of complex and phase images; but sections not of
// integers.
class eim_FloatImage : public eim_ScalarImage<eim_FloatImage, float> {
 public:
  FACE_CLASS_ID(eim_FloatImage)

  eim_FloatImage() = default;
  eim_FloatImage(const eim_FloatImage&) = default;

  eim_FloatImage& operator=(const eim_FloatImage&) = default;
  eim_FloatImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;

  eim_ImageType type() const override { return eim_FLOAT_IMAGE; }

  eim_FloatImage& operator+=(const eim_Image& imageA) override;
  eim_FloatImage& operator-=(const eim_Image& imageA) override;
  eim_FloatImage& operator*=(const eim_Image& imageA) override;
  eim_FloatImage& operator*=(float factorA);

  // Warn and give 0 if there are no pixels.
  float max() const;
  float min() const;

  // The smallest value black, the largest white.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  // Not implemented.
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;

  // Takes float images. Beyond the border the nearest pixels repeat.
  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA,
            int32 heightA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_FLOATIMAGE_H_
