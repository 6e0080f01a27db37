/*
 * Places an image in a data carrier as the planes that modules read: brightness under
 * epi_MAIN_BYTE_IMAGE and, if there are any, colours under epi_MAIN_UV_IMAGE. The pointer version
 * does the work and chooses by class: grey goes in as it is, segmented is split into its planes,
 * RGB is converted to segmented first. The reference version makes a copy of a fitting class and
 * hands it on. At the end the marks of the image before are cleared and the top flag is set.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/PutImage.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RGBByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"

FACE_NAMESPACE_BEGIN

namespace {

// Carriers do not tell where the colours lie. So those of a section that begins
// or ends between two of them get the resolution of the brightness.
bool endsBetweenColors(const eim_SegmLCByteImage& imageA) {
  // With width 5 and ratio 1, colours 2 or 3 wide cover 4 or 6 columns, not 5, so the section
  // counts as ending between two colours. 64 bits keep the shift from overflowing.
  const int32 ratio = imageA.log2SizeRatio();
  return int64{imageA.uvImage().width()} << ratio != imageA.width() ||
         int64{imageA.uvImage().height()} << ratio != imageA.height();
}

void putPlanes(eim_SegmLCByteImage& imageA, epi_CommonDCR& carrierA) {
  carrierA.set(epi_MAIN_BYTE_IMAGE).ptr = &imageA.yImage();
  if (endsBetweenColors(imageA)) {
    eim_SegmLCByteImage full(imageA);
    full.log2SizeRatio(0, eim_UV_SAMPLE_FAST);
    carrierA.set(epi_MAIN_UV_IMAGE).ptr = &full.uvImage();
  } else {
    carrierA.set(epi_MAIN_UV_IMAGE).ptr = &imageA.uvImage();
  }
}

}  // namespace

void epi_putImage(const eim_ImagePtr& imagePtrA, epi_CommonDCR& carrierA) {
  // Asked before the image goes in; afterwards the answer would be yes in any case.
  const bool isNext = carrierA.contains(epi_MAIN_BYTE_IMAGE);
  eim_Image* const image = imagePtrA.objectPtr;
  if (image != nullptr && ebs_cast<eim_ByteImage>(*image) != nullptr) {
    carrierA.set(epi_MAIN_BYTE_IMAGE).ptr = image;
    // Grey has no colours, and those of the image before must not stay beside it.
    carrierA.remove(epi_MAIN_UV_IMAGE);
  } else if (auto* const segmented =
                 image ? ebs_cast<eim_SegmLCByteImage>(*image) : nullptr) {
    putPlanes(*segmented, carrierA);
  } else if (image != nullptr && ebs_cast<eim_RGBByteImage>(*image)) {
    eim_SegmLCByteImage converted(*image);
    putPlanes(converted, carrierA);
  } else {
    throw ert_Error(
        "epi_CommonDCR& operator>>( const eim_ImagePtr& imagePtrA, "
        "epi_CommonDCR& commonDCRA ): cannot assign '%s' to data carrier",
        image != nullptr ? image->classId().name : "NULL");
  }
  const auto* const info = carrierA.find<eim_ImageInfo>(epi_MAIN_IMAGE_INFO);
  // An info that was there before the first image keeps its marks.
  if (info != nullptr && isNext) {
    // A new object, because results of the image before may share the old one.
    eim_ImageInfo next = *info;
    next.backgroundSuppression = false;
    next.histogramEqualization = false;
    carrierA.set(epi_MAIN_IMAGE_INFO).set(next);
  }
  carrierA.set<ebs_StringObj>(epi_IMAGE_TAG);
  carrierA.set<ebs_IntObj>(epi_IMAGE_ID);
  carrierA.setTopFlag(true);
}

void epi_putImage(const eim_Image& imageA, epi_CommonDCR& carrierA) {
  if (ebs_cast<eim_ByteImage>(imageA) == nullptr &&
      ebs_cast<eim_SegmLCByteImage>(imageA) == nullptr &&
      ebs_cast<eim_RGBByteImage>(imageA) == nullptr) {
    throw ert_Error(
        "epi_CommonDCR& operator>>( const eim_Image& imageA, epi_CommonDCR& "
        "commonDCRA ): unhandled image type '%s'",
        imageA.classId().name);
  }
  // RGB is split at once, without a copy: photos may be large.
  eim_ImagePtr copy;
  // RGB gets the segmented class here, so the call below has nothing left to convert.
  copy.create(ebs_cast<eim_ByteImage>(imageA) != nullptr
                  ? eim_BYTE_IMAGE
                  : eim_SEGM_LC_BYTE_IMAGE);
  *copy = imageA;
  epi_putImage(copy, carrierA);
}

FACE_NAMESPACE_END
