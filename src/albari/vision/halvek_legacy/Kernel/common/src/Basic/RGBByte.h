/*
 * Defines a pixel of three bytes that starts out black, with its gray value, limited arithmetic
 * and comparison by all channels.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RGBBYTE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RGBBYTE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// A pixel as images hold it: three bytes with nothing between. Text "[r = 12, g
// = 0, b = 255]".
class ebs_RGBByte {
 public:
  constexpr ebs_RGBByte() = default;
  constexpr ebs_RGBByte(uint8 rA, uint8 gA, uint8 bA) : r(rA), g(gA), b(bA) {}

  uint8 gray() const {
    // The weights add up to 65536, so the shift by 16 divides by their sum, and 32768 rounds to
    // the nearest value. White stays at 255, which keeps the result within a byte.
    return static_cast<uint8>((19596 * r + 38469 * g + 7471 * b + 32768) >> 16);
  }
  // Stop at 0 and 255.
  ebs_RGBByte& operator+=(const ebs_RGBByte& pixelA);
  ebs_RGBByte& operator-=(const ebs_RGBByte& pixelA);

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  uint8 r = 0;
  uint8 g = 0;
  uint8 b = 0;
};

inline bool operator==(const ebs_RGBByte& aA, const ebs_RGBByte& bA) {
  return aA.r == bA.r && aA.g == bA.g && aA.b == bA.b;
}
inline bool operator!=(const ebs_RGBByte& aA, const ebs_RGBByte& bA) {
  return !(aA == bA);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RGBBYTE_H_
