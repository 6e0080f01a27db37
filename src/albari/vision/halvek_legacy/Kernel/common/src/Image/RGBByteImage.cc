/*
 * Fills colour images from other image classes, pre-images and bitmaps, and scales, copies, warps,
 * paints and stores them. The assignment operators sort out the class of the source at run time
 * and pass it on to the matching conversion; warping and file input rely on them. Painting goes
 * through a temporary bitmap, after a rescaled copy if a size is given. Operations that resize the
 * target first secure the source in a temporary image, because both may be the same object.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/BitmapObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Graphics.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BitmapConversion.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PreImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Resampling.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Warping.h"

FACE_NAMESPACE_BEGIN

namespace {

// Brightness comes from the pixel itself, colour from a coarser plane shared by blocks of 2^ratio
// by 2^ratio pixels. Turning a colour into an eim_Tint once per column of that plane saves doing
// it for each pixel.
void convert(const eim_SegmLCByteImage& segmentedA, eim_RGBByteImage& imageA) {
  segmentedA.requireFittingColor(
      "eim_Image& eim_RGBByteImage::operator=( const eim_Image& imageA )");
  const int32 ratio = segmentedA.log2SizeRatio();
  imageA.size(segmentedA.width(), segmentedA.height());
  std::vector<eim_Tint> tints(segmentedA.uvImage().width());
  // No colour row has this number, so the first pass fills the tints.
  int32 tintedRow = -1;
  // Runs through the whole image without being set anew for a row, which relies on rows that
  // follow each other without gaps.
  ebs_RGBByte* pixel = imageA.data;
  for (int32 y = 0; y < imageA.height(); ++y) {
    // With a ratio of 1 and no offset, rows 0 and 1 use colour row 0, and rows 2 and 3 use row 1.
    // With an offset of 1, row 0 uses colour row 0 while rows 1 and 2 share row 1.
    const int32 colorRow = (y + segmentedA.uvOffsetY()) >> ratio;
    if (colorRow != tintedRow) {
      const ebs_UVByte* const color = segmentedA.uvImage().row(colorRow);
      std::transform(color, color + tints.size(), tints.begin(),
                     [](const ebs_UVByte& uvA) { return eim_Tint(uvA); });
      tintedRow = colorRow;
    }
    const uint8* const brightness = segmentedA.yImage().row(y);
    for (int32 x = 0; x < imageA.width(); ++x) {
      *pixel++ = tints[(x + segmentedA.uvOffsetX()) >> ratio](brightness[x]);
    }
  }
}

}  // namespace

eim_RGBByteImage& eim_RGBByteImage::operator=(const eim_Image& imageA) {
  if (const auto* const colors = ebs_cast<eim_RGBByteImage>(imageA)) {
    // The static type of the source now selects the defaulted copy assignment; passing imageA on
    // would call this operator again without end.
    return *this = *colors;
  }
  if (const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    convert(*segmented, *this);
    return *this;
  }
  // Byte images are the last class accepted; a false result means that the source is none of the
  // three.
  if (!eim_assign<eim_ByteImage>(*this, imageA)) {
    throw ert_Error(
        "eim_Image& eim_RGBByteImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unhandled type");
  }
  return *this;
}

ebs_Object& eim_RGBByteImage::operator=(const ebs_Object& objectA) {
  if (const auto* const image = ebs_cast<eim_Image>(objectA)) {
    // Goes on to the operator above, which tells the image classes apart and raises for those it
    // cannot convert.
    return *this = *image;
  }
  if (const auto* const preImage = ebs_cast<eim_PreImage>(objectA)) {
    preImage->getRGBByteImage(*this);
    return *this;
  }
  if (const auto* const bitmapObj = ebs_cast<egr_BitmapObj>(objectA)) {
    // The reference to egr_Bitmap makes the assignment choose the overload for bitmaps.
    const egr_Bitmap& bitmap = *bitmapObj;
    return *this = bitmap;
  }
  throw ert_Error(
      "ebs_Object& eim_RGBByteImage::operator=( const ebs_Object& objectA ):\n"
      "cannot convert %s into eim_RGBByteImage",
      objectA.classId().name);
}

eim_RGBByteImage& eim_RGBByteImage::operator=(const egr_Bitmap& bitmapA) {
  eim_import(bitmapA, *this);
  return *this;
}

eim_RGBByteImage& eim_RGBByteImage::operator+=(const eim_Image& imageA) {
  return eim_calculate<eim_RGBByteImage>(*this, eim_Plus(), imageA);
}

eim_RGBByteImage& eim_RGBByteImage::operator-=(const eim_Image& imageA) {
  return eim_calculate<eim_RGBByteImage>(*this, eim_Minus(), imageA);
}

egr_Bitmap& eim_RGBByteImage::convertTo(egr_Bitmap& bitmapA) const {
  eim_export(*this, bitmapA);
  return bitmapA;
}

// Draws one to one: the size of the target area equals that of the bitmap. An empty image draws
// nothing.
void eim_RGBByteImage::paint(const egr_Graphics& graphicsA, int32 xA,
                             int32 yA) const {
  if (pixelCount() == 0) return;
  egr_Bitmap bitmap;
  graphicsA.drawBitmap(xA, yA, width(), height(), convertTo(bitmap), 0, 0,
                       width(), height());
}

// Scales anew on each call and keeps no result. A width or height of 0 makes the scaled image
// empty, which the other overload then skips.
void eim_RGBByteImage::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                             int32 widthA, int32 heightA) const {
  if (pixelCount() == 0) return;
  eim_RGBByteImage scaled;
  scaled.rescale(*this, widthA, heightA);
  scaled.paint(graphicsA, xA, yA);
}

ets_IntRect eim_RGBByteImage::rescale(const eim_Image& imageA, int32 widthA,
                                      int32 heightA) {
  return rescale(imageA, imageA.rect(), widthA, heightA);
}

// Returns the part of the section that is really shown. Halving may drop columns on the right and
// rows at the bottom; they are taken off the far corner. A section 5 wide scaled to 2 loses one
// column, so its right edge moves left by 1.
ets_IntRect eim_RGBByteImage::rescale(const eim_Image& imageA,
                                      const ets_IntRect& sectionA, int32 widthA,
                                      int32 heightA) {
  if (ebs_cast<eim_RGBByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "eim_RGBByteImage::rescale( const eim_Image&, const ets_IntRect&, "
        "int32, int32 ): only color image types are supported");
  }
  // Zero sizes must not reach eim_resample: it halves as long as half the side is no smaller than
  // the target, which for a target of 0 would never end.
  if (sectionA.isEmpty() || widthA == 0 || heightA == 0) {
    size(0, 0);
    return sectionA;
  }
  // The copy is needed twice over: eim_resample overwrites its source while halving, and imageA
  // may be this image, whose pixels the call of size() below would lose.
  eim_RGBByteImage section;
  section.copy(imageA, sectionA);
  size(widthA, heightA);
  ets_IntRect shown = sectionA;
  shown.vecMax -= eim_resample<ebs_RGBByte>(section, *this);
  return shown;
}

void eim_RGBByteImage::copy(const eim_Image& imageA,
                            const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "eim_RGBByteImage::copy( const eim_Image&, const ets_IntRect& ): "
        "destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_RGBByteImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                            const ets_IntRect& sectionA) {
  // Comes before the check for the same image, so copying an empty image into itself does nothing
  // instead of raising.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error(
        "eim_RGBByteImage::copy( int32 xA, int32, const eim_Image&, const "
        "ets_IntRect& ): destination and source is the same image");
  }
  const eim_Section section(xA, yA, sectionA, *this);
  // Rectangles that do not meet only cause a warning, and the class of the source is not looked at
  // in that case.
  if (section.isApart()) {
    ert_warn(
        "eim_RGBByteImage::copy( int32, int32, const eim_Image& ): no section "
        "shared by destination and source rectangle");
    return;
  }
  if (!section.copy<eim_RGBByteImage>(imageA, *this)) {
    throw ert_Error(
        "eim_RGBByteImage::copy( const eim_Image&, const ets_IntRect& ): "
        "source image type unknown");
  }
}

void eim_RGBByteImage::warp(const eim_Image& imageA, const ets_Float2DAlt& altA,
                            int32 widthA, int32 heightA) {
  const auto* source = ebs_cast<eim_RGBByteImage>(imageA);
  if (source == nullptr && ebs_cast<eim_ByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "warp: only eim_RGBByteImage or eim_ByteImage allowed as first "
        "argument");
  }
  eim_RGBByteImage converted;
  // Byte images have to become colours first. An image warped into itself is copied, because
  // size() below changes the target before the source is read.
  if (source == nullptr || source == this) {
    converted = imageA;
    source = &converted;
  }
  size(widthA, heightA);
  // Without source pixels there is nothing to warp, but the target still gets the requested size
  // and defined contents.
  if (source->pixelCount() == 0) {
    fill(ebs_RGBByte());
  } else {
    eim_warp<ebs_RGBByte>(*source, altA.inverse(), *this);
  }
}

// The type of the stream decides: image files get a bitmap format, other streams the format of
// eim_PixelImage. Reading makes the same choice, so both must change together.
esm_OutStream& eim_RGBByteImage::write(esm_OutStream& outA) const {
  if (!eim_isImageFile(outA.ioType())) return eim_PixelImage::write(outA);
  return eim_writeFile(outA, *this, egr_LONG_RGB);
}

esm_InStream& eim_RGBByteImage::read(esm_InStream& inA) {
  if (!eim_isImageFile(inA.ioType())) return eim_PixelImage::read(inA);
  // Read into a bitmap of its own first, so that an exception while reading leaves this image as
  // it was.
  egr_Bitmap bitmap;
  bitmap.read(inA);
  *this = bitmap;
  return inA;
}

FACE_NAMESPACE_END
