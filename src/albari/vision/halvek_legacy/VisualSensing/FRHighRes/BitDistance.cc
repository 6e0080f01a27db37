#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// Adds up neighbouring bits, then pairs, then groups of four. Unlike a
// processor's own instruction, vector units can do this for several words at
// once.
uint32 bitCount(uint32 wordA) {
  wordA -= wordA >> 1 & 0x55555555;
  wordA = (wordA & 0x33333333) + (wordA >> 2 & 0x33333333);
  wordA = (wordA + (wordA >> 4)) & 0x0F0F0F0F;
  wordA += wordA >> 8;
  return (wordA + (wordA >> 16)) & 0x3F;
}

}  // namespace

uint32 vfh_hammingDist(const uint32* aA, const uint32* bA, int32 wordsA) {
  uint32 distance = 0;
  for (int32 i = 0; i < wordsA; ++i) distance += bitCount(aA[i] ^ bA[i]);
  return distance;
}

uint32 vfh_hammingDist1024(const uint32* aA, const uint32* bA) {
  return vfh_hammingDist(aA, bA, 32);
}

float vfh_bitSim(const uint32* aA, const uint32* bA, int32 bitsA) {
  if (bitsA <= 0) return 0;
  const auto bits = static_cast<float>(bitsA);
  const uint32 distance = vfh_hammingDist(aA, bA, vfh_wordsOf(bitsA));
  return (bits - static_cast<float>(distance)) / bits;
}

FACE_NAMESPACE_END
