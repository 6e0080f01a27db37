#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_HSTEQUCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_HSTEQUCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/HistEqualization.h"

FACE_NAMESPACE_BEGIN

class eim_ImageInfo;

// Spreads the brightness of a face over the whole range, and notes that in the
// image's information. Such an image is left alone the next time, unless the
// action is epi_ENFORCE.
class epi_HstEquCnv : public epi_TmplConverter<epi_HstEquCnv> {
 public:
  FACE_CLASS_ID(epi_HstEquCnv)
  static constexpr ebs_RecordTraits kRecord{200, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("action type =           ", selfA.actionType);
    visitA("image section type =    ", selfA.imageSectionType);
    visitA("in image id =           ", selfA.inImageId);
    visitA("in image info id =      ", selfA.inImageInfoId);
    visitA("out image id =          ", selfA.outImageId);
    visitA("out image info id =     ", selfA.outImageInfoId);
    visitA("histogram equalization:\n", selfA.equalization);
  }

  epi_ActionType actionType = epi_ENFORCE;
  // Where the face is: a box, a polygon or the whole image.
  epi_ImageSectionType imageSectionType = epi_BOUNDING_BOX;
  epi_DCRID inImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID outImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;
  eim_HistEqualization equalization;

 protected:
  void inProcess() override;

 private:
  void equalize(const eim_Image& imageA, const eim_ImageInfo& infoA,
                eim_Image& outImageA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_HSTEQUCNV_H_
