#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RGBBYTEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RGBBYTEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// A picture in red, green and blue. Takes byte and segmented images, too, but
// sections only of its like.
class eim_RGBByteImage : public eim_PixelImage<ebs_RGBByte> {
 public:
  FACE_CLASS_ID(eim_RGBByteImage)

  eim_RGBByteImage() = default;
  eim_RGBByteImage(const eim_RGBByteImage&) = default;
  explicit eim_RGBByteImage(const eim_Image& imageA) { *this = imageA; }
  explicit eim_RGBByteImage(const ebs_Object& objectA) { *this = objectA; }

  eim_RGBByteImage& operator=(const eim_RGBByteImage&) = default;
  eim_RGBByteImage& operator=(const eim_Image& imageA) override;
  // Takes pre-images and bitmaps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  eim_RGBByteImage& operator=(const egr_Bitmap& bitmapA);

  eim_ImageType type() const override { return eim_RGB_BYTE_IMAGE; }

  // Stop at 0 and 255.
  eim_RGBByteImage& operator+=(const eim_Image& imageA) override;
  eim_RGBByteImage& operator-=(const eim_Image& imageA) override;

  // Not to bit masks.
  egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  // An empty section gives an empty image.
  ets_IntRect rescale(const eim_Image& imageA, int32 widthA,
                      int32 heightA) override;
  ets_IntRect rescale(const eim_Image& imageA, const ets_IntRect& sectionA,
                      int32 widthA, int32 heightA) override;

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;

  // Takes byte images, too.
  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA,
            int32 heightA) override;

  // Image files, text and binary.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RGBBYTEIMAGE_H_
