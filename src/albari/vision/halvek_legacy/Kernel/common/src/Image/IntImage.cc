/*
 * Fills and changes maps of integers from byte, integer and float images. Assignment, arithmetic
 * and copying to a position pass the same three classes to shared templates, which find the one
 * that the source has at run time. Assignment and that copy raise if none of them fits.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"

FACE_NAMESPACE_BEGIN

eim_IntImage& eim_IntImage::operator=(const eim_Image& imageA) {
  // An image assigned to itself is left alone before any pixel is touched.
  if (&imageA == this) return *this;
  if (!eim_assign<eim_IntImage, eim_FloatImage, eim_ByteImage>(*this, imageA)) {
    throw ert_Error(
        "eim_Image& eim_IntImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unknown type");
  }
  return *this;
}

// The three operators differ only in the operation that they hand to eim_calculate().
eim_IntImage& eim_IntImage::operator+=(const eim_Image& imageA) {
  return eim_calculate<eim_IntImage, eim_FloatImage, eim_ByteImage>(
      *this, eim_Plus(), imageA);
}

eim_IntImage& eim_IntImage::operator-=(const eim_Image& imageA) {
  return eim_calculate<eim_IntImage, eim_FloatImage, eim_ByteImage>(
      *this, eim_Minus(), imageA);
}

eim_IntImage& eim_IntImage::operator*=(const eim_Image& imageA) {
  return eim_calculate<eim_IntImage, eim_FloatImage, eim_ByteImage>(
      *this, eim_Times(), imageA);
}

void eim_IntImage::copy(const eim_Image& imageA, const ets_IntRect& sectionA) {
  // The section is read from one image and written to the other, so the two must not be the same.
  if (&imageA == this) {
    throw ert_Error(
        "eim_IntImage::copy( const eim_Image&, const ets_IntRect& ): "
        "destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_IntImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                        const ets_IntRect& sectionA) {
  // Comes before the other checks, so an empty source changes nothing and does not raise, not even
  // if it is this image.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error(
        "eim_IntImage::copy( int32 xA, int32, const eim_Image&, const "
        "ets_IntRect& ): destination and source is the same image");
  }
  // Relates the section of the source, put at xA and yA, to the area of this image. If they share
  // no pixel, the call raises instead of quietly copying nothing.
  const eim_Section section(xA, yA, sectionA, *this);
  if (section.isApart()) {
    throw ert_Error(
        "eim_IntImage::copy( int32, int32, const eim_Image& ): no section "
        "shared by destination and source rectangle");
  }
  if (!section.copy<eim_IntImage, eim_FloatImage, eim_ByteImage>(imageA,
                                                                 *this)) {
    throw ert_Error(
        "eim_IntImage::copy( const eim_Image&, const ets_IntRect& ): source "
        "image type unknown");
  }
}

FACE_NAMESPACE_END
