#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_

#include <bitset>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// Arithmetic for all 32 rows of a word at once.

inline int32 vbf_count(uint32 bitsA) {
  return static_cast<int32>(std::bitset<32>(bitsA).count());
}

// The first rows. All of them if the count makes no sense.
inline uint32 vbf_firstRows(int32 countA) {
  return countA >= 0 && countA < 32 ? (uint32{1} << countA) - 1 : ~uint32{0};
}

// The sum of the weights of some rows. Each word holds one bit of the weights,
// the first one the highest.
template <int kBits>
int32 vbf_weigh(uint32 rowsA, const uint32* weightsA) {
  int32 sum = 0;
  for (int i = 0; i < kBits; ++i) {
    sum = 2 * sum + vbf_count(rowsA & weightsA[i]);
  }
  return sum;
}

// A number for each row, below 2 to the power of kBits.
template <int kBits>
class vbf_RowSums {
 public:
  // Adds 2 to the power of the exponent to these rows.
  void add(uint32 rowsA, int exponentA = 0) {
    for (int i = exponentA; i < kBits; ++i) {
      const uint32 carried = bitsE[i] & rowsA;
      bitsE[i] ^= rowsA;
      rowsA = carried;
    }
  }
  // Four words hold four bits for each row: the first one those of the rows 0,
  // 4, 8 and so on, the next one those of 1, 5, 9.
  void addNibbles(const uint32* wordsA) {
    for (int bit = 0; bit < 4; ++bit) {
      uint32 rows = 0;
      for (int i = 0; i < 4; ++i) {
        rows |= (wordsA[i] >> bit & 0x11111111) << i;
      }
      add(rows, bit);
    }
  }
  // The rows whose number is at least 2 to the power of the exponent.
  uint32 reach(int exponentA) const {
    uint32 rows = 0;
    for (int i = exponentA; i < kBits; ++i) rows |= bitsE[i];
    return rows;
  }

 private:
  uint32 bitsE[kBits] = {};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_ROWS_H_
