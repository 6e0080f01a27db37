#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_

#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Arithmetic for all 32 rows of a word at once.

// The same word of several windows side by side: processors calculate with all
// of them at once. What follows takes these in place of words, too.
using vbf_Lanes = uint32 __attribute__((vector_size(16)));

// The columns of windows side by side, by those of the first one.
struct vbf_LaneColumns {
  vbf_Lanes operator[](int32 columnA) const {
    vbf_Lanes lanes;
    std::memcpy(&lanes, words + columnA, sizeof(lanes));
    return lanes;
  }

  const uint32* words;
};

// Written out, because not all processors have an instruction for it, without
// which compilers call a function.
template <typename Word>
Word vbf_countIn(Word bitsA) {
  bitsA -= bitsA >> 1 & 0x55555555;
  bitsA = (bitsA & 0x33333333) + (bitsA >> 2 & 0x33333333);
  bitsA = (bitsA + (bitsA >> 4)) & 0x0F0F0F0F;
  bitsA += bitsA >> 8;
  return (bitsA + (bitsA >> 16)) & 63;
}
inline int32 vbf_count(uint32 bitsA) {
  return static_cast<int32>(vbf_countIn(bitsA));
}

// The first rows. All of them if the count makes no sense.
inline uint32 vbf_firstRows(int32 countA) {
  return countA >= 0 && countA < 32 ? (uint32{1} << countA) - 1 : ~uint32{0};
}

// The sum of the weights of some rows. Each word holds one bit of the weights,
// the first one the highest.
template <int kBits, typename Word>
Word vbf_weigh(Word rowsA, const uint32* weightsA) {
  Word sum = {};
  for (int i = 0; i < kBits; ++i) {
    sum = 2 * sum + vbf_countIn<Word>(rowsA & weightsA[i]);
  }
  return sum;
}

// A number for each row, below 2 to the power of kBits.
template <int kBits, typename Word = uint32>
class vbf_RowSums {
 public:
  // Adds 2 to the power of the exponent to these rows.
  void add(Word rowsA, int exponentA = 0) {
    for (int i = exponentA; i < kBits; ++i) {
      const Word carried = bitsE[i] & rowsA;
      bitsE[i] ^= rowsA;
      rowsA = carried;
    }
  }
  // Adds 1 for each of eight words, which takes less than one after the other.
  // The function gives those with the indices 0 to 7.
  template <typename Function>
  void addEight(const Function& rowsA) {
    const Word two1 = carry(bitsE[0], rowsA(0), rowsA(1));
    const Word two2 = carry(bitsE[0], rowsA(2), rowsA(3));
    const Word four1 = carry(bitsE[1], two1, two2);
    const Word two3 = carry(bitsE[0], rowsA(4), rowsA(5));
    const Word two4 = carry(bitsE[0], rowsA(6), rowsA(7));
    const Word four2 = carry(bitsE[1], two3, two4);
    add(carry(bitsE[2], four1, four2), 3);
  }
  // Four words hold four bits for each row: the first one those of the rows 0,
  // 4, 8 and so on, the next one those of 1, 5, 9.
  void addNibbles(const uint32* wordsA) {
    for (int bit = 0; bit < 4; ++bit) {
      uint32 rows = 0;
      for (int i = 0; i < 4; ++i) {
        rows |= (wordsA[i] >> bit & 0x11111111) << i;
      }
      add(Word{} + rows, bit);
    }
  }
  // The rows whose number is at least 2 to the power of the exponent.
  Word reach(int exponentA) const {
    Word rows = {};
    for (int i = exponentA; i < kBits; ++i) rows |= bitsE[i];
    return rows;
  }

 private:
  // Adds both and returns what does not fit into a bit.
  static Word carry(Word& bitA, Word aA, Word bA) {
    const Word odd = bitA ^ aA;
    const Word carried = (bitA & aA) | (odd & bA);
    bitA = odd ^ bA;
    return carried;
  }

  Word bitsE[kBits] = {};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_
