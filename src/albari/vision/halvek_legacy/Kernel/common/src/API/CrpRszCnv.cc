#include "albari/vision/halvek_legacy/Kernel/common/src/API/CrpRszCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Input.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ImageInfo.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/RelativeRect.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"

FACE_NAMESPACE_BEGIN

namespace {

// Of the section that takes the place of an empty one.
constexpr float kLeastSize = 10;

// What is tried when a section is missing.
epi_ImageSectionType fallbackFor(epi_ImageSectionType typeA) {
  switch (typeA) {
    case epi_GRAPH_BOUNDING_BOX:
      return epi_POI_BOUNDING_BOX;
    case epi_POI_BOUNDING_BOX:
      return epi_BOUNDING_BOX;
    default:
      return epi_WHOLE_IMAGE;
  }
}

// Why there is no region, for those who may look elsewhere.
class NoRegion : public ert_Error {
 public:
  explicit NoRegion(const std::string& textA)
      : ert_Error("%s", textA.c_str()) {}
};

// Fades what lies beyond the borders of the image.
void fadeOutside(const ets_FloatRect& sectionA, const ets_IntRect& imageRectA,
                 eim_ByteImage& croppedA) {
  const ets_FloatRect inside = sectionA.intersect(imageRectA);
  if (!(inside.area() > 0)) return;
  ets_FloatRect visible;
  visible.toGrid(inside, ets_IntRect(sectionA), croppedA.width(),
                 croppedA.height());
  if (visible.vecMin.x > 0 || visible.vecMin.y > 0 ||
      visible.vecMax.x < static_cast<float>(croppedA.width()) ||
      visible.vecMax.y < static_cast<float>(croppedA.height())) {
    eim_ToneDownBckSpp().suppress(croppedA, ets_IntPolygon(visible));
  }
}

}  // namespace

esm_InStream& epi_CrpRszCnv::read(esm_InStream& inA) {
  lockAspectRatio = true;  // Unless the file says otherwise.
  return epi_TmplConverter::read(inA);
}

void epi_CrpRszCnv::checkSettings() const {
  constexpr char kFunction[] = "void epi_CrpRszCnv::inProcess() const";
  if (subBoundingBox.isEmpty()) {
    throw ert_Error("%s: sub bounding box is zero", kFunction);
  }
  if (height <= 0) {
    throw ert_Error("%s: heightE = %i is smaller or equal zero", kFunction,
                    height);
  }
  if (width <= 0) {
    throw ert_Error("%s: widthE = %i is smaller or equal zero", kFunction,
                    width);
  }
  eim_requireFaceSize(width, height, kFunction);
}

epi_CrpRszCnv::Region epi_CrpRszCnv::findRegion(
    const eim_Image& imageA, const eim_ImageInfo& infoA) const {
  epi_ImageSectionType type = imageSectionType;
  while (type != epi_WHOLE_IMAGE) {
    try {
      return {regionBy(type, imageA, infoA), 1 / objectSizeRatio};
    } catch (const NoRegion&) {
      if (actionType != epi_FALLBACK) throw;
      type = fallbackFor(type);
    }
  }
  const ets_IntRect whole = imageA.rect();
  const bool hasSize = srcWidth > 0 && srcHeight > 0;
  return {hasSize ? partOf(whole, ets_Float2DVec(whole.center()), imageA)
                  : ets_FloatRect(eim_relativeRect(whole, subBoundingBox)),
          1};
}

ets_FloatRect epi_CrpRszCnv::regionBy(epi_ImageSectionType typeA,
                                      const eim_Image& imageA,
                                      const eim_ImageInfo& infoA) const {
  const epi_CommonDCR& carrier = commonDCR();
  ets_FloatRect rect;
  switch (typeA) {
    case epi_GRAPH_BOUNDING_BOX: {
      if (!carrier.contains(inGraphId)) {
        throw NoRegion(ebs_format("input graph '%s' not found in data carrier",
                                  epi_name(inGraphId)));
      }
      const auto& graph = carrier.object<egp_SpatialGraph>(inGraphId);
      rect = partOf(graph.boundingBox(groupIdMask),
                    ets_Float2DVec(graph.center()), imageA);
      if (!rect.isEmpty()) return rect;
      throw NoRegion("bounding box of selected graph is zero");
    }
    case epi_POI_BOUNDING_BOX: {
      if (!carrier.contains(inPoiClusterId)) {
        throw NoRegion(
            ebs_format("input poi cluster '%s' not found in data carrier",
                       epi_name(inPoiClusterId)));
      }
      const auto& cluster = carrier.object<ege_Cluster2D>(inPoiClusterId);
      rect = partOf(cluster.boundingBox(), cluster.center(), imageA);
      if (!rect.isEmpty()) return rect;
      throw NoRegion("bounding box of selected poi is zero");
    }
    case epi_BOUNDING_BOX:
      if (infoA.boundingBox.isEmpty()) {
        throw NoRegion("bounding box of image info is zero");
      }
      return partOf(infoA.boundingBox, infoA.boundingBox.center(), imageA);
    default:
      throw ert_Error(
          "void epi_CrpRszCnv::inProcess() const: unhandled image section type "
          "'%s'",
          epi_name(typeA));
  }
}

