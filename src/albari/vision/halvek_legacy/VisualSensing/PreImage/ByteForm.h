#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_BYTEFORM_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_BYTEFORM_H_

#include <cstddef>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ByteArr.h"

FACE_NAMESPACE_BEGIN

// Numbers as bytes, the lowest first, each strideA behind the one before.
inline void vpi_putBytes(uint32 valueA, uint8* dstA, size_t strideA = 1) {
  for (int32 k = 0; k < 4; ++k) {
    dstA[k * strideA] = static_cast<uint8>(valueA >> (8 * k));
  }
}
inline uint32 vpi_getBytes(const uint8* srcA, size_t strideA = 1) {
  uint32 value = 0;
  for (int32 k = 0; k < 4; ++k) {
    value |= uint32{srcA[k * strideA]} << (8 * k);
  }
  return value;
}

// The offset form, in which small numbers, negative ones too, have the same
// upper bytes. Where many numbers keep them side by side, these pack well.
constexpr uint32 vpi_byteOffset = 0x80808080;

inline void vpi_putOffset(int32 valueA, uint8* dstA, size_t strideA = 1) {
  vpi_putBytes(static_cast<uint32>(valueA) + vpi_byteOffset, dstA, strideA);
}
inline int32 vpi_getOffset(const uint8* srcA, size_t strideA = 1) {
  return static_cast<int32>(vpi_getBytes(srcA, strideA) - vpi_byteOffset);
}

// What stands behind packed bytes, to notice damage.
inline uint32 vpi_byteSum(const uint8* beginA, const uint8* endA) {
  return std::accumulate(beginA, endA, uint32{0});
}
inline uint32 vpi_byteSum(const ebs_ByteArr& arrA) {
  return vpi_byteSum(arrA.begin(), arrA.end());
}

inline void vpi_appendBytes(uint32 valueA, ebs_ByteArr& arrA) {
  arrA.size(arrA.size() + 4, true);
  vpi_putBytes(valueA, arrA.end() - 4);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_PREIMAGE_BYTEFORM_H_
