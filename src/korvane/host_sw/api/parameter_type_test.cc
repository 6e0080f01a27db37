/*
 * Checks the helpers for parameter types on values at their limits and just beyond: which shapes
 * and storages are valid, how scalars are widened, and how sizes and printed text come out.
 * MakeShape builds the shapes for these checks, and ToText turns what operator<< prints into a
 * string to compare.
 */
#include "korvane/host_sw/api/parameter_type.h"

#include <sstream>
#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

template <typename T>
std::string ToText(const T& value) {
  std::ostringstream text;
  text << value;
  return text.str();
}

ImxShape MakeShape(const std::vector<ImxDimension>& dimensions) {
  ImxShape shape;
  for (const ImxDimension& dimension : dimensions) {
    // Counts dimensions beyond IMX_DIM_MAX without storing them, so that a list that is too long
    // gives a shape with too high a count, not a write past the array.
    if (shape.dimensions < IMX_DIM_MAX) {
      shape.dimension[shape.dimensions] = dimension;
    }
    ++shape.dimensions;
  }
  return shape;
}

TEST(ParameterTypeTest, ShapesNeedExtentsUnlessTheseAreUnknown) {
  const ImxDimension seven = {IMX_ACTUAL_SIZE, 7}, none = {IMX_ACTUAL_SIZE, 0},
                     negative = {IMX_ACTUAL_SIZE, -7},
                     unknown = {IMX_UNKNOWN_SIZE, 0};
  const auto is_valid = [](const std::vector<ImxDimension>& dimensions) {
    return IsValidShape(MakeShape(dimensions), IMX_UNKNOWN_SIZE);
  };
  EXPECT_TRUE(is_valid({}));
  EXPECT_TRUE(is_valid({seven, seven, unknown, seven}));
  EXPECT_FALSE(is_valid({seven, seven, none, seven}));
  EXPECT_FALSE(is_valid({negative}));
  EXPECT_FALSE(is_valid({seven, seven, seven, seven, seven}));
  EXPECT_FALSE(IsValidShape(MakeShape({unknown}), IMX_MAXIMUM_SIZE));

  // An internal node needs two dimensions that are both maxima; a second one of actual size spoils
  // it.
  const ImxDimension at_most = {IMX_MAXIMUM_SIZE, 7};
  EXPECT_TRUE(IsValidInternalNodeShape(MakeShape({at_most, at_most})));
  EXPECT_FALSE(IsValidInternalNodeShape(MakeShape({at_most, seven})));
  EXPECT_FALSE(IsValidInternalNodeShape(MakeShape({at_most})));
}

TEST(ParameterTypeTest, StorageHoldsAllComponentsOfPackedPixels) {
  struct Case {
    ImxNumericType type;
    int layout;
    int last_extent;
    bool is_valid;
  };
  // A last extent of 3 holds the components of a 656 pixel, but not the four of a 1010102 pixel.
  for (const Case& c : {Case{IMX_PACKED1010102, IMX_LAYOUT_LINEAR, 4, true},
                        {IMX_PACKED1010102, IMX_LAYOUT_LINEAR, 3, false},
                        {IMX_PACKED1010102, 4, 4, false},
                        {IMX_PACKED656, IMX_LAYOUT_TILED, 3, true},
                        {IMX_UINT10, IMX_LAYOUT_PACKED_UINT10, 5, true},
                        {IMX_UINT12, IMX_LAYOUT_PACKED_UINT10, 5, false},
                        {IMX_FLOAT16, IMX_LAYOUT_PLANAR, 5, true},
                        {static_cast<ImxNumericType>(15), 0, 5, false}}) {
    const ImxStorage storage = {c.type, static_cast<ImxLayout>(c.layout)};
    EXPECT_EQ(
        IsValidStorage(storage, MakeShape({{IMX_ACTUAL_SIZE, c.last_extent}})),
        c.is_valid)
        << c.type << " in layout " << c.layout << ", " << c.last_extent;
  }
}

TEST(ParameterTypeTest, ProgramsGetScalarsAsInt64) {
  const int32_t minus_one = -1;
  // All four bytes are ones, so the results show only width and sign: 255 for IMX_INT8, which is
  // not sign-extended, but -1 for IMX_INT16.
  EXPECT_EQ(ReadScalarAsInt64(IMX_INT8, &minus_one), 255);
  EXPECT_EQ(ReadScalarAsInt64(IMX_INT16, &minus_one), -1);
  EXPECT_EQ(ReadScalarAsInt64(IMX_UINT16, &minus_one), 65535);
  EXPECT_EQ(ReadScalarAsInt64(IMX_INT32, &minus_one), -1);
  EXPECT_EQ(ReadScalarAsInt64(IMX_UINT32, &minus_one), 0xffffffff);
  const float one = 1;
  // A float comes back as its bits, not as the number 1, and a half float as nothing.
  EXPECT_EQ(ReadScalarAsInt64(IMX_FLOAT32, &one), 0x3f800000);
  EXPECT_EQ(ReadScalarAsInt64(IMX_FLOAT16, &one), std::nullopt);
}

TEST(ParameterTypeTest, CountsWithoutOverflow) {
  const ImxDimension huge = {IMX_ACTUAL_SIZE, int64_t{1} << 40};
  EXPECT_EQ(NumElements(MakeShape({})), 1);
  // 2^40 times 2^40 is 2^80, which does not fit, so the count stops at INT64_MAX.
  EXPECT_EQ(NumElements(MakeShape({huge, huge})), INT64_MAX);
  EXPECT_EQ(NumericTypeSizeInBytes(IMX_FLOAT16), 2);
}

TEST(ParameterTypeTest, Prints) {
  const ImxParameterType type = {
      MakeShape({{IMX_ACTUAL_SIZE, 640, -2}, {IMX_ACTUAL_SIZE, 480}}),
      IMX_UINT8};
  EXPECT_EQ(ToText(type), "(2)[-2:640][0:480],uint8");
  EXPECT_EQ(ToText(IMX_PACKED1010102), "packed1010102");
}

}  // namespace
}  // namespace imx_internal
