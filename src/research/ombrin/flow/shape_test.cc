/*
 * Checks the text of shapes, the names of codes, conversion by axis, and element counts beyond 32
 * bits.
 */
#include "research/ombrin/flow/shape.h"

#include "gtest/gtest.h"

namespace research::ombrin::flow {
namespace {

TEST(ShapeTest, IsWrittenWithItsLayout) {
  EXPECT_EQ(ToString(BHWC{1, 8, 8, 3}), "{bhwc, {1, 8, 8, 3}}");
  EXPECT_EQ(ToString(Linear{5}), "{linear, {5}}");
  EXPECT_EQ(ToString(Shape{Layout::kScalar, {}}), "{scalar, {}}");
}

TEST(ShapeTest, NamesFollowTheCodes) {
  EXPECT_EQ(ToString(Axis::kChannels), "channels");
  EXPECT_EQ(ToString(Axis::kValue), "value");
  EXPECT_EQ(ToString(Axis{8}), "undefined");
  EXPECT_EQ(ToString(Layout::kUnknown), "unknown");
  EXPECT_EQ(ToString(Layout::kOHWI), "ohwi");
  EXPECT_EQ(ToString(Layout{-1}), "undefined");
}

TEST(ShapeTest, ConversionFollowsTheAxes) {
  const BHWC image = {1, 2, 3, 4};
  EXPECT_EQ(ConvertShape<HW>(image), (HW{2, 3}));
  EXPECT_EQ(ConvertShape<HWC>(image), (HWC{2, 3, 4}));
  // kChannels is neither kInputChannels nor kOutputChannels, so the 4 has no place in OHWI, and o
  // and i stay 0.
  EXPECT_EQ(ConvertShape<OHWI>(image), (OHWI{0, 2, 3, 0}));
  EXPECT_EQ(PositionOf<BHWC>(Axis::kChannels), 3);
  EXPECT_EQ(PositionOf<BHWC>(Axis::kValue), -1);
}

TEST(ShapeTest, CountsElementsIn64Bits) {
  EXPECT_EQ(ElementCount(BHWC{1, 1 << 16, 1 << 16, 3}), int64_t{3} << 32);
  // The product is 2^64, which 64 bits cannot hold, so the count stops at INT64_MAX.
  EXPECT_EQ(ElementCount(OHWI{1 << 16, 1 << 16, 1 << 16, 1 << 16}), INT64_MAX);
  // Five channels take two slices, thus 8 floats per pixel.
  EXPECT_EQ(Phwc4ElementCount({1, 1 << 16, 1 << 16, 5}), int64_t{8} << 32);
  EXPECT_EQ(SliceCount(4), 1);
  EXPECT_EQ(SliceCount(5), 2);
}

}  // namespace
}  // namespace research::ombrin::flow
