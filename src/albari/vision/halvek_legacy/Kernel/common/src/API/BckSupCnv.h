#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_BCKSUPCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_BCKSUPCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ToneDownBckSpp.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Rect.h"

FACE_NAMESPACE_BEGIN

// Fades what is behind a face, and notes that in the image's information. Such
// an image is left alone the next time, unless the action is epi_ENFORCE.
class epi_BckSupCnv : public epi_TmplConverter<epi_BckSupCnv> {
 public:
  FACE_CLASS_ID(epi_BckSupCnv)
  static constexpr ebs_RecordTraits kRecord{200, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("action type =        ", selfA.actionType);
    visitA("image section type = ", selfA.imageSectionType);
    visitA("background suppression:\n", selfA.suppressor);
    visitA("in image id =       ", selfA.inImageId);
    visitA("in image info id =  ", selfA.inImageInfoId);
    visitA("out image id =      ", selfA.outImageId);
    visitA("out image info id = ", selfA.outImageInfoId);
    visitA("sub bounding box:\n", selfA.subBoundingBox);
  }

  epi_ActionType actionType = epi_ENFORCE;
  // Where the face is: a box, a polygon or the whole image.
  epi_ImageSectionType imageSectionType = epi_BOUNDING_POLYGON;
  eim_ToneDownBckSpp suppressor;
  epi_DCRID inImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoId = epi_MAIN_IMAGE_INFO;  // Or epi_UNUSED.
  epi_DCRID outImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;  // Or epi_UNUSED.
  ets_FloatRect subBoundingBox{0, 0, 1, 1};        // Of the box or the image.

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_BCKSUPCNV_H_
