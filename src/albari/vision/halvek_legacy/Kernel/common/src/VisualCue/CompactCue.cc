/*
 * Packs the features of a float cue into integer codes of 2 to 16 bits and compares such cues by
 * the product of their codes. create() fills the packed array and the factor that scales codes
 * back. Both ways to compare, by object and by template, take their sum from rawCorrl(), scale it
 * with the two factors and end in map(). exportArr() and importArr() carry the same state through
 * 32-bit words laid out by Word.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"

#include <algorithm>
#include <cstring>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/EnumNames.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactCodes.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

// Bounds the sums: a product of two 16-bit codes is at most 2^30, so 2^18 after the shift in
// rawCorrl(), and 4096 of them reach 2^30.
constexpr int32 kMaxSize = 4096;
constexpr ebs_EnumNames<evc_SimMapType> kMapNames = {
    {{evc_SM_RAW_SIM, "evc_SM_RAW_SIM"},
     {evc_SM_STD_FERMI_SIM, "evc_SM_STD_FERMI_SIM"},
     {evc_SM_SOFT_FERMI_SIM, "evc_SM_SOFT_FERMI_SIM"}},
    "const char* evc_name( evc_SimMapType typeA ): unhandled type value '%u'",
    "evc_SimMapType evc_simMapType( const char* nameA ): could not parse '%s'"};

// The words of a template. Fixed-point numbers have 16 bits behind the point,
// the norm 32.
enum Word {
  kLength,
  kClass,
  kExportFormat,
  kFormat,
  kCenter,
  kFactor,
  kNorm,
  kSize,
  kBits,
  // Makes all words, this one included, add up to 0xffffffff.
  kCheck,
  kData
};
constexpr double kOne = 65536;
constexpr double kNormOne = 65536.0 * 65536.0;

float fromFixed(uint32 wordA) {
  // The cast to int32 brings back the sign: 0xffff8000 becomes -32768 and so -0.5.
  return static_cast<float>(static_cast<int32>(wordA) / kOne);
}

uint32 toFixed(float valueA) {
  return static_cast<uint32>(ebs_toInt32(valueA * kOne));
}

// Adds a word even if the codes end on a word boundary: 300 codes of 8 bits fill 75 words and take
// 76. Without features there is still one.
int64 dataWords(int64 sizeA, int32 bitsA) { return sizeA * bitsA / 32 + 1; }

// Whether the features are where the template says.
bool isWhole(const uint32* arrA, int32 arrSizeA) {
  if (arrSizeA < 1) return false;
  const int32 words = evc_wordCount(arrA);
  // The order matters: the word count is held against the array and the header against the word
  // count before kBits and kSize are read. The bound on the size keeps it positive as an int32.
  return words <= arrSizeA && words > kData && arrA[kBits] >= 2 &&
         arrA[kBits] <= 16 && arrA[kSize] <= 0x7fffffff &&
         kData + dataWords(arrA[kSize], static_cast<int32>(arrA[kBits])) <=
             words;
}

float map(evc_SimMapType typeA, float rawSimA, float centerA, float factorA) {
  const auto fermi = [&] { return ert_fermi(factorA * (rawSimA - centerA)); };
  float sim = 0;
  if (typeA == evc_SM_RAW_SIM) sim = (rawSimA + 1) / 2;
  if (typeA == evc_SM_STD_FERMI_SIM) sim = fermi();
  if (typeA == evc_SM_SOFT_FERMI_SIM) {
    // With r = 1, c = 0.25 and f = 4, fermi( 3 ) is 0.9526, so this gives 0.8573 + 0.1 = 0.9573.
    sim = 0.9f * fermi() + 0.05f * (rawSimA + 1);
  }
  // Products can exceed 1, as vectors need not have length 1: r = 1.408 would give 1.204 in the
  // raw mapping. An unknown type ends as 0.
  return std::clamp(sim, 0.0f, 1.0f);
}

}  // namespace

const char* evc_name(evc_SimMapType typeA) { return kMapNames.name(typeA); }

evc_SimMapType evc_simMapType(const char* nameA) {
  return kMapNames.value(nameA);
}

esm_OutStream& operator<<(esm_OutStream& outA, evc_SimMapType typeA) {
  kMapNames.name(typeA);  // Raises: binary data has only known ones, too.
  return kMapNames.write(outA, typeA);
}

esm_InStream& operator>>(esm_InStream& inA, evc_SimMapType& typeA) {
  return kMapNames.readKnown(inA, typeA);
}

esm_InStream& evc_CompactCue::read(esm_InStream& inA) {
  // Reads into a separate cue, so that a raise leaves this one as it was. The call below is
  // qualified because a plain read() would come back here.
  evc_CompactCue cue;
  cue.ebs_TmplRecord::read(inA);
  ets_checkCodes(inA, cue.dataArrE, cue.sizeE, cue.bitsE);
  *this = cue;
  return inA;
}

void evc_CompactCue::free() {
  sizeE = 0;
  dataArrE.free();
}

void evc_CompactCue::create(const evc_FloatCue& cueA, int32 bitsA) {
  constexpr const char* kSignature =
      "void evc_CompactCue::create( const evc_FloatCue& cueA, int32 bitsA )";
  // Both checks come before the first assignment, so a cue that they refuse changes nothing.
  if (bitsA < 2 || bitsA > 16) {
    throw ert_Error("%s\nbitsA > 16 or bitsA < 2 not supported", kSignature);
  }
  if (cueA.features.size() > kMaxSize) {
    throw ert_Error(
        "%s\ncueA is too large (possibile overflow in similarity function)",
        kSignature);
  }
  formatE = cueA.formatId();
  fermiCenterE = cueA.fermiCenter;
  fermiFactorE = cueA.fermiFactor;
  sizeE = cueA.features.size();
  bitsE = bitsA;
  // Returns what one unit of a 16-bit code is worth. In 4 bits, 0.5, -1 and 0.25 become 4, -7 and
  // 2; -7 counts as -7 * 4096 = -28672, so the result is 1 / 28672.
  invNormE = ets_packCodes(cueA.features, bitsA, dataArrE);
}

int32 evc_CompactCue::exportSize() const {
  return kData + static_cast<int32>(dataWords(sizeE, bitsE));
}

int32 evc_CompactCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  evc_requireRoom(words, arrSizeA, staticClassId());
  // Leaves 0 in the export format, which importArr() insists on, and in the check word until the
  // sum is taken.
  std::fill(arrA, arrA + words, 0);
  arrA[kLength] = static_cast<uint32>(words) * 4;
  arrA[kClass] = staticClassId().number;
  arrA[kFormat] = static_cast<uint32>(formatE);
  arrA[kCenter] = toFixed(fermiCenterE);
  arrA[kFactor] = toFixed(fermiFactorE);
  // An inverse norm of 1 would be 2^32, one more than the word holds, and becomes 0xffffffff.
  arrA[kNorm] = static_cast<uint32>(
      std::clamp<int64>(ebs_toInt64(invNormE * kNormOne), 0, 0xffffffff));
  arrA[kSize] = static_cast<uint32>(sizeE);
  arrA[kBits] = static_cast<uint32>(bitsE);
  const int64 dataBytes =
      std::min<int64>(int64{dataArrE.size()} * 2, int64{words - kData} * 4);
  if (dataBytes > 0) {
    std::memcpy(arrA + kData, dataArrE.data, static_cast<size_t>(dataBytes));
  }
  // Must come last: if s is the sum of the other words, s + ~s is 0xffffffff, which importArr()
  // looks for.
  arrA[kCheck] = ~evc_wordSum(arrA, words);
  return words;
}

int32 evc_CompactCue::importArr(const uint32* arrA, int32 arrSizeA) {
  const char* fault = nullptr;
  // Each test relies on those before it: the length must fit the array before the sum runs over
  // it. No member changes until all have passed.
  if (arrSizeA < 2 || evc_wordCount(arrA) > arrSizeA) {
    fault = "Corrupt data";
  } else if (evc_wordSum(arrA, evc_wordCount(arrA)) != 0xffffffff) {
    fault = "Checksum error";
  } else if (arrA[kClass] != staticClassId().number) {
    fault = "Format Error (Different object associated)";
  } else if (arrSizeA > kExportFormat && arrA[kExportFormat] != 0) {
    fault = "Format Error (Unsupported export format number)";
  } else if (!isWhole(arrA, arrSizeA)) {
    fault = "Corrupt data";
  }
  if (fault != nullptr) {
    throw ert_Error("%s:\n%s",
                    "int32 evc_CompactCue::importArr( const uint32* arrA, "
                    "int32 arrSizeA )",
                    fault);
  }
  formatE = static_cast<int32>(arrA[kFormat]);
  fermiCenterE = fromFixed(arrA[kCenter]);
  fermiFactorE = fromFixed(arrA[kFactor]);
  invNormE = static_cast<float>(arrA[kNorm] / kNormOne);
  sizeE = static_cast<int32>(arrA[kSize]);
  bitsE = static_cast<int32>(arrA[kBits]);
  // isWhole() has made sure that this many words follow the header. Each fills two 16-bit
  // elements.
  const int64 words = dataWords(sizeE, bitsE);
  dataArrE.size(static_cast<int32>(words * 2), false);
  std::memcpy(dataArrE.data, arrA + kData, static_cast<size_t>(words * 4));
  return evc_wordCount(arrA);
}

float evc_CompactCue::sim(const evc_Cue& cueA, evc_SimMapType mapTypeA) const {
  const float rawSimilarity = rawSim(cueA);  // Raises for other classes.
  const auto& cue = static_cast<const evc_CompactCue&>(cueA);
  // Centre and factor are averaged, so swapping the cues gives the same result.
  return map(mapTypeA, rawSimilarity, (fermiCenterE + cue.fermiCenterE) / 2,
             (fermiFactorE + cue.fermiFactorE) / 2);
}

float evc_CompactCue::rawSim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float evc_CompactCue::sim( const evc_Cue& cueA ) const";
  constexpr const char* kHint =
      "The templates were probably generated by incompatible converter modules";
  const auto* const cue = ebs_cast<evc_CompactCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\ncannot compare with %s\n%s", kSignature,
                    cueA.classId().name, kHint);
  }
  if (cue->formatE != formatE) {
    throw ert_Error("%s:\nCues have incompatible formats\n%s", kSignature,
                    kHint);
  }
  // The 4096 makes up for the shift in rawCorrl(). Codes 4, -7 and 2 in 4 bits, compared with
  // themselves, sum to 69 * 4096; times 4096 / 28672^2 this is 69 / 49.
  return invNormE * cue->invNormE * 4096 *
         static_cast<float>(rawCorrl(dataArrE.data, sizeE, bitsE,
                                     cue->dataArrE.data, cue->sizeE,
                                     cue->bitsE));
}

float evc_CompactCue::sim(const uint32* arr1A, int32 arr1SizeA,
                          const uint32* arr2A, int32 arr2SizeA,
                          evc_SimMapType mapTypeA) {
  constexpr const char* kSignature =
      "float evc_CompactCue::sim( const uint32* arr1A, int32 arr1SizeA, const "
      "uint32* arr2A, int32 arr2SizeA )";
  if (!isWhole(arr1A, arr1SizeA) || !isWhole(arr2A, arr2SizeA)) {
    throw ert_Error("%s:\nCorrupt cue data", kSignature);
  }
  if (arr1A[kFormat] != arr2A[kFormat]) {
    throw ert_Error("%s:\nCues are not comparable", kSignature);
  }
  const auto corrl = static_cast<double>(rawCorrl(
      arr1A + kData, static_cast<int32>(arr1A[kSize]),
      static_cast<int32>(arr1A[kBits]), arr2A + kData,
      static_cast<int32>(arr2A[kSize]), static_cast<int32>(arr2A[kBits])));
  const double rawSim =
      corrl * 4096 * (arr1A[kNorm] / kNormOne) * (arr2A[kNorm] / kNormOne);
  return map(mapTypeA, static_cast<float>(rawSim),
             (fromFixed(arr1A[kCenter]) + fromFixed(arr2A[kCenter])) / 2,
             (fromFixed(arr1A[kFactor]) + fromFixed(arr2A[kFactor])) / 2);
}

int64 evc_CompactCue::rawCorrl(const void* data1A, int32 size1A, int32 bits1A,
                               const void* data2A, int32 size2A, int32 bits2A) {
  if (size1A != size2A) {
    throw ert_Error(
        "%s:\nComparing cues of different sizes is currently not supported\n",
        "int32 evc_CompactCue::rawCorrl( const uint16* data1A, uint32 size1A, "
        "uint32 bits1A, const uint16* data2A, uint32 size2A, uint32 bits2A )");
  }
  // Equals the loop below: 8-bit codes count 256 times as much in 16 bits, so products grow by
  // 65536 and the shift leaves 16. Up to kMaxSize the sum of products stays within 2^26. Templates
  // may have larger sizes, which take the loop.
  if (bits1A == 8 && bits2A == 8 && size1A <= kMaxSize) {
    return int64{16} * ebs_dotProduct(static_cast<const int8*>(data1A),
                                      static_cast<const int8*>(data2A), size1A);
  }
  ets_CodeReader codes1(data1A, bits1A);
  ets_CodeReader codes2(data2A, bits2A);
  int64 sum = 0;
  for (int32 i = 0; i < size1A; ++i) {
    // Codes count as 16-bit values whatever their width, so cues of different bits mix. Adding
    // half of 4096 rounds to the nearest unit.
    sum += (codes1.next() * codes2.next() + 2048) >> 12;
  }
  return sum;
}

FACE_NAMESPACE_END
