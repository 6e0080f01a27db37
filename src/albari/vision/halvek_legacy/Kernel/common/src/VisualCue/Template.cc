/*
 * Compares, sums and walks through templates without making cues of them. evc_sim() looks at the
 * class numbers: two compact cues are compared directly, while an array is unfolded by bestOf()
 * and evc_forTemplates(), which come back to evc_sim() for each template inside. Sizes are passed
 * down all the way, so that a nested template is bounded by the words really left and not just by
 * its own length.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kSimSignature =
    "float evc_sim( const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A, "
    "int32 arr2SizeA )";

// At least 0.
template <typename Sim>
float bestOf(const uint32* arrA, int32 arrSizeA, const Sim& simA) {
  float best = 0;
  evc_forTemplates(arrA, arrSizeA, kSimSignature,
                   [&](const uint32* cueA, int32 sizeA) {
                     best = std::max(best, simA(cueA, sizeA));
                     // Only read after the comparison; evc_forTemplates() then checks that so many
                     // words are there.
                     return evc_wordCount(cueA);
                   });
  return best;
}

}  // namespace

float evc_sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
              int32 arr2SizeA) {
  // The class number is word 1, so both words must exist before it is read.
  if (arr1SizeA < 2 || arr2SizeA < 2) {
    throw ert_Error("%s:\nCorrupt data", kSimSignature);
  }
  const uint32 compactCue = evc_CompactCue::staticClassId().number;
  const uint32 cueArr = evc_CueArr::staticClassId().number;
  if (arr1A[1] == compactCue && arr2A[1] == compactCue) {
    return evc_CompactCue::sim(arr1A, arr1SizeA, arr2A, arr2SizeA,
                               evc_SM_STD_FERMI_SIM);
  }
  // Each call takes off one layer, the first argument's before the second's. Two arrays thus give
  // the best of all pairs, and an empty one gives 0 without a look at the other's format.
  if (arr1A[1] == cueArr) {
    return bestOf(arr1A, arr1SizeA, [&](const uint32* cueA, int32 sizeA) {
      return evc_sim(cueA, sizeA, arr2A, arr2SizeA);
    });
  }
  if (arr2A[1] == cueArr) {
    return bestOf(arr2A, arr2SizeA, [&](const uint32* cueA, int32 sizeA) {
      return evc_sim(arr1A, arr1SizeA, cueA, sizeA);
    });
  }
  throw ert_Error(
      "%s:\nCannot compare cues (unsupported format)\nPlease check if you "
      "loaded the correct relator module for this cue type\n",
      kSimSignature);
}

float evc_sim(const uint32* arr1A, const uint32* arr2A) {
  return evc_sim(arr1A, evc_wordCount(arr1A), arr2A, evc_wordCount(arr2A));
}

uint32 evc_wordSum(const uint32* arrA, int32 sizeA) {
  // The unsigned start value makes the sum wrap modulo 2^32.
  return std::accumulate(arrA, arrA + sizeA, uint32{0});
}

bool evc_addsUp(const uint32* arrA) {
  // The order matters: null is ruled out before the length is read, and the length is limited to
  // 65535 words before they are summed.
  return arrA != nullptr && arrA[0] < evc_TOO_MANY_BYTES &&
         evc_wordSum(arrA, evc_wordCount(arrA)) == 0xffffffff;
}

uint32 evc_toWord(float valueA) {
  uint32 word;
  // Copies the bits; a cast would convert the value, so that 1.5 became 1.
  std::memcpy(&word, &valueA, sizeof(word));
  return word;
}

float evc_toFloat(uint32 wordA) {
  float value;
  std::memcpy(&value, &wordA, sizeof(value));
  return value;
}

void evc_requireRoom(int32 wordsA, int32 arrSizeA, const ebs_ClassId& classA,
                     const char* faultA) {
  if (wordsA <= arrSizeA) return;
  throw ert_Error(
      "int32 %s::exportArr( uint32* arrA, int32 arrSizeA ) const:\n%s",
      classA.name, faultA);
}

void evc_forTemplates(const uint32* arrA, int32 arrSizeA,
                      const char* signatureA,
                      const evc_TemplateFunction& functionA) {
  const ebs_LoadDepth depth;
  constexpr uint32 kLeastWords = 2;
  // Reads the first word, so arrSizeA must be at least 1.
  const int32 end = std::min(arrSizeA, evc_wordCount(arrA));
  int32 position = evc_ARR_HEADER_WORDS;
  // Ten words leave six behind the header, enough for three templates at most. Testing the end
  // first keeps word 2 from being read in a shorter array, and a negative difference from becoming
  // a huge unsigned number.
  bool fits = end >= position && arrA[2] <= (end - position) / kLeastWords;
  for (uint32 i = 0; fits && i < arrA[2]; ++i) {
    const int32 left = end - position;
    fits = left >= 2;
    if (!fits) break;
    const int32 taken = functionA(arrA + position, left);
    // At least two words guarantee progress, and no more than are left keep the position from
    // passing the end.
    fits = taken >= 2 && taken <= left;
    position += taken;
  }
  if (!fits) throw ert_Error("%s:\nCorrupt data", signatureA);
}

FACE_NAMESPACE_END
