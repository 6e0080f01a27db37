/*
 * Tests the relators, which compare cues or check their templates, through their results and the
 * texts of their errors. Checks run on word arrays built by makeTemplate(), comparisons on small
 * cues whose similarity can be worked out by hand. Where a failure is expected, errorOf() gives
 * the text raised, which would be empty if nothing were.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Of so many words that add up.
std::vector<uint32> makeTemplate(uint32 wordsA) {
  // Needs at least one word, as the length is written next, and ten for mendSum() to do anything.
  std::vector<uint32> words(wordsA);
  words[0] = wordsA * 4;
  mendSum(words);
  return words;
}

TEST(RelatorTest, LooksWhetherTemplatesAddUp) {
  const evc_Relator relator;
  std::vector<uint32> good = makeTemplate(128);
  ebs_String report;
  EXPECT_EQ(relator.repair(good.data()), 0);
  EXPECT_TRUE(relator.isConsistent(good.data(), &report));
  // The template has 128 words, thus 512 bytes, one more than this limit.
  EXPECT_EQ(relator.repair(good.data(), 511), 10);  // It would read too far.
  EXPECT_EQ(relator.repair(nullptr), 10);
  EXPECT_FALSE(relator.isConsistent(nullptr));

  std::vector<uint32> small = makeTemplate(127);
  // The 508 bytes add up as they should, so the size is all that is reported.
  EXPECT_FALSE(relator.isConsistent(small.data(), &report));
  EXPECT_EQ(report,
            "Suspect corruption: Template header contains incorrect "
            "size value.\n");
  // The sum was 0xFFFFFFFF and now wraps to 0. The size is still right: the first line expected
  // below is left from the small template, since the report is appended to and not cleared.
  ++good.back();
  EXPECT_EQ(relator.repair(good.data()), 10);
  EXPECT_FALSE(relator.isConsistent(good.data(), &report));
  EXPECT_EQ(report,
            "Suspect corruption: Template header contains incorrect "
            "size value.\n"
            "Suspect corruption: Checksum test failed\n");
}

TEST(RelatorTest, MapsCompactCuesAsItIsTold) {
  evc_CompactCue cue;
  // The features have length 1, as 0.36 + 0.64 = 1, so the raw similarity of the cue with itself
  // is 1, but for rounding to 16 bits.
  cue.create(makeFloatCue({0.6f, 0.8f}), 16);
  auto relator = readFrom<evc_CompactCueRelator>(
      "evc_CompactCueRelator 1.00 sim map = "
      "evc_SM_RAW_SIM\n");
  EXPECT_NEAR(relator.sim(cue, cue), 1, 1e-3);
  EXPECT_NEAR(cue.sim(cue, relator), 1, 1e-3);
  const std::vector<uint32> words = exported(cue);
  EXPECT_NEAR(relator.sim(words.data(), cue.exportSize(), words.data(),
                          cue.exportSize()),
              1, 1e-3);
  EXPECT_EQ(readFrom<evc_CompactCueRelator>(written(relator, esm_IO_BINARY),
                                            esm_IO_BINARY)
                .simMap,
            evc_SM_RAW_SIM);
  EXPECT_THAT(errorOf([&] { relator.sim(makeFloatCue({1}), cue); }),
              HasSubstr("evc_FloatCue"));
}

TEST(RelatorTest, HasTemplatesOfOthersCompared) {
  evc_CompactCue cue;
  cue.create(makeFloatCue({0.6f, 0.8f}), 16);
  const std::vector<uint32> words = exported(cue);
  const evc_ExtCue extCue(words.data());
  evc_ExtRelator relator;
  // With neither a relator nor a function set, the result is that of the cue's own default
  // similarity.
  EXPECT_NEAR(relator.sim(extCue, extCue), cue.sim(cue), 1e-3);
  EXPECT_THAT(errorOf([&] { relator.isConsistent(words.data()); }),
              HasSubstr("deep consistency check not supported"));
  evc_CompactCueRelator raw;
  raw.simMap = evc_SM_RAW_SIM;
  relator.relator = &raw;
  EXPECT_NEAR(relator.sim(extCue, extCue), 1, 1e-3);
  // The function goes before the relator, which is still set. It captures nothing, so what it
  // needs comes through the context pointer, which must stay valid during the calls.
  relator.simFunction = [](void* contextA, const uint32*, const uint32*) {
    return *static_cast<float*>(contextA);
  };
  float context = 0.25f;
  relator.context = &context;
  EXPECT_EQ(relator.sim(extCue, extCue), 0.25f);
  // A default-made cue has no data, and that is refused even though this function would not read
  // it.
  EXPECT_THAT(errorOf([&] { relator.sim(extCue, evc_ExtCue()); }),
              HasSubstr("dataPtrE is NULL"));
}

TEST(RelatorTest, ComparesOneCueWithMany) {
  evc_CueArr arr;
  for (const float feature : {0.0f, 1.0f}) {
    arr.cues.append().set(makeFloatCue({feature}));
  }
  ebs_FloatArr sims;
  evc_CueCollectionRelator().simArr(makeFloatCue({2}), arr, sims);
  ASSERT_EQ(sims.size(), 2);
  EXPECT_EQ(sims[1], makeFloatCue({2}).sim(makeFloatCue({1})));
  ebs_FloatArr others;
  evc_ArrRelator().sim(makeFloatCue({2}), arr.cues, others);
  EXPECT_EQ(others, sims);
}

}  // namespace

FACE_NAMESPACE_END
