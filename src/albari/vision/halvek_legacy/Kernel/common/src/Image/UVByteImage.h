/*
 * Gives images of ebs_UVByte pixels their run-time type and their own rules for assigning and
 * copying. A call through a base reference reaches the overrides here, which end in the defaulted
 * assignment, let a pre-image fill the object, or raise.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_UVBYTEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_UVBYTEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// The colour of a picture without its brightness. Takes only its like.
class eim_UVByteImage : public eim_PixelImage<ebs_UVByte> {
 public:
  FACE_CLASS_ID(eim_UVByteImage)

  eim_UVByteImage() = default;
  // As this is declared, the class gets no move operations of its own, and moving an image copies
  // it.
  eim_UVByteImage(const eim_UVByteImage&) = default;
  eim_UVByteImage(int32 widthA, int32 heightA, bool exactSizeA = false) {
    eim_UVByteImage::size(widthA, heightA);
    eim_UVByteImage::exactSize(exactSizeA);
  }

  eim_UVByteImage& operator=(const eim_UVByteImage&) = default;
  eim_UVByteImage& operator=(const eim_Image& imageA) override;
  // Takes pre-images, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;

  eim_ImageType type() const override { return eim_UV_BYTE_IMAGE; }

  // The two overrides would hide the other overloads of copy, which the using-declaration below
  // brings back.
  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;
};

using eim_UVByteImagePtr = ert_TmplPtr<eim_UVByteImage>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_UVBYTEIMAGE_H_
