#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// Which release of a program something was made with.
class ebs_CodeVersion : public ebs_TmplRecord<ebs_CodeVersion> {
 public:
  FACE_CLASS_ID(ebs_CodeVersion)
  static constexpr ebs_RecordTraits kRecord{
      100, ebs_REC_NAME | ebs_REC_BLANK | ebs_REC_COMPARE};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("major =  ", selfA.majorNumber);
    visitA("minor =  ", selfA.minorNumber);
    visitA("update = ", selfA.update);
    visitA("build =  ", selfA.build);
    visitA("tag = ", selfA.tag);
  }

  using ebs_TmplRecord::operator=;
  void free() override { tag.clear(); }

  int32 majorNumber = 0;
  int32 minorNumber = 0;
  int32 update = 0;
  int32 build = 0;
  ebs_String tag;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CODEVERSION_H_
