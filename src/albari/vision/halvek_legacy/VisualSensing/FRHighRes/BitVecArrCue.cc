/*
 * Packs the bit rows of several places into one array, scores two such arrays, and does the same
 * on exported templates. A cue is filled by conversion from a vfr_SivCue or by read, and both
 * check that sizes, weights and words agree before anything is stored, which the loops of sim and
 * exportArr rely on. exportArr writes the fields as fixed point words, and the relator checks two
 * of these templates word by word before it computes the same formula from them.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitVecArrCue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"

FACE_NAMESPACE_BEGIN

namespace {

// The words of a template. The weights are followed by the bits and a word that
// makes the sum of all right. Numbers have 16 bits behind the point, weights
// 30.
enum Word {
  // In bytes, so 15 words give 60.
  kLength,
  kClass,
  kFormat,
  kSize,
  kSubSize,
  kBlockSize,
  kCenter,
  kFactor,
  // Also the number of words before the weights, and so the index of the first one.
  kWeights
};
constexpr float kOne = 65536;
constexpr float kWeightOne = 1 << 30;

// Goes through int32 to keep the sign: 0xFFFF8000 becomes -32768, which is -0.5 with 16 bits
// behind the point.
float toFloat(uint32 wordA) {
  return static_cast<float>(static_cast<int32>(wordA));
}

uint32 toSigned(float valueA) {
  return static_cast<uint32>(ebs_toInt32(valueA));
}

// Negative values become 0. The detour over 64 bits keeps values from 2^31 on, such as a factor of
// 40000, which is 2621440000 here.
uint32 toUnsigned(float valueA) {
  return static_cast<uint32>(
      std::clamp<int64>(ebs_toInt64(valueA), 0, 0xFFFFFFFF));
}

// Two places of two words take 8 + 2 + 4 + 1 = 15. With both arguments below 2^31 the result
// cannot overflow 64 bits.
int64 wordsOf(int64 sizeA, int64 blockSizeA) {
  return kWeights + sizeA + sizeA * blockSizeA + 1;
}

// Whether the template has all the words that it tells of.
bool isWhole(const uint32* arrA, int32 arrSizeA) {
  constexpr uint32 kMost = 0x7FFFFFFF;
  // The length comes first, as the size words can only be read if they are there. The limits keep
  // wordsOf from overflowing and let the size be cast to int32. Surplus words at the end are
  // accepted.
  return arrSizeA > kWeights && arrA[kSize] <= kMost &&
         arrA[kBlockSize] <= kMost &&
         wordsOf(arrA[kSize], arrA[kBlockSize]) <= arrSizeA;
}

}  // namespace

// The constructor from an object ends up here too. A cue of the same class is copied, a vfr_SivCue
// is converted, and other classes raise an error.
ebs_Object& vfh_BitVecArrCue::operator=(const ebs_Object& objectA) {
  if (const auto* const cue = ebs_cast<vfh_BitVecArrCue>(objectA)) {
    return *this = *cue;
  }
  if (const auto* const cue = ebs_cast<vfr_SivCue>(objectA)) {
    assign(*cue);
    return *this;
  }
  throw ert_Error("%s:\ncannot convert class '%s&' into '%s&'",
                  "ebs_Object& vfh_BitVecArrCue::operator=( const ebs_Object& "
                  "objectA )",
                  objectA.classId().name, staticClassId().name);
}

// Makes all checks before it changes the first field, so a refused cue leaves this one as it was.
// That there is a part has to be known before parts[0] is used.
void vfh_BitVecArrCue::assign(const vfr_SivCue& cueA) {
  constexpr ert_Require require{
      "ebs_Object& vfh_BitVecArrCue::operator=( const ebs_Object& objectA )"};
  const int32 size = cueA.parts.size();
  require(size > 0, "objectA (vfr_SivCue) contains no cues");
  require(cueA.weights.size() == size,
          "objectA (vfr_SivCue) inconsistent weight array");
  std::vector<const vfh_BitCue*> parts;
  for (const ebs_ObjectRef& ref : cueA.parts) {
    parts.push_back(ebs_cast<vfh_BitCue>(ref.ptr));
    require(
        parts.back() != nullptr,
        "objectA (vfr_SivCue) contains unhandled cues (vfh_BitCue expected)");
  }
  // Checked apart from the bits, since a vfh_BitCue may hold more words than its bits need.
  const int32 words = parts[0]->wordCount();
  for (const vfh_BitCue* const part : parts) {
    require(part->size() == parts[0]->size(),
            "objectA (vfr_SivCue) sub-cues have no uniform size");
    require(part->wordCount() == words,
            "objectA (vfr_SivCue) sub-cues have no uniform block size");
  }
  sizeE = size;
  subSizeE = parts[0]->size();
  blockSizeE = words;
  fermiCenterE = cueA.fermiCenter;
  fermiFactorE = cueA.fermiFactor;
  weightsE = cueA.weights;
  // The loop below only appends, so words of an earlier value have to go first.
  dataE.size(0, false);
  for (const vfh_BitCue* const part : parts) {
    for (int32 i = 0; i < words; ++i) {
      dataE.append(static_cast<int32>(part->words()[i]));
    }
  }
}

// Reads into a separate cue, so that this one keeps its value if the text is refused. The read of
// the base class is named because a plain call would come back here.
esm_InStream& vfh_BitVecArrCue::read(esm_InStream& inA) {
  vfh_BitVecArrCue cue;
  cue.ebs_TmplRecord::read(inA);
  // A block must have words for all its bits, and there must be a weight and a block for each
  // place, or sim would read beyond the arrays. The product has 64 bits, as two large sizes could
  // otherwise wrap around to the right number.
  if (cue.sizeE < 0 || cue.subSizeE < 0 ||
      vfh_wordsOf(cue.subSizeE) > cue.blockSizeE ||
      cue.weightsE.size() != cue.sizeE ||
      cue.dataE.size() != int64{cue.sizeE} * cue.blockSizeE) {
    inA.raiseParseError("%i blocks of %i bits and %i words, but %i words",
                        cue.sizeE, cue.subSizeE, cue.blockSizeE,
                        cue.dataE.size());
  }
  *this = cue;
  return inA;
}

int32 vfh_BitVecArrCue::exportSize() const {
  return static_cast<int32>(wordsOf(sizeE, blockSizeE));
}

int32 vfh_BitVecArrCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 size = exportSize();
  // Comes before the first write, so an array that is too small stays untouched.
  evc_requireRoom(size, arrSizeA, staticClassId(),
                  "arrSizeA < exportArrSize()");
  arrA[kLength] = static_cast<uint32>(size) * 4;
  arrA[kClass] = staticClassId().number;
  arrA[kFormat] = 0;
  arrA[kSize] = static_cast<uint32>(sizeE);
  arrA[kSubSize] = static_cast<uint32>(subSizeE);
  arrA[kBlockSize] = static_cast<uint32>(blockSizeE);
  arrA[kCenter] = toSigned(fermiCenterE * kOne);
  arrA[kFactor] = toUnsigned(fermiFactorE * kOne);
  uint32* next = std::transform(
      weightsE.begin(), weightsE.end(), arrA + kWeights,
      [](float weightA) { return toSigned(weightA * kWeightOne); });
  // The last word is the complement of the sum of the others, so that all words add up to
  // 0xFFFFFFFF. If the others give 0x4045D07F, it is 0xBFBA2F80.
  next = std::copy(dataE.begin(), dataE.end(), next);
  *next = ~evc_wordSum(arrA, size - 1);
  return size;
}

float vfh_BitVecArrCue::sim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float vfh_BitVecArrCue::sim( const evc_Cue& cueA ) const";
  const auto* const cue = ebs_cast<vfh_BitVecArrCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\n cueA (%s) must be vfh_BitVecArrCue", kSignature,
                    cueA.classId().name);
  }
  if (cue->subSizeE != subSizeE) {
    throw ert_Error("%s:\n sub size of both cues differ", kSignature);
  }
  // More places in the other cue are fine, and those beyond sizeE are ignored.
  if (cue->sizeE < sizeE) {
    throw ert_Error("%s:\n cueL.dataE is inconsistent", kSignature);
  }
  float sum = 0;
  for (int32 i = 0; i < sizeE; ++i) {
    sum += vfh_bitSim(block(i), cue->block(i), subSizeE) * weightsE[i];
  }
  // For equal cues with weights that add up to 1, a center of 0.5 and a factor of 4, this is the
  // logistic function of (1 - 0.5) * 4 = 2, about 0.88.
  return ert_fermi((sum - fermiCenterE) * fermiFactorE);
}

// Unlike the similarity of cues, this one wants the same number of places, center and factor in
// both. The checks go from the front to the back, each making sure of the words that the next one
// reads.
float vfh_BitVecArrCueRelator::sim(const uint32* arr1A, int32 arr1SizeA,
                                   const uint32* arr2A, int32 arr2SizeA) const {
  constexpr ert_Require require{
      "float vfh_BitVecArrCueRelator::sim( const uint32* arr1A, int32 size1A, "
      "const uint32* arr2A, int32 size2A ) const"};
  require(arr1SizeA >= 2 && arr2SizeA >= 2, "inconsistent cue data");
  require(arr1A[kLength] == arr2A[kLength], "cues have different size");
  require(arr1A[kClass] == vfh_BitVecArrCue::staticClassId().number,
          "cues have incorrect class id");
  require(arr1A[kClass] == arr2A[kClass], "cues have different class ids");
  require(arr1SizeA > kWeights && arr2SizeA > kWeights,
          "inconsistent cue data");
  constexpr std::pair<Word, const char*> kEqualWords[] = {
      {kFormat, "cues have different format ids"},
      {kSize, "cues have different size values"},
      {kSubSize, "cues have different sub size values"},
      {kBlockSize, "cues have different block size values"},
      {kCenter, "cues have different fermi center values"},
      {kFactor, "cues have different fermi factor values"}};
  // From here on the sizes of the first template hold for the second one too.
  for (const auto& [word, fault] : kEqualWords) {
    require(arr1A[word] == arr2A[word], fault);
  }
  require(isWhole(arr1A, arr1SizeA) && isWhole(arr2A, arr2SizeA),
          "inconsistent cue data");
  // Keeps vfh_bitSim inside a block. In 32 bits the product could wrap around.
  require(arr1A[kSubSize] <= uint64{32} * arr1A[kBlockSize],
          "size32 > blockSize");
  const auto size = static_cast<int32>(arr1A[kSize]);
  const int64 blockSize = arr1A[kBlockSize];
  const auto subSize = static_cast<int32>(arr1A[kSubSize]);
  const uint32* const weights = arr1A + kWeights;
  float sum = 0;
  for (int32 i = 0; i < size; ++i) {
    // Blocks follow the weights: with two places of two words they begin at 10 and 12.
    const int64 block = kWeights + size + i * blockSize;
    sum +=
        vfh_bitSim(arr1A + block, arr2A + block, subSize) * toFloat(weights[i]);
  }
  const float center = toFloat(arr1A[kCenter]) / kOne;
  const float factor = static_cast<float>(arr1A[kFactor]) / kOne;
  // The weights are summed as stored, and their 30 bits behind the point are taken off once at the
  // end.
  return ert_fermi((sum / kWeightOne - center) * factor);
}

FACE_NAMESPACE_END
