/*
 * Scores a window by letting small patterns vote on its column words, one word per column.
 * Differing pixels are counted with an exclusive or; up to a threshold the pattern's weight is
 * added, beyond it subtracted. The features differ in whether patterns cover the whole patch, mask
 * some pixels or look at eight pixels somewhere in it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/TemplateFeature.h"

#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Rows.h"

FACE_NAMESPACE_BEGIN

float vbf_CoverFeature::activity(const uint32* columnWordsA) const {
  const uint32* pattern = vbf_words(patternsE);
  int32 sum = 0;
  // Votes are pairs of threshold and weight, each with the next patchWidthE words of patternsE.
  for (int32 i = 0; i + 1 < votesE.size(); i += 2) {
    int32 differing = 0;
    for (int32 x = 0; x < patchWidthE; ++x) {
      differing += vbf_count(columnWordsA[x] ^ *pattern++);
    }
    sum += differing > votesE[i] ? -votesE[i + 1] : votesE[i + 1];
  }
  return activityFactorE * static_cast<float>(sum);
}

float vbf_FullFeature::activity(const uint32* columnWordsA) const {
  const uint32* pattern = vbf_words(patternsE);
  float sum = 0;
  for (int32 i = 0; i < weightsE.size(); ++i) {
    int32 differing = 0;
    for (int32 x = 0; x < patchWidthE; ++x, pattern += 2) {
      // The first word of a pair selects the pixels that count, the second says how they should
      // look.
      differing += vbf_count(pattern[0] & (columnWordsA[x] ^ pattern[1]));
    }
    sum += differing > thresholdsE[i] ? -weightsE[i] : weightsE[i];
  }
  return sum;
}

template <typename Self, int32 kColumns>
bool vbf_TmplLooseFeature<Self, kColumns>::isComplete() const {
  for (int32 i = 0; i + kSize <= dataE.size(); i += kSize) {
    // activity() reads columns without a check, so entries must end within the patch. Rows are
    // dealt with there.
    if ((dataE[i] & 255) + kColumns > this->patchWidthE) return false;
  }
  return true;
}

template <typename Self, int32 kColumns>
float vbf_TmplLooseFeature<Self, kColumns>::activity(
    const uint32* columnWordsA) const {
  int32 sum = 0;
  for (int32 i = 0; i + kSize <= dataE.size(); i += kSize) {
    // Column and row share one number: 0x0503 is column 3, row 5.
    const int32 column = dataE[i] & 255;
    const int32 row = dataE[i] >> 8 & 255;
    const uint32 pattern = dataE[i + 1] & 255;
    const int32 threshold = dataE[i + 1] >> 8 & 255;
    const uint32 pixels = row < vbf_Feature::kMaxHeight
                              ? Self::pixels(columnWordsA + column, row)
                              : 0;
    const int32 weight = dataE[i + 2];
    sum += vbf_count(pixels ^ pattern) > threshold ? -weight : weight;
  }
  return activityFactorE * static_cast<float>(sum);
}

// The members are defined in this file, so a further feature type needs its own line here to link.
template class vbf_TmplLooseFeature<vbf_Loose1x8Feature, 1>;
template class vbf_TmplLooseFeature<vbf_Loose2x4Feature, 2>;

FACE_NAMESPACE_END
