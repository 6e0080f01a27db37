/*
 * Protects arrays of words by a checksum and by a parity code that can locate one flipped bit.
 * vqc_hammingSetup() stores the code twice, once negated, outside of what it covers. To test or
 * repair, examine() picks the copy that can be right and compares it with a newly computed code;
 * their difference tells the place of the flip. Words that change after the setup, a checksum
 * among them, leave the code out of date.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

// What a 32-bit code has left for word indices above kIndexBit: 32 - 7.
constexpr int32 kMaxIndexBits = 25;

// A code has, from the lowest bit on: one that makes its own parity even, the
// parity of all covered bits, and what the odd ones among them add up to,
// exclusively: their places in the word and the indices of their words.
constexpr int32 kOddBit = 1;
constexpr int32 kPlaceBit = 2;
constexpr int32 kIndexBit = 7;

uint32 parity(uint32 wordA) {
  return static_cast<uint32>(__builtin_parity(wordA));
}

// Each mask selects the places that have bit i in their number, so the result is the exclusive sum
// of the places of set bits: bits 3 and 5 give 3 ^ 5 = 6.
uint32 placesOfOddBits(uint32 wordA) {
  constexpr uint32 kMasks[] = {0xAAAAAAAA, 0xCCCCCCCC, 0xF0F0F0F0, 0xFF00FF00,
                               0xFFFF0000};
  uint32 places = 0;
  for (uint32 i = 0; i < 5; ++i) places |= parity(wordA & kMasks[i]) << i;
  return places;
}

void requireIndex(int32 indexA, int32 sizeA, const char* nameA,
                  const char* signatureA) {
  if (indexA >= 0 && indexA < sizeA) return;
  throw ert_Error("%s:\n%s (%i) out of range [0, %i].\n", signatureA, nameA,
                  indexA, sizeA - 1);
}

// The code is set for vqc_INTACT and vqc_ONE_BIT, word and bit for vqc_ONE_BIT alone.
struct Finding {
  vqc_Damage damage;
  uint32 code = 0;  // The copy that is right.
  uint32 word = 0;  // Where the flipped bit is.
  uint32 bit = 0;
};

Finding examine(const uint32* dataA, int32 sizeA, int32 posIdxA,
                int32 negIdxA) {
  if (posIdxA < 0 || posIdxA >= sizeA || negIdxA < 0 || negIdxA >= sizeA) {
    return {vqc_OUT_OF_RANGE};
  }
  const uint32 copy1 = dataA[posIdxA], copy2 = -dataA[negIdxA];
  // A right copy has even parity. If the copies differ but their parities do not, nothing tells
  // which one to believe.
  if (copy1 != copy2 && parity(copy1) == parity(copy2)) {
    return {vqc_SEVERAL_BITS};
  }
  const uint32 code = parity(copy1) == 0 ? copy1 : copy2;
  if (parity(code) != 0) return {vqc_SEVERAL_BITS};
  const uint32 change =
      code ^ vqc_hammingParity(dataA, sizeA, posIdxA, negIdxA);
  // Both codes have even parity, so their difference has, too, and cannot be 1: less than 2 means
  // equal.
  if (change < 1 << kOddBit) return {vqc_INTACT, code};
  // The codes differ although the parity of the covered bits does not, so an even number of them
  // flipped.
  if ((change >> kOddBit & 1) == 0) return {vqc_SEVERAL_BITS};
  const uint32 word = change >> kIndexBit;
  if (word >= static_cast<uint32>(sizeA)) return {vqc_OUT_OF_RANGE};
  // A flip of bit 7 in word 20 changes the code by 20 << 7 | 7 << 2 | 1 << 1 = 2590, from which 20
  // and 7 are read back.
  return {vqc_ONE_BIT, code, word, change >> kPlaceBit & 31};
}

}  // namespace

void vqc_checksumSetup(uint32* dataA, int32 sizeA, int32 idxA) {
  requireIndex(
      idxA, sizeA, "idxA",
      "void vqc_checksumSetup( uint32* dataA, int32 sizeA, int32 idxA )");
  // With s as the sum of the words, adding ~s makes it all ones, whatever the check word held
  // before.
  dataA[idxA] += ~evc_wordSum(dataA, sizeA);
}

uint32 vqc_hammingParity(const uint32* dataA, int32 sizeA, int32 posIdxA,
                         int32 negIdxA) {
  // Refuses negative sizes, too, as their sign bits remain after the shift.
  if (sizeA >> kMaxIndexBits != 0) {
    throw ert_Error(
        "%s:\nArray size (%i) too large for encoding",
        "uint32 vqc_hammingParity( const uint32* dataA, int32 sizeA, int32 "
        "posIdxA, int32 negIdxA )",
        sizeA);
  }
  uint32 sum = 0, indices = 0;
  for (int32 i = 0; i < sizeA; ++i) {
    if (i == posIdxA || i == negIdxA) continue;
    sum ^= dataA[i];
    if (parity(dataA[i]) != 0) indices ^= static_cast<uint32>(i);
  }
  const uint32 code = parity(sum) << kOddBit |
                      placesOfOddBits(sum) << kPlaceBit | indices << kIndexBit;
  return code | parity(code);
}

void vqc_hammingSetup(uint32* dataA, int32 sizeA, int32 posIdxA,
                      int32 negIdxA) {
  constexpr char kSignature[] =
      "void vqc_hammingSetup( uint32* dataA, int32 sizeA, int32 posIdxA, int32 "
      "negIdxA )";
  requireIndex(posIdxA, sizeA, "posIdxA", kSignature);
  requireIndex(negIdxA, sizeA, "negIdxA", kSignature);
  const uint32 code = vqc_hammingParity(dataA, sizeA, posIdxA, negIdxA);
  dataA[posIdxA] = code;
  dataA[negIdxA] = -code;
}

vqc_Damage vqc_hammingTest(const uint32* dataA, int32 sizeA, int32 posIdxA,
                           int32 negIdxA) {
  return examine(dataA, sizeA, posIdxA, negIdxA).damage;
}

vqc_Damage vqc_hammingRepair(uint32* dataA, int32 sizeA, int32 posIdxA,
                             int32 negIdxA) {
  const Finding finding = examine(dataA, sizeA, posIdxA, negIdxA);
  if (finding.damage == vqc_ONE_BIT) {
    dataA[finding.word] ^= uint32{1} << finding.bit;
  }
  // Even if the covered words are intact, one copy may be damaged, so both are written anew. With
  // other findings the data stays untouched.
  if (finding.damage == vqc_ONE_BIT || finding.damage == vqc_INTACT) {
    dataA[posIdxA] = finding.code;
    dataA[negIdxA] = -finding.code;
  }
  return finding.damage;
}

FACE_NAMESPACE_END
