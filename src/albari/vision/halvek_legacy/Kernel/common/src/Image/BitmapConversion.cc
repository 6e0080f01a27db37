#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BitmapConversion.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"

FACE_NAMESPACE_BEGIN

namespace {

uint32 compose(egr_PixelType pixelTypeA, uint8 grayA) {
  if (pixelTypeA == egr_BIT_MASK) return grayA != 0;
  return egr_compose(pixelTypeA, grayA, grayA, grayA, 255);
}

uint32 compose(egr_PixelType pixelTypeA, const ebs_RGBByte& pixelA) {
  if (pixelTypeA == egr_BYTE_GRAY) return pixelA.gray();
  return egr_compose(pixelTypeA, pixelA.r, pixelA.g, pixelA.b, 0);
}

}  // namespace

template <typename Pixel>
void eim_import(const egr_Bitmap& bitmapA, eim_PixelImage<Pixel>& imageA) {
  imageA.size(bitmapA.width(), bitmapA.height());
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      ebs_RGBByte color;
      uint8 alpha;
      egr_decompose(bitmapA.pixelType(), bitmapA.pixel(x, y), color.r, color.g,
                    color.b, alpha);
      imageA.pixel(x, y) = eim_To<Pixel>()(color);
    }
  }
}

template void eim_import(const egr_Bitmap&, eim_PixelImage<ebs_RGBByte>&);
template void eim_import(const egr_Bitmap&, eim_PixelImage<uint8>&);

template <typename Pixel>
void eim_export(const eim_PixelImage<Pixel>& imageA, egr_Bitmap& bitmapA) {
  const egr_PixelType pixelType = bitmapA.pixelType();
  if (std::is_same_v<Pixel, ebs_RGBByte> && pixelType == egr_BIT_MASK) {
    throw ert_NotImplementedError(
        "egr_Bitmap& eim_RGBByteImage::convertTo( egr_Bitmap& bitmapA ) const: "
        "export of image to pixeltype '%s' is not implemented",
        egr_string(pixelType).c_str());
  }
  if (bitmapA.width() != imageA.width() ||
      bitmapA.height() != imageA.height()) {
    bitmapA.create(pixelType, imageA.width(), imageA.height(),
                   bitmapA.alignmentExponent());
  }
  for (int32 y = 0; y < imageA.height(); ++y) {
    for (int32 x = 0; x < imageA.width(); ++x) {
      bitmapA.setPixel(x, y, compose(pixelType, imageA.pixel(x, y)));
    }
  }
}

template void eim_export(const eim_PixelImage<ebs_RGBByte>&, egr_Bitmap&);
template void eim_export(const eim_PixelImage<uint8>&, egr_Bitmap&);

bool eim_isImageFile(esm_IOType ioTypeA) {
  return ioTypeA >= esm_IO_TIFF && ioTypeA <= esm_IO_PPM;
}

esm_OutStream& eim_writeFile(esm_OutStream& outA, const eim_Image& imageA,
                             egr_PixelType pixelTypeA) {
  egr_Bitmap bitmap;
  bitmap.create(pixelTypeA, imageA.width(), imageA.height());
  return imageA.convertTo(bitmap).write(outA);
}

FACE_NAMESPACE_END
