/*
 * Checks both relators against sums worked out by hand, from weighted products of values up to
 * whole templates, and pins the messages they raise. makeRelator() gives the weights 1, 2 and so
 * on; cues are compared directly or exported as words. A test that changes weights, grouping or
 * thresholds afterwards calls init() again, as these take effect there. The later tests turn to
 * damaged templates: what is reported, what is repaired, and that broken words do no harm.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Relator.h"

#include <cmath>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectSet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::EndsWith;
using testing::HasSubstr;

// With weights 1, 2 and so on. The similarity with itself is 1.
template <typename Relator>
Relator makeRelator(int32 valuesA, int32 bitsA = 4) {
  ebs_FloatArr weights;
  weights.size(valuesA, false);
  std::iota(weights.begin(), weights.end(), 1.f);
  ebs_ObjectSet data;
  data.set(vqc_WEIGHTS, weights);
  data.set(vqc_BITS, ebs_makeObj<ebs_IntObj>(bitsA));
  Relator relator;
  relator.data.set(data);
  // An exponent of 1 keeps the weights as they are; with 0 they would get their mean. A factor of
  // 1 and the default delta of 0 leave the normalised similarity unchanged.
  relator.unbiasExp = 1;
  relator.simFactor = 1;
  relator.init();
  return relator;
}

std::vector<uint32> repeated(const std::vector<uint32>& valuesA, int32 timesA) {
  std::vector<uint32> all;
  for (int32 i = 0; i < timesA; ++i) {
    all.insert(all.end(), valuesA.begin(), valuesA.end());
  }
  return all;
}

const std::vector<uint32> kUp = {0, 1, 2, 3, 4, 5, 6, 7};
const std::vector<uint32> kDown = {7, 6, 5, 4, 3, 2, 1, 0};

template <typename Relator>
void normalize(const Relator& relatorA, vqc_Cue& cueA) {
  cueA.invNorm = 1 / std::sqrt(relatorA.rawSim(cueA, cueA));
}

TEST(RelatorTest, WeighsProductsOfValues) {
  // Values count from the middle of their range, 7.5 for 4 bits. The pair 0 and 7 gives -7.5 *
  // -0.5 * 1 = 3.75, the next one -6.5 * -1.5 * 2 = 19.5, and the eight add up to 387.
  EXPECT_EQ(makeRelator<vqc_Relator>(8).rawSim(makeCue(kUp), makeCue(kDown)),
            387);
  // Around 1.5, the products repeat as -2.25, -0.75, -0.75, -2.25. With the weights 1 to 4 they
  // give -15, then -39, -63 and -87, together -204.
  EXPECT_EQ(makeRelator<vqc_Relator>(16, 2).rawSim(
                makeCue(repeated({0, 1, 2, 3}, 4), 2),
                makeCue(repeated({3, 3, 0, 0}, 4), 2)),
            -204);
}

TEST(RelatorTest, LetsTheLastWordsShareTheirWeights) {
  // Words with the weights 1 to 8, 9 to 16, and twice their mean.
  auto relator = makeRelator<vqc_Relator>(32);
  // Half of the four words, the last two, now go by their mean weights, 20.5 and 28.5.
  relator.groupFraction = 0.5f;
  relator.init();
  std::vector<uint32> values(32, 15);
  const auto rawSim = [&] {
    return relator.rawSim(makeCue(std::vector<uint32>(32, 15)),
                          makeCue(values));
  };
  // The value 15 lies 7.5 above the middle, so each product is 56.25. The weights 1 to 32 add up
  // to 528, which sharing within a word does not change.
  EXPECT_EQ(rawSim(), 56.25f * 32 * 33 / 2);
  values[31] = 0;  // Takes away twice the mean weight of its word, not 32.
  EXPECT_EQ(rawSim(), 56.25f * (32 * 33 / 2 - 2 * 28.5f));
  values[0] = 0;
  EXPECT_EQ(rawSim(), 56.25f * (32 * 33 / 2 - 2 * 28.5f - 2));

  relator.unbiasExp = 0;  // All have the mean.
  relator.init();
  EXPECT_FLOAT_EQ(rawSim(), 56.25f * (32 - 4) * 16.5f);
}

TEST(RelatorTest, StopsEarly) {
  // Stages end after 1, 2 and 4 of 8 words.
  auto relator = makeRelator<vqc_AdvancedRelator>(64);
  relator.unbiasExp = 0;
  relator.groupFraction = 1;
  // Thresholds apply to sums of doubled values, 15 * 15 = 225 for each product here. The second
  // asks for two equal words at weight 32, just under the mean of 32.5 that they have; the first
  // lets these sums pass and the third stops them.
  for (const float threshold : {-1e9f, 225.f * 8 * 2 * 32, 1e9f}) {
    relator.stageThresholds.append(threshold);
  }
  relator.init();
  const auto rawSim = [&](int32 equalWordsA) {
    std::vector<uint32> values(64, 0);
    std::fill_n(values.begin(), 8 * equalWordsA, 15);
    vqc_AdvancedCue cue1, cue2;
    cue1.copy(makeCue(std::vector<uint32>(64, 15)));
    cue2.copy(makeCue(values));
    return relator.rawSim(cue1, cue2) / (56.25f * 8 * 32.5f);
  };
  // One equal and one opposite word cancel out, so it stops after two words with 0; going on to
  // the end would give 1 - 7 = -6.
  EXPECT_FLOAT_EQ(rawSim(1), 0);
  // Two equal words pass the second threshold, but four fail the third, so half of the eight words
  // count.
  EXPECT_FLOAT_EQ(rawSim(8), 4);
}

// Several words are compared at once, which must not show.
TEST(RelatorTest, SumsUpAsValueByValue) {
  for (const int32 words : {1, 4, 7, 23}) {
    ebs_FloatArr weights;
    std::vector<uint32> values1, values2;
    for (int32 i = 0; i < 8 * words; ++i) {
      weights.append(std::exp(std::sin(static_cast<float>(7 * i))));
      values1.push_back(i * i % 17 % 16);
      values2.push_back((i * 7 + i / 5) % 16);
    }
    auto relator = makeRelator<vqc_Relator>(8 * words);
    relator.data.object<ebs_ObjectSet>().set(vqc_WEIGHTS, weights);
    for (const float groupFraction : {0.f, 0.25f, 1.f}) {
      relator.groupFraction = groupFraction;
      relator.init();
      // Rounds down, as the relator must do for the sums to agree: 7 words at 0.25 give 5.25, so 5
      // words keep single weights and 2 share theirs.
      const auto singleWords = static_cast<int32>((1 - groupFraction) * words);
      double sum = 0;
      for (int32 word = 0; word < words; ++word) {
        double weighted = 0;
        float products = 0, weightSum = 0;
        for (int32 i = 8 * word; i < 8 * (word + 1); ++i) {
          const float product =
              (2.f * values1[i] - 15) * (2.f * values2[i] - 15);
          weighted += product * weights[i];
          products += product;
          weightSum += weights[i];
        }
        sum += word < singleWords ? weighted : products * (weightSum / 8);
      }
      // Doubling the values made each product four times too large. The match has to be exact, so
      // the types and the order of rounding above matter.
      EXPECT_EQ(relator.rawSim(makeCue(values1), makeCue(values2)),
                static_cast<float>(sum / 4))
          << words << " words, " << groupFraction;
    }
  }
}

TEST(RelatorTest, ComparesTemplatesAsCues) {
  const auto relator = makeRelator<vqc_Relator>(8);
  vqc_AdvancedRelator advancedRelator;
  // No init() follows, so the copy itself has to be ready to compare. The values must have 4 bits
  // for this.
  advancedRelator.copy(relator);
  vqc_Cue cue1 = makeCue(kUp), cue2 = makeCue(kDown);
  normalize(relator, cue1);
  normalize(relator, cue2);
  vqc_AdvancedCue advanced1, advanced2;
  advanced1.copy(cue1);
  advanced2.copy(cue2);
  const auto templateSim = [](const evc_Relator& relatorA, const evc_Cue& aA,
                              const evc_Cue& bA) {
    const std::vector<uint32> a = exported(aA), b = exported(bA);
    return relatorA.sim(a.data(), aA.exportSize(), b.data(), bA.exportSize());
  };
  const float sim = relator.sim(cue1, cue2);
  EXPECT_FLOAT_EQ(sim, 387 * cue1.invNorm * cue2.invNorm);
  EXPECT_FLOAT_EQ(relator.sim(cue1, cue1), 1);
  EXPECT_EQ(templateSim(relator, cue1, cue2), sim);
  EXPECT_EQ(advancedRelator.sim(advanced1, advanced2), sim);
  EXPECT_EQ(templateSim(advancedRelator, advanced1, advanced2), sim);
  EXPECT_EQ(relator.relatorFlag(), 1);
  EXPECT_EQ(relator.imageStamp(exported(cue1).data(), 12), 0x10001u);
}

TEST(RelatorTest, KnowsCuesOfTheSameImage) {
  auto relator = makeRelator<vqc_Relator>(8);
  relator.logisticMap = true;
  relator.simFactor = 20;
  relator.simDelta = -10;
  relator.imageStampFactor = 0.5f;
  vqc_Cue cue1 = makeCue(kUp), cue2 = makeCue(kDown), other = cue2;
  for (vqc_Cue* const cue : {&cue1, &cue2, &other}) normalize(relator, *cue);
  other.stamp = 7;
  // The raw similarities with themselves are 429 and 1101, so this one is 387 / sqrt(429 * 1101),
  // about 0.563. Factor and delta make it 20 * 0.563 - 10 = 1.26, which the logistic curve puts
  // near 0.78.
  const float sim = relator.sim(cue1, other);
  EXPECT_GT(sim, 0.5);
  EXPECT_LT(sim, 0.98);
  EXPECT_FLOAT_EQ(relator.sim(cue1, cue2), sim / 2);
  // The same picture: only templates lose by it.
  EXPECT_GT(relator.sim(cue1, cue1), 0.98);
  const std::vector<uint32> words = exported(cue1);
  EXPECT_LT(relator.sim(words.data(), 12, words.data(), 12), 0.5);
  // Unknown images may differ.
  cue1.stamp = cue2.stamp = 0;
  EXPECT_EQ(relator.sim(cue1, cue2), sim);
  const std::vector<uint32> words1 = exported(cue1), words2 = exported(cue2);
  EXPECT_EQ(relator.sim(words1.data(), 12, words2.data(), 12), sim);
}

TEST(RelatorTest, FindsNoFaultInTemplatesOfTheSameImage) {
  auto relator = makeRelator<vqc_Relator>(256);
  relator.logisticMap = true;
  relator.simFactor = 20;
  relator.simDelta = -10;
  relator.imageStampFactor = 0.5f;
  vqc_Cue cue = makeCue(repeated(kUp, 32));
  normalize(relator, cue);
  ebs_String report;
  // The check compares the template with itself. Equal stamps would halve that similarity to below
  // 0.5, which must not be reported as too low.
  relator.isConsistent(exported(cue).data(), &report);
  EXPECT_EQ(report, "");
}

TEST(RelatorTest, RefusesWhatItCannotCompare) {
  auto relator = makeRelator<vqc_Relator>(8);
  EXPECT_THAT(errorOf([&] { relator.sim(makeCue(kUp), vqc_AdvancedCue()); }),
              HasSubstr("cue2A (vqc_AdvancedCue) is not vqc_Cue"));
  EXPECT_THAT(errorOf([&] { relator.sim(makeCue(kUp), makeCue(kUp, 5)); }),
              HasSubstr("improper quantum exponent"));
  // An empty cue already fails at its bits, before its number of values matters.
  EXPECT_THAT(errorOf([&] { relator.sim(makeCue(kUp), vqc_Cue()); }),
              HasSubstr("improper quantum exponent"));
  EXPECT_THAT(errorOf([&] {
                makeRelator<vqc_Relator>(16).sim(makeCue(kUp), makeCue(kUp));
              }),
              HasSubstr("fewer values than this relator has weights"));
  EXPECT_THAT(errorOf([&] { vqc_Relator().sim(makeCue(kUp), makeCue(kUp)); }),
              HasSubstr("relator was not initialized"));
}

TEST(RelatorTest, TellsWhyTemplatesCannotBeCompared) {
  auto relator = makeRelator<vqc_Relator>(256);
  const auto normalized = [&](int32 wordsA, int32 formatA) {
    vqc_Cue cue = makeCue(repeated(kUp, wordsA));
    normalize(relator, cue);
    cue.format = formatA;
    return exported(cue);
  };
  // 256 values fill 32 words, which with 11 words of header make the 43 that are passed as the
  // size.
  const std::vector<uint32> cue = normalized(32, 5);
  const auto errorWith = [&](const std::vector<uint32>& wordsA, int32 sizeA) {
    return errorOf([&] { relator.sim(cue.data(), 43, wordsA.data(), sizeA); });
  };
  EXPECT_EQ(errorWith(cue, 43), "");
  EXPECT_THAT(errorWith(normalized(32, 6), 43),
              EndsWith("Cues are not comparable"));
  EXPECT_THAT(errorWith(normalized(33, 5), 44), EndsWith("differ in size"));
  EXPECT_THAT(errorWith(cue, 42),
              EndsWith("Cue 2 has errors:\nChecksum test failed\n\n"));
  EXPECT_THAT(errorWith(cue, 0), HasSubstr("Cue 2 has errors"));
  // Takes effect without another init(). Both templates have format 5, and the first one is
  // blamed.
  relator.cueFormatId = 6;
  EXPECT_THAT(errorWith(cue, 43),
              HasSubstr("Cue 1 has errors:\nCue format id 5 is not supported "
                        "by this relator. Expected was 6\n"));
}

TEST(RelatorTest, NeedsItsData) {
  const auto errorWithout = [](int32 idA) {
    auto relator = makeRelator<vqc_AdvancedRelator>(8);
    relator.data.object<ebs_ObjectSet>().remove(idA);
    return errorOf([&] {
      readFrom<vqc_AdvancedRelator>(written(relator, esm_IO_BINARY),
                                    esm_IO_BINARY);
    });
  };
  // The set has no id -1, so nothing is removed and reading succeeds. The ids below are
  // vqc_WEIGHTS and vqc_BITS.
  EXPECT_EQ(errorWithout(-1), "");
  EXPECT_THAT(errorWithout(0), EndsWith("void vqc_AdvancedRelator::init():\n"
                                        "weight array missing"));
  EXPECT_THAT(errorWithout(1), EndsWith("quantum exponent missing"));
  EXPECT_THAT(errorOf([] { makeRelator<vqc_AdvancedRelator>(16, 2); }),
              EndsWith("quantum exponent '2' must be 4"));
  EXPECT_THAT(errorOf([] { vqc_Relator().init(); }),
              EndsWith("void dqc_Relator::init() const:\ndataE must be "
                       "ebs_ObjectSet"));
  auto relator = makeRelator<vqc_Relator>(8);
  relator.applyInternalDelta = true;
  EXPECT_THAT(errorOf([&] { relator.init(); }), EndsWith("delta term missing"));
  relator.data.object<ebs_ObjectSet>().set(vqc_INTERNAL_DELTA,
                                           ebs_makeObj<ebs_FloatObj>(13.f));
  relator.init();
  // The internal delta is added to the raw sum: 387 + 13.
  EXPECT_EQ(relator.rawSim(makeCue(kUp), makeCue(kDown)), 400);
}

TEST(RelatorTest, ReadsOlderFiles) {
  std::string text = written(makeRelator<vqc_Relator>(8));
  const size_t at = text.find("apply internal delta = false\n");
  ASSERT_NE(at, std::string::npos);
  // forFields() marks this field with 102, so a file of version 1.01 must not have it. The line
  // and the version have to change together.
  text.erase(at, std::strlen("apply internal delta = false\n"));
  text.replace(text.find("1.02"), 4, "1.01");
  const auto relator = readFrom<vqc_Relator>(text);
  EXPECT_EQ(relator.rawSim(makeCue(kUp), makeCue(kDown)), 387);
}

// Large enough to be taken for a template.
vqc_AdvancedCue largeCue(const vqc_AdvancedRelator& relatorA) {
  vqc_AdvancedCue cue;
  cue.copy(makeCue(repeated(kUp, 32)));
  cue.invNorm(1 / std::sqrt(relatorA.rawSim(cue, cue)));
  return cue;
}

TEST(AdvancedRelatorTest, TellsWhatIsWrongWithATemplate) {
  const auto relator = makeRelator<vqc_AdvancedRelator>(256);
  const std::vector<uint32> good = exported(largeCue(relator));
  const auto reportOf = [&](std::vector<uint32> wordsA) {
    ebs_String report;
    const bool isFine = relator.isConsistent(wordsA.data(), &report);
    EXPECT_EQ(isFine, report.length() == 0);
    return report.str();
  };
  EXPECT_EQ(reportOf(good), "");
  ebs_String report;
  EXPECT_FALSE(relator.isConsistent(nullptr, &report));
  EXPECT_EQ(report, "Template pointer is NULL\n");

  std::vector<uint32> words = good;
  words[0] = 100;
  EXPECT_THAT(reportOf(words),
              HasSubstr("contains incorrect size value (100).\n"));
  words = good;
  // Word 8 is the inverse norm. Changing it breaks the checksum, which is then reported alone,
  // without the self comparison.
  words[8] = evc_toWord(0.5f * evc_toFloat(words[8]));
  EXPECT_EQ(reportOf(words), "Checksum test failed\n");
  // With the checksum renewed, the halved norm shows. It enters twice, so the similarity falls
  // from 1 to 0.5 * 0.5 = 0.25.
  vqc_checksumSetup(words.data(), static_cast<int32>(words.size()), 2);
  EXPECT_EQ(reportOf(words),
            "Self comparison similarity 0.250000 is too low\n");
}

TEST(AdvancedRelatorTest, FindsTheBeginningOfATemplate) {
  auto relator = makeRelator<vqc_AdvancedRelator>(256);
  relator.cueFormatId = 5;
  std::vector<uint32> shifted = exported(largeCue(relator));
  shifted.insert(shifted.begin(), 0x101);  // Taken for its length in bytes.
  // The false length of 257 bytes reaches into a 65th word, so the buffer needs that many for the
  // check to stay inside it.
  shifted.resize(0x101 / 4 + 1);
  ebs_String report;
  EXPECT_FALSE(relator.isConsistent(shifted.data(), &report));
  EXPECT_THAT(report.str(), EndsWith("discovered an offset of 4 bytes\n"));
}

TEST(AdvancedRelatorTest, Repairs) {
  const auto relator = makeRelator<vqc_AdvancedRelator>(256);
  const std::vector<uint32> good = exported(largeCue(relator));
  std::vector<uint32> words = good;
  EXPECT_EQ(relator.repair(words.data()), 0);
  words[20] ^= 1 << 7;
  EXPECT_EQ(relator.repair(words.data()), 1);
  EXPECT_EQ(words, good);
  // This gives 0 and not 1, as the flip hits a copy of the parity code and not the covered words.
  // vqc_hammingRepair() still writes both copies anew, so the template is good again.
  words[4] ^= 1 << 7;
  EXPECT_EQ(relator.repair(words.data()), 0);
  EXPECT_EQ(words, good);
  words[1] = 0;
  // Sizes are in bytes here: 43 is no multiple of 4, 40 is just ten words, 400004 is far more than
  // there is, and 172 is the 43 words of the template. The words stay the same, so the size is
  // judged before the cleared word 1.
  EXPECT_EQ(relator.repair(words.data(), 43), 4);
  EXPECT_EQ(relator.repair(words.data(), 40), 5);
  EXPECT_EQ(relator.repair(words.data(), 400004), 6);
  EXPECT_EQ(relator.repair(words.data(), 172), 7);
  EXPECT_THAT(errorOf([&] { relator.repair(nullptr, 44); }),
              EndsWith("templatePtrA == NULL"));
}

// Runs under the address sanitizer, too.
template <typename Relator>
void surviveBrokenTemplates(const Relator& relatorA, const evc_Cue& cueA,
                            int32 checkWordA) {
  const std::vector<uint32> good = exported(cueA);
  const auto goodSize = static_cast<int32>(good.size());
  const auto compare = [&](const std::vector<uint32>& wordsA) {
    const auto size = static_cast<int32>(wordsA.size());
    // Whether and what this raises does not matter, just that nothing is read out of bounds. The
    // broken template takes both places, as either argument may be the bad one.
    errorOf([&] { relatorA.sim(wordsA.data(), size, good.data(), goodSize); });
    errorOf([&] { relatorA.sim(good.data(), goodSize, wordsA.data(), size); });
  };
  for (size_t i = 0; i < good.size(); ++i) {
    compare({good.begin(), good.begin() + static_cast<std::ptrdiff_t>(i)});
    for (const uint32 value : {0u, 1u, 0x7fffffffu, 0x80000000u, ~0u}) {
      std::vector<uint32> words = good;
      words[i] = value;
      // Renewing the checksum lets the broken word get past that test to the code behind it. If
      // the check word itself is the broken one, renewing would undo the damage.
      if (static_cast<int32>(i) != checkWordA) {
        vqc_checksumSetup(words.data(), goodSize, checkWordA);
      }
      compare(words);
    }
  }
}

TEST(RelatorTest, SurvivesBrokenTemplates) {
  surviveBrokenTemplates(makeRelator<vqc_Relator>(8), makeCue(kUp),
                         vqc_CUE_CHECK);
  const auto relator = makeRelator<vqc_AdvancedRelator>(256);
  surviveBrokenTemplates(relator, largeCue(relator), vqc_ADV_CHECK);
}

}  // namespace

FACE_NAMESPACE_END