ets_FloatRect epi_CrpRszCnv::partOf(const ets_FloatRect& rectA,
                                    const ets_Float2DVec& centerA,
                                    const eim_Image& imageA) const {
  if (!(srcWidth > 0 && srcHeight > 0)) {
    return eim_relativeRect(rectA, subBoundingBox);
  }
  const ets_FloatRect sized(centerA,
                            srcWidth * static_cast<float>(imageA.width()),
                            srcHeight * static_cast<float>(imageA.height()));
  return eim_relativeRect(sized, subBoundingBox);
}

ets_FloatRect epi_CrpRszCnv::sectionFor(const Region& regionA) const {
  const ets_Float2DVec center = regionA.rect.center();
  if (cropOnly) {
    const int32 left = ebs_toInt32(center.x - 0.5 * width);
    const int32 top = ebs_toInt32(center.y - 0.5 * height);
    return ets_IntRect(left, top, ebs_toInt32(left + 1.0 * width),
                       ebs_toInt32(top + 1.0 * height));
  }
  if (regionA.factor != 1 && !(objectSizeRatio > 0)) {
    throw ert_Error(
        "void epi_CrpRszCnv::inProcess() const: object size ratio %g is "
        "smaller or equal zero",
        objectSizeRatio);
  }
  ets_FloatRect section = regionA.rect.scaled(regionA.factor);
  if (!(section.height() > 0)) {
    ert_warn(
        "epi_CrpRszCnv::inProcess(): height of region of interest is zero");
    section = ets_FloatRect(section.center(), kLeastSize, kLeastSize);
  }
  if (!(section.width() > 0)) {
    ert_warn("epi_CrpRszCnv::inProcess(): width of region of interest is zero");
    section = ets_FloatRect(section.center(), kLeastSize, kLeastSize);
  }
  if (!lockAspectRatio) return section;
  const float sectionWidth = section.width();
  const float sectionHeight = section.height();
  const float outWidth = static_cast<float>(width);
  const float outHeight = static_cast<float>(height);
  if (sectionHeight * outWidth > sectionWidth * outHeight) {
    return ets_FloatRect(section.center(), sectionHeight * outWidth / outHeight,
                         sectionHeight);
  }
  if (sectionHeight * outWidth < sectionWidth * outHeight) {
    return ets_FloatRect(section.center(), sectionWidth,
                         sectionWidth * outHeight / outWidth);
  }
  return section;
}

void epi_CrpRszCnv::inProcess() {
  constexpr char kFunction[] = "void epi_CrpRszCnv::inProcess() const";
  epi_CommonDCR& carrier = commonDCR();
  epi_requireInput(carrier, inImageId, "image", kFunction);
  epi_requireInput(carrier, inImageInfoId, "image info", kFunction);
  checkSettings();
  const auto image = carrier.share<eim_Image>(inImageId);
  eim_ImageInfo info = carrier.object<eim_ImageInfo>(inImageInfoId);
  const ets_FloatRect wanted = sectionFor(findRegion(*image, info));

  // A new image, because others may share the old one.
  eim_ByteImagePtr cropped;
  cropped.create();
  const ets_IntRect section = cropped->rescale(
      *image, ets_IntRect().import(wanted, ebs_ROUND), width, height);
  fadeOutside(section, image->rect(), *cropped);
  carrier.set(outImageId).ptr = cropped.objectPtr;
  // The colours are still those of the whole image.
  if (outImageId == epi_MAIN_BYTE_IMAGE) carrier.remove(epi_MAIN_UV_IMAGE);
  carrier.own<ets_FloatRectObj>(epi_MAIN_ROI).rect = section;

  if (outImageInfoId != epi_UNUSED) {
    info.boundingBox.toGrid(ets_FloatRect(info.boundingBox), section, width,
                            height);
    info.boundingPolygon = info.boundingPolygon.toGrid(section, width, height);
    carrier.set(outImageInfoId).set(info);
  }
  if (outGraphId != epi_UNUSED && inGraphId != epi_UNUSED &&
      carrier.contains(inGraphId)) {
    const ebs_Object& object = carrier.object(inGraphId);
    if (object.classId().number != egp_SpatialGraph::staticClassId().number) {
      throw ert_Error("input graph '%s' of type '%s' is not a spatial graph",
                      epi_name(inGraphId), object.classId().name);
    }
    egp_SpatialGraph graph;
    graph.rescale(carrier.object<egp_SpatialGraph>(inGraphId), section, width,
                  height);
    carrier.set(outGraphId).set(graph);
  }
  if (outPoiClusterId != epi_UNUSED && inPoiClusterId != epi_UNUSED &&
      carrier.contains(inPoiClusterId)) {
    ege_Cluster2D cluster;
    cluster.rescale(carrier.object<ege_Cluster2D>(inPoiClusterId), section,
                    static_cast<float>(width), static_cast<float>(height));
    carrier.set(outPoiClusterId).set(cluster);
  }
}

FACE_NAMESPACE_END
