/*
 * Compares a long run of both generators with a known value, then tries states at and beyond the
 * limits.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Random.h"

#include <gtest/gtest.h>

FACE_NAMESPACE_BEGIN

namespace {

TEST(RandomTest, StepsTheMinimalStandardGenerator) {
  uint32 state = 1;
  double fraction = 1 / 2147483647.;
  for (int32 i = 0; i < 10000; ++i) {
    state = ebs_nextRandom(state);
    // Has to round back to the same integer in each step, or the two sequences would part.
    fraction = ebs_random(fraction);
  }
  EXPECT_EQ(state, 1043618065);
  EXPECT_EQ(fraction, 1043618065 / 2147483647.);
}

TEST(RandomTest, LeavesStatesThatWouldStay) {
  EXPECT_EQ(ebs_nextRandom(0), 16807);
  EXPECT_EQ(ebs_nextRandom(4000000000), ebs_nextRandom(2147483646));
  EXPECT_EQ(ebs_random(0), 16807 / 2147483647.);
  // 1 stands for 2147483647, which is clamped to 2147483646.
  EXPECT_EQ(ebs_random(1), ebs_nextRandom(2147483646) / 2147483647.);
}

}  // namespace

FACE_NAMESPACE_END
