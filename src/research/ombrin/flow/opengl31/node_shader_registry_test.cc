/*
 * Checks how the registry chooses among generators and what it reports when all refuse. Generate
 * builds a graph with a single node from a TestNode and passes it to a new registry, so the cases
 * share no state. One test compares the complete error text, the other recognizes the chosen
 * shader by the workload and workgroup in its code. Nothing is compiled or run on a GPU.
 */
#include "research/ombrin/flow/opengl31/node_shader_registry.h"

#include <any>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

// The type is text, so a case can also name an operation that the registry does not have.
struct TestNode {
  std::string type;
  std::any attributes;
  std::vector<BHWC> inputs;
  BHWC output;
};

util::Status Generate(const TestNode& test_node, GeneratedCode* code) {
  Model graph;
  std::vector<ValueId> inputs;
  for (const BHWC& shape : test_node.inputs) {
    inputs.push_back(AddInput(shape, &graph));
  }
  // The operation goes in as unknown, and the type is overwritten below with the text of the case,
  // which is what the registry compares.
  AddOperation(OperationType::kUnknown, test_node.attributes, inputs,
               test_node.output, &graph);
  // The graph holds just the one operation added above, so it is the first node.
  Node* const node = graph.Nodes()[0];
  node->operation.type = test_node.type;
  const GpuInfo gpu_info;
  return NewNodeShaderRegistry()->GenerateCode({&graph, &gpu_info, node, {}},
                                               code);
}

// Eight channels fill exactly two slices of four, which the concat cases below depend on.
constexpr BHWC kShape = {1, 4, 4, 8};

TEST(NodeShaderRegistryTest, TellsAllReasonsWhyNothingSuits) {
  // The padding of 2 is as large as the larger of the two sizes given here, so the pooling with
  // indices refuses it. Plain pooling refuses the same attributes for their type.
  const Pooling2DAttributes all_padding = {
      PoolingType::kMaxIndices, {1, 1}, {2, 2}, {{0, 2}, {0, 0}}};
  // The reasons are what follows the common beginning of the message. No entry takes "mul", so
  // nothing follows there, while "concat" collects one reason from each of its four entries, in
  // table order. The first reshape fails on the count, 4 * 4 * 9 = 144 against 128. The second has
  // the right count, but its attribute names another shape than the output.
  const struct {
    TestNode node;
    const char* reasons;
  } cases[] = {
      {{"mul", {}, {kShape}, kShape}, ""},
      {{"add", AddAttributes(), {kShape, {1, 4, 4, 4}}, kShape},
       "Shapes are not equal"},
      {{"apply_mask", {}, {kShape, kShape}, kShape},
       "This case is not supported by apply mask operation"},
      {{"subtract", {}, {kShape}, kShape},
       "This case is not supported by subtract operation"},
      {{"multiply_scalar", MultiplyScalarAttributes(), {kShape}, kShape},
       "Empty parameters for Multiplication."},
      {{"prelu",
        PReLUAttributes{0, Tensor<Linear>{"", {16}, std::vector<float>(16)}},
        {kShape},
        kShape},
       "Alpha shape does not match the number of channels."},
      {{"prelu",
        PReLUAttributes{0, Tensor<HWC>{"", {1, 1, 8}, std::vector<float>(8)}},
        {kShape},
        kShape},
       "Alpha shape does not match input shape."},
      {{"concat",
        ConcatAttributes{Axis::kWidth},
        {kShape, {1, 5, 4, 8}},
        kShape},
       "This specific case is not supported, "
       "This case is not supported by aligned concat, "
       "This case is not supported by flat concat, "
       "This case is not supported by concat"},
      {{"pad",
        PadAttributes{PaddingContentType::kZeros, {}, {0, 0, -1}},
        {kShape},
        kShape},
       "Negative padding is not supported."},
      {{"pooling_2d", all_padding, {kShape}, kShape},
       "Incorrect attributes' type."},
      {{"max_pooling_indices", all_padding, {kShape}, kShape},
       "Padding is bigger than kernel."},
      {{"reshape", ReshapeAttributes{kShape}, {{1, 4, 4, 9}}, kShape},
       "Dimensions product is reshape don't match"},
      {{"reshape", ReshapeAttributes{{1, 8, 2, 8}}, {kShape}, kShape},
       "Dimensions for output does not match new_shape attribute"},
      {{"soft_max", SoftMaxAttributes{Axis::kWidth}, {kShape}, kShape},
       "Softmax is only supported for channels axis."},
      {{"upsample_2d", Upsample2DAttributes(), {{1, 5, 4, 8}}, kShape},
       "Output size is less than input size."},
      {{"upsample_2d", Upsample2DAttributes{{4, 4}}, {{1, 2, 2, 8}}, kShape},
       "Upsample2D supports only bilinear type."}};
  for (const auto& c : cases) {
    GeneratedCode code;
    const util::Status status = Generate(c.node, &code);
    EXPECT_EQ(status.CanonicalCode(), util::error::NOT_FOUND) << c.node.type;
    EXPECT_EQ(status.message(),
              std::string("Suitable node shader is not found: ") + c.reasons);
  }
}

