/*
 * Checks how abstract columns map through padding and on into slices. MakeAddress builds a square
 * image that starts at 0, and WithTwoSlices spreads it over two pools. The padding cases compare a
 * whole run, printed as text, with the expected one. The slice tests use worked coordinates, and a
 * random test holds MapBufferRangeToSlice against a mapping of one column at a time.
 */
#include "korvane/interfaces/hardware/line_buffer_address.h"

#include <random>
#include <sstream>
#include <string>

#include "gtest/gtest.h"

namespace common::hardware {

// It stands in the namespace of the run, so that argument-dependent lookup finds it. A failed
// comparison then shows all four fields at once, as in "3 up 1 x 1".
std::ostream& operator<<(std::ostream& stream,
                         const AbstractCoordinateRun& run) {
  return stream << run.coordinate << (run.reversed ? " down " : " up ")
                << run.length << " x " << run.repeat;
}

namespace {

// The maxima are inclusive: 10 columns are 0 to 9, and 0 columns give a maximum of -1, an image
// without columns.
LineBufferAddress MakeAddress(PaddingMethod method, int32_t value_or_period,
                              int32_t columns) {
  LineBufferAddress address;
  address.padding = {method, value_or_period};
  address.x_abstract_max = columns - 1;
  address.y_abstract_max = columns - 1;
  return address;
}

// `run` is the expected text in the form of the operator above.
struct PaddingCase {
  const char* name;
  PaddingMethod method;
  int32_t value_or_period;
  int64_t coordinate, limit;
  const char* run;
};

class PaddingTest : public testing::TestWithParam<PaddingCase> {};

TEST_P(PaddingTest, MapsColumnsOutsideTenOnes) {
  const PaddingCase& c = GetParam();
  const LineBufferAddress address =
      MakeAddress(c.method, c.value_or_period, 10);
  std::ostringstream run;
  run << MapBufferCoordinate(address, Axis::kX, c.coordinate, false, c.limit);
  EXPECT_EQ(run.str(), c.run);
}

// Beyond 32 bits, so that a coordinate cut short on the way would show. The braces make the
// shifted 1 a 64-bit number; an int could not be shifted by 40.
constexpr int64_t kFar = int64_t{1} << 40;

// The image is columns 0 to 9. With period 4, columns -8 to -1 show 0 to 3 twice, hence "0 up 4 x
// 2", while column 11 shows 7, as the last four columns repeat behind the edge. MIRROR_IMAGE shows
// the edge column twice: -1 gives 0, -10 gives 9, and -11 gives 9 again, now upwards after a
// second mirroring. MIRROR_INTERIOR does not: -1 gives 1, and the run goes on into column 0, which
// makes its length 2.
INSTANTIATE_TEST_SUITE_P(
    LineBufferAddress, PaddingTest,
    testing::Values(
        PaddingCase{"NoPadding", PaddingMethod::DO_NOT_PAD, 0, -3, 20,
                    "-3 up 20 x 1"},
        PaddingCase{"Inside", PaddingMethod::CONSTANT, 0, 4, 20, "4 up 6 x 1"},
        PaddingCase{"ConstantBefore", PaddingMethod::CONSTANT, 0, -3, 10,
                    "-3 up 3 x 1"},
        PaddingCase{"ConstantBehind", PaddingMethod::CONSTANT, 0, 12, 10,
                    "12 up 10 x 1"},
        PaddingCase{"PeriodicBefore", PaddingMethod::PERIODIC, 4, -1, 10,
                    "3 up 1 x 1"},
        PaddingCase{"PeriodicFromItsStart", PaddingMethod::PERIODIC, 4, -4, 10,
                    "0 up 4 x 1"},
        PaddingCase{"PeriodicTwice", PaddingMethod::PERIODIC, 4, -8, 10,
                    "0 up 4 x 2"},
        PaddingCase{"PeriodicBehind", PaddingMethod::PERIODIC, 4, 11, 2,
                    "7 up 2 x 1"},
        PaddingCase{"MirrorBefore", PaddingMethod::MIRROR_IMAGE, 0, -1, 5,
                    "0 down 1 x 1"},
        PaddingCase{"MirrorBehind", PaddingMethod::MIRROR_IMAGE, 0, 10, 5,
                    "9 down 5 x 1"},
        PaddingCase{"MirrorTwice", PaddingMethod::MIRROR_IMAGE, 0, -11, 5,
                    "9 up 1 x 1"},
        PaddingCase{"InteriorBefore", PaddingMethod::MIRROR_INTERIOR, 0, -1, 5,
                    "1 down 2 x 1"},
        PaddingCase{"InteriorBehind", PaddingMethod::MIRROR_INTERIOR, 0, 10, 5,
                    "8 down 5 x 1"},
        PaddingCase{"RepeatBefore", PaddingMethod::REPEAT_IMAGE, 0, -1, 5,
                    "9 up 1 x 1"},
        PaddingCase{"RepeatBehind", PaddingMethod::REPEAT_IMAGE, 0, 10, 5,
                    "0 up 5 x 1"},
        PaddingCase{"RepeatFarAway", PaddingMethod::REPEAT_IMAGE, 0, 10 * kFar,
                    5, "0 up 5 x 1"}),
    [](const auto& info) { return std::string(info.param.name); });

// They would divide by 0, or go back and forth for ever.
TEST(LineBufferAddressTest, PaddingsWithoutAnswerCountAsConstant) {
  for (const LineBufferAddress& address :
       {MakeAddress(PaddingMethod::PERIODIC, 0, 10),
        MakeAddress(PaddingMethod::PERIODIC, -3, 10),
        MakeAddress(PaddingMethod::SYMMETRIC, 4, 10),
        MakeAddress(PaddingMethod::MIRROR_INTERIOR, 0, 1),
        MakeAddress(PaddingMethod::REPEAT_IMAGE, 0, 0)}) {
    // A constant run ends at the image's edge: from -3 it covers -3, -2 and -1, so its length is 3
    // although the limit is 10.
    const AbstractCoordinateRun run =
        MapBufferCoordinate(address, Axis::kX, -3, false, 10);
    EXPECT_EQ(run.coordinate, -3) << address.padding.method;
    EXPECT_EQ(run.length, 3) << address.padding.method;
  }
}

// Works on a copy, so the caller's address keeps its single slice. The printing test relies on
// this.
LineBufferAddress WithTwoSlices(LineBufferAddress address) {
  address.slice_id_lsb = 4;
  address.slice_id_width = 1;
  return address;
}

TEST(LineBufferAddressTest, SlicesTakeTurns) {
  const LineBufferAddress address =
      WithTwoSlices(MakeAddress(PaddingMethod::DO_NOT_PAD, 0, 64));
  // 20 is 10100 in binary: bit 4 names slice 1, and the other bits give 4. 36 is 100100: bit 4 is
  // 0, and the bit above it moves down by one, which gives 16 + 4 = 20.
  EXPECT_EQ(SliceId(address, 20), 1);
  EXPECT_EQ(Slice1DCoordinate(address, Axis::kX, 20), 4);
  EXPECT_EQ(SliceId(address, 36), 0);
  EXPECT_EQ(Slice1DCoordinate(address, Axis::kX, 36), 20);
  // Rows are not split among slices, so y comes back unchanged.
  EXPECT_EQ(Slice1DCoordinate(address, Axis::kY, 36), 36);
  // Columns 13, 14 and 15 are left before slice 1 begins at 16.
  EXPECT_EQ(GetRunLengthInSlice(address, Axis::kX, 13, false, 100), 3);
  // Column 5 is in slice 0, and slice 1 goes on at column 16, its own 0. From column 20, slice 0
  // goes on at column 32, its own 16, less the offset of 2.
  EXPECT_EQ(GetSliceCoordinateForSlice(address, Axis::kX, 5, 1, 0), 0);
  EXPECT_EQ(GetSliceCoordinateForSlice(address, Axis::kX, 20, 0, 2), 14);
}

TEST(LineBufferAddressTest, RegionsCoverWhatASliceShows) {
  const LineBufferAddress address =
      WithTwoSlices(MakeAddress(PaddingMethod::DO_NOT_PAD, 0, 64));
  const base::ImageRegion region = {10, 40, 3, 5};
  // Slice 0 holds columns 10-15 and 32-40, which are its own 10-15 and 16-24. Slice 1 holds the
  // columns between them, 16-31.
  EXPECT_EQ(MapBufferRegionToSlice(address, region, 0),
            (base::ImageRegion{10, 24, 3, 5}));
  EXPECT_EQ(MapBufferRegionToSlice(address, region, 1),
            (base::ImageRegion{0, 15, 3, 5}));
  // Columns 32 to 40 all belong to slice 0, so slice 1 gets the empty range 0 to -1 but keeps the
  // rows.
  EXPECT_EQ(MapBufferRegionToSlice(address, {32, 40, 3, 5}, 1),
            (base::ImageRegion{0, -1, 3, 5}));
  EXPECT_EQ(MapBufferRegionToSlice(address, {5, 3, 0, 0}, 1),
            (base::ImageRegion{5, 3, 0, 0}));
}

// Runs are only a way to be quick.
TEST(LineBufferAddressTest, RangesMapLikeTheirSingleCoordinates) {
  // The fixed seed draws the same cases in every run with the same build.
  std::mt19937 random(1);
  const auto pick = [&random](int low, int high) {
    return std::uniform_int_distribution<int>(low, high)(random);
  };
  for (int i = 0; i < 3000; ++i) {
    const auto method = static_cast<PaddingMethod>(pick(0, 6));
    if (method == PaddingMethod::SYMMETRIC) continue;  // As constant.
    // A period of at least 1 and at least two columns keep out the paddings that count as constant
    // for want of an answer.
    LineBufferAddress address = MakeAddress(method, pick(1, 9), pick(2, 60));
    address.slice_id_lsb = pick(2, 4);
    address.slice_id_width = pick(0, 2);
    const int first = pick(-80, 120), last = first + pick(0, 60);
    const int slice = pick(0, (1 << address.slice_id_width) - 1);
    // Stays as constructed if no column falls into the slice, and the mapped range must then equal
    // that.
    base::Range expected;
    for (int c = first; c <= last; ++c) {
      // A limit of 1 asks for one coordinate at a time, so the expected range does not depend on
      // how long runs are put together.
      const int64_t coordinate =
          MapBufferCoordinate(address, Axis::kX, c, false, 1).coordinate;
      // What counts is the slice of the column that is shown, not that of `c`.
      if (SliceId(address, coordinate) != slice) continue;
      const auto in_slice = static_cast<int32_t>(
          Slice1DCoordinate(address, Axis::kX, coordinate));
      expected.Union({in_slice, in_slice});
    }
    // Stops at the first mismatch; the message names the drawn values, enough to repeat the case
    // alone.
    ASSERT_EQ(MapBufferRangeToSlice(address, Axis::kX, first, last, slice),
              expected)
        << method << "(" << address.padding.value_or_period << ") around "
        << address.x_abstract_max + 1 << " columns, " << first << " to " << last
        << ", slice " << slice << " of " << address.slice_id_lsb << "/"
        << address.slice_id_width;
  }
}

TEST(LineBufferAddressTest, PrintsSlicesOnlyIfThereAreSome) {
  LineBufferAddress address;
  address.pool_id = 3;
  address.lb_id = 5;
  address.ptr_id = 2;
  std::ostringstream text;
  text << address << WithTwoSlices(address);
  EXPECT_EQ(text.str(), "[3:5:2][3:5:2:1:4]");
}

}  // namespace
}  // namespace common::hardware
