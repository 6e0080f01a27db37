/*
 * Pins the generator to the standard's numbers, and checks short draws, cloning and seeding.
 */
#include "vision/sfm/numeric/std_mt_random.h"

#include <memory>

#include "gtest/gtest.h"

namespace vision::sfm {
namespace {

TEST(StdMTRandomTest, YieldsTheStandardSequence) {
  StdMTRandom random(0);
  EXPECT_EQ(random.NextUint32(), 2357136044u);
  EXPECT_EQ(random.NextUint32(), 2546248239u);
}

TEST(StdMTRandomTest, ShortDrawsTakeTheLowBitsOfAFreshNumber) {
  StdMTRandom random(0);
  // The second draw must match the second number: the unused bits of the first are dropped.
  EXPECT_EQ(random.NextUint8(), 2357136044u & 0xFF);
  EXPECT_EQ(random.NextUint16(), 2546248239u & 0xFFFF);
}

TEST(StdMTRandomTest, CloneContinuesTheSequence) {
  StdMTRandom random(3);
  // Moves past the start, so that a clone that merely began again from the seed would fail.
  random.NextUint32();
  const std::unique_ptr<RandomBase> clone = random.Clone();
  EXPECT_EQ(clone->NextUint64(), random.NextUint64());
}

TEST(StdMTRandomTest, WithoutSeedEveryGeneratorDiffers) {
  EXPECT_NE(StdMTRandom().NextUint64(), StdMTRandom().NextUint64());
}

}  // namespace
}  // namespace vision::sfm
