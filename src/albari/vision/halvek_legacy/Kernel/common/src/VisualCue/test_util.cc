/*
 * Makes the small cues, templates and cue images that the tests work with.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

evc_FloatCue makeFloatCue(std::initializer_list<float> featuresA) {
  evc_FloatCue cue;
  cue.features = floatVec(featuresA);
  cue.fermiFactor = 1;
  return cue;
}

std::vector<uint32> exported(const evc_Cue& cueA) {
  std::vector<uint32> words(static_cast<size_t>(cueA.exportSize()));
  EXPECT_EQ(cueA.exportArr(words.data(), cueA.exportSize()), cueA.exportSize());
  return words;
}

void mendSum(std::vector<uint32>& wordsA) {
  if (wordsA.size() < 10) return;
  const auto size = static_cast<int32>(wordsA.size());
  // Wraps modulo 2^32: a sum of 5 adds 0xFFFFFFFA to the tenth word, which makes it 0xFFFFFFFF.
  wordsA[9] += 0xffffffff - evc_wordSum(wordsA.data(), size);
}

const evc_Cue& TestCueImage::cue(float xA, float yA) const {
  ++calls;
  const auto distance2 =
      static_cast<float>((ets_Float2DVec(xA, yA) - peak).norm2());
  // The feature is 5 at the peak. The cue returned is a member, so the next call overwrites it.
  cueE = makeFloatCue({5 - distance2 / 4});
  return cueE;
}

FACE_NAMESPACE_END
