/*
 * Converts other images to 16-bit pixels, calculates with them, paints them and copies sections.
 * Assignment, arithmetic and copying to a position hand a list of accepted image classes to a
 * shared template that picks the one matching the source. Another source class therefore has to be
 * added to the list of each operation that should take it. Painting goes through a temporary byte
 * image.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ShortImage.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FloatImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/IntImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelOperation.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Section.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

eim_ShortImage& eim_ShortImage::operator=(const eim_Image& imageA) {
  if (&imageA == this) return *this;
  // A segmented image is not in the list below. Its brightness image is assigned in its place.
  if (const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    return *this = segmented->yImage();
  }
  // The result is false if the source is of none of these classes.
  if (!eim_assign<eim_ByteImage, eim_FloatImage, eim_ComplexImage,
                  eim_RGBByteImage, eim_IntImage, eim_ShortImage>(*this,
                                                                  imageA)) {
    throw ert_Error(
        "eim_Image& eim_ShortImage::operator=( const eim_Image& imageA ): "
        "attempt to copy an unknown type");
  }
  return *this;
}

// The three operators differ in the functor they pass and have to keep the same list of classes.
eim_ShortImage& eim_ShortImage::operator+=(const eim_Image& imageA) {
  return eim_calculate<eim_ShortImage, eim_IntImage, eim_ByteImage,
                       eim_FloatImage>(*this, eim_Plus(), imageA);
}

eim_ShortImage& eim_ShortImage::operator-=(const eim_Image& imageA) {
  return eim_calculate<eim_ShortImage, eim_IntImage, eim_ByteImage,
                       eim_FloatImage>(*this, eim_Minus(), imageA);
}

eim_ShortImage& eim_ShortImage::operator*=(const eim_Image& imageA) {
  return eim_calculate<eim_ShortImage, eim_IntImage, eim_ByteImage,
                       eim_FloatImage>(*this, eim_Times(), imageA);
}

eim_ShortImage& eim_ShortImage::import(const eim_Image& imageA,
                                       ebs_CmplConvType typeA, float minA,
                                       float maxA) {
  // With minA = 0 and maxA = 2 the scale is 32767 and the center 1, so 0 becomes -32767, 1 becomes
  // 0 and 2 becomes 32767. The limits must differ, as their difference is the divisor.
  const float scale = 65534 / (maxA - minA);
  const float center = (minA + maxA) * 0.5f;
  // Phase images are rounded, complex ones cut.
  const auto toPixel = [=](float partA, const auto& pixelA) {
    const float scaled = scale * (partA - center);
    // The pixel is passed for its type alone, its value being in partA already. Halves of phases
    // go up: 2.5 becomes 3 and -2.5 becomes -2.
    const bool isPhase =
        std::is_same_v<std::decay_t<decltype(pixelA)>, ebs_AbsPhase>;
    return eim_cut<int16>(isPhase ? std::floor(scaled + 0.5) : scaled);
  };
  eim_importPart(*this, imageA, typeA,
                 "eim_ShortImage& eim_ShortImage::import( const eim_Image& "
                 "imageA, ebs_CmplConvType typeA, float minA, float maxA )",
                 toPixel);
  return *this;
}

void eim_ShortImage::paint(const egr_Graphics& graphicsA, int32 xA,
                           int32 yA) const {
  if (pixelCount() == 0) return;
  // The temporary lives until the end of the statement, so it is still there while it is painted.
  eim_ByteImage().import(*this, 0, 255).paint(graphicsA, xA, yA);
}

void eim_ShortImage::paint(const egr_Graphics& graphicsA, int32 xA, int32 yA,
                           int32 widthA, int32 heightA) const {
  if (pixelCount() == 0) return;
  eim_ShortImage scaled;
  // Scales the short pixels first and leaves the conversion to bytes to the other paint, which
  // also returns early if nothing is left to show.
  scaled.rescale(*this, widthA, heightA);
  scaled.paint(graphicsA, xA, yA);
}

void eim_ShortImage::copy(const eim_Image& imageA,
                          const ets_IntRect& sectionA) {
  if (&imageA == this) {
    throw ert_Error(
        "eim_ShortImage::copy( const eim_Image&, const ets_IntRect& ): "
        "destination and source is the same image");
  }
  cut(imageA, sectionA);
}

void eim_ShortImage::copy(int32 xA, int32 yA, const eim_Image& imageA,
                          const ets_IntRect& sectionA) {
  constexpr char kFunction[] =
      "void eim_ShortImage::copy( int32 xA, int32 yA, const eim_Image& imageA, "
      "const ets_IntRect& sectionA )";
  // Comes before the check for the same image, so copying an empty image to itself does nothing
  // and is no error.
  if (imageA.pixelCount() == 0) return;
  if (&imageA == this) {
    throw ert_Error("%s: destination and source is the same image", kFunction);
  }
  const eim_Section section(xA, yA, sectionA, *this);
  // Without overlap the destination stays as it is. The class of the source has not been looked at
  // yet, so an unsupported one gets the warning too and not the error below.
  if (section.isApart()) {
    ert_warn("%s: no section shared by destination and source rectangle",
             kFunction);
    return;
  }
  if (!section.copy<eim_ShortImage, eim_FloatImage, eim_ByteImage>(imageA,
                                                                   *this)) {
    throw ert_Error("%s: source image type unknown", kFunction);
  }
}

FACE_NAMESPACE_END
