#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

#include <algorithm>
#include <array>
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

// Of two 4-bit values, one in the upper half of the index. Both count twice,
// and from the middle of their range.
constexpr auto kProducts = [] {
  std::array<float, 256> products{};
  for (size_t i = 0; i < 256; ++i) {
    const int32 value1 = i / 16, value2 = i % 16;
    products[i] = static_cast<float>((2 * value1 - 15) * (2 * value2 - 15));
  }
  return products;
}();

// Of the eight values of two words.
std::array<float, 8> productsOf(uint32 word1A, uint32 word2A) {
  constexpr uint32 kLow = 0x0F0F0F0F;
  const uint32 even = (word1A & kLow) << 4 | (word2A & kLow);
  const uint32 odd = (word1A & ~kLow) | (word2A >> 4 & kLow);
  const auto at = [](uint32 pairsA, uint32 pairA) {
    return kProducts[pairsA >> 8 * pairA & 255];
  };
  return {at(even, 0), at(odd, 0), at(even, 1), at(odd, 1),
          at(even, 2), at(odd, 2), at(even, 3), at(odd, 3)};
}

// The halves of four words, with four values each.
using Halves = uint16 __attribute__((vector_size(16)));
constexpr int32 kWordsAtOnce = sizeof(Halves) / sizeof(uint32);

// For each word, the sum of what productsOf() gives.
std::array<int32, kWordsAtOnce> productSumsOf(const uint32* words1A,
                                              const uint32* words2A) {
  Halves halves1, halves2;
  std::memcpy(&halves1, words1A, sizeof(halves1));
  std::memcpy(&halves2, words2A, sizeof(halves2));
  Halves products = {}, values = {};
  for (int32 bit = 0; bit < 16; bit += 4) {
    const Halves values1 = halves1 >> bit & 15;
    const Halves values2 = halves2 >> bit & 15;
    products += values1 * values2;
    values += values1 + values2;
  }
  // Of four times (2 a - 15) * (2 b - 15).
  const Halves halfSums = 4 * products - 30 * values + 4 * 225;
  std::array<int32, kWordsAtOnce> sums;
  for (int32 i = 0; i < kWordsAtOnce; ++i) {
    sums[i] = static_cast<int16>(halfSums[2 * i]) +
              static_cast<int16>(halfSums[2 * i + 1]);
  }
  return sums;
}

// The mean of the weights stays.
void unbias(ebs_FloatArr& weightsA, float exponentA) {
  const float mean = weightsA.mean();
  for (float& weight : weightsA) weight = std::pow(weight, exponentA);
  const float newMean = weightsA.mean();
  if (newMean != 0) weightsA *= mean / newMean;
}

template <typename Cue>
const Cue& requireCue(const evc_Cue& cueA, const char* nameA,
                      const char* signatureA) {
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

}  // namespace

void vqc_BaseRelator::init() {
  isInitializedE = false;
  const auto require = [this](bool isMetA, const char* reasonA) {
    if (isMetA) return;
    throw ert_Error("%s:\n%s", kind().initSignature, reasonA);
  };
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
  require(bitsE >= 1 && bitsE <= 32, "quantum exponent must be 1 to 32");
  deltaE =
      applyInternalDelta
          ? ebs_convert<ebs_FloatObj>(set->object(vqc_INTERNAL_DELTA)).value
          : 0;

  weightsE = ebs_convert<ebs_FloatArr>(set->object(vqc_WEIGHTS));
  unbias(weightsE, unbiasExp);
  const int32 valuesPerWord = 32 / bitsE;
  wordCountE = weightsE.size() / valuesPerWord;
  singleWordsE = wordCountE;
  if (bitsE == 4) {
    singleWordsE = std::clamp(ebs_toInt32((1. - groupFraction) * wordCountE), 0,
                              wordCountE);
    for (int32 i = singleWordsE; i < wordCountE; ++i) {
      const float* const weights = weightsE.data + 8 * i;
      float sum = 0;
      for (int32 k = 0; k < 8; ++k) sum += weights[k];
      weightsE[7 * singleWordsE + i] = sum / 8;
    }
  }
  isInitializedE = true;
}

void vqc_BaseRelator::requireInitialized(const char* signatureA) const {
  if (isInitializedE) return;
  throw ert_Error("%s:\nrelator was not initialized", signatureA);
}

float vqc_BaseRelator::rawSim(const ebs_IntArr& words1A,
                              const ebs_IntArr& words2A, int32 headerWordsA,
                              const char* signatureA) const {
  requireInitialized(signatureA);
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
    return static_cast<float>(deltaE + 0.25 * rawSim4(words1A, words2A));
  }
  const uint32 mask = 0xffffffff >> (32 - bitsE);
  const auto middle = static_cast<float>(mask / 2.);
  const float* weight = weightsE.data;
  double sum = 0;
  for (int32 i = 0; i < wordCountE; ++i) {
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
  const float* weight = weightsE.data;
  int32 word = 0;
  for (; word < singleWordsE; ++word) {
    double sumOfWord = 0;
    for (const float product : productsOf(words1A[word], words2A[word])) {
      sumOfWord += product * *weight++;
    }
    sum += sumOfWord;
  }
  const auto addWordsUpTo = [&](int32 endA) {
    for (; word + kWordsAtOnce <= endA; word += kWordsAtOnce) {
      for (const int32 sumOfWord :
           productSumsOf(words1A + word, words2A + word)) {
        sum += static_cast<float>(sumOfWord) * *weight++;
      }
    }
    for (; word < endA; ++word) {
      float sumOfWord = 0;
      for (const float product : productsOf(words1A[word], words2A[word])) {
        sumOfWord += product;
      }
      sum += sumOfWord * *weight++;
    }
  };
  // Each stage ends after twice as many words as the one before.
  const int32 stages = stageThresholds.size();
  for (int32 stage = 0; stage < stages; ++stage) {
    addWordsUpTo(wordCountE >> std::min(stages - stage, 31));
    if (sum < stageThresholds[stage]) return sum;
  }
  addWordsUpTo(wordCountE);
  return sum;
}

