#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEGMLCBYTEIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEGMLCBYTEIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/YuvSampling.h"

FACE_NAMESPACE_BEGIN

// Brightness and colour as cameras deliver them, in two images. That of the
// colour may be smaller: pixel (x, y) has the colour
//
//   uvImage().pixel((x + uvOffsetX()) >> r, (y + uvOffsetY()) >> r)
//
// with r = log2SizeRatio(). A frame of 4:2:0 is used without a copy:
//
//   eim_SegmLCByteImage frame;
//   frame.imagePtr(y, uv);
//
// and everything that changes the image then changes these two. Takes byte and
// RGB images, too.
class eim_SegmLCByteImage : public eim_Image {
 public:
  FACE_CLASS_ID(eim_SegmLCByteImage)

  eim_SegmLCByteImage();
  eim_SegmLCByteImage(const eim_SegmLCByteImage& imageA);
  explicit eim_SegmLCByteImage(const eim_Image& imageA);

  // Shares a byte and a UV image, which may be smaller by a power of two.
  void imagePtr(const ebs_ObjectPtr& yImagePtrA,
                const ebs_ObjectPtr& uvImagePtrA);
  const eim_ByteImage& yImage() const { return *yImagePtrE; }
  eim_ByteImage& yImage() { return *yImagePtrE; }
  const eim_UVByteImage& uvImage() const { return *uvImagePtrE; }
  eim_UVByteImage& uvImage() { return *uvImagePtrE; }

  int32 log2SizeRatio() const { return log2SizeRatioE; }
  int32 uvOffsetX() const { return uvOffsetE.x; }
  int32 uvOffsetY() const { return uvOffsetE.y; }
  // Changes the resolution of the colour.
  void log2SizeRatio(int32 log2SizeRatioA, eim_YuvSampleType typeA);
  // Takes the ratio from the sizes of the two images.
  void determineLog2SizeRatio();
  // Raises in the name of a function unless there is colour for just the pixels
  // that there are. Shared images may have been changed.
  void requireFittingColor(const char* functionA) const;

  // Copies both images.
  eim_SegmLCByteImage& operator=(const eim_SegmLCByteImage& imageA);
  eim_SegmLCByteImage& operator=(const eim_Image& imageA) override;
  // Takes pre-images, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const eim_Image& imageA) const override;
  using eim_Image::operator==;

  int32 width() const override { return yImage().width(); }
  int32 height() const override { return yImage().height(); }
  int32 pixelCount() const override { return yImage().pixelCount(); }
  eim_ImageType type() const override { return eim_SEGM_LC_BYTE_IMAGE; }
  void size(int32 widthA, int32 heightA) override;
  // Lets go of shared images.
  void free() override;

  // The first two raise: ask the two images.
  bool ownData() const override;
  int32 allocatedSize() const override;
  bool exactSize() const override { return yImage().exactSize(); }
  void exactSize(bool exactSizeA) override;

  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA) const override;
  void paint(const egr_Graphics& graphicsA, int32 xA, int32 yA, int32 widthA,
             int32 heightA) const override;
  using eim_Image::paint;

  // Takes segmented images whose colour has full resolution. The section is cut
  // to the image.
  ets_IntRect rescale(const eim_Image& imageA, int32 widthA,
                      int32 heightA) override;
  ets_IntRect rescale(const eim_Image& imageA, const ets_IntRect& sectionA,
                      int32 widthA, int32 heightA) override;
  // Becomes the image in half the size, rounded up.
  void downsampleBy2(const eim_SegmLCByteImage& imageA,
                     eim_YuvSampleType typeA);

  // Becomes the section, cut to the image. The colour keeps its resolution.
  void copy(const eim_Image& imageA, const ets_IntRect& sectionA) override;
  // Copy to a place in this image, whose colour must have full resolution.
  // Nothing beyond the borders is copied.
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            const ets_IntRect& sectionA, eim_YuvSampleType typeA);
  void copy(int32 xA, int32 yA, const eim_Image& imageA,
            eim_YuvSampleType typeA) {
    copy(xA, yA, imageA, imageA.rect(), typeA);
  }
  using eim_Image::copy;

  void mirrorX() override;
  void mirrorY() override;

  // Image files, text and binary.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

 private:
  // The size that the colour should have.
  ets_Int2DVec uvSize(int32 log2SizeRatioA) const;
  // The part of it that belongs to pixels: offsets may skip some at the start.
  ets_IntRect uvRect(int32 log2SizeRatioA) const;
  // The colour in another resolution, the finer one only as far as it belongs
  // to pixels.
  eim_UVByteImage coarserColor(int32 log2SizeRatioA,
                               eim_YuvSampleType typeA) const;
  eim_UVByteImage finerColor(int32 log2SizeRatioA,
                             eim_YuvSampleType typeA) const;
  int32 mirroredOffset(int32 offsetA, int32 sizeA) const;

  eim_ByteImagePtr yImagePtrE;
  eim_UVByteImagePtr uvImagePtrE;
  int32 log2SizeRatioE = 0;
  ets_Int2DVec uvOffsetE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SEGMLCBYTEIMAGE_H_
