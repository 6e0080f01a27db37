/*
 * Checks the bounds in two ways. A table compares single operations with exact ranges, which also
 * pins down how wide an answer may be. A sweep then tries many small ranges and only asks that no
 * real result falls outside, so it finds bounds that are too narrow but not those that are too
 * wide.
 */
#include "korvane/compiler/representation/bounds.h"

#include <cmath>
#include <cstdint>
#include <functional>
#include <sstream>
#include <vector>

#include "gtest/gtest.h"

namespace korvane {
namespace {

const Bounds kAny;
constexpr double kInfinity = std::numeric_limits<double>::infinity();

// The sum has -infinity + infinity as its lower end, and the product has 0 times infinity; both
// are NaN and have to end up unlimited.
TEST(BoundsTest, UnknownEndsAreUnlimited) {
  EXPECT_EQ(Bounds(NAN, 5), Bounds(-kInfinity, 5));
  EXPECT_EQ(Bounds(-kInfinity, 0) + Bounds(kInfinity), kAny);
  EXPECT_EQ(Bounds(0, 1) * kAny, kAny);
  EXPECT_DEATH(Bounds(2, 1), "min");
}

TEST(BoundsTest, KnowsTheValuesOfAWidth) {
  EXPECT_EQ(Bounds::ForBitWidth(16, true), Bounds(-32768, 32767));
  EXPECT_EQ(Bounds::ForBitWidth(8, false), Bounds(0, 255));
  // 2^64 - 1 needs more digits than a double has and rounds to 2^64.
  EXPECT_EQ(Bounds::ForBitWidth(64, false).max, std::exp2(64));
}

// The result is worked out in the table itself, so one test body serves all operations. The name
// becomes part of the test's name and must be unique, with only letters, digits and underscores.
struct OperationCase {
  const char* name;
  Bounds result;
  Bounds expected;
};

class BoundsOperationTest : public testing::TestWithParam<OperationCase> {};

TEST_P(BoundsOperationTest, Gives) {
  EXPECT_EQ(GetParam().result, GetParam().expected);
}

// Division by 0 to 5 is unlimited for real numbers, but integers start at 1 there: 10 / 5 and 20 /
// 1 give 2 to 20. And gives 7 rather than 5 for 0 to 12 and 0 to 5, because it works with whole
// masks, 15 & 7.
INSTANTIATE_TEST_SUITE_P(
    Operations, BoundsOperationTest,
    testing::Values(
        OperationCase{"Subtract", Bounds(1, 5) - Bounds(2, 3), {-2, 3}},
        OperationCase{"Multiply", Bounds(-2, 3) * Bounds(-5, 4), {-15, 12}},
        OperationCase{"DivideReal", Bounds(10, 20) / Bounds(0, 5), kAny},
        OperationCase{"Divide", Bounds(10, 20).DivideInteger({0, 5}), {2, 20}},
        OperationCase{"DivideByBothSigns",
                      Bounds(10, 20).DivideInteger({-2, 3}),
                      {-20, 20}},
        OperationCase{
            "DivideRoundsDown", Bounds(-7).DivideInteger(Bounds(2)), {-4, -3}},
        OperationCase{"DivideByZero", Bounds(1).DivideInteger(Bounds(0)), kAny},
        OperationCase{"Remainder", Bounds(5, 9).Remainder(Bounds(4)), {0, 3}},
        OperationCase{
            "RemainderOfNegative", Bounds(-5, 9).Remainder({4, 10}), {0, 9}},
        OperationCase{"RemainderByZero", Bounds(5).Remainder(Bounds(0)), kAny},
        OperationCase{
            "ShiftRight", Bounds(-100, 100).ShiftRight({1, 40}), {-50, 50}},
        OperationCase{"ShiftLeft", Bounds(1, 3).ShiftLeft({2, 4}), {4, 48}},
        OperationCase{"ShiftLeftFar", Bounds(1, 3).ShiftLeft({0, 63}), kAny},
        OperationCase{"Abs", Bounds(-7, 3).Abs(), {0, 7}},
        OperationCase{"AbsOfNegative", Bounds(-7, -3).Abs(), {3, 7}},
        OperationCase{"Clamp", Bounds(300).Intersect({0, 255}), Bounds(255)},
        OperationCase{"And", Bounds(0, 12).And({0, 5}), {0, 7}},
        OperationCase{"AndWithAll", Bounds(0, 1e30).And({0, 5}), {0, 7}},
        OperationCase{"Or", Bounds(0, 12).Or({0, 5}), {0, 15}}),
    [](const auto& info) { return std::string(info.param.name); });

// Whatever two small ranges hold, near 0 or far from it, the bounds of a result
// hold the result.
TEST(BoundsTest, HoldEveryResult) {
  // The first argument of bounds is the object that the member function is called on. The value
  // function gives the true result for one pair of numbers.
  const struct {
    const char* name;
    std::function<Bounds(const Bounds&, const Bounds&)> bounds;
    std::function<int64_t(int64_t, int64_t)> value;
  } kOperations[] = {
      {"and", &Bounds::And, [](int64_t a, int64_t b) { return a & b; }},
      {"or", &Bounds::Or, [](int64_t a, int64_t b) { return a | b; }},
      {"min", &Bounds::Min,
       [](int64_t a, int64_t b) { return std::min(a, b); }},
      {"divide", &Bounds::DivideInteger,
       [](int64_t a, int64_t b) {
         // Rounds down, also for negative quotients, where a plain integer division would round
         // towards 0.
         return b == 0 ? 0 : static_cast<int64_t>(std::floor(1.0 * a / b));
       }},
  };
  std::vector<int64_t> starts;
  // Even 2^49 and its neighbours are exact as doubles, so rounding of the ends can't hide a miss.
  // With far at 0, adding and subtracting are the same, and the starts are added once.
  for (const int64_t far : {int64_t{0}, int64_t{1} << 31, int64_t{1} << 49}) {
    for (int64_t near = -6; near < 6; ++near) {
      starts.push_back(near - far);
      if (far != 0) starts.push_back(near + far);
    }
  }
  for (const auto& operation : kOperations) {
    for (const int64_t a : starts) {
      for (const int64_t b : starts) {
        const Bounds bounds =
            operation.bounds(Bounds(a, a + 4), Bounds(b, b + 4));
        // Runs through all 25 pairs of the two ranges: i = 7 is a + 1 and b + 2.
        for (int i = 0; i < 25; ++i) {
          const int64_t x = a + i / 5, y = b + i % 5;
          // Only the pair is left out. The range of b may still hold 0, so divisors that end at 0
          // or have both signs are tried.
          if (y == 0) continue;
          ASSERT_TRUE(Bounds(operation.value(x, y)).IsWithin(bounds))
              << operation.name << " of " << x << " and " << y << " in "
              << bounds;
        }
      }
    }
  }
}

TEST(BoundsTest, PrintsItsEnds) {
  std::ostringstream text;
  text << Bounds(0, 255) << ", " << kAny;
  EXPECT_EQ(text.str(), "0 - 255, -inf - inf");
}

}  // namespace
}  // namespace korvane
