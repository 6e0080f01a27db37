/*
 * Packs small values into 32-bit words and carries both kinds of cue to and from arrays of such
 * words. A vqc_Cue holds its fields apart and builds header, data and checksum when it is
 * exported, whereas a vqc_AdvancedCue holds the finished template, so that its export is a plain
 * copy. Imports fill a local cue, check it and assign it last, which leaves the target as it was
 * if anything is wrong. Each setter of a vqc_AdvancedCue checks the template, stores one word and
 * then renews checksum and parities.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kImport[] =
    "int32 vqc_Cue::importArr( const uint32* arrA, int32 arrSizeA )";
// Scores are stored as whole multiples of 2^-28: 0.75 becomes 201326592 and -1 becomes 0xF0000000.
// A signed word thus reaches from -8 to just below 8.
constexpr double kScoreUnits = 1 << 28;

// Counts in words but reports bytes: 12 words into room for 11 gives 48 and 44. The callers ask
// before they write anything.
void requireRoom(int32 wordsA, int32 arrSizeA, const char* classNameA) {
  if (wordsA <= arrSizeA) return;
  throw ert_Error(
      "int32 %s::exportArr( uint32* arrA, int32 arrSizeA ) const:\n"
      "insufficient external cue-memory allocated\n%i bytes required\n%i bytes "
      "allocated\n",
      classNameA, wordsA * 4, arrSizeA * 4);
}

// Null if a vqc_Cue can be made of it.
const char* faultOf(const uint32* arrA, int32 arrSizeA) {
  // The size is tested first, as evc_wordCount has to read the array. A count beyond the room
  // given is refused before the sum runs over it.
  if (arrSizeA < 1 || evc_wordCount(arrA) > arrSizeA) return "Corrupt data";
  const int32 words = evc_wordCount(arrA);
  // The check word is chosen so that all words add up to 0xffffffff, modulo 2^32.
  if (evc_wordSum(arrA, words) != 0xffffffff) return "Checksum error";
  // Comes before the test for a whole header, so that a short block of another class is reported
  // as such. The word count guards the access.
  if (words > vqc_CUE_CLASS &&
      arrA[vqc_CUE_CLASS] != vqc_Cue::staticClassId().number) {
    return "Format Error (Different object associated)";
  }
  if (words < vqc_HEADER_WORDS) return "Corrupt data";
  if (arrA[vqc_CUE_EXPORT_FORMAT] != 0) {
    return "Format Error (Unsupported export format number)";
  }
  // Compared without a sign, so that a count of 0xffffffff is too large instead of -1. The
  // subtraction cannot go below 0 after the header test above.
  const auto dataWords = static_cast<uint32>(words - vqc_HEADER_WORDS);
  return arrA[vqc_CUE_DATA_WORDS] <= dataWords ? nullptr : "Corrupt data";
}

}  // namespace

esm_InStream& vqc_Cue::read(esm_InStream& inA) {
  // A local cue takes the fields, so that *this changes only once they are known to fit together.
  // value() relies on that when it picks a word.
  vqc_Cue cue;
  cue.ebs_TmplRecord::read(inA);
  if (!cue.isConsistent()) {
    inA.raiseParseError("%i words do not hold %i values of %i bits",
                        cue.dataE.size(), cue.sizeE, cue.bitsE);
  }
  *this = cue;
  return inA;
}

bool vqc_Cue::isConsistent() const {
  // An empty cue may have any bits and pack size, as a new one has 0 for both.
  if (sizeE == 0) return dataE.size() == 0;
  // Rounds up in 64 bits, since sizeE may come from a file and be close to the largest int32. 25
  // values of 3 bits, 10 to a word, need (25 + 9) / 10 = 3 words.
  return sizeE > 0 && bitsE > 0 && bitsE <= 32 && packSizeE == 32 / bitsE &&
         dataE.size() == (int64{sizeE} + packSizeE - 1) / packSizeE;
}

void vqc_Cue::init(int32 sizeA, int32 bitsA) {
  if (sizeA < 0 || bitsA < 1 || bitsA > 32) {
    throw ert_Error(
        "void vqc_Cue::init( int32 sizeA, int32 bitsA ):\ncannot hold %i "
        "values of %i bits",
        sizeA, bitsA);
  }
  sizeE = sizeA;
  bitsE = bitsA;
  // Values do not cross words: with 3 bits, 10 of them fit and the top 2 bits stay unused.
  packSizeE = 32 / bitsA;
  dataE.size(sizeA / packSizeE + (sizeA % packSizeE != 0 ? 1 : 0), false);
  // setBits() only adds bits, so the words have to start at 0.
  dataE.fill(0);
}

// The bits are ORed in, so this cannot clear any, and bits beyond bitsE would run into the next
// value. Value 24 of 3 bits goes into word 24 / 10 = 2, shifted by 24 % 10 * 3 = 12.
void vqc_Cue::setBits(int32 indexA, uint32 bitsA) {
  const uint32 word = static_cast<uint32>(dataE[indexA / packSizeE]);
  dataE[indexA / packSizeE] =
      static_cast<int32>(word | bitsA << indexA % packSizeE * bitsE);
}

// Shifts the value down and masks it, with 0xffffffff >> 28 = 15 for 4 bits. The index has to be
// below size(): an empty cue may have a pack size of 0, by which this would divide.
uint32 vqc_Cue::value(int32 indexA) const {
  const uint32 word = static_cast<uint32>(dataE[indexA / packSizeE]);
  return word >> indexA % packSizeE * bitsE & 0xffffffff >> (32 - bitsE);
}

int32 vqc_Cue::exportSize() const { return dataE.size() + vqc_HEADER_WORDS; }

int32 vqc_Cue::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  requireRoom(words, arrSizeA, "vqc_Cue");
  arrA[vqc_CUE_BYTES] = static_cast<uint32>(words) * 4;
  arrA[vqc_CUE_CLASS] = staticClassId().number;
  arrA[vqc_CUE_EXPORT_FORMAT] = 0;
  arrA[vqc_CUE_FORMAT_ID] = static_cast<uint32>(format);
  arrA[vqc_CUE_SIZE] = static_cast<uint32>(sizeE);
  arrA[vqc_CUE_BITS] = static_cast<uint32>(bitsE);
  arrA[vqc_CUE_PACK_SIZE] = static_cast<uint32>(packSizeE);
  arrA[vqc_CUE_INV_NORM] = evc_toWord(invNorm);
  arrA[vqc_CUE_IMAGE_STAMP] = stamp;
  arrA[vqc_CUE_DATA_WORDS] = static_cast<uint32>(dataE.size());
  arrA[vqc_CUE_CHECK] = 0;
  std::copy(dataE.begin(), dataE.end(), arrA + vqc_HEADER_WORDS);
  // Has to come last, as the sum covers the header and the data.
  vqc_checksumSetup(arrA, words, vqc_CUE_CHECK);
  return words;
}

int32 vqc_Cue::importArr(const uint32* arrA, int32 arrSizeA) {
  const char* const fault = faultOf(arrA, arrSizeA);
  if (fault != nullptr) throw ert_Error("%s:\n%s", kImport, fault);
  vqc_Cue cue;
  cue.sizeE = static_cast<int32>(arrA[vqc_CUE_SIZE]);
  cue.bitsE = static_cast<int32>(arrA[vqc_CUE_BITS]);
  cue.packSizeE = static_cast<int32>(arrA[vqc_CUE_PACK_SIZE]);
  cue.dataE.size(static_cast<int32>(arrA[vqc_CUE_DATA_WORDS]), false);
  std::copy_n(arrA + vqc_HEADER_WORDS, cue.dataE.size(), cue.dataE.begin());
  cue.format = static_cast<int32>(arrA[vqc_CUE_FORMAT_ID]);
  cue.invNorm = evc_toFloat(arrA[vqc_CUE_INV_NORM]);
  cue.stamp = arrA[vqc_CUE_IMAGE_STAMP];
  // faultOf() has only seen to it that the data words are there. This finds sizes that contradict
  // each other, such as 9 values of 4 bits in one word.
  if (!cue.isConsistent()) throw ert_Error("%s:\nCorrupt data", kImport);
  *this = cue;
  // May be less than arrSizeA, and tells how much of the array the cue took.
  return evc_wordCount(arrA);
}

// Both ways to refuse a vqc_Cue, by its bits here and by its size in alloc(), come before the old
// template is touched.
ebs_Object& vqc_AdvancedCue::operator=(const ebs_Object& objectA) {
  const auto* const cue = ebs_cast<vqc_Cue>(objectA);
  if (cue == nullptr) return ebs_TmplRecord::operator=(objectA);
  if (cue->bits() != 4) {
    throw ert_Error(
        "%s:\ncueL.bits() == %i, 4 expected",
        "ebs_Object& vqc_AdvancedCue::operator=( const ebs_Object& objectA )",
        cue->bits());
  }
  alloc(cue->size());
  dataE[vqc_ADV_FORMAT_ID] = cue->formatId();
  dataE[vqc_ADV_INV_NORM] = static_cast<int32>(evc_toWord(cue->invNorm));
  // The words can be copied as they are: 4 bits make 8 values to a word in both classes, and
  // alloc() has made sure that the last word is full.
  std::copy(cue->data().begin(), cue->data().end(),
            dataE.begin() + vqc_HEADER_WORDS);
  // alloc() protected the words while they were still 0, so this has to be done again.
  setupProtection();
  return *this;
}

void vqc_AdvancedCue::alloc(int32 cueSizeA) {
  if (cueSizeA < 0 || cueSizeA % 8 != 0) {
    throw ert_Error("%s:\ncueSizeA (%i) must be mutiple of 8",
                    "void vqc_AdvancedCue::alloc( int32 cueSizeA )", cueSizeA);
  }
  // 16 values take 2 words after the 11 of the header, 13 in all.
  dataE.size(cueSizeA / 8 + vqc_HEADER_WORDS, false);
  dataE.fill(0);
  dataE[vqc_ADV_BYTES] = dataE.size() * 4;
  dataE[vqc_ADV_CLASS] = static_cast<int32>(staticClassId().number);
  dataE[vqc_ADV_SIZE] = cueSizeA;
  dataE[vqc_ADV_SCORE] = static_cast<int32>(-kScoreUnits);
  setupProtection();
}

// The parity words can be 0 while the sum is made, because the final pair cancels out: 0x62D +
// 0xFFFFF9D3 wraps to 0.
void vqc_AdvancedCue::setupProtection() {
  auto* const words = reinterpret_cast<uint32*>(dataE.data);
  // In this order: the parities cover the checksum, and add nothing to it.
  words[vqc_ADV_PARITY] = words[vqc_ADV_NEG_PARITY] = 0;
  vqc_checksumSetup(words, dataE.size(), vqc_ADV_CHECK);
  vqc_hammingSetup(words, dataE.size(), vqc_ADV_PARITY, vqc_ADV_NEG_PARITY);
}

void vqc_AdvancedCue::setWord(vqc_AdvancedCueWord indexA, uint32 wordA) {
  // Without this, setupProtection() would give a damaged template a valid checksum and hide the
  // damage. It also stops an empty cue, which has no such word.
  checkConsistency();
  dataE[indexA] = static_cast<int32>(wordA);
  setupProtection();
}

void vqc_AdvancedCue::checkConsistency() const {
  const ebs_String fault = findFault();
  if (fault.length() == 0) return;
  throw ert_Error("%s:\n%s", "void vqc_AdvancedCue::checkConsistency() const",
                  fault.c_str());
}

// Goes from the parities to the checksum to the sizes, and tells the first fault it meets. A
// single wrong bit is a fault here, too, and is not repaired.
ebs_String vqc_AdvancedCue::findFault() const {
  const int32 size = dataE.size();
  if (size < vqc_HEADER_WORDS) return "cue is empty";
  const vqc_Damage damage =
      vqc_hammingTest(words(), size, vqc_ADV_PARITY, vqc_ADV_NEG_PARITY);
  if (damage == vqc_SEVERAL_BITS) return "Double parity error.";
  if (damage == vqc_ONE_BIT) return "Correctable parity error.";
  if (damage != vqc_INTACT) {
    return ebs_format("Hamming test error code '%i'", damage);
  }
  if (evc_wordSum(words(), size) != 0xffffffff) return "Checksum error.";
  if (dataE[vqc_ADV_BYTES] != int64{size} * 4) {
    return ebs_format("Incorrect total size. (%i vs. %i)", size * 4,
                      dataE[vqc_ADV_BYTES]);
  }
  // Every word after the header stands for 8 values, so 12 words must claim (12 - 11) * 8 = 8.
  if (dataE[vqc_ADV_SIZE] != (int64{size} - vqc_HEADER_WORDS) * 8) {
    return "Inconsistent size values.";
  }
  return "";
}

int32 vqc_AdvancedCue::formatId() const {
  return dataE.size() > vqc_ADV_FORMAT_ID ? dataE[vqc_ADV_FORMAT_ID] : -1;
}

void vqc_AdvancedCue::formatId(int32 formatIdA) {
  setWord(vqc_ADV_FORMAT_ID, static_cast<uint32>(formatIdA));
}

// An empty cue answers -1, just like one fresh from alloc().
float vqc_AdvancedCue::score() const {
  if (dataE.size() <= vqc_ADV_SCORE) return -1;
  return static_cast<float>(dataE[vqc_ADV_SCORE] / kScoreUnits);
}

void vqc_AdvancedCue::score(float scoreA) {
  setWord(vqc_ADV_SCORE,
          static_cast<uint32>(ebs_roundToInt32(scoreA * kScoreUnits)));
}

void vqc_AdvancedCue::invNorm(float invNormA) {
  setWord(vqc_ADV_INV_NORM, evc_toWord(invNormA));
}

// Does not check the template, so a damaged one leaves as it is.
int32 vqc_AdvancedCue::exportArr(uint32* arrA, int32 arrSizeA) const {
  requireRoom(dataE.size(), arrSizeA, "vqc_AdvancedCue");
  std::copy(dataE.begin(), dataE.end(), arrA);
  return dataE.size();
}

int32 vqc_AdvancedCue::importArr(const uint32* arrA, int32 arrSizeA) {
  if (arrSizeA < 1 || evc_wordCount(arrA) > arrSizeA) {
    throw ert_Error("%s:\nCorrupt data", kImport);
  }
  vqc_AdvancedCue cue;
  cue.dataE.size(evc_wordCount(arrA), false);
  std::copy_n(arrA, cue.dataE.size(), cue.dataE.begin());
  cue.checkConsistency();
  *this = cue;
  return dataE.size();
}

FACE_NAMESPACE_END