// Makes a convolution without padding for inputs of one channel. The output size is (input - size)
// / stride + 1, so 11 pixels with size 7 and stride 4 give (11 - 7) / 4 + 1 = 2.
Convolution2DAttributes Convolution(int32_t size, int32_t stride,
                                    int32_t output_channels) {
  Convolution2DAttributes attr;
  attr.strides = {stride, stride};
  attr.padding = {{0, 0}, {0, 0}};
  attr.weights.shape = {output_channels, size, size, 1};
  // There are as many weights as the shape asks for, all zero. Their values do not matter, since
  // the test looks only at workload and workgroup.
  attr.weights.data.resize(ElementCount(attr.weights.shape));
  return attr;
}

// The first shader that suits is the fastest.
TEST(NodeShaderRegistryTest, PrefersSpecialShaders) {
  // The code does not tell which generator wrote it, so the sizes serve as its mark. In the first
  // case one invocation handles two pixels: a width of 8 gives 4, and 9 channels give 3 slices,
  // hence {4, 5, 3}. An odd width of 7 or a stride of 2 leads to other shaders. Two inputs of
  // whole slices and three of them also part ways, the latter with a workload of {4, 4, 1}.
  const struct {
    const char* name;
    TestNode node;
    uint3 workload, workgroup;
  } cases[] = {
      {"1x1 with two pixels",
       {"convolution_2d", Convolution(1, 1, 9), {{1, 5, 8, 1}}, {1, 5, 8, 9}},
       {4, 5, 3},
       {16, 8, 2}},
      {"1x1 with one pixel",
       {"convolution_2d",
        Convolution(1, 1, 256),
        {{1, 5, 7, 1}},
        {1, 5, 7, 256}},
       {},
       {2, 8, 16}},
      {"1x1 with strides",
       {"convolution_2d", Convolution(1, 2, 9), {{1, 5, 8, 1}}, {1, 3, 4, 9}},
       {},
       {}},
      {"7x7",
       {"convolution_2d", Convolution(7, 4, 9), {{1, 11, 11, 1}}, {1, 2, 2, 9}},
       {},
       {8, 8, 8}},
      {"concat of whole slices",
       {"concat",
        ConcatAttributes{Axis::kChannels},
        {kShape, kShape},
        {1, 4, 4, 16}},
       {},
       {}},
      {"concat of other channels",
       {"concat",
        ConcatAttributes{Axis::kChannels},
        {kShape, kShape, kShape},
        {1, 4, 4, 24}},
       {4, 4, 1},
       {}}};
  for (const auto& c : cases) {
    GeneratedCode code;
    // Stops at a failure, because the sizes mean something only if a generator succeeded.
    ASSERT_TRUE(Generate(c.node, &code).ok()) << c.name;
    EXPECT_EQ(code.workload, c.workload) << c.name;
    EXPECT_EQ(code.workgroup, c.workgroup) << c.name;
  }
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
