#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_COMPACTFEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_COMPACTFEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Rows.h"

FACE_NAMESPACE_BEGIN

// Features that make a bit of each large cell, then compare a word of these
// with a pattern. The cells may begin inside the window; to its right they go
// on at the left side. Self tells what a word is worth, of kWords in the data:
//
//   static int32 rate(uint32 cellsA, const uint32* dataA);
template <typename Self, int32 kWords>
class vbf_TmplCompactFeature : public vbf_TmplFeature<Self, int16> {
 public:
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =     ", selfA.patchWidthE);
    visitA("patch height =    ", selfA.patchHeightE);
    visitA("x off =           ", selfA.xOffsetE);
    visitA("y off =           ", selfA.yOffsetE);
    visitA("data arr =        ", selfA.dataArrE);
    visitA("activity factor = ", selfA.activityFactorE);
  }
  bool isComplete() const {
    return xOffsetE >= 0 && xOffsetE <= this->patchWidthE && yOffsetE >= 0 &&
           yOffsetE < vbf_Feature::kMaxHeight &&
           int64{self().words()} * kWords <= dataArrE.size();
  }
  float activity(const uint32* columnWordsA) const override {
    const uint32* data = vbf_words(dataArrE);
    int64 sum = 0;
    for (int32 i = 0; i < self().words(); ++i, data += kWords) {
      sum += Self::rate(self().cells(columnWordsA, i), data);
    }
    return activityFactorE * static_cast<float>(sum);
  }

 protected:
  // Counts the bright pixels of a column of cells. The result for each cell is
  // in its first row.
  template <int32 kSize, int kBits, typename Word, typename Columns>
  void addCells(const Columns& columnWordsA, int32 columnA,
                vbf_RowSums<kBits, Word>& sumsA) const {
    const auto wordOf = [&](int32 xA) -> Word {
      const int32 column = (xOffsetE + columnA + xA) % this->patchWidthE;
      return columnWordsA[column] >> static_cast<uint32>(yOffsetE);
    };
    if constexpr (kSize == 4) {
      for (int32 x = 0; x < kSize; x += 2) {
        const Word left = wordOf(x), right = wordOf(x + 1);
        sumsA.addEight(
            [&](int32 i) { return (i < 4 ? left : right) >> i % 4; });
      }
    } else {
      for (int32 x = 0; x < kSize; ++x) {
        const Word word = wordOf(x);
        for (int32 y = 0; y < kSize; ++y) sumsA.add(word >> y);
      }
    }
  }

  ebs_IntArr dataArrE;
  float activityFactorE = 0;

 private:
  const Self& self() const { return static_cast<const Self&>(*this); }

  int16 xOffsetE = 0;
  int16 yOffsetE = 0;
};

// Words of 4 x 8 cells, which are bright if half of their pixels are.
template <typename Self, int32 kWords>
class vbf_TmplCompact4x4Feature : public vbf_TmplCompactFeature<Self, kWords> {
 public:
  int32 words() const { return this->patchWidthE / 16; }
  template <typename Columns>
  auto cells(const Columns& columnWordsA, int32 wordA) const {
    using Word = std::decay_t<decltype(columnWordsA[0])>;
    Word cells = {};
    for (int32 x = 0; x < 4; ++x) {
      vbf_RowSums<5, Word> sums;
      this->template addCells<4>(columnWordsA, 16 * wordA + 4 * x, sums);
      cells |= (sums.reach(3) & 0x11111111) << (3 - x);
    }
    return cells;
  }
  vbf_Feature::Neighbours activities(
      const uint32* columnWordsA) const override {
    const uint32* data = vbf_words(this->dataArrE);
    vbf_Lanes sums = {};
    for (int32 i = 0; i < words(); ++i, data += kWords) {
      sums += Self::rate(cells(vbf_LaneColumns{columnWordsA}, i), data);
    }
    vbf_Feature::Neighbours activities;
    for (int32 k = 0; k < vbf_Feature::kNeighbours; ++k) {
      activities[k] = this->activityFactorE * static_cast<float>(sums[k]);
    }
    return activities;
  }
};

class vbf_L01Cpt4x4Ftr : public vbf_TmplCompact4x4Feature<vbf_L01Cpt4x4Ftr, 2> {
 public:
  FACE_CLASS_ID(vbf_L01Cpt4x4Ftr)
  template <typename Word>
  static Word rate(Word cellsA, const uint32* dataA) {
    return vbf_countIn<Word>((cellsA ^ dataA[0]) & dataA[1]);
  }
};

class vbf_L04Cpt4x4Ftr : public vbf_TmplCompact4x4Feature<vbf_L04Cpt4x4Ftr, 5> {
 public:
  FACE_CLASS_ID(vbf_L04Cpt4x4Ftr)
  template <typename Word>
  static Word rate(Word cellsA, const uint32* dataA) {
    return vbf_weigh<4, Word>(cellsA ^ dataA[0], dataA + 1);
  }
};

// A single word of up to 6 x 5 cells.
class vbf_L04Cpt6x6Ftr : public vbf_TmplCompactFeature<vbf_L04Cpt6x6Ftr, 5> {
 public:
  FACE_CLASS_ID(vbf_L04Cpt6x6Ftr)
  template <typename Word>
  static Word rate(Word cellsA, const uint32* dataA) {
    return vbf_weigh<4, Word>(cellsA ^ dataA[0], dataA + 1);
  }
  int32 words() const { return patchWidthE > 0 ? 1 : 0; }
  uint32 cells(const uint32* columnWordsA, int32) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_COMPACTFEATURE_H_
