#include "albari/vision/halvek_legacy/Kernel/common/src/API/BckSupCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RelativeRect.h"

FACE_NAMESPACE_BEGIN

namespace {

ets_IntPolygon section(const epi_BckSupCnv& converterA, const eim_Image& imageA,
                       const eim_ImageInfo& infoA) {
  constexpr char kFunction[] = "void epi_BckSupCnv::inProcess() const";
  switch (converterA.imageSectionType) {
    case epi_BOUNDING_BOX:
      return ets_IntPolygon(
          eim_relativeRect(infoA.boundingBox, converterA.subBoundingBox));
    case epi_WHOLE_IMAGE:
      return ets_IntPolygon(
          eim_relativeRect(imageA.rect(), converterA.subBoundingBox));
    case epi_BOUNDING_POLYGON:
      if (infoA.boundingPolygon.size() > 0) {
        return ets_IntPolygon(infoA.boundingPolygon);
      }
      throw ert_Error("%s: no bounding polygon available", kFunction);
    default:
      throw ert_Error("%s: unhandled image section type %s", kFunction,
                      epi_name(converterA.imageSectionType));
  }
}

}  // namespace

void epi_BckSupCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  const auto image = carrier.share<eim_Image>(inImageId);
  eim_ImageInfo info;
  if (inImageInfoId != epi_UNUSED) {
    info = carrier.object<eim_ImageInfo>(inImageInfoId);
  }
  const bool isDone = actionType != epi_ENFORCE && info.backgroundSuppression;
  if (!isDone) {
    // A new image, because others may share the old one.
    eim_ByteImagePtr suppressed;
    suppressed.create();
    suppressor.suppress(*image, section(*this, *image, info), *suppressed);
    carrier.set(outImageId).ptr = suppressed.objectPtr;
    info.backgroundSuppression = true;
  } else if (!carrier.contains(outImageId)) {
    carrier.set<eim_ByteImage>(outImageId) = *image;
  }
  if (outImageInfoId != epi_UNUSED) {
    carrier.set(outImageInfoId).set(info);
  }
}

FACE_NAMESPACE_END
