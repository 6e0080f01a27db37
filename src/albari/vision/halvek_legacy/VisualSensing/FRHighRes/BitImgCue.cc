/*
 * Turns a grey image into one bit per pixel and compares square patches of such pictures by
 * counting different bits. Patch does the work for sides of 32 and 16: it checks places, gathers
 * the bits of a patch from the rows of words, and searches places for the smallest error. The
 * methods of vfh_BitImgCue choose the side and the signature for error messages. get() and match()
 * do not look at the limits themselves, so check() has to come before them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgCue.h"

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoxSums.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr const char* kGetPatch32 =
    "void vfh_BitImgCue::getPatch32( int32 xA, int32 yA, uint32* arrA ) const";
constexpr const char* kErr32 =
    "uint32 vfh_BitImgCue::err32( int32 xA, int32 yA, const uint32* patchA ) "
    "const";
constexpr const char* kGetPatch16 =
    "void vfh_BitImgCue::getPatch16( int32 xA, int32 yA, uint32* arrA ) const";

// What differs between patches of different sides.
template <int32 kSide>
struct Patch {
  // A side of 32 has one row in each of 32 words, a side of 16 two rows in each of 8.
  static constexpr int32 kRowsPerWord = 32 / kSide;
  static constexpr int32 kWords = kSide / kRowsPerWord;

  // The limit on the right comes from whole words: 33 pixels fill two, so a patch of 32 may begin
  // at 32 and one of 16 at 48. An image lower than the patch has no valid yA.
  static void check(const eim_IntImage& imageA, int64 xA, int64 yA,
                    const char* signatureA) {
    if (yA < 0 || yA > imageA.height() - kSide) {
      throw ert_Error("%s:yA (%lli) is out of range", signatureA,
                      static_cast<long long>(yA));
    }
    if (xA < 0 || xA > int64{32} * imageA.width() - kSide) {
      throw ert_Error("%s:xA (%lli) is out of range", signatureA,
                      static_cast<long long>(xA));
    }
  }

  // As many pixels of a row as a patch has.
  static uint32 pixels(const eim_IntImage& imageA, int32 xA, int32 yA) {
    const auto* const words =
        reinterpret_cast<const uint32*>(imageA.row(yA)) + xA / 32;
    const int32 shift = xA % 32;
    uint32 pixels = words[0] >> shift;
    // Only a patch that crosses into the next word needs it. At the last place that check()
    // allows, none does, so nothing behind the row is read; nor is there a shift by 32, which
    // would be undefined. From xA = 45, a side of 32 takes 19 pixels of word 1 and 13 of word 2.
    if (shift > 32 - kSide) pixels |= words[1] << (32 - shift);
    return pixels & 0xFFFFFFFF >> (32 - kSide);
  }

  // The word of a patch that begins with this row.
  static uint32 word(const eim_IntImage& imageA, int32 xA, int32 yA) {
    uint32 word = 0;
    for (int32 i = 0; i < kRowsPerWord; ++i) {
      word |= pixels(imageA, xA, yA + i) << (i * kSide);
    }
    return word;
  }

  static void get(const eim_IntImage& imageA, int32 xA, int32 yA,
                  uint32* arrA) {
    for (int32 i = 0; i < kWords; ++i) {
      arrA[i] = word(imageA, xA, yA + i * kRowsPerWord);
    }
  }

  // Here the words of all rows follow each other, whether or not they overlap.
  static uint32 errorInColumn(const uint32* columnA, const uint32* patchA) {
    if constexpr (kRowsPerWord == 1) {
      return vfh_hammingDist1024(columnA, patchA);
    } else {
      uint32 words[kWords];
      // Neighbouring words share a row here, so a patch takes every second one.
      for (int32 i = 0; i < kWords; ++i) words[i] = columnA[i * kRowsPerWord];
      return vfh_hammingDist(words, patchA, kWords);
    }
  }

  static vfh_BitMatch match(const eim_IntImage& imageA,
                            const ets_IntRect& placesA, const uint32* patchA,
                            vfh_SearchOrder orderA) {
    const int32 top = placesA.vecMin.y;
    // The last place begins height() - 1 words down, and its last word lies kSide - kRowsPerWord
    // further: 10 places need 41 words for a side of 32, and 24 for 16.
    std::vector<uint32> column(
        static_cast<size_t>(placesA.height() + kSide - kRowsPerWord));
    vfh_BitMatch best;
    for (int32 x = placesA.vecMin.x; x < placesA.vecMax.x; ++x) {
      int32 row = top;
      for (uint32& word : column) word = Patch::word(imageA, x, row++);
      for (int32 y = top; y < placesA.vecMax.y; ++y) {
        const uint32 error = errorInColumn(&column[y - top], patchA);
        // Columns are visited from left to right, so the first of equal places stays by itself for
        // vfh_COLUMNS_FIRST. For vfh_ROWS_FIRST a smaller y replaces it, and at equal y the left
        // one stays.
        const bool isEarlier = orderA == vfh_ROWS_FIRST && y < best.position.y;
        if (error < best.error || (error == best.error && isEarlier)) {
          best = {error, ets_Int2DVec(x, y)};
        }
      }
    }
    return best;
  }

  static uint32 search(const eim_IntImage& imageA, int32 xA, int32 yA, int32 wA,
                       int32 hA, const uint32* patchA, int32& bestXA,
                       int32& bestYA, const char* signatureA) {
    const int32 left = std::max(xA, 0);
    const int32 top = std::max(yA, 0);
    // Counted in 64 bits, so that large windows do not overflow. With 96 pixels and xA = 0 there
    // are at most 64 columns, 0 to 63, though a patch of 32 would also fit at 64.
    const int64 columns =
        std::min(int64{wA}, int64{32} * imageA.width() - kSide - xA);
    const int64 rows = std::min(int64{hA}, int64{imageA.height()} - kSide - yA);
    if (columns <= 0 || rows <= 0) return vfh_BitMatch().error;
    check(imageA, left + columns - 1, top + rows - 1, signatureA);
    const vfh_BitMatch best =
        match(imageA,
              {left, top, static_cast<int32>(left + columns),
               static_cast<int32>(top + rows)},
              patchA, vfh_ROWS_FIRST);
    bestXA = best.position.x;
    bestYA = best.position.y;
    return best.error;
  }
};

}  // namespace

esm_InStream& vfh_BitImgCue::read(esm_InStream& inA) {
  vfh_BitImgCue cue;
  cue.ebs_TmplRecord::read(inA);
  // Unlike vfh_BitCue, this refuses spare words, too: 33 pixels need exactly two in a row.
  if (cue.widthE < 0 || vfh_wordsOf(cue.widthE) != cue.wordsPerRow()) {
    inA.raiseParseError("%i pixels do not fit rows of %i words", cue.widthE,
                        cue.wordsPerRow());
  }
  *this = cue;
  return inA;
}

void vfh_BitImgCue::binarize(const eim_ByteImage& imageA, int32 radiusA) {
  if (radiusA < 0) {
    throw ert_RangeError(
        "void vfh_BitImgCue::binarize( const eim_ByteImage& imageA, int32 "
        "radiusA ): radiusA = %i is negative",
        radiusA);
  }
  // From then on, all pixels are bright that are not black.
  eim_BoxSums sums(imageA, std::min(radiusA, eim_MAX_SIDE));
  // Comparing the sum with area times pixel, in 64 bits, spares a division and its rounding.
  const uint64 area = sums.area();
  widthE = imageA.width();
  imageE.size(vfh_wordsOf(widthE), imageA.height());
  // Bits are ORed in below, and those behind the width have to stay dark.
  imageE.fill(0);
  for (int32 y = 0; y < imageA.height(); ++y) {
    sums.nextRow();
    const uint8* const pixels = imageA.row(y);
    auto* const words = reinterpret_cast<uint32*>(imageE.row(y));
    for (int32 x = 0; x < widthE; ++x) {
      words[x / 32] |= uint32{area * pixels[x] > sums[x]} << (x % 32);
    }
  }
}

void vfh_BitImgCue::getPatch32(int32 xA, int32 yA, uint32* arrA) const {
  Patch<32>::check(imageE, xA, yA, kGetPatch32);
  Patch<32>::get(imageE, xA, yA, arrA);
}

uint32 vfh_BitImgCue::err32(int32 xA, int32 yA, const uint32* patchA) const {
  Patch<32>::check(imageE, xA, yA, kErr32);
  uint32 words[32];
  Patch<32>::get(imageE, xA, yA, words);
  return vfh_hammingDist1024(words, patchA);
}

uint32 vfh_BitImgCue::search32(int32 xA, int32 yA, int32 wA, int32 hA,
                               const uint32* patchA, int32& bestXA,
                               int32& bestYA) const {
  return Patch<32>::search(imageE, xA, yA, wA, hA, patchA, bestXA, bestYA,
                           kErr32);
}

vfh_BitMatch vfh_BitImgCue::match32(const ets_IntRect& placesA,
                                    const uint32* patchA,
                                    vfh_SearchOrder orderA) const {
  if (placesA.width() <= 0 || placesA.height() <= 0) return {};
  // The limits of x and y do not depend on each other, so if the first and the last place fit,
  // those between them do, too.
  Patch<32>::check(imageE, placesA.vecMin.x, placesA.vecMin.y, kErr32);
  Patch<32>::check(imageE, placesA.vecMax.x - 1, placesA.vecMax.y - 1, kErr32);
  return Patch<32>::match(imageE, placesA, patchA, orderA);
}

void vfh_BitImgCue::getPatch16(int32 xA, int32 yA, uint32* arrA) const {
  Patch<16>::check(imageE, xA, yA, kGetPatch16);
  Patch<16>::get(imageE, xA, yA, arrA);
}

uint32 vfh_BitImgCue::err16(int32 xA, int32 yA, const uint32* patchA) const {
  uint32 words[8];
  // This checks the place as well, so an error names getPatch16().
  getPatch16(xA, yA, words);
  return vfh_hammingDist(words, patchA, 8);
}

uint32 vfh_BitImgCue::search16(int32 xA, int32 yA, int32 wA, int32 hA,
                               const uint32* patchA, int32& bestXA,
                               int32& bestYA) const {
  return Patch<16>::search(imageE, xA, yA, wA, hA, patchA, bestXA, bestYA,
                           kGetPatch16);
}

FACE_NAMESPACE_END
