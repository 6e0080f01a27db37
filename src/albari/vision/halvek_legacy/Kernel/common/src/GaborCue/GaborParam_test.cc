/*
 * Checks the wavelets that egc_GaborParam computes, how it skips levels, and what counts as equal.
 * Two more tests write free and compact sets and read them back, as text and as binary, because
 * the two formats tell different things about order and levels. Damaged texts show that bad sizes
 * raise errors.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/GaborParam.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(GaborParamTest, HasALadderOfFrequenciesInAFanOfDirections) {
  egc_GaborParam param;
  param.init(3, 4, 1.5, 0.5, 2, 1);
  ASSERT_EQ(param.size(), 12);
  EXPECT_EQ(param.k(0), ets_Float2DVec(1.5f, 0));
  // Direction 2 of 4 is at 2 * pi / 4, a right angle, whose cosine is not quite 0 in floating
  // point.
  EXPECT_NEAR(param.k(2).x, 0, 1e-6);
  EXPECT_FLOAT_EQ(param.k(2).y, 1.5f);
  EXPECT_EQ(param.k(4), ets_Float2DVec(0.75f, 0));

  const struct {
    int32 skipped, begin, end;
  } kCases[] = {{0, 0, 12}, {1, 4, 8}, {2, 8, 4}, {3, 12, 0}};
  for (const auto& c : kCases) {
    EXPECT_EQ(param.highLevelBeginIndex(c.skipped), c.begin) << c.skipped;
    EXPECT_EQ(param.lowLevelEndIndex(c.skipped), c.end) << c.skipped;
  }
  // With a factor of 2 the frequencies rise: 1.5, 3, 6. A default set isn't sorted either, and
  // both raise even when nothing is to be skipped.
  param.init(3, 4, 1.5, 2, 2, 1);
  for (const egc_GaborParam& unsorted : {param, egc_GaborParam()}) {
    EXPECT_THAT(errorOf([&] { unsorted.highLevelBeginIndex(0); }),
                HasSubstr("parameters are not sorted"));
  }
}

TEST(GaborParamTest, EqualsOthersUpToSmallDifferences) {
  egc_GaborParam param, close, free;
  param.init(2, 8, 1.5, 0.5, 3, 1);
  // The widths differ by one part in 30000, which is within the tolerance, so only the precision
  // tells the sets apart.
  close.init(2, 8, 1.5, 0.5, 3.0001, 2);
  EXPECT_FALSE(param == close);
  EXPECT_TRUE(param.equalExceptPrecision(close));
  // Now it is one part in 3000, which is too much.
  close.init(2, 8, 1.5, 0.5, 3.001, 1);
  EXPECT_FALSE(param.equalExceptPrecision(close));
  free.size(param.size());
  for (int32 i = 0; i < free.size(); ++i) free.set(i, param.k(i), 3, 1);
  // The same wavelets, but one set is compact and the other is not.
  EXPECT_FALSE(param == free);
}

TEST(GaborParamTest, StoresAFreeSetByItsWavelets) {
  egc_GaborParam param;
  param.size(2);
  param.set(0, {1, 0.5f}, 2, 1);
  param.set(1, {0.5f, 0}, 3, 1.5f);
  const std::string text =
      "egc_GaborParam "
      "egc_GaborParam version = 1.00\n"
      "k arr =         ets_Float2DVecArr size = 2 ( ( 1, 0.5 ), ( 0.5, 0 ) )\n"
      "sigma arr =     ebs_FloatArr size = 2 ( 2, 3 )\n"
      "precision arr = ebs_FloatArr size = 2 ( 1, 1.5 )\n";
  EXPECT_EQ(written(param), text);
  const auto read = readFrom<egc_GaborParam>(text);
  EXPECT_FALSE(param.isSorted());
  // The lengths are about 1.118 and 0.5, so they fall.
  EXPECT_TRUE(read.isSorted());  // Found out, not stored.
  EXPECT_FALSE(read.isCompact());
  // Binary files tell it.
  const auto isStillSorted = [](const egc_GaborParam& paramA) {
    return readFrom<egc_GaborParam>(written(paramA, esm_IO_BINARY),
                                    esm_IO_BINARY)
        .isSorted();
  };
  EXPECT_FALSE(isStillSorted(param));
  EXPECT_TRUE(isStillSorted(read));
  // The wavelets are the same, but only one of the two knows that it is sorted.
  EXPECT_FALSE(read == param);
  EXPECT_FLOAT_EQ(read.kLength(1), 0.5f);
  EXPECT_TRUE(readFrom<egc_GaborParam>(written(param, esm_IO_BINARY),
                                       esm_IO_BINARY) == param);
  EXPECT_THAT(errorOf([&] {
                std::string bad = text;
                // Takes one width away, so that the arrays no longer have the same length.
                bad.replace(bad.find("size = 2 ( 2, 3 )"), 17,
                            "size = 1 ( 2 )");
                readFrom<egc_GaborParam>(bad);
              }),
              HasSubstr("2 wave vectors with 1 widths"));
}

TEST(GaborParamTest, StoresACompactSetByItsNumbers) {
  const egc_GaborParam param(makeGaborParam(), 3);
  EXPECT_THAT(written(param), HasSubstr("levels =     3\ndirections = 8\n"));
  EXPECT_TRUE(readFrom<egc_GaborParam>(written(param)) == param);
  const auto binary =
      readFrom<egc_GaborParam>(written(param, esm_IO_BINARY), esm_IO_BINARY);
#ifdef FACE_NAMESPACE
  // Two levels of 8, although 3 were written: read() overrides the number for binary files in this
  // build.
  EXPECT_EQ(binary.size(), 16);
#else
  EXPECT_EQ(binary.size(), 24);
#endif
  std::string huge = written(param);
  // This number still fits into 32 bits, so it is read without trouble and init() has to refuse
  // it.
  huge.replace(huge.find("3\n"), 1, "2000000000");
  EXPECT_THAT(errorOf([&] { readFrom<egc_GaborParam>(huge); }),
              HasSubstr("cannot make 2000000000 levels of 8 directions"));
  // The product with 0 directions would be 0 if init() did not count them as at least 1.
  huge.replace(huge.find("8\n"), 1, "0");
  EXPECT_THAT(errorOf([&] { readFrom<egc_GaborParam>(huge); }),
              HasSubstr("cannot make 2000000000 levels of 0 directions"));
}

}  // namespace

FACE_NAMESPACE_END
