/*
 * Checks the transfer numbers of a 4000 x 3000 image in several pixel types, both as they are and
 * as bytes. The parameterized test compares one row's counts with values worked out by hand; the
 * others cover the limits of a stripe, the comparison with 16-bit buffers and the images that
 * Create() refuses.
 */
#include "korvane/compiler/common/mipi_parameter_values_calculator.h"

#include <string>

#include "gtest/gtest.h"

namespace korvane {
namespace {

using common::software::BufferDescription;
using common::software::BufferEncoding;

constexpr auto kIn = MipiDirection::kInput;
constexpr auto kOut = MipiDirection::kOutput;

// Leaves planes and components at their defaults. Create() accepts the flat images below only if
// both are 1.
BufferDescription MakeImage(BufferEncoding encoding, int64_t bits) {
  BufferDescription image;
  image.width = 4000;
  image.height = 3000;
  image.encoding = encoding;
  image.bits_per_component = bits;
  return image;
}

const BufferDescription kRaw8 =
    MakeImage(common::software::BUFFER_ENCODING_FLAT, 8);
const BufferDescription kRaw10 =
    MakeImage(common::software::BUFFER_ENCODING_RAW10, 10);
const BufferDescription kRaw12 =
    MakeImage(common::software::BUFFER_ENCODING_RAW12, 12);
const BufferDescription kRaw16 =
    MakeImage(common::software::BUFFER_ENCODING_FLAT, 16);

// What one row of the image should give. The widest output transfer is left out, as it doesn't
// depend on the pixel type.
struct TransferCase {
  const char* name;
  BufferDescription image;
  bool as_bytes;
  int64_t row_length, words, segments_in, segments_out;
  int32_t sheet_width_in;
};

class TransferTest : public testing::TestWithParam<TransferCase> {};

TEST_P(TransferTest, CountsWordsAndSegments) {
  const TransferCase& c = GetParam();
  const auto calculator =
      MipiParameterValuesCalculator::Create(c.image, c.as_bytes);
  ASSERT_TRUE(calculator.ok()) << calculator.status();
  EXPECT_EQ(calculator->RowLength(), c.row_length);
  EXPECT_EQ(calculator->WordsPerRow(), c.words);
  EXPECT_EQ(calculator->SegmentsPerRow(kIn), c.segments_in);
  EXPECT_EQ(calculator->SegmentsPerRow(kOut), c.segments_out);
  EXPECT_EQ(calculator->MaxSheetWidth(kIn), c.sheet_width_in);
  // A segment that goes out has 32 * 8 = 256 pixels, which is just one full transfer.
  EXPECT_EQ(calculator->MaxSheetWidth(kOut), 256);
}

// For RAW12, 4000 / 10 gives 400 words, 4000 / 320 rounds up to 13 segments, and 320 pixels split
// into two transfers of 160. As bytes, the RAW10 row has 5000 pixels and thus 313 words.
INSTANTIATE_TEST_SUITE_P(
    MipiParameterValuesCalculator, TransferTest,
    testing::Values(
        TransferCase{"Raw8", kRaw8, false, 4000, 250, 8, 16, 256},
        TransferCase{"Raw10", kRaw10, false, 4000, 334, 11, 16, 192},
        TransferCase{"Raw10AsBytes", kRaw10, true, 5000, 313, 10, 20, 256},
        TransferCase{"Raw12", kRaw12, false, 4000, 400, 13, 16, 160},
        TransferCase{"Raw16", kRaw16, false, 4000, 500, 16, 16, 256}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(MipiParameterValuesCalculatorTest, Raw14TakesTheRoomOfRaw16) {
  EXPECT_EQ(BitsPerPixel(MipiDataType::RAW14), 14);
  EXPECT_EQ(PixelsPerWord(MipiDataType::RAW14), 8);
  EXPECT_EQ(PixelsPerWord(MipiDataType::RAW12), 10);
}

// A row of RAW10 has 11 segments coming in, each taken twice, and 16 going out. 84 is the last
// start for which 44 segments fit, and 6 rows are no multiple of 4.
TEST(MipiParameterValuesCalculatorTest, StripesMustFitIntoTheLinksMemory) {
  const auto calculator = *MipiParameterValuesCalculator::Create(kRaw10);
  EXPECT_EQ(*calculator.SegmentEnd(kIn, 8, 0), 44);
  EXPECT_EQ(*calculator.SegmentEnd(kOut, 8, 0), 32);
  EXPECT_EQ(*calculator.SegmentEnd(kIn, 8, 84), 128);
  EXPECT_FALSE(calculator.SegmentEnd(kIn, 8, 85).ok());
  EXPECT_FALSE(calculator.SegmentEnd(kIn, 6, 0).ok());
}

TEST(MipiParameterValuesCalculatorTest, SixteenBitBuffersCanHoldOtherPixels) {
  const auto raw10 = *MipiParameterValuesCalculator::Create(kRaw10);
  EXPECT_TRUE(
      raw10.IsEquivalentRaw16Buffer(BufferDescription(2500, 3000, 1, 16)));
  EXPECT_FALSE(
      raw10.IsEquivalentRaw16Buffer(BufferDescription(2500, 2999, 1, 16)));
  EXPECT_FALSE(
      MipiParameterValuesCalculator::Create(kRaw16)->IsEquivalentRaw16Buffer(
          kRaw16));
}

// Flat pixels of 12 bits are neither RAW8 nor RAW16, and the RGBA encoding has no case of its own.
// The empty image differs from a good one only in its width, so it gets a type and fails at the
// size check.
TEST(MipiParameterValuesCalculatorTest, RefusesWhatNoCameraSends) {
  BufferDescription empty = kRaw8;
  empty.width = 0;
  for (const BufferDescription& image :
       {MakeImage(common::software::BUFFER_ENCODING_FLAT, 12),
        MakeImage(common::software::BUFFER_ENCODING_RGBA1010102, 10),
        BufferDescription(64, 64, 2, 8), empty}) {
    EXPECT_FALSE(MipiParameterValuesCalculator::Create(image).ok())
        << image.GetLayoutText();
  }
}

}  // namespace
}  // namespace korvane
