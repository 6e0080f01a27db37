#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BYTEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BYTEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ScalarImage.h"

FACE_NAMESPACE_BEGIN

class eim_ShortImage;

// The picture that detectors and trackers work on: a byte of brightness for
// each pixel.
//
// Numbers lose their fraction and all but the low eight bits; negative floats
// become 0. Sections can be copied from byte and float images only, from this
// one, too.
class eim_ByteImage : public eim_ScalarImage<eim_ByteImage, uint8> {
 public:
  FACE_CLASS_ID(eim_ByteImage)

  eim_ByteImage() = default;
  eim_ByteImage(const eim_ByteImage&) = default;
  explicit eim_ByteImage(const eim_Image& imageA) { *this = imageA; }
  eim_ByteImage(int32 widthA, int32 heightA, bool exactSizeA = false) {
    eim_ByteImage::size(widthA, heightA);
    eim_ByteImage::exactSize(exactSizeA);
  }

  eim_ByteImage& operator=(const eim_ByteImage&) = default;
  // Takes all images of pixels but chroma and phases, and the brightness of a
  // segmented one.
  eim_ByteImage& operator=(const eim_Image& imageA) override;
  // Takes pre-images and bitmaps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  eim_ByteImage& operator=(const egr_Bitmap& bitmapA);

  eim_ImageType type() const override { return eim_BYTE_IMAGE; }

  // Wrap around. They take byte, integer and float images.
  eim_ByteImage& operator+=(const eim_Image& imageA) override;
  eim_ByteImage& operator-=(const eim_Image& imageA) override;
  eim_ByteImage& operator*=(const eim_Image& imageA) override;

  // Scale the range from minA to maxA to 0 to 255: of one part of complex
  // numbers, or of an image of shorts.
  eim_ByteImage& import(const eim_Image& imageA, ebs_CmplConvType typeA,
                        float minA, float maxA);
  eim_ByteImage& import(const eim_ShortImage& imageA, float minA, float maxA);

  egr_Bitmap& convertTo(egr_Bitmap& bitmapA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override;
  using eim_PixelImage::copy;

  // Takes RGB images, too.
  void warp(const eim_Image& imageA, const ets_Float2DAlt& altA, int32 widthA,
            int32 heightA) override;
  // Through a map that takes pixels of this image to those of the other one,
  // which has to be a byte image.
  void warpInverse(const eim_Image& imageA, const ets_VectorMap2D& mapA,
                   int32 widthA, int32 heightA);

  // Image files, text, and a binary form that is compressed if
  // compressionType says so.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  eim_CompressionType compressionType = eim_4x4_PATCH;

 private:
  void writeCompressed(esm_OutStream& outA) const;
  void readCompressed(esm_InStream& inA);
};

using eim_ByteImagePtr = ert_TmplPtr<eim_ByteImage>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BYTEIMAGE_H_
