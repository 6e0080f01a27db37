#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEMPLATE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEMPLATE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

// The words of quantised templates, and what protects them. All words of a
// template add up to 0xFFFFFFFF.

enum vqc_CueWord : int32 {
  vqc_CUE_BYTES = 0,
  vqc_CUE_CLASS = 1,
  vqc_CUE_EXPORT_FORMAT = 2,  // Always 0.
  vqc_CUE_FORMAT_ID = 3,
  vqc_CUE_SIZE = 4,
  vqc_CUE_BITS = 5,
  vqc_CUE_PACK_SIZE = 6,
  vqc_CUE_INV_NORM = 7,
  vqc_CUE_IMAGE_STAMP = 8,
  vqc_CUE_DATA_WORDS = 9,
  vqc_CUE_CHECK = 10,
};

enum vqc_AdvancedCueWord : int32 {
  vqc_ADV_BYTES = 0,
  vqc_ADV_CLASS = 1,
  vqc_ADV_CHECK = 2,
  vqc_ADV_FORMAT_ID = 3,
  vqc_ADV_PARITY = 4,
  vqc_ADV_NEG_PARITY = 5,  // Adds up to 0 with the parity.
  vqc_ADV_SCORE = 6,       // In units of 2^-28.
  vqc_ADV_SIZE = 7,
  vqc_ADV_INV_NORM = 8,
};

// Of both; the values follow.
constexpr int32 vqc_HEADER_WORDS = 11;

// Changes one word so that all add up.
void vqc_checksumSetup(uint32* dataA, int32 sizeA, int32 idxA);

// A code that finds and mends a flipped bit. It stands in two words, of which
// the second is the negative of the first, and covers all others.

enum vqc_Damage : int32 {
  vqc_INTACT = 0,  // Except for one of the two words, perhaps.
  vqc_ONE_BIT = 1,
  vqc_SEVERAL_BITS = 2,
  vqc_OUT_OF_RANGE = 3,  // The code's place, or what it tells.
};

uint32 vqc_hammingParity(const uint32* dataA, int32 sizeA, int32 posIdxA,
                         int32 negIdxA);
void vqc_hammingSetup(uint32* dataA, int32 sizeA, int32 posIdxA, int32 negIdxA);
vqc_Damage vqc_hammingTest(const uint32* dataA, int32 sizeA, int32 posIdxA,
                           int32 negIdxA);
// Tells what it found. Mends one bit, and the code itself.
vqc_Damage vqc_hammingRepair(uint32* dataA, int32 sizeA, int32 posIdxA,
                             int32 negIdxA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEMPLATE_H_
