/*
 * Checks packed cues against the float cues they were made from, through each way they can travel:
 * as objects, as templates and as text or binary streams. Further tests pin the exact words of a
 * small template, the mappings of the product, and the errors for unsuitable or damaged input.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

evc_CompactCue compact(const evc_FloatCue& cueA, int32 bitsA) {
  evc_CompactCue cue;
  cue.create(cueA, bitsA);
  return cue;
}

// 300 features of a vector of length 1.
evc_FloatCue makeFeatures(double frequencyA) {
  evc_FloatCue cue;
  for (int32 i = 0; i < 300; ++i) {
    // The square makes the sine faster with i, so two close frequencies drift apart slowly: 0.01
    // and 0.0101 differ by 1 radian at i = 100 and by about 9 at the end. The vectors are thus
    // alike but not equal.
    cue.features.append(static_cast<float>(std::sin(frequencyA * i * i)));
  }
  cue.features.normalize();
  cue.format = 5;
  cue.fermiFactor = 4;
  cue.fermiCenter = 0.25f;
  return cue;
}

TEST(CompactCueTest, PacksFeatures) {
  evc_FloatCue cue;
  cue.features = floatVec({0.5f, -1, 0.25f});
  const evc_CompactCue packed = compact(cue, 4);
  // The 11 words are 0x2C = 44 bytes, and the default factor 20 is 20 * 65536 = 0x140000. The last
  // word has the codes 4, -7 and 2 from the lowest four bits up.
  EXPECT_THAT(exported(packed), ElementsAre(0x2C, 0x15010, 0, 0, 0, 0x140000,
                                            0x24924, 3, 4, 0xFFE86404, 0x294));
  // The codes give ( 16 + 49 + 4 ) / 49 = 1.408, where the features themselves would give 1.3125.
  EXPECT_NEAR(packed.rawSim(packed), 69.0 / 49, 1e-5);
}

TEST(CompactCueTest, StaysAsSimilarInAnyNumberOfBits) {
  const evc_FloatCue a = makeFeatures(0.01), b = makeFeatures(0.0101);
  for (int32 bits = 2; bits <= 16; ++bits) {
    SCOPED_TRACE(bits);
    const evc_CompactCue packedA = compact(a, bits), packedB = compact(b, bits);
    const float sim = packedA.sim(packedB);
    // The tolerance halves with each bit: 0.125 for 4 bits, 0.0078 for 8.
    EXPECT_NEAR(sim, a.sim(b), bits < 4 ? 0.3 : 2.0 / (1 << bits));
    // So do templates, and what becomes of them.
    const std::vector<uint32> wordsA = exported(packedA);
    const std::vector<uint32> wordsB = exported(packedB);
    EXPECT_EQ(evc_wordSum(wordsA.data(), packedA.exportSize()), 0xffffffff);
    EXPECT_NEAR(evc_sim(wordsA.data(), wordsB.data()), sim, 1e-4);
    evc_CompactCue imported;
    EXPECT_EQ(imported.importArr(wordsA.data(), packedA.exportSize()),
              packedA.exportSize());
    EXPECT_NEAR(imported.sim(packedB), sim, 1e-4);
    for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
      const auto read =
          readFrom<evc_CompactCue>(written(packedA, ioType), ioType);
      EXPECT_NEAR(read.sim(packedB), sim, 1e-4);
    }
  }
  EXPECT_NEAR(compact(a, 8).sim(compact(b, 5)), a.sim(b), 0.05);
}

TEST(CompactCueTest, MapsSimilaritiesInThreeWays) {
  const evc_CompactCue cue = compact(makeFeatures(0.01), 16);
  // The product is about 1, the centre 0.25 and the factor 4, so the logistic function gets 3. A
  // type without a mapping gives 0 here, while its name raises.
  const struct {
    evc_SimMapType type;
    float sim;
  } kCases[] = {{evc_SM_RAW_SIM, 1},
                {evc_SM_STD_FERMI_SIM, 0.9526f},
                {evc_SM_SOFT_FERMI_SIM, 0.9573f},
                {static_cast<evc_SimMapType>(3), 0}};
  for (const auto& c : kCases) EXPECT_NEAR(cue.sim(cue, c.type), c.sim, 1e-3);
  EXPECT_THAT(errorOf([] { evc_name(static_cast<evc_SimMapType>(3)); }),
              HasSubstr("unhandled type value '3'"));
  EXPECT_THAT(errorOf([] { evc_simMapType("evc_SM"); }),
              HasSubstr("could not parse 'evc_SM'"));
}

TEST(CompactCueTest, RaisesForWhatItCannotPackOrCompare) {
  evc_FloatCue cue = makeFeatures(0.01);
  const evc_CompactCue packed = compact(cue, 8);
  EXPECT_THAT(errorOf([&] { compact(cue, 17); }), HasSubstr("not supported"));
  EXPECT_THAT(errorOf([&] { packed.sim(cue); }),
              HasSubstr("cannot compare with evc_FloatCue"));
  // Now 301 features against the 300 of packed.
  cue.features.append(1);
  EXPECT_THAT(errorOf([&] { packed.sim(compact(cue, 8)); }),
              HasSubstr("different sizes"));
  // Exactly the largest size still packs: 4096 ones give a product of 4096. One more feature is
  // refused.
  cue.features.size(4096, true);
  cue.features.fill(1);
  const evc_CompactCue largest = compact(cue, 16);
  EXPECT_NEAR(largest.rawSim(largest), 4096, 1);
  cue.features.append(1);
  EXPECT_THAT(errorOf([&] { compact(cue, 8); }), HasSubstr("too large"));
}

TEST(CompactCueTest, RefusesSpoiledTemplates) {
  const std::vector<uint32> words = exported(compact(makeFeatures(0.01), 3));
  evc_CompactCue cue;
  const int32 importsRaised = raisedForSpoiled(
      words,
      [&](const uint32* arrA, int32 sizeA) { cue.importArr(arrA, sizeA); });
  // Comparing templates skips the check word, so the bound for it below is lower: one raise for
  // each word instead of four.
  EXPECT_GT(importsRaised, static_cast<int32>(words.size()) * 4);
  EXPECT_GT(raisedForSpoiled(words,
                             [&](const uint32* arrA, int32 sizeA) {
                               evc_sim(arrA, sizeA, words.data(),
                                       static_cast<int32>(words.size()));
                             }),
            static_cast<int32>(words.size()));
  std::string text = written(compact(makeFeatures(0.01), 8));
  // Text has no check word, so the changed size is noticed only when read() holds it against the
  // packed array. The replacement has the same 14 characters in length.
  text.replace(text.find("size =     300"), 14, "size =     999");
  EXPECT_THAT(errorOf([&] { readFrom<evc_CompactCue>(text); }),
              HasSubstr("cannot hold 999 elements of 8 bits"));
}

}  // namespace

FACE_NAMESPACE_END
