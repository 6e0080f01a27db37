/*
 * Tests jets stored in whole numbers, compact and reduced, together with the relator that compares
 * them, mostly against what the floating-point classes give. Jets taken from a drawn texture are
 * converted by copy() and then compared as objects, as exported arrays of words, or after being
 * written and read back. The later tests lengthen, cut or change the exported words and check
 * whether an error is raised.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArr.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArrRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/DispRelator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

egc_APhHomCueArr makeJets(const ets_Float2DVec& offsetA) {
  egc_APhSpcCueImg image;
  image.init(makeTexture(offsetA), makeGaborParam());
  ege_Cluster2D points;
  // Six nodes, three by two, so the counts in the exported templates are larger than 1.
  points.grid(10, 10, 3, 2, 15);
  egc_APhHomCueArr jets;
  image.extractCues(points, jets);
  return jets;
}

template <typename Arr>
Arr make(const ebs_Object& jetsA) {
  Arr arr;
  // copy() converts between the kinds of jets, so compact and reduced arrays can be made from the
  // same floating-point ones.
  arr.copy(jetsA);
  return arr;
}

std::vector<uint32> exported(const evc_Cue& cueA) {
  std::vector<uint32> words(static_cast<size_t>(cueA.exportSize()));
  // The buffer is as large as exportSize() says, and exportArr() has to report the same number. A
  // difference fails the test but does not stop it.
  EXPECT_EQ(cueA.exportArr(words.data(), cueA.exportSize()), cueA.exportSize());
  return words;
}

float simOf(const egc_APhCompactCueArrRelator& relatorA,
            const std::vector<uint32>& words1A,
            const std::vector<uint32>& words2A) {
  return relatorA.sim(words1A.data(), static_cast<int32>(words1A.size()),
                      words2A.data(), static_cast<int32>(words2A.size()));
}

TEST(CompactCueArrRelatorTest, AgreesWithFloatingPoint) {
  // The second picture is slightly displaced, so its phases differ and the displacement has to be
  // found in whole numbers, too.
  const egc_APhHomCueArr jets1 = makeJets({}), jets2 = makeJets({1, 0.5f});
  const auto compact1 = make<egc_APhCompactCueArr>(jets1);
  const auto compact2 = make<egc_APhCompactCueArr>(jets2);
  const auto reduced2 = make<egc_APhReducedCueArr>(jets2);
  egc_APhCompactCueArrRelator relator;
  // Even a face compared with itself is only near 1, because its values are rounded to whole
  // numbers.
  EXPECT_NEAR(relator.sim(compact1, compact1), 1, 3e-3);
  const auto stored = readFrom<egc_APhCompactCueArr>(written(compact1));
  EXPECT_NEAR(relator.sim(stored, compact1), 1, 3e-3);
  const float expected = egc_DispCueArrThrRelator().sim(jets1, jets2);
  EXPECT_NEAR(relator.sim(compact1, compact2), expected, 0.01);
  EXPECT_NEAR(relator.sim(compact1, reduced2), expected, 0.01);
  EXPECT_NEAR(simOf(relator, exported(compact1), exported(reduced2)), expected,
              0.01);
  // Without displacements, the reference is the similarity that the floating-point jets compute
  // themselves.
  relator.useDispSim = false;
  EXPECT_NEAR(relator.sim(compact1, compact2), jets1.sim(jets2), 2e-3);
  // No node reaches 2, so each counts as 0 and the mean is exactly 0.
  relator.threshold = 2;
  EXPECT_EQ(relator.sim(compact1, compact2), 0);
}

TEST(CompactCueArrRelatorTest, ComparesOnlyWhatMatches) {
  egc_APhCompactCueArr jets, others;
  const egc_APhCompactCueArrRelator relator;
  jets.init(1, makeGaborParam());
  others.init(2, makeGaborParam());
  EXPECT_THAT(errorOf([&] { relator.sim(jets, others); }),
              HasSubstr("cues don't match"));
  // With no nodes there is nothing to take a mean of, and the result has to be 0, not an error or
  // a NaN.
  others.init(0, makeGaborParam());
  EXPECT_EQ(relator.sim(others, others), 0);
  // Of an array, the best one counts.
  const auto face = make<egc_APhCompactCueArr>(makeJets({}));
  evc_CueArr arr;
  // The displaced face comes first and the same one second, so a relator that looked at the first
  // entry alone would miss the best.
  arr.cues.append().set(make<egc_APhCompactCueArr>(makeJets({20, 9})));
  arr.cues.append().set(face);
  EXPECT_NEAR(relator.sim(arr, face), 1, 3e-3);
  EXPECT_NEAR(simOf(relator, exported(face), exported(arr)), 1, 3e-3);
  EXPECT_THAT(errorOf([&] { relator.sim(face, egc_APhCue()); }),
              HasSubstr("cue2A 'egc_APhCue' is incompatible with relator\n"));
}

// The wave vectors have to follow, though the shape stays the same.
TEST(CompactCueArrRelatorTest, PreparesForOtherWavelets) {
  // One relator serves both rounds. In the second it still holds what it prepared for the first
  // maximum, and has to notice the change.
  const egc_APhCompactCueArrRelator used;
  for (const double maximum : {M_PI / 2, 1.0}) {
    egc_GaborParam param;
    param.init(2, 8, maximum, 0.5, 2 * M_PI, 2);
    egc_APhSpcCueImg image;
    egc_APhCompactCueArr cues[2];
    for (int32 i = 0; i < 2; ++i) {
      image.init(makeTexture({i * 2.0f, 0}), param);
      cues[i].init(1, param);
      cues[i].setCue(0, image.cue(20, 20));
    }
    // A new relator has prepared nothing before. Both compute in whole numbers from the same jets,
    // so the results can be compared exactly.
    EXPECT_EQ(used.sim(cues[0], cues[1]),
              egc_APhCompactCueArrRelator().sim(cues[0], cues[1]));
  }
}

template <typename Arr>
void expectSpareWords() {
  const auto arr = make<Arr>(makeJets({}));
  std::vector<uint32> words = exported(arr);
  words.push_back(0);
  // The first word holds the length, so it has to grow with the added word.
  ++words[0];
  Arr imported;
  // The spare word counts as read, but it is not kept: exporting again gives the template without
  // it.
  EXPECT_EQ(imported.importArr(words.data(), static_cast<int32>(words.size())),
            static_cast<int32>(words.size()));
  EXPECT_EQ(exported(imported), exported(arr));
}

TEST(CompactCueArrTest, MayHaveSpareWordsAtItsEnd) {
  expectSpareWords<egc_APhCompactCueArr>();
  expectSpareWords<egc_APhReducedCueArr>();
}

TEST(CompactCueArrTest, LosesLittleInFewerBits) {
  const auto compact = make<egc_APhCompactCueArr>(makeJets({}));
  // The errors allowed are half a step. Of 14 bits for a magnitude, 5 leave steps of 1 << 9 = 512,
  // so 256; 9 bits leave steps of 32, so 16. Of 16 bits for a phase, 6 leave steps of 1024, so
  // 512.
  const struct {
    int16 abs, phs;
    int32 absError, phsError;
  } kCases[] = {{14, 16, 0, 0}, {5, 6, 256, 512}, {9, 16, 16, 0}};
  for (const auto& c : kCases) {
    egc_APhReducedCueArr reduced;
    reduced.absBits = c.abs;
    reduced.phsBits = c.phs;
    reduced.copy(compact);
    ebs_ShortArr data;
    reduced.extractCues(data);
    // Stops the test here if the sizes differ, as the loop below reads both arrays by the same
    // index.
    ASSERT_EQ(data.size(), compact.data().size());
    for (int32 i = 0; i < data.size(); i += 2) {
      EXPECT_NEAR(data[i], compact.data()[i], c.absError);
      // Phases go round. The cast to 16 bits makes 32767 and -32768 differ by 1 instead of 65535.
      EXPECT_LE(
          std::abs(static_cast<int16>(data[i + 1] - compact.data()[i + 1])),
          c.phsError);
    }
    // Both kinds of templates and files hold the same.
    egc_APhCompactCueArr imported;
    const std::vector<uint32> words = exported(reduced);
    // A compact array also takes the template of a reduced one.
    imported.importArr(words.data(), reduced.exportSize());
    EXPECT_TRUE(imported.data() == data);
    const auto read = readFrom<egc_APhReducedCueArr>(
        written(reduced, esm_IO_BINARY), esm_IO_BINARY);
    EXPECT_EQ(written(read), written(reduced));
  }
  egc_APhReducedCueArr none;
  none.absBits = 15;
  // The number of bits is a plain field, so a bad one shows up only when copy() uses it.
  EXPECT_THAT(errorOf([&] { none.copy(compact); }),
              HasSubstr("absBitsE = '15' is out of allowed range [1,14]"));
  const auto read = readFrom<egc_APhCompactCueArr>(written(compact));
  EXPECT_EQ(written(read), written(compact));
}

TEST(CompactCueArrTest, HoldsAMagnitudeOfOne) {
  egc_APhCue jet;
  jet.init(makeGaborParam());
  jet.components[3].abs = 7;
  egc_APhCompactCueArr compact;
  compact.init(1, makeGaborParam());
  compact.setCue(0, jet);
  // Magnitudes and phases alternate, so component 3 has its magnitude at 2 * 3 = 6. It is the only
  // one set, so scaling the jet to length one makes it 1, which is stored as 1 << 14 = 16384.
  EXPECT_EQ(compact.data()[6], 16384);
  egc_APhReducedCueArr reduced;
  reduced.absBits = 4;
  reduced.copy(compact);
  ebs_ShortArr data;
  reduced.extractCues(data);
  // Four bits leave steps of 1 << 10. 16384 would be step 16, which needs a fifth bit, so the
  // highest step, 15, is taken.
  EXPECT_EQ(data[6], 15 << 10);
  EXPECT_THAT(errorOf([&] { compact.setCue(1, jet); }),
              HasSubstr("indexA (1) is out of range [ 0, 0 ]"));
  EXPECT_THAT(errorOf([&] { compact.setCue(0, egc_APhCue()); }),
              HasSubstr("has incorrect gabor parameter"));
}

// They would take minutes.
TEST(CompactCueArrTest, DoesNotCountJetsOfNothing) {
  egc_GaborParam none = makeGaborParam();
  none.free();
  egc_APhCompactCueArr jets;
  jets.init(1, none);
  std::vector<uint32> words = exported(jets);
  ASSERT_EQ(words.size(), 12u);
  // The number of jets becomes 2^31 - 1. Jets without wavelets take no room, so 12 words are still
  // enough and the length cannot rule the number out.
  words[4] = 0x7fffffff;
  jets.importArr(words.data(), 12);
  evc_CueArr arr;
  for (int32 i = 0; i < 100; ++i) arr.cues.append().set(jets);
  EXPECT_EQ(simOf(egc_APhCompactCueArrRelator(), exported(arr), words), 0);
}

TEST(CompactCueArrTest, RefusesSpoiledTemplates) {
  const auto compact = make<egc_APhCompactCueArr>(makeJets({}));
  const auto reduced = make<egc_APhReducedCueArr>(compact);
  const egc_APhCompactCueArrRelator relator;
  for (const std::vector<uint32>& good :
       {exported(compact), exported(reduced)}) {
    for (size_t i = 0; i < good.size(); ++i) {
      std::vector<uint32> cut(good.begin(),
                              good.begin() + static_cast<int32>(i));
      // Each shorter length has to raise an error, down to no words at all.
      EXPECT_NE(errorOf([&] { simOf(relator, cut, good); }), "");
      for (const uint32 word : {0u, 1u, 0xffffffffu, 0x7fffffffu}) {
        std::vector<uint32> words = good;
        words[i] = word;
        const std::string error = errorOf([&] { simOf(relator, words, good); });
        // Words 0, 1 and 4 determine how the rest is read, so none of the four values may pass
        // there. Elsewhere a changed word can still be a valid value, and it is enough that the
        // call comes back, with or without an error.
        const bool saysWhatFollows = i <= 1 || i == 4;
        EXPECT_TRUE(!saysWhatFollows || !error.empty()) << i << " " << word;
      }
    }
  }
}

// The product of these numbers is 2^62, which is 0 in 32 bits and would agree with the empty data.
// So the check must not rely on a product that wraps round.
TEST(CompactCueArrTest, RefusesNegativeNumbers) {
  egc_APhCompactCueArr jets;
  EXPECT_THAT(
      errorOf([&] {
        readFrom(
            "egc_APhCompactCueArr egc_APhCompactCueArr version = 1.00\n"
            "block size = -2147483648 cues = -2147483648 levels = -2147483648 "
            "directions = 1 maximum = 0 factor = 0 sigma = 0 precision = 0 "
            "data = ebs_ShortArr size = 0 ( )",
            jets);
      }),
      HasSubstr("do not fit"));
}

}  // namespace

FACE_NAMESPACE_END
