/*
 * Compares two cues. Their values, taken from the middle of the range, are multiplied pair by
 * pair, weighted and summed; the sum becomes a similarity by way of the inverse norms of both
 * cues. init() derives the weights from data and has to succeed before any comparison.
 * vqc_BaseRelator calculates and checks, while kind() of the derived class tells it which header
 * words to read. Templates pass findFault() first; the slower examine() words the error if that
 * finds something.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint32 kNoTemplateBytes = 0x40000;
constexpr char kTooFewValues[] =
    "Cues have fewer values than this relator has weights";

// Four words side by side: processors calculate with all of them at once. What
// is missing at the end of a template is 0.
constexpr int32 kWordsAtOnce = 4;
constexpr int32 kValuesPerWord = 8;  // Of 4 bits each.
using Words = uint32 __attribute__((vector_size(16)));
using Ints = int32 __attribute__((vector_size(16)));
using Halves = uint16 __attribute__((vector_size(16)));
using Floats = float __attribute__((vector_size(16)));

// A sum for each word.
class Sums {
 public:
  // Widens the floats before adding, so that the long sum is kept in double precision.
  void add(const Floats& addendsA) {
    firstE += __builtin_convertvector(
        __builtin_shufflevector(addendsA, addendsA, 0, 1), Doubles);
    secondE += __builtin_convertvector(
        __builtin_shufflevector(addendsA, addendsA, 2, 3), Doubles);
  }
  double operator[](int32 wordA) const {
    return wordA < 2 ? firstE[wordA] : secondE[wordA - 2];
  }

 private:
  // Wider vectors would live in memory.
  using Doubles = double __attribute__((vector_size(16)));
  Doubles firstE = {}, secondE = {};
};

Words wordsAt(const uint32* wordsA, int32 countA) {
  Words words = {};
  if (countA >= kWordsAtOnce) {
    std::memcpy(&words, wordsA, sizeof(words));
  } else {
    // Near the end just the words that are left are copied, so nothing behind the template is
    // read.
    std::memcpy(&words, wordsA, countA * sizeof(uint32));
  }
  return words;
}

Floats floatsAt(const float* floatsA) {
  // Copied because the address need not be a multiple of 16 bytes: groups of word weights can
  // begin at any word.
  Floats floats;
  std::memcpy(&floats, floatsA, sizeof(floats));
  return floats;
}

// Values count twice, and from the middle of their range. Of each word there
// are two, one in either half, so that products have room for a sign.
Halves valuesAt(const Words& wordsA, int32 bitA) {
  // Maps 0 to -15, 7 to -1, 8 to 1 and 15 to 15. Negative results wrap around in the unsigned
  // halves, and their products still have the right low 16 bits. Doubling avoids the fraction of
  // 7.5 and makes each product four times too large.
  return 2 * (reinterpret_cast<Halves>(wordsA) >> bitA & 15) - 15;
}
Floats lowerOf(const Halves& halvesA) {
  // Shifting up and then down again as a signed number extends the sign of the lower half. The
  // upper half needs the second shift alone.
  return __builtin_convertvector(
      reinterpret_cast<Ints>(reinterpret_cast<Words>(halvesA) << 16) >> 16,
      Floats);
}
Floats upperOf(const Halves& halvesA) {
  return __builtin_convertvector(reinterpret_cast<Ints>(halvesA) >> 16, Floats);
}

// Both add, for each word, the weighted products of its values.

// With one weight for each word.
void addByWord(const Words& words1A, const Words& words2A,
               const float* weightsA, Sums& sumsA) {
  // A product is at most 15 * 15 = 225 in size, so the sum of four stays within 900 and fits into
  // a signed half.
  Halves products = {};
  for (int32 bit = 0; bit < 16; bit += 4) {
    products += valuesAt(words1A, bit) * valuesAt(words2A, bit);
  }
  sumsA.add((lowerOf(products) + upperOf(products)) * floatsAt(weightsA));
}

// With one for each value: those of the first values of all words, then those
// of the second ones. Each sum is rounded as if its word were alone.
void addByValue(const Words& words1A, const Words& words2A,
                const float* weightsA, Sums& sumsA) {
  constexpr int32 kHalf = kValuesPerWord / 2;
  // The upper halves hold values 4 to 7 of each word. They wait here until values 0 to 3 are
  // added, which keeps the order of the additions.
  Floats upper[kHalf];
  for (int32 i = 0; i < kHalf; ++i, weightsA += kWordsAtOnce) {
    const Halves products = valuesAt(words1A, 4 * i) * valuesAt(words2A, 4 * i);
    sumsA.add(lowerOf(products) * floatsAt(weightsA));
    // The weights of value i + 4 lie four groups of four, that is 16 floats, behind those of value
    // i.
    upper[i] = upperOf(products) * floatsAt(weightsA + kHalf * kWordsAtOnce);
  }
  for (const Floats& addends : upper) sumsA.add(addends);
}

// The mean of the weights stays.
void unbias(ebs_FloatArr& weightsA, float exponentA) {
  // An exponent of 1 changes nothing and 0 makes the weights equal. With 0.5, weights of 1 and 4
  // become 1 and 2, and are then scaled by 2.5 / 1.5 to restore the mean of 2.5.
  const float mean = weightsA.mean();
  for (float& weight : weightsA) weight = std::pow(weight, exponentA);
  const float newMean = weightsA.mean();
  if (newMean != 0) weightsA *= mean / newMean;
}

template <typename Cue>
const Cue& requireCue(const evc_Cue& cueA, const char* nameA,
                      const char* signatureA) {
  // The cast gives null for a cue of another class. The error then names the argument, its class
  // and the class that was expected.
  const Cue* const cue = ebs_cast<Cue>(cueA);
  if (cue != nullptr) return *cue;
  throw ert_Error("%s:\n%s (%s) is not %s", signatureA, nameA,
                  cueA.classId().name, Cue::staticClassId().name);
}

// Stamp 0 stands for an unknown image.
bool isOneImage(uint32 stamp1A, uint32 stamp2A) {
  return stamp1A != 0 && stamp1A == stamp2A;
}

int32 asInt(uint32 wordA) { return static_cast<int32>(wordA); }

ebs_String simSignature(const ebs_Object& relatorA) {
  return ebs_format(
      "virtual float %s::sim( const uint32* arr1A, int32 arr1SizeA, const "
      "uint32* arr2A, int32 arr2SizeA ) const",
      relatorA.classId().name);
}

}  // namespace

void vqc_BaseRelator::init() {
  // Cleared first: if a check below raises, the relator stays unusable instead of working with
  // half of its new state.
  isInitializedE = false;
  const ert_Require require{kind().initSignature};
  const auto* const set = ebs_cast<ebs_ObjectSet>(data.ptr);
  require(set != nullptr, "dataE must be ebs_ObjectSet");
  require(set->contains(vqc_WEIGHTS), "weight array missing");
  require(set->contains(vqc_BITS), "quantum exponent missing");
  require(!applyInternalDelta || set->contains(vqc_INTERNAL_DELTA),
          "delta term missing");
  bitsE = ebs_convert<ebs_IntObj>(set->object(vqc_BITS)).value;
  if (kind().needsFourBits && bitsE != 4) {
    throw ert_Error("%s:\nquantum exponent '%i' must be 4",
                    kind().initSignature, bitsE);
  }
  // Later code divides by this number and shifts by 32 minus it, so 0 or more than 32 must not get
  // through.
  require(bitsE >= 1 && bitsE <= 32, "quantum exponent must be 1 to 32");
  deltaE =
      applyInternalDelta
          ? ebs_convert<ebs_FloatObj>(set->object(vqc_INTERNAL_DELTA)).value
          : 0;

  weightsE = ebs_convert<ebs_FloatArr>(set->object(vqc_WEIGHTS));
  unbias(weightsE, unbiasExp);
  const int32 valuesPerWord = 32 / bitsE;
  // Rounds down: weights that do not fill a whole word are left out. With 4 bits, 1000 weights
  // make 125 words.
  wordCountE = weightsE.size() / valuesPerWord;
  // For other widths the weights stay in the order of the values, as the plain loop in rawSim()
  // reads them.
  if (bitsE == 4) arrangeWeights();
  isInitializedE = true;
}

void vqc_BaseRelator::arrangeWeights() {
  const ebs_FloatArr weights = weightsE;
  // The words at the front keep a weight for each value, the rest share one per word. With 128
  // words and a groupFraction of 0.75 the first 32 are single.
  singleWordsE =
      std::clamp(ebs_toInt32((1. - groupFraction) * wordCountE), 0, wordCountE);
  // Four weights are read at once even from the last word on, so three more words of zeros have to
  // follow.
  const int32 paddedCount = wordCountE + kWordsAtOnce - 1;
  weightsE.size(paddedCount * kValuesPerWord, false);
  weightsE.fill(0);
  wordWeightsE.size(paddedCount, false);
  wordWeightsE.fill(0);
  for (int32 word = 0; word < wordCountE; ++word) {
    const int32 place = word % kWordsAtOnce;
    // Groups of four words are interleaved as addByValue() reads them. Word 5 has place 1 in the
    // group that starts at float 32, so its value 2 goes to 32 + 1 + 2 * 4 = 41.
    float* const arranged = &weightsE[(word - place) * kValuesPerWord + place];
    float sum = 0;
    for (int32 i = 0; i < kValuesPerWord; ++i) {
      const float weight = weights[word * kValuesPerWord + i];
      arranged[i * kWordsAtOnce] = weight;
      sum += weight;
    }
    // The mean of the eight weights, for addByWord().
    wordWeightsE[word] = sum / kValuesPerWord;
  }
}

void vqc_BaseRelator::requireInitialized(const char* signatureA) const {
  if (isInitializedE) return;
  throw ert_Error("%s:\nrelator was not initialized", signatureA);
}

float vqc_BaseRelator::rawSim(const ebs_IntArr& words1A,
                              const ebs_IntArr& words2A, int32 headerWordsA,
                              const char* signatureA) const {
  requireInitialized(signatureA);
  // The sum below reads wordCountE words of each cue without looking at sizes, so both must have
  // that many after the header.
  if (std::min(words1A.size(), words2A.size()) - headerWordsA < wordCountE) {
    throw ert_Error("%s:\n%s", signatureA, kTooFewValues);
  }
  const auto valuesOf = [headerWordsA](const ebs_IntArr& wordsA) {
    return reinterpret_cast<const uint32*>(wordsA.data) + headerWordsA;
  };
  return rawSim(valuesOf(words1A), valuesOf(words2A));
}

float vqc_BaseRelator::rawSim(const uint32* words1A,
                              const uint32* words2A) const {
  if (bitsE == 4) {
    // rawSim4() works with doubled values on both sides, hence the quarter.
    return static_cast<float>(deltaE + 0.25 * rawSim4(words1A, words2A));
  }
  const uint32 mask = 0xffffffff >> (32 - bitsE);
  // For 3 bits the mask is 7 and the middle 3.5, so values run from -3.5 to 3.5.
  const auto middle = static_cast<float>(mask / 2.);
  const float* weight = weightsE.data;
  double sum = 0;
  for (int32 i = 0; i < wordCountE; ++i) {
    // Stops before a value that would not fit: 3 bits give ten values and leave two bits of the
    // word unused.
    for (int32 bit = 0; bit + bitsE <= 32; bit += bitsE) {
      const auto valueOf = [=](uint32 wordA) {
        return static_cast<float>(wordA >> bit & mask) - middle;
      };
      sum += *weight++ * valueOf(words1A[i]) * valueOf(words2A[i]);
    }
  }
  return static_cast<float>(deltaE + sum);
}

// Four times too much.
double vqc_BaseRelator::rawSim4(const uint32* words1A,
                                const uint32* words2A) const {
  double sum = 0;
  int32 word = 0;
  // Goes on from where the last call stopped. An end that is already passed adds nothing.
  const auto addWordsUpTo = [&](int32 endA, const auto& addA,
                                const float* weightsA, int32 weightsPerWordA) {
    while (word < endA) {
      const int32 count = std::min(endA - word, kWordsAtOnce);
      Sums sums;
      addA(wordsAt(words1A + word, count), wordsAt(words2A + word, count),
           weightsA + word * weightsPerWordA, sums);
      // Sums of missing words are left out. Their zeros would not be neutral, since a value of 0
      // counts as -15.
      for (int32 i = 0; i < count; ++i) sum += sums[i];
      word += count;
    }
  };
  // Has to come first: starting at word 0 keeps the groups of four in step with the blocks that
  // arrangeWeights() laid out.
  addWordsUpTo(singleWordsE, addByValue, weightsE.data, kValuesPerWord);
  // Each stage ends after twice as many words as the one before.
  const int32 stages = stageThresholds.size();
  for (int32 stage = 0; stage < stages; ++stage) {
    // With 100 words and two stages the ends are 25 and 50, and the rest follows after the loop.
    // The limit of 31 keeps the shift valid for many stages.
    addWordsUpTo(wordCountE >> std::min(stages - stage, 31), addByWord,
                 wordWeightsE.data, 1);
    // Gives up on pairs that are too dissimilar so far and returns the partial sum. The thresholds
    // are therefore on the scale of this sum, four times too large and without deltaE.
    if (sum < stageThresholds[stage]) return sum;
  }
  addWordsUpTo(wordCountE, addByWord, wordWeightsE.data, 1);
  return sum;
}

float vqc_BaseRelator::mapSim(float rawSimA, float invNorm1A,
                              float invNorm2A) const {
  const float invNorm = invNorm1A * invNorm2A;
  // Calculated in double and rounded once at the end.
  const auto sim =
      static_cast<float>(simDelta + double{rawSimA} * invNorm * simFactor);
  return logisticMap ? ert_fermi(sim) : sim;
}

float vqc_BaseRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                           const uint32* arr2A, int32 arr2SizeA) const {
  // The quick check decides alone in the usual case. What follows the first block merely finds the
  // best message and always raises.
  const ebs_String fault = findFault(arr1A, arr1SizeA, arr2A, arr2SizeA);
  if (isInitializedE && fault.length() == 0) {
    const float sim = simOfTemplates(arr1A, arr2A);
    const int32 stampWord = kind().stampWord;
    // A stampWord of -1 means that templates of this kind have no stamp. It is tested before it
    // serves as an index.
    const bool isSameImage = logisticMap && stampWord >= 0 &&
                             isOneImage(arr1A[stampWord], arr2A[stampWord]);
    return isSameImage ? std::clamp(sim * sameImageFactor(), 0.f, 1.f) : sim;
  }
  const ebs_String signature = simSignature(*this);
  requireInitialized(signature.c_str());
  if (arr1SizeA <= 1 && arr2SizeA <= 1) {
    throw ert_Error("%s:\nIncorrect cue formet", signature.c_str());
  }
  // What is wrong with one of them tells more.
  int32 number = 1;
  // The first cue with an error of its own is reported, as number 1 or 2. If both are in order,
  // the fault lies in the pair, such as different sizes, and is raised at the end.
  for (const auto& [arr, size] :
       {std::pair(arr1A, arr1SizeA), std::pair(arr2A, arr2SizeA)}) {
    const ebs_String report = examine(arr, size);
    if (report.length() > 0) {
      throw ert_Error("%s:\nCue %i has errors:\n%s\n", signature.c_str(),
                      number, report.c_str());
    }
    ++number;
  }
  throw ert_Error("%s:\n%s", signature.c_str(), fault.c_str());
}

ebs_String vqc_BaseRelator::findFault(const uint32* arr1A, int32 arr1SizeA,
                                      const uint32* arr2A,
                                      int32 arr2SizeA) const {
  // The array must hold a header before the word count is read from it. That count in turn must
  // lie between the header and the array size, as later steps rely on it.
  const auto isWhole = [](const uint32* arrA, int32 arrSizeA) {
    return arrSizeA >= vqc_HEADER_WORDS && evc_wordCount(arrA) <= arrSizeA &&
           evc_wordCount(arrA) >= vqc_HEADER_WORDS;
  };
  if (!isWhole(arr1A, arr1SizeA) || !isWhole(arr2A, arr2SizeA)) {
    return "Corrupt cue data";
  }
  const auto areEqual = [&](int32 wordA) {
    return arr1A[wordA] == arr2A[wordA];
  };
  if (!isOfClass(arr1A) || !isOfClass(arr2A)) {
    return "Cue relates to different object";
  }
  if (!areEqual(vqc_CUE_FORMAT_ID)) return "Cues are not comparable";
  // Looking at one cue is enough, since both formats are equal here.
  if (!hasFormat(arr1A)) {
    return ebs_format(
        "cue format id %i is not supported by this relator (%i expected)",
        asInt(arr1A[vqc_CUE_FORMAT_ID]), cueFormatId);
  }
  if (!areEqual(kind().sizeWord)) return "Cues differ in size";
  const int32 bitsWord = kind().bitsWord;
  if (bitsWord >= 0 &&
      (asInt(arr1A[bitsWord]) != bitsE || !areEqual(bitsWord))) {
    return "Cues have improper quantum exponent";
  }
  // Ensures that simOfTemplates(), which checks no sizes, finds wordCountE words behind both
  // headers.
  const int32 words = std::min(evc_wordCount(arr1A), evc_wordCount(arr2A));
  return words - vqc_HEADER_WORDS < wordCountE ? kTooFewValues : "";
}

float vqc_BaseRelator::simOfTemplates(const uint32* arr1A,
                                      const uint32* arr2A) const {
  const int32 normWord = kind().invNormWord;
  const float sim =
      mapSim(rawSim(arr1A + vqc_HEADER_WORDS, arr2A + vqc_HEADER_WORDS),
             evc_toFloat(arr1A[normWord]), evc_toFloat(arr2A[normWord]));
  return logisticMap ? std::clamp(sim, 0.f, 1.f) : sim;
}

bool vqc_BaseRelator::isConsistent(const uint32* templateA,
                                   ebs_String* reportA) const {
  // The caller gives no size, so the largest one is assumed and the size in the header alone
  // limits what is read.
  const ebs_String report =
      templateA == nullptr
          ? "Template pointer is NULL\n"
          : examine(templateA, std::numeric_limits<int32>::max());
  if (reportA != nullptr) *reportA = report;
  return report.length() == 0;
}

ebs_String vqc_BaseRelator::examine(const uint32* templateA,
                                    int32 arrSizeA) const {
  ebs_String report;
  int32 errors = 0;
  const auto add = [&](const ebs_String& textA) {
    report += textA;
    ++errors;
  };
  // An empty array has no header to read; its size counts as 0 and is reported as incorrect.
  const uint32 bytes = arrSizeA > 0 ? templateA[vqc_CUE_BYTES] : 0;
  if (bytes < 128 || bytes > 32768 || bytes % 4 != 0) {
    add(ebs_format("Template header contains incorrect size value (%i).\n",
                   asInt(bytes)));
  }
  const int32 words = std::min(evc_wordCount(&bytes), arrSizeA);
  // A huge size is rejected before summing, so that a broken header does not cause a read far
  // beyond the template. Otherwise the sum of all words, with the checksum among them, must be
  // 0xffffffff.
  if (bytes >= kNoTemplateBytes || words < evc_wordCount(&bytes) ||
      evc_wordSum(templateA, words) != 0xffffffff) {
    add("Checksum test failed\n");
  }
  // The fields below are in the header, so a shorter template ends the examination here.
  if (words < vqc_HEADER_WORDS) return report;
  if (!isOfClass(templateA)) {
    add(ebs_format("Class ID (%i) of cue is invalid\n",
                   asInt(templateA[vqc_CUE_CLASS])));
  }
  if (!hasFormat(templateA)) {
    add(
        ebs_format("Cue format id %i is not supported by this relator. "
                   "Expected was %i\n",
                   asInt(templateA[vqc_CUE_FORMAT_ID]), cueFormatId));
  }
  const int32 bitsWord = kind().bitsWord;
  if (bitsWord >= 0 && asInt(templateA[bitsWord]) != bitsE) {
    add(ebs_format("Quantum exponent %i is incorrect. Expected was %i\n",
                   asInt(templateA[bitsWord]), bitsE));
  }
  // Only a template without errors is worth comparing with itself. Three errors or more suggest
  // that it was read from the wrong address, so its alignment is tested too.
  if (errors == 0) return compareWithItself(templateA, words);
  return errors < 3 ? report : report + findAlignment(templateA, words);
}

bool vqc_BaseRelator::isOfClass(const uint32* headerA) const {
  return headerA[vqc_CUE_CLASS] == kind().cueClassId.number;
}

bool vqc_BaseRelator::hasFormat(const uint32* headerA) const {
  // A cueFormatId of -1 accepts cues of every format.
  return cueFormatId == -1 || asInt(headerA[vqc_CUE_FORMAT_ID]) == cueFormatId;
}

ebs_String vqc_BaseRelator::compareWithItself(const uint32* templateA,
                                              int32 arrSizeA) const {
  // Uses the parts of sim() and not sim() itself, which would call examine() on a fault and so
  // come back here.
  const ebs_String fault =
      isInitializedE ? findFault(templateA, arrSizeA, templateA, arrSizeA)
                     : "relator was not initialized";
  if (fault.length() > 0) {
    return ebs_format("Self comparison failed: %s:\n%s\n",
                      simSignature(*this).c_str(), fault.c_str());
  }
  const float sim = simOfTemplates(templateA, templateA);
  if (sim >= 0.99f) return "";
  return ebs_format("Self comparison similarity %f is too low\n", sim);
}

// Whether the template begins some bytes later.
ebs_String vqc_BaseRelator::findAlignment(const uint32* templateA,
                                          int32 arrSizeA) const {
  for (int32 offset = 0; offset <= 4; ++offset) {
    uint32 header[vqc_HEADER_WORDS];
    // The shifted header must still lie within the array. 64 bits keep the size in bytes from
    // overflowing.
    if (offset + int64{sizeof(header)} > int64{arrSizeA} * 4) break;
    // Copied, since a header at an odd offset cannot be read as words in place.
    std::memcpy(header, reinterpret_cast<const char*>(templateA) + offset,
                sizeof(header));
    if (!isOfClass(header) || !hasFormat(header)) continue;
    // Class and format are right where they are, so the other errors have a different cause.
    if (offset == 0) return "Alignment test passed\n";
    return ebs_format(
        "Template appears to be misaligned. Alignment test discovered an "
        "offset of %i bytes\n",
        offset);
  }
  return "";
}

esm_InStream& vqc_Relator::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  // A relator is ready for use once it is read. Reading raises if data lacks something that init()
  // requires.
  init();
  return inA;
}

const vqc_BaseRelator::Kind& vqc_Relator::kind() const {
  static const Kind kind{"void dqc_Relator::init() const",
                         vqc_Cue::staticClassId(),
                         false,
                         vqc_CUE_SIZE,
                         vqc_CUE_INV_NORM,
                         vqc_CUE_BITS,
                         vqc_CUE_IMAGE_STAMP};
  return kind;
}

bool vqc_Relator::isCue1Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vqc_Cue::staticClassId());
}

bool vqc_Relator::isCue2Class(const ebs_ClassId& classIdA) const {
  return classIdA.isDerivedFrom(vqc_Cue::staticClassId());
}

float vqc_Relator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  constexpr char kSignature[] =
      "float vqc_Relator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A ) "
      "const";
  const auto& cue1 = requireCue<vqc_Cue>(cue1A, "cue1A", kSignature);
  const auto& cue2 = requireCue<vqc_Cue>(cue2A, "cue2A", kSignature);
  requireInitialized(kSignature);
  const float sim = mapSim(rawSim(cue1, cue2), cue1.invNorm, cue2.invNorm);
  // Cues of one image are scaled only below imageStampThr; from there on the similarity stays as
  // it is.
  const bool isSameImage =
      logisticMap && isOneImage(cue1.stamp, cue2.stamp) && sim < imageStampThr;
  return isSameImage ? sim * imageStampFactor : sim;
}

float vqc_Relator::rawSim(const vqc_Cue& cue1A, const vqc_Cue& cue2A) const {
  constexpr char kSignature[] =
      "float vqc_Relator::rawSim( const vqc_Cue& cue1A, const vqc_Cue& cue2A ) "
      "const";
  requireInitialized(kSignature);
  if (cue1A.bits() != bits() || cue2A.bits() != bits()) {
    throw ert_Error("%s:\nCues have improper quantum exponent", kSignature);
  }
  // The data of a plain cue begin with the values, so there is no header to skip.
  return vqc_BaseRelator::rawSim(cue1A.data(), cue2A.data(), 0, kSignature);
}

uint32 vqc_Relator::imageStamp(const evc_Cue& cueA) const {
  const auto* const cue = ebs_cast<vqc_Cue>(cueA);
  return cue == nullptr ? 0 : cue->stamp;
}

uint32 vqc_Relator::imageStamp(const uint32* arrA, int32 arrSizeA) const {
  // Arrays too short to hold the stamp count as an unknown image.
  return arrSizeA > vqc_CUE_IMAGE_STAMP ? arrA[vqc_CUE_IMAGE_STAMP] : 0;
}

esm_InStream& vqc_AdvancedRelator::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  init();
  return inA;
}

ebs_Object& vqc_AdvancedRelator::operator=(const ebs_Object& objectA) {
  const auto* const relator = ebs_cast<vqc_Relator>(objectA);
  if (relator == nullptr) return ebs_TmplRecord::operator=(objectA);
  // A plain relator hands over its base part. The weights are then derived anew, as this class
  // demands 4 bits: init() raises if the plain one has another width.
  vqc_BaseRelator::operator=(*relator);
  init();
  return *this;
}

const vqc_BaseRelator::Kind& vqc_AdvancedRelator::kind() const {
  // Needs 4 bits. The two -1 say that these templates hold neither a word for the bits nor an
  // image stamp, so both checks are skipped.
  static const Kind kind{"void vqc_AdvancedRelator::init()",
                         vqc_AdvancedCue::staticClassId(),
                         true,
                         vqc_ADV_SIZE,
                         vqc_ADV_INV_NORM,
                         -1,
                         -1};
  return kind;
}

float vqc_AdvancedRelator::sim(const evc_Cue& cue1A,
                               const evc_Cue& cue2A) const {
  constexpr char kSignature[] =
      "float vqc_AdvancedRelator::sim( const evc_Cue& cue1A, const evc_Cue& "
      "cue2A ) const";
  const auto& cue1 = requireCue<vqc_AdvancedCue>(cue1A, "cue1A", kSignature);
  const auto& cue2 = requireCue<vqc_AdvancedCue>(cue2A, "cue2A", kSignature);
  // Advanced cues are compared as templates, with all the checks of their headers.
  return sim(cue1.words(), cue1.exportSize(), cue2.words(), cue2.exportSize());
}

float vqc_AdvancedRelator::rawSim(const vqc_AdvancedCue& cue1A,
                                  const vqc_AdvancedCue& cue2A) const {
  // Here the data include the header, which is skipped.
  return vqc_BaseRelator::rawSim(
      cue1A.data(), cue2A.data(), vqc_HEADER_WORDS,
      "float vqc_AdvancedRelator::rawSim( const vqc_AdvancedCue& cue1A, const "
      "vqc_AdvancedCue& cue2A ) const");
}

int32 vqc_AdvancedRelator::repair(uint32* templateA, int32 sizeInBytesA) const {
  if (templateA == nullptr) {
    throw ert_Error("%s:\ntemplatePtrA == NULL",
                    "int32 vqc_AdvancedRelator::repair( void* templatePtrA, "
                    "int32 sizeInBytesA ) const");
  }
  // The codes 4 to 7 tell why no repair was tried: broken words, shorter than a header, too long,
  // or another class. The length is tested before the class, which is read from the header. A
  // template whose class word is damaged is thus not repaired.
  if (sizeInBytesA % 4 != 0) return 4;
  if (sizeInBytesA < vqc_HEADER_WORDS * 4) return 5;
  if (sizeInBytesA > 400003) return 6;
  if (!isOfClass(templateA)) return 7;
  return vqc_hammingRepair(templateA, sizeInBytesA / 4, vqc_ADV_PARITY,
                           vqc_ADV_NEG_PARITY);
}

FACE_NAMESPACE_END
