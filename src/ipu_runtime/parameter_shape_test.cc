/*
 * Checks the shapes and strides that buffers get for the host API, and the texts and names of
 * parameters. Each case allocates a buffer on a fake of the host API, wraps it in an input
 * parameter and compares the node's extents and the binding's strides with the expected ones. Both
 * are read side by side, since a stride of 0 has to be derivable from the shape.
 */
#include "ipu_runtime/parameter_shape.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/fake_imx.h"

namespace ipu_runtime {
namespace {

using testing::ElementsAreArray;

// A buffer and what the host should see of it. The dimensions are given as minimum, extent and
// stride in elements, the expected strides in bytes.
struct ShapeCase {
  const char* name;
  int bits;
  std::vector<halide_dimension_t> dimensions;
  Usage usage;
  int packed_type;
  std::vector<int64_t> extents;
  std::vector<int64_t> strides;
};

class ParameterShapeTest : public testing::TestWithParam<ShapeCase> {};

TEST_P(ParameterShapeTest, IsThatOfTheHostApi) {
  const ShapeCase& c = GetParam();
  FakeImx fake;
  // A copy, because the buffer needs a pointer to dimensions that aren't const, and the test's
  // parameter is.
  std::vector<halide_dimension_t> dim = c.dimensions;
  halide_buffer_t buffer = {};
  buffer.type = halide_type_t(halide_type_uint, static_cast<uint8_t>(c.bits));
  buffer.dimensions = static_cast<int32_t>(dim.size());
  buffer.dim = dim.data();
  // Node and binding both need a device handle, which the buffer has only after this.
  ASSERT_EQ(halide_device_and_host_malloc(nullptr, &buffer,
                                          halide_ipu_device_interface()),
            0);
  // Has to follow the allocation, as the packed type is read from the device handle.
  halide_ipu_set_packed_type(nullptr, &buffer, c.packed_type);
  PipelineParameter parameter;
  parameter.name = "image.buffer";
  parameter.kind = PipelineParameter::kInput;
  parameter.type = buffer.type;
  parameter.usage = c.usage;
  parameter.buffer = &buffer;

  const auto info = GetTransferNodeInfo(parameter, nullptr);
  const auto binding = GetBinding(parameter, nullptr);
  ASSERT_TRUE(info.has_value());
  ASSERT_TRUE(binding.has_value());
  std::vector<int64_t> extents, strides;
  // Goes by the number of dimensions in the host's shape, which for interleaved images is larger
  // than the buffer's.
  for (int i = 0; i < info->parameter_type.shape.dimensions; ++i) {
    extents.push_back(info->parameter_type.shape.dimension[i].extent);
    strides.push_back(binding->buffer_config.host_strides_in_bytes[i]);
  }
  EXPECT_THAT(extents, ElementsAreArray(c.extents));
  EXPECT_THAT(strides, ElementsAreArray(c.strides));
  EXPECT_EQ(halide_device_and_host_free(nullptr, &buffer), 0);
}

// "Padded" has rows of 704 elements of 2 bytes, thus 1408, while "Dense" leaves both strides at 0.
// "Chroma" is interleaved: its components move to the end, and the dimension it lacks has extent 1
// and stride 0. "Histogram" turns 1024 bins into 4 tiles.
INSTANTIATE_TEST_SUITE_P(
    Buffer, ParameterShapeTest,
    testing::Values(ShapeCase{"Dense",
                              16,
                              {{0, 640, 1}, {0, 480, 640}},
                              Usage::kInOut,
                              0,
                              {640, 480},
                              {0, 0}},
                    ShapeCase{"Padded",
                              16,
                              {{0, 640, 1}, {0, 480, 704}},
                              Usage::kInOut,
                              0,
                              {640, 480},
                              {0, 1408}},
                    ShapeCase{"Chroma",
                              8,
                              {{0, 192, 2}, {0, 1024, 384}, {0, 2, 1}},
                              Usage::kInOut,
                              0,
                              {192, 1024, 1, 2},
                              {2, 384, 0, 1}},
                    ShapeCase{"TenBits",
                              16,
                              {{0, 640, 1}, {0, 480, 704}},
                              Usage::kInOut,
                              1,
                              {640, 480},
                              {0, 1408}},
                    ShapeCase{"Histogram",
                              16,
                              {{0, 1, 1}, {0, 1, 1}, {0, 1024, 1}},
                              Usage::kHistogram,
                              0,
                              {16, 16, 4},
                              {0, 0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(PipelineParameterTest, DescribesItself) {
  PipelineParameter parameter;
  parameter.index = 0;
  parameter.name = "gaussian_l0.extent.0";
  parameter.value = 640;
  EXPECT_EQ(
      ToText(parameter),
      "[0:gaussian_l0.extent.0:scalar:int32:640:none:late:stripe_width0]");
  // Only the ending ".buffer" is dropped from a symbol's name; that of an extent stays whole.
  EXPECT_EQ(parameter.GetSymbolName(), "__gaussian_l0.extent.0");
  parameter.name = "gaussian_l0.buffer";
  EXPECT_EQ(parameter.GetSymbolName(), "__gaussian_l0");
  // The host API gets no 64-bit integers, so there is no element type for them.
  parameter.type = halide_type_t(halide_type_int, 64);
  EXPECT_EQ(parameter.GetElementType(), std::nullopt);
}

}  // namespace
}  // namespace ipu_runtime
