/*
 * Declares the array of bytes, which adds no more than its class ID and the inherited assignments
 * to ebs_TmplArrObj; it also receives the output of ebs_Object::writeBytes().
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BYTEARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BYTEARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_ByteArr size = 2 ( 1, 255 )".
class ebs_ByteArr : public ebs_TmplArrObj<ebs_ByteArr, uint8> {
 public:
  FACE_CLASS_ID(ebs_ByteArr)
  using ebs_TmplArrObj::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BYTEARR_H_
