/*
 * Declares a converter that takes an image, its info and a graph from a carrier by three ids and
 * puts the turned ones back by three more. By default both sets are the same, so the results take
 * the place of the input.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSCORCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSCORCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"

FACE_NAMESPACE_BEGIN

// Turns an image until the face in it stands upright, and its graph along.
class epi_PosCorCnv : public epi_TmplConverter<epi_PosCorCnv> {
 public:
  FACE_CLASS_ID(epi_PosCorCnv)
  static constexpr ebs_RecordTraits kRecord{200, ebs_REC_NAME};
  // Self may be const or not, so one list serves both reading and writing.
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in image id =           ", selfA.inImageId);
    visitA("in image info id =      ", selfA.inImageInfoId);
    visitA("in spatial graph id =   ", selfA.inGraphId);
    visitA("out image id =          ", selfA.outImageId);
    visitA("out image info id =     ", selfA.outImageInfoId);
    visitA("out spatial graph id =  ", selfA.outGraphId);
  }

  epi_DCRID inImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID inImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID inGraphId = epi_MAIN_SPATIAL_GRAPH;
  // The colors are turned along only if this is epi_MAIN_BYTE_IMAGE.
  epi_DCRID outImageId = epi_MAIN_BYTE_IMAGE;
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;
  epi_DCRID outGraphId = epi_MAIN_SPATIAL_GRAPH;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_POSCORCNV_H_
