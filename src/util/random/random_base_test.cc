/*
 * Feeds chosen numbers to the base class and checks both the results and how many numbers were
 * used up.
 */
#include "util/random/random_base.h"

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "gtest/gtest.h"

namespace {

// Yields a given list of numbers.
class ScriptedRandom final : public RandomBase {
 public:
  explicit ScriptedRandom(std::vector<uint32_t> numbers)
      : numbers_(std::move(numbers)) {}

  std::unique_ptr<RandomBase> Clone() const override {
    return std::make_unique<ScriptedRandom>(*this);
  }
  uint8_t NextUint8() override { return NextUint32(); }
  uint16_t NextUint16() override { return NextUint32(); }
  // Reading past the list throws, so a test can't draw more than it scripted.
  uint32_t NextUint32() override { return numbers_.at(used_++); }

  size_t used() const { return used_; }

 private:
  std::vector<uint32_t> numbers_;
  size_t used_ = 0;
};

TEST(RandomBaseTest, UniformRedrawsWhatWouldFavourSmallValues) {
  ScriptedRandom random({0, 5, 0, 0, 0, 7});
  EXPECT_EQ(random.UniformInt32(3), 2);  // 2^32 mod 3 is 1: only 0 is redrawn.
  EXPECT_EQ(random.used(), 2u);
  // Each 64-bit draw takes two numbers: the pair 0, 0 is rejected, and 0, 7 makes 7, which leaves
  // 1.
  EXPECT_EQ(random.UniformUint64(3), 1u);
  EXPECT_EQ(random.used(), 6u);
}

TEST(RandomBaseTest, PowersOfTwoMaskOneNumber) {
  ScriptedRandom random({0, 0xFFFFFFFF, 1, 2});
  EXPECT_EQ(random.UniformInt32(8), 0);
  EXPECT_EQ(random.UniformInt32(1 << 30), (1 << 30) - 1);
  // The numbers 1 and 2 form 0x100000002, which lies below 2^40 and passes the mask unchanged.
  EXPECT_EQ(random.UniformUint64(uint64_t{1} << 40), 0x100000002u);
}

TEST(RandomBaseTest, EmptyRangeYieldsZeroAndUsesANumber) {
  ScriptedRandom random({9, 9, 9, 9});
  EXPECT_EQ(random.UniformInt32(0), 0);
  EXPECT_EQ(random.FastUniform(0), 0u);
  EXPECT_EQ(random.UniformUint64(0), 0u);
  // One number each for the 32-bit calls and two for the 64-bit one.
  EXPECT_EQ(random.used(), 4u);
}

TEST(RandomBaseTest, FractionsAreMadeOfTheLowBits) {
  ScriptedRandom random({0xFFC00000, 0xFFFFFFFF, 0xFFF80000, 0, 0, 1});
  // The mask leaves 0x400000, half of 2^23; the ten high bits don't count.
  EXPECT_EQ(random.NextFloat(), 0.5f);
  EXPECT_EQ(random.NextFloat(), 1.0f - 0x1p-23f);
  EXPECT_EQ(random.NextDouble(), 0.5);
  EXPECT_EQ(random.NextDouble(), 0x1p-52);
}

TEST(RandomBaseDeathTest, NegativeLimitsEndTheProcess) {
  // An empty list will do, because the limits are checked before anything is drawn.
  ScriptedRandom random({});
  EXPECT_DEATH(random.UniformInt32(-1), "0 <= n");
  EXPECT_DEATH(random.RandomBytes(-1), "desired_len >= 0");
}

}  // namespace
