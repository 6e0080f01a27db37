/*
 * Copies pixels between bitmaps and images of bytes or RGB, row by row. Gray bitmaps are converted
 * directly, while other types pass through a buffer of RGB colors for one row, except bit masks on
 * export, which are set pixel by pixel. eim_writeFile() builds on this: the image converts itself
 * into a bitmap of the wanted type, which then writes itself in the format of the stream.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BitmapConversion.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/RgbRow.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelConversion.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename From, typename To>
void convertRow(const From* fromA, int32 widthA, To* toA) {
  std::transform(fromA, fromA + widthA, toA, eim_To<To>());
}

// What images become in an alpha channel.
template <typename Pixel>
constexpr uint8 kAlpha = std::is_same_v<Pixel, uint8> ? 255 : 0;

}  // namespace

template <typename Pixel>
void eim_import(const egr_Bitmap& bitmapA, eim_PixelImage<Pixel>& imageA) {
  const int32 width = bitmapA.width();
  imageA.size(width, bitmapA.height());
  std::vector<ebs_RGBByte> colors(width);
  for (int32 y = 0; y < imageA.height(); ++y) {
    if (bitmapA.pixelType() == egr_BYTE_GRAY) {
      convertRow(bitmapA.row(y), width, imageA.row(y));
    } else {
      egr_getRgbRow(bitmapA, y, colors.data());
      convertRow(colors.data(), width, imageA.row(y));
    }
  }
}

// The templates are defined in this file, so other files can link only with the pixel types
// instantiated here.
template void eim_import(const egr_Bitmap&, eim_PixelImage<ebs_RGBByte>&);
template void eim_import(const egr_Bitmap&, eim_PixelImage<uint8>&);

template <typename Pixel>
void eim_export(const eim_PixelImage<Pixel>& imageA, egr_Bitmap& bitmapA) {
  const egr_PixelType pixelType = bitmapA.pixelType();
  // Checked before the bitmap is resized, so a refused export leaves it as it was.
  if (std::is_same_v<Pixel, ebs_RGBByte> && pixelType == egr_BIT_MASK) {
    throw ert_NotImplementedError(
        "egr_Bitmap& eim_RGBByteImage::convertTo( egr_Bitmap& bitmapA ) const: "
        "export of image to pixeltype '%s' is not implemented",
        egr_string(pixelType).c_str());
  }
  // A bitmap that already has the right size keeps its memory; otherwise it is created anew with
  // the same pixel type and alignment.
  if (bitmapA.width() != imageA.width() ||
      bitmapA.height() != imageA.height()) {
    bitmapA.create(pixelType, imageA.width(), imageA.height(),
                   bitmapA.alignmentExponent());
  }
  const int32 width = imageA.width();
  std::vector<ebs_RGBByte> colors(width);
  for (int32 y = 0; y < imageA.height(); ++y) {
    const Pixel* const row = imageA.row(y);
    if (pixelType == egr_BYTE_GRAY) {
      convertRow(row, width, bitmapA.row(y));
    } else if (pixelType == egr_BIT_MASK) {
      for (int32 x = 0; x < width; ++x) {
        // Any number but 0 sets the bit.
        bitmapA.setPixel(x, y, eim_number(row[x]) != 0);
      }
    } else {
      convertRow(row, width, colors.data());
      egr_setRgbRow(bitmapA, y, colors.data(), kAlpha<Pixel>);
    }
  }
}

template void eim_export(const eim_PixelImage<ebs_RGBByte>&, egr_Bitmap&);
template void eim_export(const eim_PixelImage<uint8>&, egr_Bitmap&);

// Relies on the order of esm_IOType: the image formats must stay together, from esm_IO_TIFF to
// esm_IO_PPM.
bool eim_isImageFile(esm_IOType ioTypeA) {
  return ioTypeA >= esm_IO_TIFF && ioTypeA <= esm_IO_PPM;
}

esm_OutStream& eim_writeFile(esm_OutStream& outA, const eim_Image& imageA,
                             egr_PixelType pixelTypeA) {
  egr_Bitmap bitmap;
  // The size is set beforehand, so an export through eim_export() finds it right and does not
  // create the bitmap again.
  bitmap.create(pixelTypeA, imageA.width(), imageA.height());
  return imageA.convertTo(bitmap).write(outA);
}

FACE_NAMESPACE_END
