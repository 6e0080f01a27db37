/*
 * Checks conversions byte by byte, and the calls that ArrayStaticCastCopy must refuse. The
 * parameterized part puts a value and its expected result into byte arrays, converts one element
 * and compares the bytes, so that one test body serves different type pairs. The separate tests
 * cover offsets, strings, refused types, null buffers, one buffer on both sides and a shifted
 * start; those that expect a refusal also compare the captured log lines.
 */
#include "wireless/android/camera/common/android_types_utility.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::ElementsAre;

// One value and what it becomes, each in memory with its type code.
struct ConversionCase {
  // The codes need not match the C++ types: a uint8_t of 2 with kBoolCode brings in a byte that no
  // proper bool holds. Neither value may be larger than the eight bytes of its array.
  template <typename From, typename To>
  ConversionCase(const char* name, int32_t from_code, From from,
                 int32_t to_code, To to)
      : name(name), from_code(from_code), to_code(to_code), size(sizeof(To)) {
    std::memcpy(source, &from, sizeof(From));
    std::memcpy(expected, &to, sizeof(To));
  }

  std::string name;
  int32_t from_code;
  int32_t to_code;
  size_t size;  // Of the result.
  char source[8];
  char expected[8];
};

class ConversionTest : public testing::TestWithParam<ConversionCase> {};

TEST_P(ConversionTest, ConvertsAsArmDoes) {
  const ConversionCase& c = GetParam();
  char result[8] = {};
  // A refused call leaves zeros, which some cases expect, so the test ends here rather than
  // compare them.
  ASSERT_TRUE(
      ArrayStaticCastCopy(c.source, c.from_code, result, c.to_code, 1, 0, 0));
  // Bytes behind the value are unset in `expected`, so the comparison stops at `size`; the
  // explicit length also lets zero bytes take part.
  EXPECT_EQ(std::string(result, c.size), std::string(c.expected, c.size));
}

constexpr float kNan = std::numeric_limits<float>::quiet_NaN();

// 300.7 is cut to 300, and 300 - 256 leaves 44. 3e9 is past the end of int32_t but fits uint32_t,
// so it must not saturate early. 16777217 is 2^24 + 1, halfway between two floats, and goes to the
// even 16777216. 1152921573326323713 is 2^60 + 2^36 + 1, just above the middle between the floats
// 2^60 and 2^60 + 2^37, so it rounds up; a double would first drop the 1 and leave a tie that
// rounds down.
INSTANTIATE_TEST_SUITE_P(
    AndroidTypesUtility, ConversionTest,
    testing::Values(
        ConversionCase("FloatLosesItsFraction", kFloatCode, -3.99f, kInt32Code,
                       int32_t{-3}),
        ConversionCase("FloatToByteKeepsLowBits", kFloatCode, 300.7f,
                       kUint8Code, uint8_t{44}),
        ConversionCase("NegativeFloatToUnsigned", kFloatCode, -5.0f,
                       kUint32Code, uint32_t{0}),
        ConversionCase("LargeFloatToInt32", kFloatCode, 1e10f, kInt32Code,
                       int32_t{2147483647}),
        ConversionCase("LargeFloatToUint32", kFloatCode, 1e10f, kUint32Code,
                       uint32_t{4294967295u}),
        ConversionCase("HalfOfTheRangeToUint32", kFloatCode, 3e9f, kUint32Code,
                       uint32_t{3000000000u}),
        ConversionCase("LowDoubleToInt32", kDoubleCode, -1e10, kInt32Code,
                       std::numeric_limits<int32_t>::min()),
        ConversionCase("InfinityToInt64", kFloatCode, INFINITY, kInt64Code,
                       std::numeric_limits<int64_t>::max()),
        ConversionCase("NanToInt32", kFloatCode, kNan, kInt32Code, int32_t{0}),
        ConversionCase("NanToBool", kFloatCode, kNan, kBoolCode, uint8_t{1}),
        ConversionCase("MinusZeroToBool", kDoubleCode, -0.0, kBoolCode,
                       uint8_t{0}),
        ConversionCase("MinusOneToByte", kInt32Code, int32_t{-1}, kUint8Code,
                       uint8_t{255}),
        ConversionCase("MinusOneToUint64", kInt32Code, int32_t{-1}, kUint64Code,
                       uint64_t{18446744073709551615u}),
        ConversionCase("UnsignedWidensWithoutSign", kUint32Code,
                       uint32_t{4294967295u}, kInt64Code, int64_t{4294967295}),
        ConversionCase("LongToIntKeepsLowBits", kInt64Code,
                       int64_t{(5ll << 32) + 7}, kInt32Code, int32_t{7}),
        ConversionCase("IntToFloatTiesToEven", kInt32Code, int32_t{16777217},
                       kFloatCode, 16777216.0f),
        // By way of double it would be 1152921504606846976.
        ConversionCase("LongToFloatRoundsOnce", kInt64Code,
                       int64_t{1152921573326323713}, kFloatCode,
                       1152921642045800448.0f),
        ConversionCase("BoolToDouble", kBoolCode, true, kDoubleCode, 1.0),
        ConversionCase("AnyByteIsABool", kBoolCode, uint8_t{2}, kInt32Code,
                       int32_t{1}),
        ConversionCase("AnyByteBecomesAProperBool", kBoolCode, uint8_t{2},
                       kBoolCode, uint8_t{1})),
    [](const auto& info) { return info.param.name; });

