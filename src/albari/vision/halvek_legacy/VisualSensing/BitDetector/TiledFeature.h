#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TILEDFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TILEDFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/GroupFeature.h"

FACE_NAMESPACE_BEGIN

// Features that cut the window into cells, and compare each with a pattern.

// Counts the pixels that differ.
class vbf_L00Tld1x1Ftr
    : public vbf_TmplGroupFeature<vbf_L00Tld1x1Ftr, vbf_Groups<4, 4, 4>> {
 public:
  FACE_CLASS_ID(vbf_L00Tld1x1Ftr)
  int32 rate(const uint32* columnsA, const uint32* patternsA, int32) const {
    int32 sum = 0;
    for (int32 i = 0; i < 4; ++i) sum += vbf_count(columnsA[i] ^ patternsA[i]);
    return sum;
  }
};

// The same for some pixels only.
class vbf_L01Tld1x1Ftr
    : public vbf_TmplGroupFeature<vbf_L01Tld1x1Ftr, vbf_Groups<1, 1, 2>> {
 public:
  FACE_CLASS_ID(vbf_L01Tld1x1Ftr)
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    return vbf_count((columnsA[0] ^ dataA[0]) & dataA[1]);
  }
};

// Makes a bit of each cell of 2 x 2 pixels, and counts those that differ. Self
// tells by which rule, for the cells of two columns at the even bits:
//
//   static uint32 shrink(uint32 leftA, uint32 rightA);
template <typename Self>
class vbf_TmplShrunkFeature
    : public vbf_TmplGroupFeature<Self, vbf_Groups<4, 4, 2>> {
 public:
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    constexpr uint32 kEven = 0x55555555;
    const uint32 cells = (Self::shrink(columnsA[0], columnsA[1]) & kEven) |
                         (Self::shrink(columnsA[2], columnsA[3]) & kEven) << 1;
    return vbf_count((cells ^ dataA[0]) & dataA[1]);
  }
};

// All four pixels are bright.
class vbf_L01Raa2x2Ftr : public vbf_TmplShrunkFeature<vbf_L01Raa2x2Ftr> {
 public:
  FACE_CLASS_ID(vbf_L01Raa2x2Ftr)
  static uint32 shrink(uint32 leftA, uint32 rightA) {
    const uint32 both = leftA & rightA;
    return both & both >> 1;
  }
};

// Two pixels of a row are.
class vbf_L01Rao2x2Ftr : public vbf_TmplShrunkFeature<vbf_L01Rao2x2Ftr> {
 public:
  FACE_CLASS_ID(vbf_L01Rao2x2Ftr)
  static uint32 shrink(uint32 leftA, uint32 rightA) {
    const uint32 both = leftA & rightA;
    return both | both >> 1;
  }
};

// One pixel is.
class vbf_L01Roo2x2Ftr : public vbf_TmplShrunkFeature<vbf_L01Roo2x2Ftr> {
 public:
  FACE_CLASS_ID(vbf_L01Roo2x2Ftr)
  static uint32 shrink(uint32 leftA, uint32 rightA) {
    const uint32 either = leftA | rightA;
    return either | either >> 1;
  }
};

// Two pixels are.
class vbf_L01Sum2x2Ftr : public vbf_TmplShrunkFeature<vbf_L01Sum2x2Ftr> {
 public:
  FACE_CLASS_ID(vbf_L01Sum2x2Ftr)
  static uint32 shrink(uint32 leftA, uint32 rightA) {
    const uint32 both = leftA & rightA;
    const uint32 either = leftA | rightA;
    return both | both >> 1 | (either & either >> 1);
  }
};

// The cells of 2 x 4 pixels in 8 columns that match their patterns, up to a few
// pixels. Bit 4 * y + x is column x of the cells. Each column has two patterns
// and a word with four bits for each cell; a cell matches if these and the
// number of pixels that differ are below 8.
inline uint32 vbf_matchTiles(const uint32* columnsA, const uint32* tilesA) {
  constexpr uint32 kFirstOfFour = 0x11111111;
  uint32 matches = 0;
  for (int32 x = 0; x < 4; ++x, columnsA += 2, tilesA += 3) {
    vbf_RowSums<5> sums;
    for (int32 i = 0; i < 4; ++i) {
      sums.add((columnsA[0] ^ tilesA[0]) >> i & kFirstOfFour);
      sums.add((columnsA[1] ^ tilesA[1]) >> i & kFirstOfFour);
      sums.add(tilesA[2] >> i & kFirstOfFour, i);
    }
    matches |= (~sums.reach(3) & kFirstOfFour) << x;
  }
  return matches;
}

class vbf_L01Tld2x4Ftr
    : public vbf_TmplGroupFeature<vbf_L01Tld2x4Ftr, vbf_Groups<8, 8, 13>> {
 public:
  FACE_CLASS_ID(vbf_L01Tld2x4Ftr)
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    return vbf_count(vbf_matchTiles(columnsA, dataA + 1) & dataA[0]);
  }
};

class vbf_L04Tld2x4Ftr
    : public vbf_TmplGroupFeature<vbf_L04Tld2x4Ftr, vbf_Groups<8, 8, 16>> {
 public:
  FACE_CLASS_ID(vbf_L04Tld2x4Ftr)
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    return vbf_weigh<4>(vbf_matchTiles(columnsA, dataA), dataA + 12);
  }
};

class vbf_I04Tld2x4Ftr
    : public vbf_TmplTableFeature<vbf_I04Tld2x4Ftr, vbf_Groups<8, 8, 12>> {
 public:
  FACE_CLASS_ID(vbf_I04Tld2x4Ftr)
  static constexpr ebs_RecordTraits kRecord{101};
  // The first version had patterns and thresholds apart.
  void readContent(esm_InStream& inA);

  int32 parts() const { return 8; }
  uint32 matches(const uint32* columnsA, const uint32* dataA) const {
    return vbf_matchTiles(columnsA, dataA);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_TILEDFEATURE_H_
