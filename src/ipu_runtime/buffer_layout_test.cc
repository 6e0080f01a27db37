#include "ipu_runtime/buffer_layout.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"

namespace ipu_runtime {
namespace {

struct LayoutCase {
  const char* name;
  std::vector<halide_dimension_t> dimensions;
  std::optional<ImxLayout> layout;
  bool is_dense;
};

class BufferLayoutTest : public testing::TestWithParam<LayoutCase> {};

TEST_P(BufferLayoutTest, FollowsFromStrides) {
  std::vector<halide_dimension_t> dim = GetParam().dimensions;
  halide_buffer_t buffer = {};
  buffer.type = halide_type_t(halide_type_uint, 8);
  buffer.dimensions = static_cast<int32_t>(dim.size());
  buffer.dim = dim.data();
  EXPECT_EQ(GetLayout(buffer), GetParam().layout);
  EXPECT_EQ(IsDense(buffer), GetParam().is_dense);
}

INSTANTIATE_TEST_SUITE_P(
    Buffer, BufferLayoutTest,
    testing::Values(
        LayoutCase{"Scalar", {}, IMX_LAYOUT_PLANAR, true},
        LayoutCase{
            "Dense", {{0, 640, 1}, {0, 480, 640}}, IMX_LAYOUT_PLANAR, true},
        LayoutCase{
            "Padded", {{0, 640, 1}, {0, 480, 704}}, IMX_LAYOUT_PLANAR, false},
        LayoutCase{"Interleaved",
                   {{0, 640, 3}, {0, 480, 1920}, {0, 3, 1}},
                   IMX_LAYOUT_LINEAR,
                   false},
        LayoutCase{"PixelsOverlap",
                   {{0, 640, 2}, {0, 480, 1920}, {0, 3, 1}},
                   std::nullopt,
                   false},
        LayoutCase{
            "RowsOverlap", {{0, 640, 1}, {0, 480, 639}}, std::nullopt, false},
        LayoutCase{"EverySecondColumn",
                   {{0, 320, 2}, {0, 480, 640}},
                   std::nullopt,
                   false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace ipu_runtime
