#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_ALTCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_ALTCNV_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/AltType.h"

FACE_NAMESPACE_BEGIN

// Which entries of a carrier go where.
struct epi_TransferList {
  struct Pair {
    epi_DCRID from;
    epi_DCRID to;
  };

  // Text "epi_MAIN_BYTE_IMAGE to epi_TEMP_IMAGE", one a line.
  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  std::vector<Pair> pairs;
};

// Brings a face into a fixed place: looks for the affine map that takes what is
// in the carrier, such as the face's graph, to a reference, such as a mean face
// or a rectangle, and sends images, graphs and points through it.
class epi_AltCnv : public epi_TmplConverter<epi_AltCnv> {
 public:
  FACE_CLASS_ID(epi_AltCnv)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("src ref obj id =     ", selfA.srcRefObjId);
    visitA("dst ref obj ref =    ", selfA.dstRefObjRef);
    visitA("group bf =           ", selfA.groups);
    visitA("alt type =           ", selfA.altType);
    visitA("pre alt ref =        ", selfA.preAltRef);
    visitA("post alt ref =       ", selfA.postAltRef);
    visitA("eff alt id =         ", selfA.effAltId);
    visitA("transform following objects:\n", selfA.transfers);
    visitA("width =           ", selfA.width);
    visitA("height =          ", selfA.height);
  }

  void collectivate() override;
  void free() override;

  epi_DCRID srcRefObjId = epi_MAIN_SPATIAL_GRAPH;
  // A graph, points or a rectangle. Without it, or without the source, there
  // is only what stands below.
  ebs_ObjectFRef dstRefObjRef;
  ebs_BitField groups{0xFFFFFFFF};  // Of the nodes that count.
  ets_AltType altType = ets_RIGID;
  ebs_ObjectRef preAltRef;  // Maps that apply before and after it, or none.
  ebs_ObjectRef postAltRef;
  epi_DCRID effAltId = epi_TEMP_ALT;  // For the map. Or epi_UNUSED.
  epi_TransferList transfers;
  int32 width = 128;  // Of images.
  int32 height = 128;

 protected:
  void inProcess() override;

 private:
  ets_Float3DAlt effectiveMap() const;
  ets_Float2DAlt mapBetween(const ebs_Object& srcA,
                            const ebs_Object& dstA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_ALTCNV_H_
