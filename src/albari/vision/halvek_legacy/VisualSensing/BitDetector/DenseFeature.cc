/*
 * Computes the two activities that need more than one plain pass over the groups: one over several
 * layers, the other with an extra count of matches.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/DenseFeature.h"

FACE_NAMESPACE_BEGIN

float vbf_L06DnsNx4x4Ftr::activity(const uint32* columnWordsA) const {
  const uint32* data = vbf_words(dataArrE);
  int64 sum = 0;
  // Without groups isComplete() accepts every layer count from 0 up, so this avoids a long loop
  // that adds nothing.
  if (groups() == 0) return 0;
  for (int32 layer = 0; layer < layersE; ++layer) {
    for (int32 i = 0; i < groups(); ++i, data += Groups::kWords) {
      sum += rate(columnWordsA + i, data, i);
    }
  }
  return activityFactorE * static_cast<float>(sum);
}

float vbf_L04Dns2x2Ftr::activity(const uint32* columnWordsA) const {
  const uint32* patterns = vbf_words(dataArrE);
  int32 matches = 0;
  for (int32 i = 0; i < groups(); ++i, patterns += Groups::kWords) {
    matches +=
        vbf_count(vbf_match2x2(columnWordsA + i, patchHeightE, patterns));
  }
  return weightShiftE * static_cast<float>(matches) +
         vbf_TmplGroupFeature::activity(columnWordsA);
}

FACE_NAMESPACE_END
