/*
 * Checks that a bunch of jets answers as its best-fitting member does, and that bunches survive
 * being stored and refuse malformed text. makeBunch() supplies jets of different textures at one
 * place, so that a single member fits a given jet. Malformed input is mostly made by writing a
 * well-formed array and replacing a count in its text.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/BunchCue.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

// Jets of several textures at the same place.
egc_APhBunchCue makeBunch(int32 countA) {
  egc_APhBunchCue bunch;
  bunch.init(countA, makeGaborParam(6));
  egc_APhSpcCueImg image;
  for (int32 i = 0; i < countA; ++i) {
    image.init(makeTexture({}, i + 1), makeGaborParam(6));
    bunch.setCue(i, image.cue(20, 30));
  }
  return bunch;
}

TEST(BunchCueTest, AnswersForTheJetThatFitsBest) {
  const egc_APhBunchCue bunch = makeBunch(4);
  egc_APhSpcCueImg moved;
  // makeBunch() gives member i the texture i + 1, so texture 3 belongs to member 2, whose own
  // answers serve as the expected ones.
  moved.init(makeTexture({1, 0.5f}, 3), makeGaborParam(6));
  const egc_APhCue jet = moved.cue(20, 30);
  const egc_APhCue member = bunch.cue(2);
  ets_Float2DVec expected, vec;
  const float sim = member.disp(jet, expected);
  EXPECT_NEAR(expected.x, 1, 0.2);
  EXPECT_EQ(bunch.disp(jet, vec), sim);
  EXPECT_EQ(vec, expected);
  EXPECT_FLOAT_EQ(bunch.sim(jet), member.sim(jet));
  egc_AbsCue abs;
  abs.copy(jet);
  EXPECT_FLOAT_EQ(bunch.sim(abs), member.sim(jet));

  for (const float fraction : {0.0f, 0.5f, 2.0f}) {
    EXPECT_EQ(bunch.fastDisp(jet, fraction, vec), sim);
    EXPECT_EQ(vec, expected);
  }
  const float rangeSim = member.rangeDisp(jet, 8, 8, expected);
  EXPECT_EQ(bunch.rangeDisp(jet, 8, 8, vec), rangeSim);
  EXPECT_EQ(bunch.rangeFastDisp(jet, 0, 8, 8, vec), rangeSim);
  EXPECT_EQ(vec, expected);
}

TEST(BunchCueTest, OfNoJetsFindsNothing) {
  const egc_APhBunchCue bunch = makeBunch(0);
  const egc_APhBunchCue one = makeBunch(1);
  const egc_APhCue& jet = one.cue(0);
  // Not zero to begin with, so the check below shows that fastDisp() overwrites it.
  ets_Float2DVec vec(1, 1);
  EXPECT_EQ(bunch.sim(jet), 0);
  EXPECT_EQ(bunch.fastDisp(jet, 0.5f, vec), 0);
  EXPECT_EQ(vec, ets_Float2DVec());
  EXPECT_THAT(errorOf([&] { bunch.sim(bunch); }),
              HasSubstr("cannot compute similarity to cueA 'egc_APhBunchCue'"));
}

TEST(BunchCueTest, IsStoredForEachNode) {
  egc_APhBunchCueArr arr;
  arr.init(3, makeGaborParam());
  arr.setBunch(0, makeBunch(2));
  // Node 1 is left without a bunch and has to come back with no jets.
  arr.setBunch(2, makeBunch(1));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read =
        readFrom<egc_APhBunchCueArr>(written(arr, ioType), ioType);
    EXPECT_EQ(written(read), written(arr));
    EXPECT_EQ(read.cue(1).size(), 0);
    const auto bunch =
        readFrom<egc_APhBunchCue>(written(arr.cue(0), ioType), ioType);
    EXPECT_EQ(written(bunch), written(arr.cue(0)));
  }
  std::string more = written(arr);
  // Node 1 now claims one jet, for which the text holds no components.
  more.replace(more.find("( 2, 0, 1 )"), 11, "( 2, 1, 1 )");
  EXPECT_THAT(errorOf([&] { readFrom<egc_APhBunchCueArr>(more); }),
              HasSubstr("0 components do not fit wavelets for 16"));
}

TEST(BunchCueTest, RefusesFilesThatClaimTooMuch) {
  egc_GaborParam none, most;
  // 16 levels of 32 directions make 512 wavelets.
  most.init(16, 32, 1, 0.9, 1, 1);
  egc_APhBunchCueArr arr;
  arr.init(1, none);
  std::string countless = written(arr);
  // Jets of no wavelets take up no data, so the amount of data cannot disprove this count.
  countless.replace(countless.find("( 0 )"), 5, "( 2147483647 )");
  EXPECT_THAT(errorOf([&] { readFrom<egc_APhBunchCueArr>(countless); }),
              HasSubstr("2147483647 jets of 0 wavelets"));
  // 2049 times 512 is 1049088, one node beyond 2^20.
  arr.init(2049, most);
  EXPECT_THAT(errorOf([&] { readFrom<egc_APhBunchCueArr>(written(arr)); }),
              HasSubstr("2049 nodes with 512 wavelets are too many"));
}

}  // namespace

FACE_NAMESPACE_END
