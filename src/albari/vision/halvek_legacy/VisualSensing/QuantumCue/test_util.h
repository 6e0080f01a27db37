#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_UTIL_H_

#include <gmock/gmock.h>

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const quantumCueLibrary =
    startBeforeTests(&vqc_initLib);

// With format id 5 and image stamp 0x10001.
inline vqc_Cue makeCue(const std::vector<uint32>& valuesA, int32 bitsA = 4) {
  vqc_Cue cue;
  cue.init(static_cast<int32>(valuesA.size()), bitsA);
  for (size_t i = 0; i < valuesA.size(); ++i) {
    cue.setBits(static_cast<int32>(i), valuesA[i]);
  }
  cue.format = 5;
  cue.stamp = 0x10001;
  return cue;
}

inline std::vector<uint32> exported(const evc_Cue& cueA) {
  std::vector<uint32> words(static_cast<size_t>(cueA.exportSize()));
  cueA.exportArr(words.data(), cueA.exportSize());
  return words;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_TEST_UTIL_H_
