#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTCODES_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTCODES_H_

#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ShortArr.h"

FACE_NAMESPACE_BEGIN

class ets_FloatVec;

// Codes are signed numbers of 2 to 16 bits. They lie in 16-bit words one after
// the other without gaps, the low bits first.

// Packs a vector so that its largest magnitude becomes the largest code, and
// every element the nearest one. Returns what the lowest bit of a code means
// once the code stands at the top of 16 bits.
float ets_packCodes(const ets_FloatVec& vecA, int32 bitsA, ebs_ShortArr& arrA);

// Raises a parse error if an array that was read cannot hold so many codes.
void ets_checkCodes(const esm_InStream& inA, const ebs_ShortArr& arrA,
                    int32 sizeA, int32 bitsA);

// Hands out the codes in order, each at the top of 16 bits.
class ets_CodeReader {
 public:
  ets_CodeReader(const void* wordsA, int32 bitsA)
      : bytesE(static_cast<const uint8*>(wordsA)), bitsE(bitsA) {}

  int16 next() {
    if (availableE < bitsE) {
      uint16 word;
      std::memcpy(&word, bytesE, sizeof(word));
      bytesE += sizeof(word);
      windowE |= uint32{word} << availableE;
      availableE += 16;
    }
    const int16 code = static_cast<int16>(windowE << (16 - bitsE));
    windowE >>= bitsE;
    availableE -= bitsE;
    return code;
  }

 private:
  const uint8* bytesE;
  const int32 bitsE;
  uint32 windowE = 0;
  int32 availableE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPACTCODES_H_
