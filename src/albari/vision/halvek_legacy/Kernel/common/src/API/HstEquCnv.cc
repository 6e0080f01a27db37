/*
 * Equalizes the histogram of a picture in a data carrier, within the section that the settings
 * choose, and marks the image info so that the work need not be repeated. inProcess checks both
 * inputs, decides from the action type and the info's flag, and leaves the choice of section to
 * equalize. Results go back into the same carrier, by default under the ids of the inputs.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/HstEquCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"

FACE_NAMESPACE_BEGIN

void epi_HstEquCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  if (!carrier.contains(inImageId)) {
    throw ert_Error("input image '%s' not found in data carrier",
                    epi_name(inImageId));
  }
  if (!carrier.contains(inImageInfoId)) {
    throw ert_Error("input image info '%s' not found in data carrier",
                    epi_name(inImageInfoId));
  }
  const auto image = carrier.share<eim_Image>(inImageId);
  // A copy, since the output entry set up next may be the very one this came from. It is written
  // back at the end.
  eim_ImageInfo info = carrier.object<eim_ImageInfo>(inImageInfoId);
  carrier.set<eim_ImageInfo>(outImageInfoId);  // Raises if there is no place.
  const bool isDone = actionType != epi_ENFORCE && info.histogramEqualization;
  if (!isDone) {
    // A new image, because others may share the old one.
    eim_ByteImagePtr equalized;
    equalized.create();
    equalize(*image, info, *equalized);
    // An error in equalize skips this and the flag below, so a failed picture is not marked as
    // done.
    carrier.set(outImageId).ptr = equalized.objectPtr;
    info.histogramEqualization = true;
  } else if (!carrier.contains(outImageId)) {
    carrier.set<eim_ByteImage>(outImageId) = *image;
  }
  carrier.set(outImageInfoId).set(info);
}

void epi_HstEquCnv::equalize(const eim_Image& imageA,
                             const eim_ImageInfo& infoA,
                             eim_Image& outImageA) const {
  constexpr char kFunction[] = "void epi_HstEquCnv::inProcess() const";
  switch (imageSectionType) {
    case epi_BOUNDING_BOX:
      equalization.equalize(imageA, ets_IntRect(infoA.boundingBox), outImageA);
      return;
    case epi_WHOLE_IMAGE:
      equalization.equalize(imageA, imageA.rect(), outImageA);
      return;
    case epi_BOUNDING_POLYGON:
      if (infoA.boundingPolygon.size() == 0) {
        throw ert_Error("%s: no bounding polygon available", kFunction);
      }
      equalization.equalize(imageA, infoA.boundingPolygon, outImageA);
      return;
    default:
      throw ert_Error("%s: unhandled image section type %s", kFunction,
                      epi_name(imageSectionType));
  }
}

FACE_NAMESPACE_END
