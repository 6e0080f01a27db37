#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEMPLATE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEMPLATE_H_

#include <functional>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

// Templates are cues as arrays of 32-bit words:
//
//   0      length in bytes
//   1      number of the cue's class
//   2 ...  what the class writes
//
// Others store them, and compare them without ever making a cue:
//
//   std::vector<uint32> words(cue.exportSize());
//   cue.exportArr(words.data(), cue.exportSize());
//   ...
//   const float similarity = evc_sim(words.data(), storedWords.data());
//
// Sizes count words. None of what a template says is trusted, except where
// there is no size beside it.

constexpr int32 evc_ARR_HEADER_WORDS = 4;
constexpr uint32 evc_TOO_MANY_BYTES = 262144;

// Of compact cues, and of arrays of them, whose best one counts.
float evc_sim(const uint32* arr1A, int32 arr1SizeA, const uint32* arr2A,
              int32 arr2SizeA);
float evc_sim(const uint32* arr1A, const uint32* arr2A);

// How many words a template says it has.
inline int32 evc_wordCount(const uint32* arrA) {
  return static_cast<int32>(arrA[0] / 4);
}
// Modulo 2^32. Most templates have a word that brings it to 0xFFFFFFFF.
uint32 evc_wordSum(const uint32* arrA, int32 sizeA);
// Whether it does. Null and arrays with too many bytes do not.
bool evc_addsUp(const uint32* arrA);

// Floats stand in templates as they are.
uint32 evc_toWord(float valueA);
float evc_toFloat(uint32 wordA);

// Raises, in the name of the exportArr() of a class, if its words do not fit.
void evc_requireRoom(int32 wordsA, int32 arrSizeA, const ebs_ClassId& classA,
                     const char* faultA = "buffer too small");

// Hands each template in that of an array to the function, with the number of
// words that are left there. It returns how many of them the template takes.
// Raises when that cannot be, and when arrays are nested too deeply.
using evc_TemplateFunction =
    std::function<int32(const uint32* arrA, int32 arrSizeA)>;
void evc_forTemplates(const uint32* arrA, int32 arrSizeA,
                      const char* signatureA,
                      const evc_TemplateFunction& functionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_VISUALCUE_TEMPLATE_H_
