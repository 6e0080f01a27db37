/*
 * Converts, combines, shows and warps float images. Operations that accept several image types
 * name them as template arguments, and shared templates pick the one that fits the source. Since
 * the lists differ, a type may be taken by one operation and refused by another. Sources that an
 * operation cannot use raise ert_Error, and operations that would read pixels while replacing them
 * treat the image itself as a special case.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/AbsPhaseImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ComplexImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Warping.h"

FACE_NAMESPACE_BEGIN

eim_FloatImage& eim_FloatImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  // False means that the source is none of the listed types. A new image type has to be added to
  // this list and to those of the operators below.
  if (!eim_assign<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                  eim_AbsPhaseImage, eim_IntImage>(*this, imageA)) {
    throw ert_Error(
        "eim_FloatImage::operator=( const eim_Image& ): attempt to copy an "
        "unknown type");
  }
  return *this;
}

eim_FloatImage& eim_FloatImage::operator+=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                       eim_AbsPhaseImage, eim_IntImage>(*this, eim_Plus(),
                                                        imageA);
}

eim_FloatImage& eim_FloatImage::operator-=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                       eim_AbsPhaseImage, eim_IntImage>(*this, eim_Minus(),
                                                        imageA);
}

eim_FloatImage& eim_FloatImage::operator*=(const eim_Image& imageA) {
  return eim_calculate<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                       eim_AbsPhaseImage, eim_IntImage>(*this, eim_Times(),
                                                        imageA);
}

eim_FloatImage& eim_FloatImage::operator*=(float factorA) {
  for (float& pixel : *this) pixel *= factorA;
  return *this;
}

float eim_FloatImage::max() const {
  // For no pixels max_element gives end(), which must not be read.
  if (pixelCount() == 0) {
    ert_warn("max: image is empty");
    return 0;
  }
  return *std::max_element(begin(), end());
}

float eim_FloatImage::min() const {
  if (pixelCount() == 0) {
    ert_warn("min: image is empty");
    return 0;
  }
  return *std::min_element(begin(), end());
}

void eim_FloatImage::paint(const egr_Graphics& graphicsA, int32 xA,
                           int32 yA) const {
  // Maps the values linearly onto 0 to 255 in a temporary byte image, which does the painting: 2,
  // 4 and 7 become 0, (4 - 2) * 255 / 5 = 102 and 255. If all pixels are equal the range is 0;
  // dividing by 1 instead makes them all 0. An empty image warns twice, once from min and once
  // from max.
  const float lowest = min();
  const float range = max() - lowest;
  eim_ByteImage bytes(width(), height());
  std::transform(begin(), end(), bytes.begin(), [=](float pixelA) {
    return eim_cut<uint8>((pixelA - lowest) * 255 / (range == 0 ? 1 : range));
  });
  bytes.paint(graphicsA, xA, yA);
}

void eim_FloatImage::paint(const egr_Graphics&, int32, int32, int32,
                           int32) const {
  // Callers that need a painted size cannot use a float image directly.
  throw ert_NotImplementedError(
      "eim_FloatImage::paint( egr_Graphics& graphicsA, int32, int32,int32, "
      "int32 ) not implemented");
}

void eim_FloatImage::copy(const eim_Image& imageA,
                          const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "eim_FloatImage::copy( const eim_Image&, const ets_IntRect& ): "
        "destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_FloatImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                          const ets_IntRect& sectionA) {
  // Comes before the other checks, so an empty source is no error, whatever the position or
  // section.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error(
        "eim_FloatImage::copy( int32 xA, int32, const eim_Image&, const "
        "ets_IntRect& ): destination and source is the same image");
  }
  // Relates the section to the place at xA, yA in this image. If they share nothing, that is an
  // error and not an empty copy.
  const eim_Section section(xA, yA, sectionA, *this);
  if (section.isApart()) {
    throw ert_Error(
        "eim_FloatImage::copy( int32, int32, const eim_Image& ): no section "
        "shared by destination and source rectangle");
  }
  // eim_IntImage is not in this list, so a section of an integer image ends in the error below,
  // although assignment accepts the whole image.
  if (!section.copy<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                    eim_AbsPhaseImage>(imageA, *this)) {
    throw ert_Error(
        "eim_FloatImage::copy( const eim_Image&, const ets_IntRect& ): source "
        "image type unknown");
  }
}

void eim_FloatImage::warp(const eim_Image& imageA, const ets_Float2DAlt& altA,
                          int32 widthA, int32 heightA) {
  const auto* const source = ebs_cast<eim_FloatImage>(imageA);
  if (source == nullptr) {
    throw ert_Error("warp: only eim_FloatImage allowed as first argument");
  }
  // Setting the size below would destroy the source. The call is repeated with a copy, whose
  // address differs, so it goes only one level deep.
  if (source == this) {
    warp(eim_FloatImage(*this), altA, widthA, heightA);
    return;
  }
  size(widthA, heightA);
  // Without pixels there is no border to repeat, so the result is all 0 in the size asked for.
  if (source->pixelCount() == 0) {
    fill(0);
  } else {
    // altA leads from source to result. Filling goes the other way, asking for each pixel of the
    // result where it comes from, hence the inverse.
    eim_warp<float>(*source, altA.inverse(), *this);
  }
}

FACE_NAMESPACE_END
