#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Which release of a program something was made with.
class ebs_CodeVersion : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_CodeVersion)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { tag.clear(); }

  int32 majorNumber = 0;
  int32 minorNumber = 0;
  int32 update = 0;
  int32 build = 0;
  ebs_String tag;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_