// Reading starts at the third double and writing at the second byte; the 9 at either end shows
// that nothing else was written.
TEST(ArrayStaticCastCopyTest, CountsOffsetsInScalarsOfEachSide) {
  const double source[] = {1, 2, 3, 4};
  uint8_t destination[] = {9, 9, 9, 9};
  EXPECT_TRUE(ArrayStaticCastCopy(source, kDoubleCode, destination, kUint8Code,
                                  2, 2, 1));
  EXPECT_THAT(destination, ElementsAre(9, 3, 4, 9));
}

TEST(ArrayStaticCastCopyTest, CopiesStringsAsViews) {
  const char text[] = "gain = 2";
  const StringView source[] = {{text, 4}, {text + 7, 1}};
  StringView destination;
  EXPECT_TRUE(ArrayStaticCastCopy(source, kStringViewCode, &destination,
                                  kStringViewCode, 1, 1, 0));
  // The address is the same, so the view was copied and not its characters.
  EXPECT_EQ(destination.data, text + 7);
  EXPECT_EQ(destination.length, 1u);
}

TEST(ArrayStaticCastCopyTest, RefusesTypesThatDoNotConvert) {
  // Strings fail against numbers in both directions, references fail even with themselves, and -1
  // and 1000 are no codes at all.
  struct {
    int32_t from, to;
    const char* codes;
  } const cases[] = {{kStringViewCode, kInt32Code, "5 vs. 1"},
                     {kFloatCode, kStringViewCode, "2 vs. 5"},
                     {kReferenceCode, kReferenceCode, "9 vs. 9"},
                     {kInt32Code, kReferenceCode, "1 vs. 9"},
                     {-1, kInt32Code, "-1 vs. 1"},
                     {kInt32Code, 1000, "1 vs. 1000"}};
  for (const auto& c : cases) {
    // A new capture in each round, so that a case sees its own line alone.
    const base::LogCapture log;
    const double source[2] = {1, 1};
    double destination[2] = {7, 7};
    EXPECT_FALSE(
        ArrayStaticCastCopy(source, c.from, destination, c.to, 1, 0, 0));
    EXPECT_THAT(
        log.Errors(),
        ElementsAre("Call ArrayStaticCastCopy with imcompatible types: " +
                    std::string(c.codes)));
    EXPECT_THAT(destination, ElementsAre(7, 7));
  }
}

TEST(ArrayStaticCastCopyTest, RefusesMissingBuffers) {
  const base::LogCapture log;
  int32_t value = 0;
  // The count is 0, so null is refused even when there is nothing to copy.
  EXPECT_FALSE(
      ArrayStaticCastCopy(nullptr, kInt32Code, &value, kInt32Code, 0, 0, 0));
  EXPECT_FALSE(
      ArrayStaticCastCopy(&value, kInt32Code, nullptr, kInt32Code, 0, 0, 0));
  EXPECT_THAT(log.Errors(), ElementsAre("ArrayStaticCastCopy gets nullptr!",
                                        "ArrayStaticCastCopy gets nullptr!"));
}

TEST(ArrayStaticCastCopyTest, ConvertsInPlaceOnlyWithinOneType) {
  const base::LogCapture log;
  float values[] = {1.5f, 2.5f};
  EXPECT_TRUE(
      ArrayStaticCastCopy(values, kFloatCode, values, kFloatCode, 2, 0, 0));
  // float and int32_t have the same size, yet the run is refused before its first write, as the
  // unchanged values show.
  EXPECT_FALSE(
      ArrayStaticCastCopy(values, kFloatCode, values, kInt32Code, 2, 0, 0));
  EXPECT_THAT(values, ElementsAre(1.5f, 2.5f));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("ArrayStaticCastCopy do not support inplace casting."));
}

// A host packs its metadata as it likes.
TEST(ArrayStaticCastCopyTest, BearsUnalignedBuffers) {
  // The extra byte in front moves the floats off the start of the array; it is never read.
  char source[1 + 2 * sizeof(float)];
  const float values[] = {3, 4};
  std::memcpy(source + 1, values, sizeof(values));
  int32_t destination[2];
  EXPECT_TRUE(ArrayStaticCastCopy(source + 1, kFloatCode, destination,
                                  kInt32Code, 2, 0, 0));
  EXPECT_THAT(destination, ElementsAre(3, 4));
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
