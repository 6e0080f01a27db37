/*
 * Declares an image with a complex number for each pixel, which can be assigned, combined pixel by
 * pixel and filled from sections of other images through the general image interface.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_COMPLEXIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_COMPLEXIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// Frequencies of images, and what they are filtered with. Takes byte, float,
// complex and phase images.
class eim_ComplexImage : public eim_PixelImage<ebs_Complex> {
 public:
  FACE_CLASS_ID(eim_ComplexImage)

  eim_ComplexImage() = default;
  eim_ComplexImage(const eim_ComplexImage&) = default;

  eim_ComplexImage& operator=(const eim_ComplexImage&) = default;
  // Hides the assignments of the base class, so the using declaration has to bring them back.
  eim_ComplexImage& operator=(const eim_Image& imageA) override;
  using eim_Image::operator=;

  eim_ImageType type() const override { return eim_COMPLEX_IMAGE; }

  // Takes no float images.
  eim_ComplexImage& operator+=(const eim_Image& imageA) override;
  eim_ComplexImage& operator-=(const eim_Image& imageA) override;
  eim_ComplexImage& operator*=(const eim_Image& imageA) override;
  // To every pixel.
  eim_ComplexImage& operator+=(const ebs_Complex& complexA);

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;

  // Not implemented.
  void mirrorX() override { eim_Image::mirrorX(); }
  // Names eim_Image on purpose: this passes over whatever eim_PixelImage, the direct base class,
  // has for mirroring, so both directions behave as in the general image.
  void mirrorY() override { eim_Image::mirrorY(); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_COMPLEXIMAGE_H_
