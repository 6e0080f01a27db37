/*
 * Tests twin cues from their making to their comparison. Small cues with two features give
 * similarities that are easy to foresee: near 1 for equal parts, 0.5 for parts at right angles and
 * near 0 for opposite ones. A band with its doubts between 0.4 and 0.6 then shows when the second
 * part counts. Templates and cue objects have to give the same results.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinConverter.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/TwinRelator.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Compact cues of two features. Their similarity is the logistic function of 20
// times the product.
evc_CompactCue makePart(float xA, float yA) {
  evc_CompactCue cue;
  cue.create(makeFloatCue({xA, yA}), 16);
  return cue;
}

vfh_TwinCue makeTwins(const evc_Cue& cue1A, const evc_Cue& cue2A) {
  vfh_TwinCue cue;
  cue.cue1Ref.set(cue1A);
  cue.cue2Ref.set(cue2A);
  return cue;
}

// First similarities from 0 to 0.4 become 0 to 0.3, those from 0.4 to 0.6 become 0.3 to 0.7, and
// those from 0.6 to 1 become 0.7 to 1. So 0.2 gives 0.2 / 0.4 * 0.3 = 0.15, and 0.8 gives 0.7 +
// 0.2 / 0.4 * 0.3 = 0.85.
constexpr char kBand[] =
    "ls 1 bound = 0 us 1 bound = 1 ls 2 bound = 0 us 2 bound = 1 ls 1 thr = "
    "0.4 us 1 thr = 0.6 min sim = 0 lth sim = 0.3 uth sim = 0.7 max sim = 1 "
    "wgt 1 = 0.5 wgt 2 = 0.5 ";

// The settings of a band are part of the text of its relator, so a whole relator is read, and only
// its band is kept.
vfh_TwinBand makeBand() {
  return readFrom<vfh_TwinRelator>(
             std::string(
                 "vfh_TwinRelator 1.00 rel 1 ref = NULL rel 2 ref = NULL ") +
             kBand)
      .band;
}

struct BandCase {
  const char* name;
  float sim1;
  std::optional<float> sim2;
  float result;
};

class TwinBandTest : public testing::TestWithParam<BandCase> {};

TEST_P(TwinBandTest, AsksTheSecondOneInDoubt) {
  const BandCase& c = GetParam();
  EXPECT_FLOAT_EQ(makeBand().map(c.sim1, [&] { return c.sim2; }), c.result);
}

INSTANTIATE_TEST_SUITE_P(
    Sims, TwinBandTest,
    testing::Values(BandCase{"Low", 0.2f, 1, 0.15f},
                    BandCase{"BelowAll", -1, 1, 0},
                    BandCase{"High", 0.8f, 0, 0.85f},
                    BandCase{"AboveAll", 2, 0, 1},
                    BandCase{"AloneInDoubt", 0.5f, {}, 0.5f},
                    BandCase{"Fused", 0.5f, 0.9f, 0.3f + 0.4f * 5 / 6},
                    BandCase{"FusedBelowAll", 0.5f, -9, 0.3f}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(TwinBandTest, IsInTheMiddleWithoutSettings) {
  for (const float sim : {-1, 0, 1}) {
    // The second similarity of 1 must not show in the result either.
    EXPECT_EQ(vfh_TwinBand().map(sim, [] { return 1.0f; }), 0);
  }
}

TEST(TwinCueTest, HoldsTwoTemplates) {
  // Five words make 20 bytes: size, class number, a 0 for each missing part, and the check word.
  EXPECT_THAT(exported(vfh_TwinCue()),
              ElementsAre(20, 0x415014, 0, 0, ~(20u + 0x415014u)));
  const vfh_TwinCue twins = makeTwins(makePart(1, 0), makePart(0, 1));
  const std::vector<uint32> words = exported(twins);
  EXPECT_EQ(evc_wordSum(words.data(), twins.exportSize()), 0xFFFFFFFF);
  const std::vector<uint32> first = exported(makePart(1, 0));
  // The first part follows the two header words unchanged, with its own header and check word.
  EXPECT_TRUE(std::equal(first.begin(), first.end(), words.begin() + 2));
  std::vector<uint32> small(words.size());
  EXPECT_THAT(
      errorOf([&] { twins.exportArr(small.data(), twins.exportSize() - 1); }),
      HasSubstr("arrSizeA < exportArrSize()"));
  // Still all zeros, so the size was checked before anything was written.
  EXPECT_EQ(small, std::vector<uint32>(words.size()));
}

TEST(TwinCueTest, IsAsSimilarAsBothOnAverage) {
  const evc_CompactCue part = makePart(1, 0);
  const evc_CompactCue other = makePart(0, 1);
  vfh_TwinCue twins = makeTwins(part, part);
  // The first parts are equal and the second ones at right angles, so the mean is about (1 + 0.5)
  // / 2 = 0.75.
  EXPECT_FLOAT_EQ(twins.sim(makeTwins(part, other)),
                  (part.sim(part) + part.sim(other)) / 2);
  vfh_TwinCue single = twins;
  single.cue2Ref.ptr.release();
  // Without a second part on the left, the one on the right is ignored. The other way round it is
  // an error, as the next check shows.
  EXPECT_EQ(single.sim(twins), part.sim(part));
  EXPECT_THAT(errorOf([&] { twins.sim(single); }), HasSubstr("cue2"));
  EXPECT_THAT(errorOf([&] { vfh_TwinCue().sim(twins); }), HasSubstr("cue1"));
  EXPECT_THAT(errorOf([&] { twins.sim(part); }),
              HasSubstr("cueA (evc_CompactCue) must be vfh_TwinCue"));
}

TEST(TwinRelatorTest, ScoresTemplatesLikeCues) {
  // The first similarities are near 0, 0.5, 0.5 and 1, so only the two in the middle are in doubt.
  // There, a second similarity of 1 gives a sum of 0.75 and a result of about 0.67, while one of
  // 0.5 gives 0.5.
  vfh_TwinRelator relator;
  relator.relator1.set(evc_Relator());
  relator.relator2.set(evc_Relator());
  relator.band = makeBand();
  const vfh_TwinCue twins = makeTwins(makePart(1, 0), makePart(1, 0));
  const std::vector<uint32> words = exported(twins);
  // Different, alike in the second part only, and the same.
  for (const vfh_TwinCue& other :
       {makeTwins(makePart(-1, 1), makePart(1, 0)),
        makeTwins(makePart(0, 1), makePart(0, 1)),
        makeTwins(makePart(0, 1), makePart(1, 0)), twins}) {
    const std::vector<uint32> otherWords = exported(other);
    EXPECT_NEAR(relator.sim(words.data(), twins.exportSize(), otherWords.data(),
                            other.exportSize()),
                relator.sim(twins, other), 1e-5);
  }
  // In doubt, the second part counts.
  EXPECT_GT(relator.sim(twins, makeTwins(makePart(0, 1), makePart(1, 0))),
            relator.sim(twins, makeTwins(makePart(0, 1), makePart(0, 1))));
}

TEST(TwinRelatorTest, RefusesSpoiledTemplates) {
  vfh_TwinRelator relator;
  relator.band = makeBand();
  // The first parts are at right angles to those of the other template, which gives 0.5. This is
  // in doubt, so the second part is read as well, and spoiled words there can be noticed.
  const vfh_TwinCue twins = makeTwins(makePart(0, 1), makePart(1, 0));
  const std::vector<uint32> words = exported(twins);
  const std::vector<uint32> other =
      exported(makeTwins(makePart(1, 0), makePart(1, 0)));
  // Only the first template varies; the other one stays intact.
  const auto compare = [&](const uint32* arrA, int32 sizeA) {
    relator.sim(arrA, sizeA, other.data(), static_cast<int32>(other.size()));
  };
  const auto error = [&] {
    return errorOf([&] { compare(words.data(), twins.exportSize()); });
  };
  // Even an intact template is refused until both relators are there, and the first one is asked
  // for first.
  EXPECT_THAT(error(), HasSubstr("no relator 1 assigned"));
  relator.relator1.set(evc_Relator());
  EXPECT_THAT(error(), HasSubstr("no relator 2 assigned"));
  relator.relator2.set(evc_Relator());
  EXPECT_EQ(error(), "");
  EXPECT_GT(raisedForSpoiled(words, compare), 0);

  const std::vector<uint32> part = exported(makePart(1, 0));
  // The class is checked before the contents, so a single part fails by its number alone.
  EXPECT_THAT(errorOf([&] { compare(part.data(), 9); }),
              HasSubstr("cues have incorrect class id"));
  const std::vector<uint32> empty = exported(vfh_TwinCue());
  // An empty twin cue has the right class and enough words, but a 0 where its first part should
  // begin.
  EXPECT_THAT(errorOf([&] { compare(empty.data(), 5); }),
              HasSubstr("cue1 of either twin cue is empty"));
}

TEST(TwinRelatorTest, ComparesOnePart) {
  const evc_CompactCue part = makePart(1, 0);
  const vfh_TwinCue twins = makeTwins(part, part);
  vfh_TwinCue other = makeTwins(part, makePart(0, 1));
  // Relators without settings fall back on the similarity of the cues themselves.
  EXPECT_EQ(vfh_TwinCue1Relator().sim(twins, other), part.sim(part));
  EXPECT_EQ(vfh_TwinCue2Relator().sim(twins, other), part.sim(makePart(0, 1)));
  vfh_TwinCue2Relator raw;
  raw.relator.set(readFrom<evc_CompactCueRelator>(
      "evc_CompactCueRelator 1.00 sim map = evc_SM_RAW_SIM\n"));
  EXPECT_NEAR(raw.sim(twins, other), 0.5f, 1e-4);
  // From here on only one side lacks its second cue, which is enough for -1. A missing first cue
  // raises instead.
  other.cue2Ref.ptr.release();
  EXPECT_EQ(vfh_TwinCue2Relator().sim(twins, other), -1);
  other.cue1Ref.ptr.release();
  EXPECT_THAT(errorOf([&] { vfh_TwinCue1Relator().sim(twins, other); }),
              HasSubstr("cue1 of either vfh_TwinCue is empty"));
  EXPECT_THAT(errorOf([&] { vfh_TwinCue1Relator().sim(twins, part); }),
              HasSubstr("cue2A (evc_CompactCue) must be vfh_TwinCue"));
}

TEST(TwinArrRelatorTest, ComparesACueWithManyInTwoWays) {
  ebs_ObjectArr cues;
  // Together with the cue (1, 0), the products are -9, 0 and 9, hence similarities near 0, at 0.5
  // and near 1.
  for (const float x : {-9, 0, 9}) cues.append().set(makeFloatCue({x, 1}));
  const evc_FloatCue cue = makeFloatCue({1, 0});
  vfh_TwinArrRelator relator;
  relator.band = makeBand();
  ebs_FloatArr sims;
  const auto error = [&] {
    return errorOf([&] { relator.sim(cue, cues, sims); });
  };
  // The relators are checked in the order of their use, so relator2 is not complained about before
  // relator1 is there.
  EXPECT_THAT(error(), HasSubstr("rel1RefE must either be evc_Relator or "
                                 "evc_ArrRelator"));
  relator.relator1.set(evc_ArrRelator());
  EXPECT_THAT(error(), HasSubstr("rel2RefE must be evc_Relator"));
  relator.relator2.set(evc_Relator());
  EXPECT_EQ(error(), "");
  EXPECT_LT(sims[0], 0.01f);
  EXPECT_NEAR(sims[1], 0.5f, 1e-4);
  EXPECT_GT(sims[2], 0.99f);
  const ebs_FloatArr before = sims;
  // A plain relator, asked cue by cue, has to give the same as the array relator.
  relator.relator1.set(evc_Relator());
  EXPECT_EQ(error(), "");
  EXPECT_EQ(sims, before);

  // One that never says anything, since the cues have only one part.
  relator.relator2.set(vfh_TwinCue2Relator());
  // Gives all three entries a new twin cue, and the loop fills in just the first part.
  cues.createAll(vfh_TwinCue::staticClassId());
  for (ebs_ObjectRef& twins : cues) {
    twins.object<vfh_TwinCue>().cue1Ref.set(cue);
  }
  relator.relator1.set(vfh_TwinCue1Relator());
  // Doubts now reach from 0.4 to 0.8, a range as wide as that of the results from 0.3 to 0.7. The
  // slope is thus 1, and a first similarity in doubt that stands alone is lowered by 0.1.
  relator.band.upperThreshold = 0.8f;
  relator.sim(cues[0].object<vfh_TwinCue>(), cues, sims);
  const float sim1 = cue.sim(cue);
  EXPECT_FLOAT_EQ(sims[0], 0.3f + (sim1 - 0.4f));

  // The three cues are alike and so are their similarities, which this normer turns into 0.5. As
  // normer2 it works on what the band returns.
  relator.normer2.set(vfs_AvgSimNormer());
  relator.sim(cues[0].object<vfh_TwinCue>(), cues, sims);
  EXPECT_FLOAT_EQ(sims[0], 0.5f);
}

// Makes its cue by taking one from elsewhere on the carrier.
epi_CopyCnv makeConverter(epi_DCRID fromA) {
  epi_CopyCnv converter;
  converter.actions = {{epi_CopyCnv::Action::COPY, fromA, epi_MAIN_VISUAL_CUE}};
  return converter;
}

TEST(TwinConverterTest, PacksWhatTwoConvertersMake) {
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  // vfh_TwinConverter raises without an image number, and the number ends up as the id of the
  // stored cue.
  carrier.imageID(7);
  carrier.set(epi_USER1).set(makePart(1, 0));
  // The second cue comes wrapped, but the twin cue is expected to have it without the wrapper.
  evc_IdCue wrapped;
  wrapped.cueRef.set(makePart(0, 1));
  carrier.set(epi_USER2).set(wrapped);
  vfh_TwinConverter converter;
  // Both converters write to the same place on the carrier, so the first cue has to be picked up
  // before the second converter runs.
  converter.converter1.set(makeConverter(epi_USER1));
  converter.converter2.set(makeConverter(epi_USER2));
  const epi_CommonDCR result = converter.process(carrier);
  const auto& cue = result.object<evc_IdCue>(epi_MAIN_VISUAL_CUE);
  EXPECT_EQ(cue.id, 7);
  EXPECT_EQ(written(cue.cue()),
            written(makeTwins(makePart(1, 0), makePart(0, 1))));
}

TEST(TwinConverterTest, MakesNothingWithoutAFirstCue) {
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  carrier.imageID(7);
  vfh_TwinConverter converter;
  // Without any actions, this converter leaves no cue behind. converter2 stays empty on purpose.
  converter.converter1.set(epi_CopyCnv());
  // The second one is not asked.
  EXPECT_FALSE(converter.process(carrier).contains(epi_MAIN_VISUAL_CUE));
}

}  // namespace

FACE_NAMESPACE_END
