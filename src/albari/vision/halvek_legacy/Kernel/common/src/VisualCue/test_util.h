#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEST_UTIL_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_library.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Library.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const visualCueLibrary =
    startBeforeTests(&evc_initLib);

// Its similarity is the logistic function of the product.
evc_FloatCue makeFloatCue(std::initializer_list<float> featuresA);

std::vector<uint32> exported(const evc_Cue& cueA);

// Makes the sum of a template's words right, by its tenth word if it has one.
void mendSum(std::vector<uint32>& wordsA);

// Calls a function with a template cut behind every word, and with every word
// set to 0, 1, -1 and the largest number, with and without a right sum. It may
// raise an ert_Error. Returns how often it did.
template <typename Function>
int32 raisedForSpoiled(const std::vector<uint32>& templateA,
                       const Function& functionA) {
  int32 raised = 0;
  const auto call = [&](const std::vector<uint32>& wordsA) {
    raised += !errorOf([&] {
                 functionA(wordsA.data(), static_cast<int32>(wordsA.size()));
               }).empty();
  };
  for (size_t i = 0; i < templateA.size(); ++i) {
    call({templateA.begin(), templateA.begin() + static_cast<int32>(i)});
    for (const uint32 word : {0u, 1u, 0xffffffffu, 0x7fffffffu}) {
      std::vector<uint32> words = templateA;
      words[i] = word;
      call(words);
      mendSum(words);
      call(words);
    }
  }
  return raised;
}

// Has a cue with a single feature everywhere, which is highest at a peak.
class TestCueImage : public evc_CueImage {
 public:
  explicit TestCueImage(const ets_Float2DVec& peakA) : peak(peakA) {}

  using evc_CueImage::cue;
  int32 width() const override { return 64; }
  int32 height() const override { return 64; }
  const evc_Cue& cue(float xA, float yA) const override;

  ets_Float2DVec peak;
  mutable int32 calls = 0;

 private:
  mutable evc_FloatCue cueE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEST_UTIL_H_
