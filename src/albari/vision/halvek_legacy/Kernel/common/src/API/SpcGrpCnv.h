#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SPCGRPCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SPCGRPCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"

FACE_NAMESPACE_BEGIN

class egp_SpatialGraph;

// Replaces the landmarks of a face by others: a graph with the new ones bends
// as its counterpart with the old ones does to become the face.
class epi_SpcGrpCnv : public epi_TmplConverter<epi_SpcGrpCnv> {
 public:
  FACE_CLASS_ID(epi_SpcGrpCnv)
  static constexpr ebs_RecordTraits kRecord{201, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("in spatial graph id =   ", selfA.inGraphId);
    visitA("out spatial graph id =  ", selfA.outGraphId);
    visitA("out image info id =     ", selfA.outImageInfoId);
    visitA("input reference graph = ", selfA.inReferenceGraph);
    visitA("output graph =          ", selfA.outGraph);
  }

  esm_InStream& read(esm_InStream& inA) override;
  void collectivate() override;

  epi_DCRID inGraphId = epi_MAIN_SPATIAL_GRAPH;
  epi_DCRID outGraphId = epi_MAIN_SPATIAL_GRAPH;
  // Gets the new box, if the carrier has it.
  epi_DCRID outImageInfoId = epi_MAIN_IMAGE_INFO;
  ebs_ObjectFRef inReferenceGraph;  // The counterpart.
  ebs_ObjectFRef outGraph;

 protected:
  void inProcess() override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_SPCGRPCNV_H_