float vqc_BaseRelator::mapSim(float rawSimA, float invNorm1A,
                              float invNorm2A) const {
  const float invNorm = invNorm1A * invNorm2A;
  const auto sim =
      static_cast<float>(simDelta + double{rawSimA} * invNorm * simFactor);
  return logisticMap ? ert_fermi(sim) : sim;
}

float vqc_BaseRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                           const uint32* arr2A, int32 arr2SizeA) const {
  const ebs_String fault = findFault(arr1A, arr1SizeA, arr2A, arr2SizeA);
  if (isInitializedE && fault.length() == 0) {
    const float sim = simOfTemplates(arr1A, arr2A);
    const int32 stampWord = kind().stampWord;
    const bool isSameImage = logisticMap && stampWord >= 0 &&
                             isOneImage(arr1A[stampWord], arr2A[stampWord]);
    return isSameImage ? std::clamp(sim * sameImageFactor(), 0.f, 1.f) : sim;
  }
  const ebs_String signature = ebs_format(
      "virtual float %s::sim( const uint32* arr1A, int32 arr1SizeA, const "
      "uint32* arr2A, int32 arr2SizeA ) const",
      classId().name);
  requireInitialized(signature.c_str());
  // What is wrong with one of them tells more.
  int32 number = 1;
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
  const uint32 bytes = arrSizeA > 0 ? templateA[vqc_CUE_BYTES] : 0;
  if (bytes < 128 || bytes > 32768 || bytes % 4 != 0) {
    add(ebs_format("Template header contains incorrect size value (%i).\n",
                   asInt(bytes)));
  }
  const int32 words = std::min(evc_wordCount(&bytes), arrSizeA);
  if (bytes >= kNoTemplateBytes || words < evc_wordCount(&bytes) ||
      evc_wordSum(templateA, words) != 0xffffffff) {
    add("Checksum test failed\n");
  }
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
  if (errors == 0) return compareWithItself(templateA, words);
  return errors < 3 ? report : report + findAlignment(templateA, words);
}

bool vqc_BaseRelator::isOfClass(const uint32* headerA) const {
  return headerA[vqc_CUE_CLASS] == kind().cueClassId.number;
}

bool vqc_BaseRelator::hasFormat(const uint32* headerA) const {
  return cueFormatId == -1 || asInt(headerA[vqc_CUE_FORMAT_ID]) == cueFormatId;
}

ebs_String vqc_BaseRelator::compareWithItself(const uint32* templateA,
                                              int32 arrSizeA) const {
  const ebs_String fault =
      isInitializedE ? findFault(templateA, arrSizeA, templateA, arrSizeA)
                     : "relator was not initialized";
  if (fault.length() > 0) {
    return ebs_format("Self comparison failed: %s\n", fault.c_str());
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
    if (offset + int64{sizeof(header)} > int64{arrSizeA} * 4) break;
    std::memcpy(header, reinterpret_cast<const char*>(templateA) + offset,
                sizeof(header));
    if (!isOfClass(header) || !hasFormat(header)) continue;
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
  const float sim = mapSim(rawSim(cue1, cue2), cue1.invNorm, cue2.invNorm);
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
  return vqc_BaseRelator::rawSim(cue1A.data(), cue2A.data(), 0, kSignature);
}

uint32 vqc_Relator::imageStamp(const evc_Cue& cueA) const {
  const auto* const cue = ebs_cast<vqc_Cue>(cueA);
  return cue == nullptr ? 0 : cue->stamp;
}

uint32 vqc_Relator::imageStamp(const uint32* arrA, int32 arrSizeA) const {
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
  vqc_BaseRelator::operator=(*relator);
  init();
  return *this;
}

const vqc_BaseRelator::Kind& vqc_AdvancedRelator::kind() const {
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
  return sim(cue1.words(), cue1.exportSize(), cue2.words(), cue2.exportSize());
}

float vqc_AdvancedRelator::rawSim(const vqc_AdvancedCue& cue1A,
                                  const vqc_AdvancedCue& cue2A) const {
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
  if (sizeInBytesA % 4 != 0) return 4;
  if (sizeInBytesA < vqc_HEADER_WORDS * 4) return 5;
  if (sizeInBytesA > 400003) return 6;
  if (!isOfClass(templateA)) return 7;
  return vqc_hammingRepair(templateA, sizeInBytesA / 4, vqc_ADV_PARITY,
                           vqc_ADV_NEG_PARITY);
}

FACE_NAMESPACE_END
