/*
 * Holds 32 flags in one number, which can be changed by mask or by bit, combined and compared as a
 * value, and streamed. The stream functions have the form that arrays expect of their elements.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BITFIELD_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BITFIELD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// 32 flags: groups of nodes, states. Text "0X80000001".
class ebs_BitField {
 public:
  constexpr ebs_BitField() = default;
  constexpr explicit ebs_BitField(uint32 bitsA) : bits(bitsA) {}

  // All bits of the mask, the others stay.
  void set(uint32 maskA, bool onA) {
    // Clearing works with the inverted mask: 15 without 3 is 12.
    bits = onA ? bits | maskA : bits & ~maskA;
  }
  // One bit, 0 to 31. There are no others to set.
  void setBit(int32 bitA, bool onA) {
    // Other bits are ignored, as shifting by them would be undefined. The 1 is unsigned so that
    // bit 31 can be reached.
    if (bitA >= 0 && bitA < 32) set(uint32{1} << bitA, onA);
  }

  esm_OutStream& write(esm_OutStream& outA) const {
    // The number itself is the state; leading or unused bits get no special treatment.
    outA.writeHex(bits);
    return outA;
  }
  esm_InStream& read(esm_InStream& inA) { return inA >> bits; }

  uint32 bits = 0;
};

constexpr ebs_BitField operator&(ebs_BitField aA, ebs_BitField bA) {
  return ebs_BitField(aA.bits & bA.bits);
}
constexpr ebs_BitField operator|(ebs_BitField aA, ebs_BitField bA) {
  return ebs_BitField(aA.bits | bA.bits);
}
constexpr ebs_BitField operator^(ebs_BitField aA, ebs_BitField bA) {
  return ebs_BitField(aA.bits ^ bA.bits);
}
constexpr bool operator==(ebs_BitField aA, ebs_BitField bA) {
  return aA.bits == bA.bits;
}
constexpr bool operator!=(ebs_BitField aA, ebs_BitField bA) {
  return aA.bits != bA.bits;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_BITFIELD_H_
