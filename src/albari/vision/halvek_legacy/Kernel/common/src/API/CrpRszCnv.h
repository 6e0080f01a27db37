#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CRPRSZCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CRPRSZCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

class eim_Image;
class eim_ImageInfo;

// Cuts a face out of its image in a fixed size, and takes graph, points and
// image information along. Where the face is, one of these tells: its graph,
// its points, the box in the image information, or, if need be, the whole
// image. With epi_FALLBACK the next one is tried when one is missing.
class epi_CrpRszCnv : public epi_TmplConverter<epi_CrpRszCnv> {
 public:
  FACE_CLASS_ID(epi_CrpRszCnv)
  static constexpr ebs_RecordTraits kRecord{203, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("action type =           ", selfA.actionType);
    visitA("image section type =    ", selfA.imageSectionType);
    visitA("group id mask =         ", selfA.groupIdMask);
    visitA("sub bounding box:\n", selfA.subBoundingBox);
    visitA("width =              ", selfA.width);
    visitA("height =             ", selfA.height);
    visitA("object size ratio =  ", selfA.objectSizeRatio);
    visitA("in image id =        ", selfA.inImageId);
    visitA("in image info id =   ", selfA.inImageInfoId);
    visitA("in graph id =        ", selfA.inGraphId);
    visitA("in poi cluster id =  ", selfA.inPoiClusterId, 202);
    visitA("out image id =       ", selfA.outImageId);
    visitA("out image info id =  ", selfA.outImageInfoId);
    visitA("out graph id =       ", selfA.outGraphId);
    visitA("out poi cluster id = ", selfA.outPoiClusterId, 202);
    visitA("lock aspect ratio =  ", selfA.lockAspectRatio, 201);
    visitA("src width =  ", selfA.srcWidth, 203);
    visitA("src height = ", selfA.srcHeight, 203);
    visitA("crop only =          ", selfA.cropOnly, 202);
  }

  esm_InStream& read(esm_InStream& inA) override;

  epi_ActionType actionType = epi_FALLBACK;
  epi_ImageSectionType imageSectionType =
      epi_BOUNDING_BOX;                  // The first to try.
  ebs_BitField groupIdMask{0xFFFFFFFF};  // Of the nodes that count.
  ets_FloatRect subBoundingBox{0, 0, 1, 1};
  int32 width = 128;  // Of the result.
  int32 height = 128;
  float objectSizeRatio = 0.7f;  // What the face fills of it.
  epi_DCRID inImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID inGraphId = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID inPoiClusterId = epi_UNUSED;
  epi_DCRID outImageId = epi_MAIN_BYTE_IMAGE;
  // These three may be epi_UNUSED.
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID outGraphId = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outPoiClusterId = epi_UNUSED;
  bool lockAspectRatio = true;
  // If both are set, the face is taken to be as large as these parts of the
  // image.
  float srcWidth = 0;
  float srcHeight = 0;
  bool cropOnly = false;  // Cut in original size.

 protected:
  void inProcess() override;

 private:
  // Where the face is, and how much larger a section to take.
  struct Region {
    ets_FloatRect rect;
    float factor;
  };

  void checkSettings() const;
  Region findRegion(const eim_Image& imageA, const eim_ImageInfo& infoA) const;
  ets_FloatRect regionBy(epi_ImageSectionType typeA, const eim_Image& imageA,
                         const eim_ImageInfo& infoA) const;
  ets_FloatRect partOf(const ets_FloatRect& rectA,
                       const ets_Float2DVec& centerA,
                       const eim_Image& imageA) const;
  ets_FloatRect sectionFor(const Region& regionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_CRPRSZCNV_H_
