#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Image.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/TmplImage.h"

FACE_NAMESPACE_BEGIN

// What images that hold pixels have in common. A class derived from this one
// copies sections by two functions of its own:
//
//   void copy(const eim_Image&, const ets_IntRect&) override;
//   void copy(int32, int32, const eim_Image&, const ets_IntRect&) override;
//   using eim_PixelImage::copy;
template <typename Pixel>
class eim_PixelImage : public eim_TmplImage<Pixel>, public eim_Image {
  using Pixels = eim_TmplImage<Pixel>;

 public:
  int32 width() const override { return Pixels::width(); }
  int32 height() const override { return Pixels::height(); }
  int32 pixelCount() const override { return Pixels::pixelCount(); }
  void size(int32 widthA, int32 heightA) override {
    Pixels::size(widthA, heightA);
  }
  void free() override { Pixels::clear(); }

  bool ownData() const override { return Pixels::ownData(); }
  int32 allocatedSize() const override { return Pixels::allocatedSize(); }
  bool exactSize() const override { return Pixels::exactSize(); }
  void exactSize(bool exactSizeA) override { Pixels::exactSize(exactSizeA); }

  // By size and pixels: floating point of two parts up to one part in ten
  // thousand, all else exactly.
  bool operator==(const eim_Image& imageA) const override;
  using eim_Image::operator==;

  // Text "1.00 width = 2", "height = 1" and a line for each row.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  void copy(int32 xA, int32 yA, const eim_Image& imageA) override {
    copy(xA, yA, imageA, imageA.rect());
  }
  void copy(const ets_Int2DVec& positionA, const eim_Image& imageA) override {
    copy(positionA.x, positionA.y, imageA);
  }
  void copy(const ets_Int2DVec& positionA, const eim_Image& imageA,
            const ets_IntRect& sectionA) override {
    copy(positionA.x, positionA.y, imageA, sectionA);
  }
  using eim_Image::copy;

  void mirrorX() override;
  void mirrorY() override;

 protected:
  // Becomes a section of another image. Without pixels there, these are 0.
  void cut(const eim_Image& imageA, const ets_IntRect& sectionA);

  // The size and the pixels, without header and version.
  void writePixels(esm_OutStream& outA) const;
  void readPixels(esm_InStream& inA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_PIXELIMAGE_H_
