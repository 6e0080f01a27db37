/*
 * Checks jets of wavelet responses, and arrays of them, against answers that are known beforehand.
 * makeJet gives the phases that a shift of the picture by offsetA brings, so disp has to find this
 * shift again when the other jet is makeJet({}). Stored objects are read back and written once
 * more, and both results have to agree. Failures are matched by parts of their messages, so new
 * wording breaks these tests.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/HomCueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// A jet of length 1, as if the picture had moved.
egc_APhCue makeJet(const ets_Float2DVec& offsetA) {
  egc_APhCue jet;
  jet.init(makeGaborParam());
  for (int32 i = 0; i < jet.size(); ++i) {
    const ets_Float2DVec& k = jet.gaborParam.k(i);
    // Each of the 16 components gets 0.25, and 16 * 0.25^2 = 1. The y part is subtracted because
    // offsets count y down the rows while k.y points up.
    jet.components[i] = ebs_AbsPhase(
        0.25f, ebs_Phase::fromRadians(k.x * offsetA.x - k.y * offsetA.y));
  }
  return jet;
}

TEST(JetTest, FindsHowFarAPictureMoved) {
  const struct {
    ets_Float2DVec offset;
    float sim;
  } kCases[] = {{{1.5f, -0.75f}, 1}, {{0, 0}, 1}, {{-2, 3}, 1}};
  for (const auto& c : kCases) {
    ets_Float2DVec vec;
    EXPECT_NEAR(makeJet(c.offset).disp(makeJet({}), vec), c.sim, 1e-4);
    EXPECT_NEAR(vec.x, c.offset.x, 1e-3);
    EXPECT_NEAR(vec.y, c.offset.y, 1e-3);
  }
  EXPECT_FLOAT_EQ(makeJet({1, 1}).sim(makeJet({})), 1);
}

TEST(JetTest, CanLookAtSomeComponentsOnly) {
  egc_APhCue jet = makeJet({1, -1});
  // Amplitudes of 9 would swamp a result over the whole jet, so the checks below hold only if
  // components 0 to 7 are left out.
  for (int32 i = 0; i < 8; ++i)
    jet.components[i] = ebs_AbsPhase(9, ebs_Phase());
  ets_Float2DVec vec;
  EXPECT_NEAR(jet.rangeDisp(makeJet({}), 8, 8, vec), 1, 1e-4);
  EXPECT_NEAR(vec.x, 1, 1e-3);
  EXPECT_NEAR(vec.y, -1, 1e-3);
  // Components 8 to 15 have a squared length of 8 * 0.0625 = 0.5, so a result of 1 means that the
  // range is normalized by itself.
  EXPECT_NEAR(jet.rangeSim(makeJet({}), 8, 8), 1, 1e-6);
  // One wavelet knows a shift only along its own wave. The answer is 0 then, and vec is set back
  // to zero.
  EXPECT_EQ(jet.rangeDisp(makeJet({}), 15, 1, vec), 0);
  EXPECT_EQ(vec, ets_Float2DVec());
  EXPECT_THAT(errorOf([&] { jet.rangeSim(makeJet({}), 9, 8); }),
              HasSubstr("no 8 components from 9 on, but 16"));
}

TEST(JetTest, SeesNothingAcrossWavesOfOneDirection) {
  egc_GaborParam param;
  param.size(2);
  param.set(0, {1, 0.3f}, 6, 2);
  // Half of the first k, so both waves run in one direction and no shift across it can be found.
  param.set(1, {0.5f, 0.15f}, 6, 2);
  egc_APhCue jet1, jet2;
  jet1.init(param);
  jet2.init(param);
  jet1.components.fill(ebs_AbsPhase(0.7f, ebs_Phase::fromRadians(0.1)));
  jet2.components.fill(ebs_AbsPhase(0.7f, ebs_Phase()));
  ets_Float2DVec vec;
  // Two amplitudes of 0.7 give 2 * 0.49 = 0.98. Phases that differ by 0.1 could lower it to 0.98 *
  // cos(0.1) = 0.975, which the tolerance allows.
  EXPECT_NEAR(jet1.disp(jet2, vec), 0.98, 0.01);
  EXPECT_EQ(vec, ets_Float2DVec());
}

TEST(JetTest, RaisesForOtherJets) {
  egc_APhCue small;
  small.init(egc_GaborParam(makeGaborParam(), 1));
  egc_AbsCue smallAbs;
  smallAbs.copy(small);
  const egc_APhHomCueArr arr;
  ets_Float2DVec vec;
  const egc_APhCue jet = makeJet({});
  EXPECT_THAT(errorOf([&] { jet.sim(small); }), HasSubstr("differ in size"));
  EXPECT_THAT(errorOf([&] { jet.disp(small, vec); }),
              HasSubstr("differ in size"));
  // Here *this is smallAbs: the jet with phases hands the comparison over to the one without.
  EXPECT_THAT(errorOf([&] { jet.sim(smallAbs); }),
              HasSubstr("*this (8) and cueA (16) differ in size"));
  EXPECT_THAT(errorOf([&] { jet.sim(arr); }),
              HasSubstr("cannot compare egc_APhCue to egc_APhHomCueArr"));
  EXPECT_THAT(errorOf([&] { jet.disp(arr, vec); }),
              HasSubstr("cannot convert"));
}

TEST(JetTest, IsStoredWithItsWavelets) {
  const egc_APhCue jet = makeJet({1, 2});
  egc_AbsCue abs;
  abs.copy(jet);
  EXPECT_FLOAT_EQ(abs.components[abs.size() - 1], 0.25f);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<egc_APhCue>(written(jet, ioType), ioType);
    EXPECT_EQ(written(read), written(jet));
    const auto readAbs = readFrom<egc_AbsCue>(written(abs, ioType), ioType);
    EXPECT_EQ(written(readAbs), written(abs));
  }
  std::string cut = written(abs);
  cut.replace(cut.find("size = 16"), 9, "size = 15");
  const auto shorter = readFrom<egc_AbsCue>(cut);
  EXPECT_EQ(shorter.size(), 15);
  // A shorter jet can be compared to a longer one, but not the other way round.
  EXPECT_EQ(shorter.sim(abs), shorter.sim(shorter));
  EXPECT_THAT(errorOf([&] { abs.sim(shorter); }),
              HasSubstr("*this (16) and cueA (15) differ in size"));
}

TEST(HomCueArrTest, HandsOutOneJetAfterTheOther) {
  egc_APhHomCueArr arr;
  arr.init(2, makeGaborParam());
  arr.setCue(0, makeJet({}));
  arr.setCue(1, makeJet({1, 0}));
  // A reference to the one jet that the array fills anew on each call, so cue(1) below changes
  // what it shows.
  const egc_APhCue& jet = arr.cue(0);
  EXPECT_EQ(jet.components[0].phase.steps, 0);
  EXPECT_EQ(&arr.cue(1), &jet);
  EXPECT_EQ(jet.components[0].phase.steps, 16384);

  egc_AbsHomCueArr abs;
  abs.copy(arr);
  EXPECT_EQ(abs.size(), 2);
  EXPECT_FLOAT_EQ(abs.cue(1).components[3], 0.25f);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<egc_APhHomCueArr>(written(arr, ioType), ioType);
    EXPECT_EQ(written(read), written(arr));
  }
  egc_APhHomCueArr oneLevel;
  oneLevel.init(1, egc_GaborParam(makeGaborParam(), 1));
  oneLevel.setCue(0, makeJet({1, 0}));  // Only what there is room for.
  EXPECT_EQ(oneLevel.jet(0)[7].abs, arr.jet(1)[7].abs);
  std::string more = written(arr);
  // Three cues of 16 wavelets need 48 components, but the text still holds 2 * 16 = 32.
  more.replace(more.find("cues = 2"), 8, "cues = 3");
  EXPECT_THAT(errorOf([&] { readFrom<egc_APhHomCueArr>(more); }),
              HasSubstr("32 components do not fit wavelets for 48"));
}

}  // namespace

FACE_NAMESPACE_END
