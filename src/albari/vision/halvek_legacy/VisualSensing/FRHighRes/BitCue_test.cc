/*
 * Checks the count of different bits against sums worked out separately, then how a cue turns
 * numbers into bits, compares them and reads them back. The tests look at the written form of a
 * cue and at error messages, so a change of either shows up here.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(BitDistanceTest, CountsDifferentBits) {
  uint32 a[32] = {};
  uint32 b[32] = {};
  uint32 expected = 0;
  for (uint32 i = 0; i < 32; ++i) {
    // Word i has 32 - i bits set. Against 0 these differ, against all ones the other i do, so the
    // first three words add 32, 1 and 30.
    a[i] = 0xFFFFFFFF << i;  // 32 bits, 31, 30 ...
    b[i] = i % 2 == 0 ? 0 : 0xFFFFFFFF;
    expected += i % 2 == 0 ? 32 - i : i;
  }
  EXPECT_EQ(vfh_hammingDist(a, b, 3), 32 + 1 + 30u);
  EXPECT_EQ(vfh_hammingDist(a, b, 32), expected);
  EXPECT_EQ(vfh_hammingDist1024(a, b), expected);
  EXPECT_EQ(vfh_hammingDist1024(a, a), 0u);
}

TEST(BitCueTest, HasABitForEachPositiveNumber) {
  const vfh_BitCue cue(floatVec({0, 1, -1, 0.001f}));
  // Only the second and the fourth number are positive, so bits 1 and 3 are set: 2 + 8 = 10.
  EXPECT_EQ(written(cue),
            "vfh_BitCue 1.00\nsize =    4\nbit arr = ebs_IntArr size = 1 ( 10 "
            ")\n");
  EXPECT_THAT(errorOf([] {
                const ebs_IntArr integers;
                vfh_BitCue cue(integers);
              }),
              HasSubstr("cannot convert class 'ebs_IntArr&' into "
                        "'vfh_BitCue&'"));
}

TEST(BitCueTest, IsAsSimilarAsItsEqualBits) {
  ets_FloatVec numbers;
  for (int32 i = 0; i < 64; ++i) numbers.append(1);
  const vfh_BitCue all(numbers);
  EXPECT_EQ(all.sim(all), 1);
  numbers[0] = 0;
  EXPECT_EQ(all.sim(vfh_BitCue(numbers)), 63 / 64.0f);
  // Of the 40 bits that both have, one differs, but so do the 24 behind them.
  EXPECT_EQ(all.sim(vfh_BitCue(numbers.part(40, 0))), 15 / 40.0f);
  EXPECT_EQ(vfh_BitCue().sim(vfh_BitCue()), 0);
  EXPECT_THAT(errorOf([&] { all.sim(makeFloatCue({1})); }),
              HasSubstr("evc_FloatCue"));
}

TEST(BitCueTest, RefusesDataWithMissingBits) {
  EXPECT_THAT(errorOf([] {
                // 33 bits need a second word.
                readFrom<vfh_BitCue>(
                    "vfh_BitCue 1.00 size = 33 bit arr = ebs_IntArr ( 1 )");
              }),
              HasSubstr("bits are missing"));
  const vfh_BitCue cue(floatVec({1, 1, 0}));
  forDamagedData(cue, [&](const std::string& data, esm_IOType ioType) {
    // Damaged data may be refused or read; what is read must still have the words that sim() goes
    // through.
    errorOf([&] { cue.sim(readFrom<vfh_BitCue>(data, ioType)); });
  });
}

}  // namespace

FACE_NAMESPACE_END
