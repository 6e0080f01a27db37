#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_STATUSCNV_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_STATUSCNV_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/Converter.h"

FACE_NAMESPACE_BEGIN

// Keeps the bits of the status that one mask has, then flips those of the
// other. Bit 31 is the top flag, which decides whether later modules work.
class epi_StatusCnv : public epi_TmplConverter<epi_StatusCnv> {
 public:
  FACE_CLASS_ID(epi_StatusCnv)
  static constexpr ebs_RecordTraits kRecord{200, ebs_REC_NAME};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("status AND = ", selfA.andMask);
    visitA("status XOR = ", selfA.xorMask);
  }

  // Text explains the masks.
  esm_OutStream& write(esm_OutStream& outA) const override;

  ebs_BitField andMask{0xFFFFFFFF};
  ebs_BitField xorMask;

 protected:
  void inProcess() override { commonDCR().changeStatus(andMask, xorMask); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_API_STATUSCNV_H_
