#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITDISTANCE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITDISTANCE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// How many bits differ in two arrays of words.
uint32 vfh_hammingDist(const uint32* aA, const uint32* bA, int32 wordsA);
// The same for 32 words.
uint32 vfh_hammingDist1024(const uint32* aA, const uint32* bA);

// How many words hold so many bits.
constexpr int32 vfh_wordsOf(int32 bitsA) {
  return bitsA / 32 + (bitsA % 32 != 0);
}
// Which part of so many bits is equal. What differs behind them in the last
// word counts, too. 0 without bits.
float vfh_bitSim(const uint32* aA, const uint32* bA, int32 bitsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRHIGHRES_BITDISTANCE_H_
