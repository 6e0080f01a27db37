#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DATACARRIER_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DATACARRIER_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/BitField.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// The base of what passes data from one processing module to the next. The top
// flag tells that it holds results.
class ebs_DataCarrier : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_DataCarrier)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  virtual bool topFlag() const;
  void setTopFlag(bool onA);
  // Bit 31 is the top flag and bit 30 its opposite. The others belong to
  // derived carriers.
  ebs_BitField status() const;

 protected:
  ebs_DataCarrier() = default;
  ebs_DataCarrier(const ebs_DataCarrier&) = default;
  ebs_DataCarrier& operator=(const ebs_DataCarrier&) = default;

  ebs_BitField statusE;  // As stored: bit 30 has no meaning.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_DATACARRIER_H_
