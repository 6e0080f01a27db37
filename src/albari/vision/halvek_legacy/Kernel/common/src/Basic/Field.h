#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FIELD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FIELD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/InStream.h"

FACE_NAMESPACE_BEGIN

// Reads one field of an object. Only text has the label in front of it:
//
//   ebs_readField(inA, "width =", widthE);
template <typename T>
esm_InStream& ebs_readField(esm_InStream& inA, const char* labelA, T& fieldA) {
  if (inA.isText()) inA.expect(labelA);
  return inA >> fieldA;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FIELD_H_
