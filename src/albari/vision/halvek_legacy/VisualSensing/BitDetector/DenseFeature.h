/*
 * Rates a window by small cells of pixels, where each place has patterns of its own. The data of a
 * group serve one column of places: pattern words first, then, depending on the class, thresholds,
 * a mask or weights. The cell helpers compare many rows at once and return a word with a bit for
 * the upper row of each cell. A class's rate() turns that word into what one group adds, and the
 * activity comes from the sum over the groups. The data are read without bounds checks, so the
 * sizes in isComplete() and the strides here have to change together.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DENSEFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DENSEFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/GroupFeature.h"

FACE_NAMESPACE_BEGIN

// Features that compare a cell at every place of the window with patterns of
// its own.

// Groups of columns, one at each place.
template <int32 kColumns, int32 kWords>
using vbf_DenseGroups = vbf_Groups<kColumns, 1, kWords>;

// Cells that match up to a few pixels. Their data are a word for each pixel,
// column by column, that holds it for all rows, and four words with four bits
// for each row. A cell matches if these and the number of pixels that differ
// are below 2 to the power of kLimitExp.
template <int32 kColumns, int32 kRows, int kLimitExp>
struct vbf_DenseCells {
  static constexpr int32 kPatterns = kColumns * kRows;
  static constexpr int32 kWords = kPatterns + 4;
  // There are cells in so many rows of the highest window.
  static constexpr int32 kPlaces = vbf_Feature::kMaxHeight + 1 - kRows;

  // Those that reach below the window do not differ.
  template <typename Columns>
  static auto mismatches(const Columns& columnsA, int32 heightA,
                         const uint32* patternsA, const uint32* thresholdsA) {
    // A window of 24 rows has 21 upper rows for cells of 4. In the rows after these the
    // differences are masked off, so that only the threshold counts there.
    const uint32 rows = vbf_firstRows(heightA + 1 - kRows);
    // Five bits are enough for the largest sum: 16 pixels of a 4 x 4 cell that differ and a
    // threshold of 15 make 31.
    vbf_RowSums<5, std::decay_t<decltype(columnsA[0])>> sums;
    if constexpr (kRows == 4 && kColumns % 2 == 0) {
      for (int32 x = 0; x < kColumns; x += 2, patternsA += 8) {
        const auto left = columnsA[x], right = columnsA[x + 1];
        // Takes the patterns in the same order as the loops below: four for the left column, then
        // four for the right. The shift binds tighter than the xor, so the column moves and the
        // pattern stays.
        sums.addEight([&](int32 i) {
          return (patternsA[i] ^ (i < 4 ? left : right) >> i % 4) & rows;
        });
      }
    } else {
      for (int32 x = 0; x < kColumns; ++x) {
        for (int32 y = 0; y < kRows; ++y) {
          // The shift brings the pixel y rows down to the bit of the cell's upper row, which is
          // where the pattern word holds it.
          sums.add((*patternsA++ ^ columnsA[x] >> y) & rows);
        }
      }
    }
    // The threshold sets how many pixels may differ. With a limit of 16, a threshold of 13 allows
    // 2, as 13 + 2 = 15, while a third one reaches 16 and makes a mismatch.
    sums.addNibbles(thresholdsA);
    return sums.reach(kLimitExp);
  }
  template <typename Columns>
  static auto matches(const Columns& columnsA, int32 heightA,
                      const uint32* patternsA, const uint32* thresholdsA) {
    // The complement also sets the bits of rows without a whole cell, as long as their threshold
    // is below the limit. Masks and weights therefore matter for these rows too.
    return ~mismatches(columnsA, heightA, patternsA, thresholdsA);
  }
};

// The limit is 8 here, so a threshold of 8 or more keeps a row from matching even if no pixel
// differs. With the limit of 16 below, four bits cannot do that.
struct vbf_Cells2x4 : vbf_DenseCells<2, 4, 3> {
  // Rows too low for a cell of the highest window never match.
  template <typename Columns>
  static auto matches(const Columns& columnsA, int32 heightA,
                      const uint32* patternsA, const uint32* thresholdsA) {
    // The base has to be named, or this function, which hides the one there, would call itself.
    return DenseCells::matches(columnsA, heightA, patternsA, thresholdsA) &
           vbf_firstRows(kPlaces);
  }

 private:
  using DenseCells = vbf_DenseCells<2, 4, 3>;
};
using vbf_Cells3x3 = vbf_DenseCells<3, 3, 4>;
using vbf_Cells4x4 = vbf_DenseCells<4, 4, 4>;

class vbf_L01Dns2x4Ftr
    : public vbf_TmplGroupFeature<vbf_L01Dns2x4Ftr, vbf_DenseGroups<2, 13>> {
 public:
  FACE_CLASS_ID(vbf_L01Dns2x4Ftr)
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    // Words 0 to 7 are the patterns, word 8 selects the rows that count, and words 9 to 12 are the
    // thresholds. Each selected match adds 1.
    return vbf_count(
        vbf_Cells2x4::matches(columnsA, patchHeightE, dataA, dataA + 9) &
        dataA[8]);
  }
};

// Weighs the rows in which a cell matches.
template <typename Self, typename Cells, int32 kColumns, int kBits>
class vbf_TmplWeighingFeature
    : public vbf_TmplGroupFeature<
          Self, vbf_DenseGroups<kColumns, Cells::kWords + kBits>> {
 public:
  // The type of the columns is left open so that activities() can use the same formula on lanes,
  // one for each neighbour.
  template <typename Columns>
  auto rate(const Columns& columnsA, const uint32* dataA, int32) const {
    // A group holds patterns, thresholds and then kBits words of weights: 16 + 4 + 6 = 26 for 4 x
    // 4 cells with six bits.
    return vbf_weigh<kBits>(Cells::matches(columnsA, this->patchHeightE, dataA,
                                           dataA + Cells::kPatterns),
                            dataA + Cells::kWords);
  }
  vbf_Feature::Neighbours activities(
      const uint32* columnWordsA) const override {
    const uint32* data = vbf_words(this->dataArrE);
    vbf_Lanes sums = {};
    // The step has to equal the group size given to vbf_DenseGroups above, or each group after the
    // first would read its neighbour's data.
    for (int32 i = 0; i < this->groups(); ++i, data += Cells::kWords + kBits) {
      sums += rate(vbf_LaneColumns{columnWordsA + i}, data, i);
    }
    return this->scaled(sums);
  }
};

class vbf_L04Dns2x4Ftr
    : public vbf_TmplWeighingFeature<vbf_L04Dns2x4Ftr, vbf_Cells2x4, 2, 4> {
 public:
  FACE_CLASS_ID(vbf_L04Dns2x4Ftr)
};

class vbf_L04Dns3x3Ftr
    : public vbf_TmplWeighingFeature<vbf_L04Dns3x3Ftr, vbf_Cells3x3, 3, 4> {
 public:
  FACE_CLASS_ID(vbf_L04Dns3x3Ftr)
};

class vbf_L06Dns3x3Ftr
    : public vbf_TmplWeighingFeature<vbf_L06Dns3x3Ftr, vbf_Cells3x3, 3, 6> {
 public:
  FACE_CLASS_ID(vbf_L06Dns3x3Ftr)
};

class vbf_L06Dns4x4Ftr
    : public vbf_TmplWeighingFeature<vbf_L06Dns4x4Ftr, vbf_Cells4x4, 4, 6> {
 public:
  FACE_CLASS_ID(vbf_L06Dns4x4Ftr)
};

// Several such features, whose data follow each other.
class vbf_L06DnsNx4x4Ftr
    : public vbf_TmplWeighingFeature<vbf_L06DnsNx4x4Ftr, vbf_Cells4x4, 4, 6> {
 public:
  FACE_CLASS_ID(vbf_L06DnsNx4x4Ftr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("layers =          ", selfA.layersE);
    visitA("data arr =        ", selfA.dataArrE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const {
    const int64 layerSize = int64{groups()} * Groups::kWords;
    // Dividing avoids the overflow that layers times layer size could have. With 21 groups a layer
    // takes 21 * 26 = 546 elements, so 3 layers need 1638. Without groups no data are read, and
    // the division by 0 is left out.
    return layersE >= 0 &&
           (layerSize == 0 || layersE <= dataArrE.size() / layerSize);
  }
  float activity(const uint32* columnWordsA) const override;
  // Those above know one layer only.
  vbf_Feature::Neighbours activities(
      const uint32* columnWordsA) const override {
    return vbf_Feature::activities(columnWordsA);
  }

 private:
  int32 layersE = 0;
};

class vbf_I04Dns2x4Ftr
    : public vbf_TmplTableFeature<vbf_I04Dns2x4Ftr, vbf_DenseGroups<2, 12>> {
 public:
  FACE_CLASS_ID(vbf_I04Dns2x4Ftr)
  int32 parts() const { return patchHeightE / 4; }
  // A group has 8 patterns and 4 thresholds but no weights; the matches themselves are the result.
  uint32 matches(const uint32* columnsA, const uint32* dataA) const {
    return vbf_Cells2x4::matches(columnsA, patchHeightE, dataA, dataA + 8);
  }
};

// The cells of 2 x 2 pixels of which each differs from its pattern.
inline uint32 vbf_match2x2(const uint32* columnsA, int32 heightA,
                           const uint32* patternsA) {
  // The patterns hold the opposite of what is looked for: a 0 bit asks for a bright pixel. Their
  // order is upper left, lower left, upper right, lower right. A single equal pixel rules the cell
  // out, and so does a lower row outside the window.
  return (columnsA[0] ^ patternsA[0]) & (columnsA[0] >> 1 ^ patternsA[1]) &
         (columnsA[1] ^ patternsA[2]) & (columnsA[1] >> 1 ^ patternsA[3]) &
         vbf_firstRows(heightA - 1);
}

class vbf_L04Dns2x2Ftr
    : public vbf_TmplGroupFeature<vbf_L04Dns2x2Ftr, vbf_DenseGroups<2, 8>> {
 public:
  FACE_CLASS_ID(vbf_L04Dns2x2Ftr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("data arr = ", selfA.dataArrE);
    visitA("w shift =  ", selfA.weightShiftE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  int32 rate(const uint32* columnsA, const uint32* dataA, int32) const {
    // Four patterns, then four words of weights. The shift is not in here; activity() adds it for
    // each match, outside of this sum.
    return vbf_weigh<4>(vbf_match2x2(columnsA, patchHeightE, dataA), dataA + 4);
  }
  float activity(const uint32* columnWordsA) const override;

 private:
  float weightShiftE = 0;  // What each match counts besides its weight.
};

class vbf_I04Dns2x2Ftr
    : public vbf_TmplTableFeature<vbf_I04Dns2x2Ftr, vbf_DenseGroups<2, 4>> {
 public:
  FACE_CLASS_ID(vbf_I04Dns2x2Ftr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("ptn arr =         ", selfA.dataArrE);
    visitA("table =           ", selfA.tableE);
    visitA("activity factor = ", selfA.activityFactorE);
  }

  // Rounds down, so 24 and 27 rows both give 6 parts.
  int32 parts() const { return patchHeightE / 4; }
  uint32 matches(const uint32* columnsA, const uint32* patternsA) const {
    return vbf_match2x2(columnsA, patchHeightE, patternsA);
  }
};

// Adds a weight for each cell that does not match.
template <typename Self, typename Cells, int32 kColumns>
class vbf_TmplMismatchFeature
    : public vbf_TmplGroupFeature<Self,
                                  vbf_DenseGroups<kColumns, Cells::kPatterns>> {
 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =  ", selfA.patchWidthE);
    visitA("patch height = ", selfA.patchHeightE);
    visitA("ptn arr =         ", selfA.dataArrE);
    visitA("thr arr =         ", selfA.thresholdsE);
    visitA("ffc arr =         ", selfA.weightsE);
    visitA("activity factor = ", selfA.activityFactorE);
    visitA("sum offs = ", selfA.sumOffsetE);
  }
  bool isComplete() const {
    const int64 groups = this->groups();
    return vbf_TmplGroupFeature<
               Self, typename vbf_TmplMismatchFeature::Groups>::isComplete() &&
           groups * 4 <= thresholdsE.size() &&
           groups * Cells::kPlaces <= weightsE.size();
  }
  float activity(const uint32* columnWordsA) const override {
    // The offset is taken off the whole sum before scaling: a sum of 120 with offset 100 and
    // factor 0.5 gives 10.
    return this->activityFactorE *
           static_cast<float>(this->sum(columnWordsA) - sumOffsetE);
  }
  int32 rate(const uint32* columnsA, const uint32* patternsA,
             int32 groupA) const {
    const uint32 mismatches =
        Cells::mismatches(columnsA, this->patchHeightE, patternsA,
                          vbf_words(thresholdsE) + size_t(groupA) * 4);
    // Each group has kPlaces weights however low the window is, so this stride must not depend on
    // patchHeightE.
    const int16* const weights =
        weightsE.data + size_t(groupA) * Cells::kPlaces;
    int32 sum = 0;
    // Running past the last whole cell does no harm to the sum: there no pixel differs, and a
    // threshold of at most 15 stays below the limit of 16 that both classes below use, so no
    // weight is added.
    for (int32 y = 0; y < Cells::kPlaces; ++y) {
      sum += (mismatches >> y & 1) != 0 ? weights[y] : 0;
    }
    return sum;
  }

 private:
  ebs_IntArr thresholdsE;
  ebs_ShortArr weightsE;
  int32 sumOffsetE = 0;
};

class vbf_W16Dns3x3Ftr
    : public vbf_TmplMismatchFeature<vbf_W16Dns3x3Ftr, vbf_Cells3x3, 3> {
 public:
  FACE_CLASS_ID(vbf_W16Dns3x3Ftr)
};

class vbf_W16Dns4x4Ftr
    : public vbf_TmplMismatchFeature<vbf_W16Dns4x4Ftr, vbf_Cells4x4, 4> {
 public:
  FACE_CLASS_ID(vbf_W16Dns4x4Ftr)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_DENSEFEATURE_H_
