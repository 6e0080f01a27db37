/*
 * Holds the two colour values of a pixel, compares them and declares their text and binary form.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_UVBYTE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_UVBYTE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// The colour of a pixel without its brightness; 128 stands for none. Text "[u =
// 12, v = 200]".
class ebs_UVByte {
 public:
  constexpr ebs_UVByte() = default;
  constexpr ebs_UVByte(uint8 uA, uint8 vA) : u(uA), v(vA) {}

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  // A new value is 0 in both parts, not the 128 that stands for no colour, so a grey pixel needs
  // ebs_UVByte(128, 128).
  uint8 u = 0;
  uint8 v = 0;
};

inline bool operator==(const ebs_UVByte& aA, const ebs_UVByte& bA) {
  return aA.u == bA.u && aA.v == bA.v;
}
inline bool operator!=(const ebs_UVByte& aA, const ebs_UVByte& bA) {
  return !(aA == bA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_UVBYTE_H_
