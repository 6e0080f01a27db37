/*
 * Declares the image with int32 pixels, which overrides assignment, arithmetic and copying to take
 * sources of other classes. The rest comes from the base template, which is told this class and
 * its type of pixel.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_INTIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_INTIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ScalarImage.h"

FACE_NAMESPACE_BEGIN

// Sums over areas, and other maps of integers. Takes byte, integer and float
// images, whose pixels lose their fraction.
class eim_IntImage : public eim_ScalarImage<eim_IntImage, int32> {
 public:
  FACE_CLASS_ID(eim_IntImage)

  eim_IntImage() = default;
  eim_IntImage(const eim_IntImage&) = default;

  eim_IntImage& operator=(const eim_IntImage&) = default;
  eim_IntImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;

  // The number for which eim_newImage() makes this class.
  eim_ImageType type() const override { return eim_INT_IMAGE; }

  // Wrap around.
  eim_IntImage& operator+=(const eim_Image& imageA) override;
  eim_IntImage& operator-=(const eim_Image& imageA) override;
  eim_IntImage& operator*=(const eim_Image& imageA) override;

  // Raises if the source is this image.
  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  // Puts the section at xA and yA. An empty source is ignored; this image as the source, or a
  // section wholly outside, raises.
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_INTIMAGE_H_
