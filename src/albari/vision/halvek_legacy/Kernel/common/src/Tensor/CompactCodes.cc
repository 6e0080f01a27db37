#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactCodes.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kWordBits = 16;

// The last word is filled in part or not at all.
int64 wordCount(int64 sizeA, int32 bitsA) {
  return 1 + sizeA * bitsA / kWordBits;
}

}  // namespace

float ets_packCodes(const ets_FloatVec& vecA, int32 bitsA, ebs_ShortArr& arrA) {
  const float max = vecA.max();
  const float largest = std::max(max, -vecA.min());
  const int32 largestCode = (1 << (bitsA - 1)) - 1;
  const float scale = largest > 0 ? largestCode / largest : 1;

  arrA.size(static_cast<int32>(wordCount(vecA.size(), bitsA)), false);
  arrA.fill(0);
  uint32 window = 0;
  int32 filled = 0;
  int16* word = arrA.data;
  for (const float element : vecA) {
    const uint32 code =
        static_cast<uint16>(ebs_toInt16(scale * element)) & ((1u << bitsA) - 1);
    window |= code << filled;
    filled += bitsA;
    if (filled >= kWordBits) {
      *word++ = static_cast<int16>(window);
      window >>= kWordBits;
      filled -= kWordBits;
    }
  }
  *word = static_cast<int16>(window);
  return largest / static_cast<float>(largestCode << (kWordBits - bitsA));
}

void ets_checkCodes(const esm_InStream& inA, const ebs_ShortArr& arrA,
                    int32 sizeA, int32 bitsA) {
  if (bitsA >= 2 && bitsA <= kWordBits &&
      ((sizeA == 0 && arrA.size() == 0) ||
       (sizeA >= 0 && arrA.size() >= wordCount(sizeA, bitsA)))) {
    return;
  }
  inA.raiseParseError("%i words cannot hold %i elements of %i bits",
                      arrA.size(), sizeA, bitsA);
}

FACE_NAMESPACE_END
