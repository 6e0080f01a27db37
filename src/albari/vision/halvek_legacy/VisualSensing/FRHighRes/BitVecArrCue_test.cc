/*
 * Checks the conversion from a vfr_SivCue, the exact words of a template, and that cues and
 * templates score alike. Most tests use two places of 33 bits with weights 0.25 and 0.75, so that
 * each block needs a second word for a single bit, and equal cues reach a weighted sum of 1. The
 * last tests feed spoiled templates and damaged text, which have to end in an error or in a usable
 * cue.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitVecArrCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The first bits of a row are set.
vfh_BitCue bits(int32 setA, int32 sizeA = 33) {
  ets_FloatVec vec;
  // The first bit is the lowest one of the first word: one set bit gives the words 1 and 0, and 33
  // give 0xFFFFFFFF and 1.
  for (int32 i = 0; i < sizeA; ++i) vec.append(i < setA ? 1.0f : 0.0f);
  return vfh_BitCue(vec);
}

vfr_SivCue makeSivCue(const vfh_BitCue& cue1A, const vfh_BitCue& cue2A) {
  vfr_SivCue cue;
  cue.parts.append().set(cue1A);
  cue.parts.append().set(cue2A);
  cue.weights.append(0.25f);
  cue.weights.append(0.75f);
  return cue;
}

vfh_BitVecArrCue makeCue(int32 set1A, int32 set2A) {
  return vfh_BitVecArrCue(makeSivCue(bits(set1A), bits(set2A)));
}

float simOf(const std::vector<uint32>& words1A,
            const std::vector<uint32>& words2A) {
  return vfh_BitVecArrCueRelator().sim(
      words1A.data(), static_cast<int32>(words1A.size()), words2A.data(),
      static_cast<int32>(words2A.size()));
}

TEST(BitVecArrCueTest, IsExportedAsOthersStoreIt) {
  // Center and factor are not set by makeSivCue, so 0x8000 and 0x40000 are the values 0.5 and 4
  // that a new vfr_SivCue has. The weights 0.25 and 0.75 become 0x10000000 and 0x30000000.
  EXPECT_THAT(
      exported(makeCue(1, 33)),
      ElementsAre(0x3C, 0x41501D, 0, 2, 0x21, 2, 0x8000, 0x40000, 0x10000000,
                  0x30000000, 1, 0, 0xFFFFFFFF, 1, 0xBFBA2F80));
  // One word less than needed. The first word must still be 0 afterwards, as nothing may be
  // written before the size is checked.
  uint32 small[14] = {};
  EXPECT_THAT(errorOf([&] { makeCue(1, 33).exportArr(small, 14); }),
              HasSubstr("arrSizeA < exportArrSize()"));
  EXPECT_EQ(small[0], 0u);
}

TEST(BitVecArrCueTest, ScoresTheSameAsATemplate) {
  const vfh_BitVecArrCue cue = makeCue(1, 33);
  EXPECT_NEAR(cue.sim(makeCue(0, 0)), 0.263699f, 1e-6);
  // The weighted sum is 1, and (1 - 0.5) * 4 = 2 goes into the logistic function.
  EXPECT_NEAR(cue.sim(cue), 0.880797f, 1e-6);
  for (const vfh_BitVecArrCue& other :
       {cue, makeCue(0, 0), makeCue(33, 0), makeCue(9, 30)}) {
    EXPECT_NEAR(simOf(exported(cue), exported(other)), cue.sim(other), 1e-6);
    // Given cues instead of words, the relator has to return exactly what the cue itself computes.
    EXPECT_EQ(vfh_BitVecArrCueRelator().sim(cue, other), cue.sim(other));
  }
}

TEST(BitVecArrCueTest, KeepsNegativeCentersInTemplates) {
  vfr_SivCue sivCue = makeSivCue(bits(5), bits(7));
  // Stored as 0xFFFF8000. Read without its sign it would be a center of 65535.5, and the score
  // would drop to 0 instead of the logistic function of 1 + 0.5.
  sivCue.fermiCenter = -0.5f;
  sivCue.fermiFactor = 1;
  const vfh_BitVecArrCue cue(sivCue);
  EXPECT_NEAR(cue.sim(cue), 0.817575f, 1e-6);
  EXPECT_NEAR(simOf(exported(cue), exported(cue)), 0.817575f, 1e-6);
}

struct ConversionCase {
  const char* name;
  // A plain function pointer, so the lambdas of the cases must not capture anything.
  vfr_SivCue (*make)();
  const char* error;
};

class BitVecArrCueConversionTest
    : public testing::TestWithParam<ConversionCase> {};

TEST_P(BitVecArrCueConversionTest, SaysWhatDoesNotFit) {
  EXPECT_THAT(errorOf([] { vfh_BitVecArrCue cue(GetParam().make()); }),
              HasSubstr(GetParam().error));
}

INSTANTIATE_TEST_SUITE_P(
    Cues, BitVecArrCueConversionTest,
    testing::Values(
        ConversionCase{"Empty", [] { return vfr_SivCue(); },
                       "objectA (vfr_SivCue) contains no cues"},
        ConversionCase{"Weights",
                       [] {
                         // Three weights for two parts.
                         vfr_SivCue cue = makeSivCue(bits(1), bits(1));
                         cue.weights.append(1);
                         return cue;
                       },
                       "inconsistent weight array"},
        ConversionCase{"OtherCues",
                       [] {
                         // The second part also has another size at first, but is replaced by a
                         // cue of another class. Classes are checked for all parts before any size
                         // is compared.
                         vfr_SivCue cue = makeSivCue(bits(1), bits(1, 64));
                         cue.parts[1].set(makeFloatCue({1}));
                         return cue;
                       },
                       "contains unhandled cues (vfh_BitCue expected)"},
        ConversionCase{"Sizes",
                       [] { return makeSivCue(bits(1, 64), bits(1, 63)); },
                       "sub-cues have no uniform size"},
        ConversionCase{"Blocks",
                       [] {
                         // Both parts have 33 bits, but this one brings three words instead of
                         // two, so only the check of the words can refuse it. The case before has
                         // 64 and 63 bits, which both take two words.
                         return makeSivCue(
                             bits(1), readFrom<vfh_BitCue>(
                                          "vfh_BitCue 1.00 size = 33 bit arr = "
                                          "ebs_IntArr ( 1 2 3 )"));
                       },
                       "sub-cues have no uniform block size"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(BitVecArrCueTest, RefusesOtherCues) {
  const vfh_BitVecArrCue cue = makeCue(1, 33);
  EXPECT_THAT(errorOf([&] { cue.sim(makeFloatCue({1})); }),
              HasSubstr("cueA (evc_FloatCue) must be vfh_BitVecArrCue"));
  EXPECT_THAT(errorOf([&] {
                cue.sim(vfh_BitVecArrCue(makeSivCue(bits(1, 9), bits(1, 9))));
              }),
              HasSubstr("sub size of both cues differ"));
  // Keeps only the first place. The larger cue refuses it, as it needs two places, whereas the
  // smaller one accepts the larger and compares just the place they share. That place is equal in
  // both, hence the same score as with itself.
  vfr_SivCue smaller = makeSivCue(bits(1), bits(33));
  smaller.parts.setSize(1);
  smaller.weights.size(1, true);
  EXPECT_THAT(errorOf([&] { cue.sim(vfh_BitVecArrCue(smaller)); }),
              HasSubstr("inconsistent"));
  EXPECT_EQ(vfh_BitVecArrCue(smaller).sim(cue),
            vfh_BitVecArrCue(smaller).sim(vfh_BitVecArrCue(smaller)));
}

TEST(BitVecArrCueTest, NeverReadsBeyondSpoiledTemplates) {
  const std::vector<uint32> words = exported(makeCue(1, 33));
  const std::vector<uint32> other = exported(makeCue(4, 5));
  const vfh_BitVecArrCueRelator relator;
  const auto otherSize = static_cast<int32>(other.size());
  EXPECT_GT(raisedForSpoiled(words,
                             [&](const uint32* arrA, int32 sizeA) {
                               // Compared with itself, a template passes all checks for equal
                               // words, so wrong sizes have to be found by the checks against the
                               // length of the array. The second call has the spoiled one behind
                               // an intact one.
                               relator.sim(arrA, sizeA, arrA, sizeA);
                               relator.sim(other.data(), otherSize, arrA,
                                           sizeA);
                             }),
            0);
}

TEST(BitVecArrCueTest, SurvivesDamagedData) {
  const vfh_BitVecArrCue cue = makeCue(1, 33);
  EXPECT_EQ(cue.sim(readFrom<vfh_BitVecArrCue>(written(cue))), cue.sim(cue));
  // Damaged data may be refused or may still give a cue. In the second case its sizes must fit
  // together well enough for sim and the export to run, and errors they raise are accepted.
  forDamagedData(cue, [&](const std::string& data, esm_IOType ioType) {
    errorOf([&] {
      const auto other = readFrom<vfh_BitVecArrCue>(data, ioType);
      other.sim(other);
      exported(other);
    });
  });
}

}  // namespace

FACE_NAMESPACE_END
