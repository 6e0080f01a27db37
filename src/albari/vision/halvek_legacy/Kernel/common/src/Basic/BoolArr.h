/*
 * Declares the array of booleans, which takes its storage and general behaviour from
 * ebs_TmplArrObj.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BOOLARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BOOLARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_BoolArr size = 2 ( true, false )"; lists like "( 1 0 )" are read,
// too.
class ebs_BoolArr : public ebs_TmplArrObj<ebs_BoolArr, bool> {
 public:
  FACE_CLASS_ID(ebs_BoolArr)
  using ebs_TmplArrObj::operator=;

  // Overridden for the sake of those lists; the header of the object is read first.
  esm_InStream& read(esm_InStream& inA) override;

  int32 count(bool valueA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BOOLARR_H_
