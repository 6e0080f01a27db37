/*
 * Pins down the words that both kinds of cue export, and checks that damaged or contradictory data
 * is refused, and how features become values. Most of the cue tests start from makeCue(kValues),
 * whose eight values of 4 bits fill one word, so an export is 11 header words and 0x76543210. The
 * tests of damage change single words of such an export and import it again. Where a later check
 * is meant to answer, they first put right the sums or parities that an earlier check would
 * stumble over.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Cue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMaps.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

const std::vector<uint32> kValues = {0, 1, 2, 3, 4, 5, 6, 7};

// copy() ends up in vqc_AdvancedCue::operator=, which refuses cues that do not have 4 bits.
vqc_AdvancedCue advanced(const vqc_Cue& cueA) {
  vqc_AdvancedCue cue;
  cue.copy(cueA);
  return cue;
}

// Lets changed words pass the checksum, so that the tests behind it are reached.
void makeSumRight(std::vector<uint32>& wordsA, int32 checkWordA) {
  vqc_checksumSetup(wordsA.data(), static_cast<int32>(wordsA.size()),
                    checkWordA);
}

TEST(CueTest, LeavesAsWords) {
  const vqc_Cue cue = makeCue(kValues);
  const std::vector<uint32> words = exported(cue);
  // The first word is the size in bytes, 48 for 12 words, and the one before the data brings the
  // sum of all to 0xffffffff.
  EXPECT_THAT(words, ElementsAre(0x30, 0x423002, 0, 5, 8, 4, 8, 0x3F800000,
                                 0x10001, 1, 0x49E89DA2, 0x76543210));
  vqc_Cue imported;
  // There may be more room than the cue needs: the result is its own 12 words, not 100.
  EXPECT_EQ(imported.importArr(words.data(), 100), 12);
  EXPECT_EQ(written(imported), written(cue));
  EXPECT_THAT(
      errorOf([&] { cue.exportArr(nullptr, 11); }),
      EndsWith("int32 vqc_Cue::exportArr( uint32* arrA, int32 arrSizeA ) "
               "const:\ninsufficient external cue-memory allocated\n48 bytes "
               "required\n44 bytes allocated\n"));
}

TEST(CueTest, FillsWordsWithWholeValues) {
  vqc_Cue cue = makeCue(std::vector<uint32>(25, 5), 3);
  EXPECT_EQ(cue.data().size(), 3);
  // Ten values of 3 bits fit into a word, so the third one holds the last five, one octal digit
  // each.
  EXPECT_EQ(cue.data()[2], 055555);
  EXPECT_EQ(cue.value(24), 5u);
  EXPECT_THAT(errorOf([&] { cue.init(8, 0); }),
              HasSubstr("cannot hold 8 values of 0 bits"));
}

TEST(CueTest, ImportsOnlyWholeCues) {
  // One word of a good export is replaced in each case. A size of 9 needs two data words, a pack
  // size of 4 does not go with 4 bits, and 2 data words are more than follow the header. A byte
  // count of 0 leaves nothing to add up, so the sum is wrong in spite of makeSumRight().
  const struct {
    int32 word;
    uint32 value;
    const char* error;
  } kCases[] = {
      {0, 52, "Corrupt data"},
      {0, 0, "Checksum error"},
      {1, 0x423010, "Format Error (Different object associated)"},
      {2, 1, "Format Error (Unsupported export format number)"},
      {4, 9, "Corrupt data"},
      {5, 0, "Corrupt data"},
      {6, 4, "Corrupt data"},
      {9, 2, "Corrupt data"},
      {9, 0xffffffff, "Corrupt data"},
  };
  vqc_Cue cue;
  for (const auto& c : kCases) {
    std::vector<uint32> words = exported(makeCue(kValues));
    words[static_cast<size_t>(c.word)] = c.value;
    makeSumRight(words, vqc_CUE_CHECK);
    EXPECT_THAT(errorOf([&] { cue.importArr(words.data(), 12); }),
                EndsWith(c.error))
        << c.word;
  }
  // The same cue went through every failed import and is still empty.
  EXPECT_EQ(cue.size(), 0);
}

TEST(CueTest, ReadsOnlyWholeCues) {
  vqc_Cue read;
  forDamagedData(makeCue(kValues),
                 [&](const std::string& dataA, esm_IOType ioTypeA) {
                   // Errors are welcome here, so the text is dropped. What counts is the next
                   // line: whatever was accepted must have a last value that can be read.
                   errorOf([&] { readFrom(dataA, read, ioTypeA); });
                   if (read.size() > 0) read.value(read.size() - 1);
                 });
}

TEST(AdvancedCueTest, IsATemplate) {
  vqc_AdvancedCue cue = advanced(makeCue(kValues));
  const std::vector<uint32> words = exported(cue);
  // The fifth and sixth words are the parities, which add up to 0, and 0xF0000000 is the score -1.
  // The image stamp 0x10001 of the vqc_Cue is not taken over.
  EXPECT_THAT(words,
              ElementsAre(0x30, 0x423010, 0x59E99DA2, 5, 0x62D, 0xFFFFF9D3,
                          0xF0000000, 8, 0x3F800000, 0, 0, 0x76543210));
  EXPECT_EQ(cue.formatId(), 5);
  EXPECT_EQ(cue.score(), -1);
  EXPECT_THAT(errorOf([&] {
                advanced(makeCue({1, 2}, 2));
              }),
              HasSubstr("cueL.bits() == 2, 4 expected"));
  EXPECT_THAT(errorOf([&] { cue.alloc(12); }),
              HasSubstr("cueSizeA (12) must be mutiple of 8"));
  cue.alloc(16);
  // 16 values make 2 data words after the 11 of the header.
  EXPECT_EQ(cue.exportSize(), 13);
}

TEST(AdvancedCueTest, StaysProtectedWhenItChanges) {
  vqc_AdvancedCue cue = advanced(makeCue(kValues));
  cue.score(0.75f);
  cue.formatId(7);
  const std::vector<uint32> words = exported(cue);
  vqc_AdvancedCue imported;
  // The import checks the template, so it would raise if a setter had not renewed the protection.
  EXPECT_EQ(imported.importArr(words.data(), 12), 12);
  EXPECT_EQ(imported.score(), 0.75f);
  EXPECT_EQ(imported.formatId(), 7);
  EXPECT_EQ(written(readFrom<vqc_AdvancedCue>(written(cue))), written(cue));
}

TEST(AdvancedCueTest, NoticesDamage) {
  vqc_AdvancedCue cue;
  EXPECT_EQ(cue.formatId(), -1);
  EXPECT_EQ(cue.score(), -1);
  // Reading an empty cue gives -1, but changing it is an error.
  EXPECT_THAT(errorOf([&] { cue.score(1); }), EndsWith("cue is empty"));

  // Damages a fresh template each time, so the cases do not add up.
  const auto errorAfter = [&](const std::function<void(uint32*)>& damageA) {
    std::vector<uint32> words = exported(advanced(makeCue(kValues)));
    damageA(words.data());
    return errorOf([&] { cue.importArr(words.data(), 12); });
  };
  // Renews the parities but not the checksum, which the cases below balance by hand: what one word
  // gains, the check word loses.
  const auto protect = [](uint32* wordsA) {
    vqc_hammingSetup(wordsA, 12, vqc_ADV_PARITY, vqc_ADV_NEG_PARITY);
  };
  // One bit could be repaired, but an import reports it instead.
  EXPECT_THAT(errorAfter([](uint32* wordsA) { wordsA[11] ^= 1; }),
              EndsWith("void vqc_AdvancedCue::checkConsistency() "
                       "const:\nCorrectable parity error."));
  EXPECT_THAT(errorAfter([](uint32* wordsA) { wordsA[11] ^= 3; }),
              EndsWith("Double parity error."));
  // Only one of the two parity words changes, from 0x62D to 0x62C, so the pair no longer cancels
  // out in the sum.
  EXPECT_THAT(errorAfter([](uint32* wordsA) { wordsA[4] ^= 1; }),
              EndsWith("Checksum error."));
  EXPECT_THAT(errorAfter([&](uint32* wordsA) {
                // 49 bytes still count as 12 words, so the import gets as far as comparing the
                // sizes.
                wordsA[0] += 1;
                wordsA[2] -= 1;
                protect(wordsA);
              }),
              EndsWith("Incorrect total size. (48 vs. 49)"));
  EXPECT_THAT(errorAfter([&](uint32* wordsA) {
                // Claims 16 values, though the one data word holds 8.
                wordsA[7] += 8;
                wordsA[2] -= 8;
                protect(wordsA);
              }),
              EndsWith("Inconsistent size values."));
  // 52 bytes are 13 words, more than the 12 given, which is refused before the parities are looked
  // at.
  EXPECT_THAT(errorAfter([](uint32* wordsA) { wordsA[0] = 52; }),
              EndsWith("Corrupt data"));
  EXPECT_EQ(cue.exportSize(), 0);
}

// Three values of 2 bits, each with 3 thresholds, taken from the features 2, 0 and 2. Feature 1 is
// not used, and feature 2 is used twice with different thresholds.
vqc_Quantizer quantizer() {
  return readFrom<vqc_Quantizer>(
      "vqc_Quantizer 1.00 vec map = NULL qtm exp = 2 idx arr = ebs_IntArr (2 0 "
      "2) "
      "thr arr = ebs_FloatArr (0.1 0.2 0.3  1 2 3  -1 0 1)");
}

TEST(QuantizerTest, CountsTheThresholdsThatFeaturesReach) {
  vqc_Quantizer quantizer = ::quantizer();
  vqc_Cue cue;
  const auto valuesOf = [&](std::initializer_list<float> vecA) {
    ets_FloatVec vec;
    for (const float element : vecA) vec.append(element);
    quantizer.map(vec, cue);
    return std::vector{cue.value(0), cue.value(1), cue.value(2)};
  };
  // 0.2 reaches 0.1 and 0.2, since being equal is enough, and so gives 2. 0 is below 1 and gives
  // 0. Against -1, 0 and 1, 0.2 gives 2.
  EXPECT_THAT(valuesOf({0, 9, 0.2f}), ElementsAre(2, 0, 2));
  EXPECT_THAT(valuesOf({5, 9, 0.05f}), ElementsAre(0, 3, 2));
  // No features at all are allowed and make every value 0, unlike too few of them.
  EXPECT_THAT(valuesOf({}), ElementsAre(0, 0, 0));
  vop_ScaleVecMap doubling;
  doubling.factor = 2;
  quantizer.vecMap.set(doubling);
  // The map comes before the thresholds: 0.15 is doubled to 0.3 and reaches all three, and 1
  // becomes 2 and reaches two.
  EXPECT_THAT(valuesOf({1, 9, 0.15f}), ElementsAre(3, 2, 2));

  EXPECT_THAT(errorOf([&] {
                valuesOf({0, 1});
              }),
              HasSubstr("there is no feature 2 among 2"));
  // Three values with 3 thresholds each need 9, so 8 are one short.
  quantizer.thresholds.size(8, true);
  EXPECT_THAT(errorOf([&] {
                valuesOf({0, 1, 2});
              }),
              HasSubstr("thrArrE has incorrect size"));
  quantizer.bits = 0;
  EXPECT_NE(errorOf([&] { valuesOf({0, 1, 2}); }), "");
}

}  // namespace

FACE_NAMESPACE_END
