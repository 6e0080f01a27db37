/*
 * Checks what the conversion makes of small models, be it a graph or an error message. Tests of
 * the fixture describe a model through writer_, convert it into graph_ and compare the text of the
 * graph, in which a node shows as operation(inputs)=output with the ids of its values; attributes
 * and tensors are then looked up by id. The expected texts therefore depend on the order in which
 * the parsers create nodes and values. RefusedModelTest runs a table of models and looks for the
 * reason for the refusal in the log, since the returned status is a general one.
 */
#include "research/ombrin/tool/tfl2model.h"

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/flow/test_util.h"
#include "research/ombrin/tool/operation_parser.h"
#include "research/ombrin/tool/tflite_operators.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace research::ombrin {
namespace {

using flow::BHWC;
using flow::HW;
using flow::HWC;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

// Writes a model, converts it and looks at the graph.
class Tfl2ModelTest : public testing::Test {
 protected:
  // A tensor that exists only while the model runs.
  int Tensor(const std::vector<int32_t>& shape) {
    // The names count only these tensors, t0, t1 and so on; constants do not advance the count.
    return writer_.AddTensor("t" + std::to_string(tensor_count_++), shape);
  }
  // All elements are 0.5, and their number is the product of the sizes: {2, 3, 3, 3} gives 54.
  int Constant(const std::vector<int32_t>& shape) {
    int64_t count = 1;
    for (const int32_t size : shape) count *= size;
    return writer_.AddConstant("constant", shape,
                               std::vector<float>(count, 0.5f));
  }

  util::Status Convert(const std::vector<int32_t>& inputs,
                       const std::vector<int32_t>& outputs,
                       const std::vector<HWC>* sizes = nullptr) {
    // The interpreter is kept, so that a test can convert the same model again with other
    // arguments. graph_ is not cleared, so it serves for one successful conversion.
    interpreter_.emplace(writer_.Finish(inputs, outputs));
    return ConvertTfliteToModel(interpreter_->model(), sizes, &graph_);
  }
  std::string Converted(const std::vector<int32_t>& inputs,
                        const std::vector<int32_t>& outputs) {
    // EXPECT rather than ASSERT, which cannot be used in a function that returns a value.
    EXPECT_TRUE(Convert(inputs, outputs).ok());
    return TextOf(graph_);
  }

  template <typename Attributes>
  const Attributes& AttributesOf(flow::NodeId node) const {
    return graph_.NodeById(node)->operation.As<Attributes>();
  }
  const flow::TensorRef& TensorOf(flow::ValueId value) const {
    return graph_.ValueById(value)->tensor;
  }

  TfLiteModelWriter writer_;
  int tensor_count_ = 0;
  std::optional<TfLiteTestInterpreter> interpreter_;
  flow::Model graph_;
};

// The options give the stride as width 3, then height 2. Height 5 yields 3 rows, which need (3 -
// 1) * 2 + 3 = 7, so one row is added on each side; width 6 yields 2 columns, which need (2 - 1) *
// 3 + 3 = 6 and no padding.
TEST_F(Tfl2ModelTest, ConvolutionBringsItsConstants) {
  const int input = Tensor({1, 5, 6, 3});
  const int output = Tensor({1, 3, 2, 2});
  const int weights = Constant({2, 3, 3, 3});
  const int bias = writer_.AddConstant("bias", {2}, {1, 2});
  writer_.AddOperator(
      kTfLiteConv2D, {input, weights, bias}, {output},
      TfLiteConv2DOptions{kTfLitePaddingSame, 3, 2, kTfLiteActivationReLU6});
  // The activation becomes a node of its own. It writes value 1, the output of the model, while
  // the convolution writes the new value 2, whose name is made from that of the output and the
  // operation.
  EXPECT_EQ(Converted({input}, {output}), "convolution_2d(0)=2 relu(2)=1");
  const auto& attr = AttributesOf<flow::Convolution2DAttributes>(0);
  EXPECT_EQ(attr.strides, (HW{2, 3}));
  EXPECT_EQ(attr.padding.prepended, (HW{1, 0}));
  EXPECT_EQ(attr.padding.appended, (HW{1, 0}));
  EXPECT_EQ(attr.weights.shape, (flow::OHWI{2, 3, 3, 3}));
  EXPECT_EQ(attr.weights.data.size(), 54);
  EXPECT_THAT(attr.bias.data, ElementsAre(1, 2));
  EXPECT_EQ(attr.bias.name, "bias");
  EXPECT_EQ(AttributesOf<flow::ReLUAttributes>(1).clip, 6.0f);
  EXPECT_EQ(TensorOf(1).name, "t1");
  EXPECT_EQ(TensorOf(2).name, "t1_PassThrough_convolution_2d");
  EXPECT_EQ(TensorOf(2).shape, (BHWC{1, 3, 2, 2}));
}

// The padding is that of a convolution leading back from 9 columns to 5: (5 - 1) * 2 + 4 - 9 = 3,
// split into 1 before and 2 after, as the odd column goes to the end.
TEST_F(Tfl2ModelTest, TransposedConvolutionIsPaddedLikeItsOutput) {
  const int shape = writer_.AddIntegers("shape", {4}, {1, 1, 9, 1});
  const int input = Tensor({1, 1, 5, 1});
  const int output = Tensor({1, 1, 9, 1});
  const int weights = Constant({1, 1, 4, 1});
  // The builtin operator lists the output shape first and its input last, unlike the custom one
  // with a bias.
  writer_.AddOperator(kTfLiteTransposeConv, {shape, weights, input}, {output},
                      TfLiteTransposeConvOptions{kTfLitePaddingSame, 2, 1});
  EXPECT_EQ(Converted({input}, {output}), "convolution_transposed(0)=1");
  const auto& attr = AttributesOf<flow::ConvolutionTransposedAttributes>(0);
  EXPECT_EQ(attr.stride, (HW{1, 2}));
  EXPECT_EQ(attr.padding.prepended, (HW{0, 1}));
  EXPECT_EQ(attr.padding.appended, (HW{0, 2}));
}

// Seven rows at stride 2 give 4 places for the window, which cover (4 - 1) * 2 + 3 = 9 rows, so
// one row is added on each side. The columns work the same way.
TEST_F(Tfl2ModelTest, MaxPoolingTakesTwoNodes) {
  const int input = Tensor({1, 7, 7, 3});
  const int output = Tensor({1, 4, 4, 3});
  writer_.AddOperator(kTfLiteMaxPool2D, {input}, {output},
                      TfLitePool2DOptions{kTfLitePaddingSame, 2, 2, 3, 3});
  // The first node gives the indices, value 2, and the second reads them along with the input.
  // Only the second one writes the tensor that the model names as its output.
  EXPECT_EQ(Converted({input}, {output}),
            "max_pooling_indices(0)=2 pooling_2d(0,2)=1");
  EXPECT_EQ(TensorOf(2).name, "t1_Indices");
  EXPECT_EQ(TensorOf(2).shape, (BHWC{1, 4, 4, 3}));
  EXPECT_EQ(AttributesOf<flow::Pooling2DAttributes>(0).type,
            flow::PoolingType::kMaxIndices);
  const auto& attr = AttributesOf<flow::Pooling2DAttributes>(1);
  EXPECT_EQ(attr.type, flow::PoolingType::kMaxForward);
  EXPECT_EQ(attr.kernel, (HW{3, 3}));
  EXPECT_EQ(attr.padding.prepended, (HW{1, 1}));
}

// The results of the pooling are declared as {1, 1, 1, 1}, so their shapes must come from input
// and options: 4 by 7 at stride 2 gives 2 by 4, with one column of padding.
TEST_F(Tfl2ModelTest, CustomPoolingKnowsItsShapes) {
  const int input = Tensor({1, 4, 7, 3});
  const int pooled = Tensor({1, 1, 1, 1});
  const int indices = Tensor({1, 1, 1, 1});
  const int as_before = Tensor({1, 4, 7, 3});
  const int unknown = Tensor({1, 1, 1, 1});
  const TfLitePool2DOptions options = {kTfLitePaddingSame, 2, 2, 2, 2};
  writer_.AddCustomOperator(kMaxPoolingWithArgmax2D, {input}, {pooled, indices},
                            options);
  writer_.AddCustomOperator(kMaxUnpooling2D, {pooled, indices}, {as_before},
                            options);
  // Inputs and options are the same as before, so the declared shape makes the difference: 4 by 7
  // is kept above, whereas {1, 1, 1, 1} gives way to the full 2 * 2 = 4 rows and 4 * 2 = 8
  // columns.
  writer_.AddCustomOperator(kMaxUnpooling2D, {pooled, indices}, {unknown},
                            options);
  EXPECT_EQ(Converted({input}, {as_before, unknown}),
            "max_pooling_indices(0)=2 pooling_2d(0,2)=1 "
            "max_unpooling_indices(1,2)=3 max_unpooling_indices(1,2)=4");
  EXPECT_EQ(TensorOf(1).shape, (BHWC{1, 2, 4, 3}));
  EXPECT_EQ(TensorOf(2).shape, (BHWC{1, 2, 4, 3}));
  EXPECT_EQ(TensorOf(3).shape, (BHWC{1, 4, 7, 3}));
  EXPECT_EQ(AttributesOf<flow::Pooling2DAttributes>(2).padding.appended,
            (HW{0, 1}));
  EXPECT_EQ(TensorOf(4).shape, (BHWC{1, 4, 8, 3}));
}

// The weights {2, 2, 2, 3} are 2 output channels, a kernel of 2 by 2 and 3 input channels. The
// bias has one element for each output channel.
TEST_F(Tfl2ModelTest, TransposedConvolutionCanHaveABias) {
  const int input = Tensor({1, 2, 2, 3});
  const int output = Tensor({1, 4, 4, 2});
  const int weights = Constant({2, 2, 2, 3});
  const int bias = Constant({2});
  writer_.AddCustomOperator(
      kConvolution2DTransposeBias, {input, weights, bias}, {output},
      TfLiteTransposeConvOptions{kTfLitePaddingSame, 2, 2});
  EXPECT_EQ(Converted({input}, {output}), "convolution_transposed(0)=1");
  const auto& attr = AttributesOf<flow::ConvolutionTransposedAttributes>(0);
  EXPECT_EQ(attr.stride, (HW{2, 2}));
  EXPECT_THAT(attr.bias.data, ElementsAre(0.5f, 0.5f));
}

// The single 7 is repeated for the 3 channels, while the constant of {1, 1, 3} already has one
// element for each.
TEST_F(Tfl2ModelTest, ConstantOperandHoldsForEveryChannel) {
  const int input = Tensor({1, 4, 4, 3});
  const int scaled = Tensor({1, 4, 4, 3});
  const int output = Tensor({1, 4, 4, 3});
  const int one = writer_.AddConstant("one", {1}, {7});
  const int three = writer_.AddConstant("three", {1, 1, 3}, {1, 2, 3});
  writer_.AddOperator(kTfLiteMul, {input, one}, {scaled},
                      TfLiteArithmeticOptions{kTfLiteActivationReLUN1To1});
  // The constant comes first here, yet it ends up in the attributes like the one that came second
  // above.
  writer_.AddOperator(kTfLiteAdd, {three, scaled}, {output},
                      TfLiteArithmeticOptions{});
  EXPECT_EQ(Converted({input}, {output}),
            "multiply_scalar(0)=2 relu(2)=1 add(1)=3");
  EXPECT_THAT(std::get<flow::Tensor<flow::Linear>>(
                  AttributesOf<flow::MultiplyScalarAttributes>(0).param)
                  .data,
              ElementsAre(7, 7, 7));
  // This activation has a lower bound as well, hence the floor next to the clip.
  EXPECT_EQ(AttributesOf<flow::ReLUAttributes>(1).floor, -1.0f);
  EXPECT_EQ(AttributesOf<flow::ReLUAttributes>(1).clip, 1.0f);
  EXPECT_THAT(std::get<flow::Tensor<flow::Linear>>(
                  AttributesOf<flow::AddAttributes>(2).param)
                  .data,
              ElementsAre(1, 2, 3));
}

// Axes count from zero in the order batch, height, width, channels: axis 3 joins 3 + 5 = 8
// channels, and axis 1 joins 8 + 2 = 10 rows.
TEST_F(Tfl2ModelTest, ConcatenationFindsItsAxis) {
  const int a = Tensor({1, 8, 8, 3});
  const int b = Tensor({1, 8, 8, 5});
  const int ab = Tensor({1, 8, 8, 8});
  const int zeros =
      writer_.AddConstant("zeros", {1, 2, 8, 8}, std::vector<float>(128));
  const int output = Tensor({1, 10, 8, 8});
  writer_.AddOperator(kTfLiteConcatenation, {a, b}, {ab},
                      TfLiteConcatenationOptions{3});
  writer_.AddOperator(kTfLiteConcatenation, {ab, zeros}, {output},
                      TfLiteConcatenationOptions{1});
  // The constant operand gets a node of its own, which has no inputs, instead of a place in the
  // attributes.
  EXPECT_EQ(Converted({a, b}, {output}),
            "concat(0,1)=2 const()=3 concat(2,3)=4");
  EXPECT_EQ(AttributesOf<flow::ConcatAttributes>(0).axis,
            flow::Axis::kChannels);
  EXPECT_EQ(AttributesOf<flow::ConcatAttributes>(2).axis, flow::Axis::kHeight);
  EXPECT_EQ(TensorOf(3).name, "zeros");

  flow::Model simplified;
  ASSERT_TRUE(
      ConvertTfliteToModelWithTransforms(interpreter_->model(), &simplified)
          .ok());
  // Appending rows of zeros is the same as padding, so the constant is no longer needed. The
  // remaining values keep their ids, which leaves a gap at 3.
  EXPECT_EQ(TextOf(simplified), "concat(0,1)=2 pad(2)=4");
}

// The input has 2 * 3 * 4 = 24 elements and is first reshaped into one row to match the 24 columns
// of the weights. The second layer reads {1, 5}, which counts as 1 by 1 with 5 channels and needs
// no reshaping.
TEST_F(Tfl2ModelTest, FullyConnectedLayerWantsARow) {
  const int input = Tensor({1, 2, 3, 4});
  const int hidden = Tensor({1, 5});
  const int output = Tensor({1, 2});
  const int first = Constant({5, 24});
  const int second = Constant({2, 5});
  // The -1 marks a bias that is left out. The second layer does not list one at all, and both
  // forms are accepted.
  writer_.AddOperator(kTfLiteFullyConnected, {input, first, -1}, {hidden},
                      TfLiteFullyConnectedOptions{kTfLiteActivationReLU});
  writer_.AddOperator(kTfLiteFullyConnected, {hidden, second}, {output},
                      TfLiteFullyConnectedOptions{});
  EXPECT_EQ(Converted({input}, {output}),
            "reshape(0)=1 fully_connected(1)=3 relu(3)=2 fully_connected(2)=4");
  EXPECT_EQ(TensorOf(1).shape, (BHWC{1, 1, 1, 24}));
  EXPECT_EQ(TensorOf(2).shape, (BHWC{1, 1, 1, 5}));
  const auto& attr = AttributesOf<flow::FullyConnectedAttributes>(1);
  EXPECT_EQ(attr.weights.shape, (flow::OHWI{5, 1, 1, 24}));
  EXPECT_THAT(attr.bias.data, IsEmpty());
}

// The masks have one bit for each axis. Begin mask 2 is axis 1, so the 5 is ignored and the height
// starts at 0; end mask 4 is axis 2, so the 1 is ignored and the width ends at 8. The end of -1
// counts from behind: 8 - 1 = 7.
TEST_F(Tfl2ModelTest, SliceCountsFromTheEnd) {
  const int input = Tensor({1, 8, 8, 16});
  const int output = Tensor({1, 7, 6, 16});
  const int begin = writer_.AddIntegers("begin", {4}, {0, 5, 2, 0});
  const int end = writer_.AddIntegers("end", {4}, {1, -1, 1, 16});
  const int strides = writer_.AddIntegers("strides", {4}, {1, 1, 1, 1});
  writer_.AddOperator(kTfLiteStridedSlice, {input, begin, end, strides},
                      {output}, TfLiteStridedSliceOptions{2, 4});
  // Here the output has id 0 and the input id 1, the reverse of the other tests.
  EXPECT_EQ(Converted({input}, {output}), "slice(1)=0");
  const auto& attr = AttributesOf<flow::SliceAttributes>(0);
  EXPECT_EQ(attr.starts, (HWC{0, 2, 0}));
  EXPECT_EQ(attr.ends, (HWC{7, 8, 16}));
}

// The operators form a chain. The paddings are pairs of before and after for each axis: 2 rows
// before make 8 + 2 = 10, 1 channel after makes 2 + 1 = 3, and the flat tensor gets 10 * 9 * 3 =
// 270 elements.
TEST_F(Tfl2ModelTest, OperatorsWithoutMuchToSay) {
  const int input = Tensor({1, 4, 4, 2});
  const int bigger = Tensor({1, 8, 9, 2});
  const int padded = Tensor({1, 10, 9, 3});
  const int sloped = Tensor({1, 10, 9, 3});
  const int flat = Tensor({1, 270});
  const int output = Tensor({1, 270});
  const int size = writer_.AddIntegers("size", {2}, {8, 9});
  const int paddings =
      writer_.AddIntegers("paddings", {4, 2}, {0, 0, 2, 0, 0, 0, 0, 1});
  const int slopes = Constant({1, 1, 3});
  const int shape = writer_.AddIntegers("shape", {2}, {1, 270});
  writer_.AddOperator(kTfLiteResizeBilinear, {input, size}, {bigger},
                      TfLiteResizeBilinearOptions{true});
  writer_.AddOperator(kTfLitePad, {bigger, paddings}, {padded});
  writer_.AddOperator(kTfLitePReLU, {padded, slopes}, {sloped});
  writer_.AddOperator(kTfLiteReshape, {sloped, shape}, {flat});
  writer_.AddOperator(kTfLiteSoftmax, {flat}, {output}, TfLiteSoftmaxOptions{});
  EXPECT_EQ(Converted({input}, {output}),
            "upsample_2d(0)=1 pad(1)=2 prelu(2)=3 reshape(3)=4 soft_max(4)=5");
  const auto& upsample = AttributesOf<flow::Upsample2DAttributes>(0);
  EXPECT_EQ(upsample.new_shape, (HW{8, 9}));
  EXPECT_TRUE(upsample.align_corners);
  const auto& pad = AttributesOf<flow::PadAttributes>(1);
  EXPECT_EQ(pad.prepended, (HWC{2, 0, 0}));
  EXPECT_EQ(pad.appended, (HWC{0, 0, 1}));
  EXPECT_EQ(AttributesOf<flow::ReshapeAttributes>(3).new_shape,
            (BHWC{1, 1, 1, 270}));
}

// The middle tensor is read by the second operator and also asked for as a result. Value 1 has a
// consumer, so a third node copies it to value 3, which keeps the name t1.
TEST_F(Tfl2ModelTest, ResultThatTheGraphUsesIsAnOutputAllTheSame) {
  const int input = Tensor({1, 4, 4, 2});
  const int middle = Tensor({1, 4, 4, 2});
  const int output = Tensor({1, 4, 4, 2});
  writer_.AddOperator(kTfLiteReLU, {input}, {middle});
  writer_.AddOperator(kTfLiteLogistic, {middle}, {output});
  ASSERT_TRUE(Convert({input}, {middle, output}).ok());
  EXPECT_EQ(TextOf(graph_), "relu(0)=1 sigmoid(1)=2 add(1)=3");

  flow::Model simplified;
  ASSERT_TRUE(
      ConvertTfliteToModelWithTransforms(interpreter_->model(), &simplified)
          .ok());
  // The simplification must not drop the copy, even though its node adds nothing, or the graph
  // would lose an output.
  EXPECT_EQ(TextOf(simplified), TextOf(graph_));
  EXPECT_EQ(TensorOf(3).name, "t1");
}

TEST_F(Tfl2ModelTest, InputsCanBeResized) {
  const int input = Tensor({1, 4, 4, 2});
  const int output = Tensor({1, 4, 4, 2});
  writer_.AddOperator(kTfLiteReLU, {input}, {output});
  const std::vector<HWC> sizes = {{16, 8, 2}};
  ASSERT_TRUE(Convert({input}, {output}, &sizes).ok());
  // Value 1 is the output, so this shows that the new size has gone through the operator and not
  // just reached the input.
  EXPECT_EQ(TensorOf(1).shape, (BHWC{1, 16, 8, 2}));

  // The model has one input, so two sizes are refused before the delegate runs, and graph_ still
  // holds the first result.
  const std::vector<HWC> too_many = {{1, 1, 1}, {1, 1, 1}};
  EXPECT_THAT(
      ConvertTfliteToModel(interpreter_->model(), &too_many, &graph_).message(),
      HasSubstr("(input_sizes->size())==(interpreter->inputs().size())"));
}

TEST_F(Tfl2ModelTest, UnknownOperatorIsNamed) {
  int tensor = Tensor({1, 4, 4, 2});
  const int input = tensor;
  // The operator with index 3 is the unknown one. It counts among the remaining ones, so 3 come
  // before it and 3 remain.
  for (int i = 0; i < 6; ++i) {
    const int next = Tensor({1, 4, 4, 2});
    constexpr int kFloor = 8;
    writer_.AddOperator(i == 3 ? kFloor : kTfLiteReLU, {tensor}, {next});
    tensor = next;
  }
  // Has to exist before the conversion in order to catch its messages.
  const base::LogCapture log;
  EXPECT_EQ(Convert({input}, {tensor}),
            util::InternalError("Conversion from TfLite model failed."));
  EXPECT_THAT(
      log.Warnings(),
      Contains(EndsWith(
          "WARNING: FLOOR cannot be handled by this delegate.  Only the first "
          "3 ops will run on the GPU, and the remaining 3 on the CPU.")));
}

// Operator 0 reads tensor 1, which operator 1 computes from the result of operator 0, so neither
// order would work.
TEST_F(Tfl2ModelTest, OperatorsThatNeedEachOtherAreRefused) {
  const int input = Tensor({1, 1, 1, 4});
  const int output = Tensor({1, 1, 1, 4});
  const int half = Tensor({1, 1, 1, 4});
  writer_.AddOperator(kTfLiteAdd, {input, output}, {half},
                      TfLiteArithmeticOptions{});
  writer_.AddOperator(kTfLiteReLU, {half}, {output});
  const base::LogCapture log;
  EXPECT_FALSE(Convert({input}, {output}).ok());
  EXPECT_THAT(log.Warnings(),
              Contains(EndsWith(
                  "Tensor 1 is read or written before node 1 writes it.")));
}

// Both operators write tensor 1. The second write is reported, at node 1, with the same message as
// a read that comes too early.
TEST_F(Tfl2ModelTest, OperatorsWithTheSameResultAreRefused) {
  const int input = Tensor({1, 1, 1, 4});
  const int output = Tensor({1, 1, 1, 4});
  writer_.AddOperator(kTfLiteReLU, {input}, {output});
  writer_.AddOperator(kTfLiteReLU6, {input}, {output});
  const base::LogCapture log;
  EXPECT_FALSE(Convert({input}, {output}).ok());
  EXPECT_THAT(log.Warnings(),
              Contains(EndsWith(
                  "Tensor 1 is read or written before node 1 writes it.")));
}

// The limit for the version depends on the operator: the convolution stops at 1, the depthwise one
// at 2. For the custom operator, version 9 is no obstacle, but the name has to match in full.
TEST(SupportedOperationsTest, VersionAndCustomNameCount) {
  EXPECT_TRUE(IsOperationSupported(kTfLiteConv2D, 1, ""));
  EXPECT_FALSE(IsOperationSupported(kTfLiteConv2D, 2, ""));
  EXPECT_TRUE(IsOperationSupported(kTfLiteDepthwiseConv2D, 2, ""));
  EXPECT_FALSE(IsOperationSupported(kTfLiteDepthwiseConv2D, 3, ""));
  EXPECT_TRUE(IsOperationSupported(kTfLiteCustom, 9, "MaxUnpooling2D"));
  EXPECT_FALSE(IsOperationSupported(kTfLiteCustom, 1, "MaxUnpooling"));
  EXPECT_FALSE(IsOperationSupported(26, 1, ""));  // SPACE_TO_DEPTH
}

// Models that TensorFlow Lite takes, but not the graph.
struct RefusedCase {
  // Becomes part of the name of the test, so it has to be unique and made of letters, digits or
  // underscores.
  const char* name;
  // Adds the operators between input and output. The lambdas capture nothing, so they convert to
  // plain function pointers and the table can be constexpr.
  void (*write)(TfLiteModelWriter* writer, int input, int output);
  const char* reason;
};

class RefusedModelTest : public testing::TestWithParam<RefusedCase> {};

// Input and output are added first and get the indices 0 and 1, so the tensors that a case adds
// start at 2.
TEST_P(RefusedModelTest, SaysWhy) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 4, 4, 2});
  const int output = writer.AddTensor("output", {1, 4, 4, 2});
  GetParam().write(&writer, input, output);
  const base::LogCapture log;
  TfLiteTestInterpreter interpreter(writer.Finish({input}, {output}));
  flow::Model graph;
  EXPECT_FALSE(ConvertTfliteToModel(interpreter.model(), nullptr, &graph).ok());
  EXPECT_THAT(log.Warnings(),
              Contains(testing::AllOf(HasSubstr("Failed to convert a model: "),
                                      HasSubstr(GetParam().reason))));
}

// With a kernel of five columns.
void AddDilatedConvolution(int32_t dilation, TfLiteModelWriter* writer,
                           int input, int output) {
  // The weights are 2 output channels, height 1, width 5 and 2 input channels, 20 elements
  // together. With a dilation of d, the kernel spans (5 - 1) * d + 1 columns.
  const int weights =
      writer->AddConstant("weights", {2, 1, 5, 2}, std::vector<float>(20));
  const int bias = writer->AddConstant("bias", {2}, {1, 2});
  TfLiteConv2DOptions options{kTfLitePaddingSame};
  options.dilation_width_factor = dilation;
  writer->AddOperator(kTfLiteConv2D, {input, weights, bias}, {output}, options);
}

constexpr RefusedCase kRefusedCases[] = {
    {"SharpSoftmax",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The expected text begins with the status code, so that is checked here, too.
       writer->AddOperator(kTfLiteSoftmax, {input}, {output},
                           TfLiteSoftmaxOptions{0.5f});
     },
     "generic::unimplemented: Softmax.beta != 1 is not supported."},
    {"HalfPixelCenters",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int size = writer->AddIntegers("size", {2}, {8, 8});
       writer->AddOperator(kTfLiteResizeBilinear, {input, size}, {output},
                           TfLiteResizeBilinearOptions{false, true});
     },
     "Half pixel centers are not supported."},
    {"SeveralImages",
     [](TfLiteModelWriter* writer, int input, int output) {
       // Both shapes have 32 elements, so the reshaping itself is valid. The batch of 2 is refused
       // even though it occurs only between an input and an output with a batch of 1.
       const int shape = writer->AddIntegers("shape", {4}, {2, 4, 4, 1});
       const int images = writer->AddTensor("images", {2, 4, 4, 1});
       writer->AddOperator(kTfLiteReshape, {input, shape}, {images});
       const int back = writer->AddIntegers("back", {4}, {1, 4, 4, 2});
       writer->AddOperator(kTfLiteReshape, {images, back}, {output});
     },
     "First dimension is supposed to be BATCH and always equal to 1."},
    {"Integers",
     [](TfLiteModelWriter* writer, int, int output) {
       const int shape = writer->AddIntegers("shape", {4}, {1, 4, 4, 2});
       const int integers = writer->AddTensor("integers", {1, 4, 4, 2},
                                              TfLiteModelWriter::Type::INT32);
       writer->AddOperator(kTfLiteReshape, {integers, shape}, {output});
     },
     "Unsupported tensor type"},
    {"BiasThatIsNotConstant",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The first tensor that the case adds, hence the 2 in the message. It is declared without
       // data.
       const int bias = writer->AddTensor("bias", {2});
       const int weights =
           writer->AddConstant("weights", {2, 1, 1, 2}, {1, 2, 3, 4});
       writer->AddOperator(kTfLiteConv2D, {input, weights, bias}, {output},
                           TfLiteConv2DOptions{});
     },
     "Missing tensor data: 2"},
    {"ConstantForEveryElement",
     [](TfLiteModelWriter* writer, int input, int output) {
       // A constant operand may differ between channels, but not between rows or columns, so 4 by
       // 4 by 2 elements do not fit into the attributes.
       const int constant = writer->AddConstant("constant", {1, 4, 4, 2},
                                                std::vector<float>(32));
       writer->AddOperator(kTfLiteAdd, {input, constant}, {output},
                           TfLiteArithmeticOptions{});
     },
     "Dimension can not be reduced to linear."},
    {"SumWithItself",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The graph links a value to the same node once at most, so it cannot serve as both
       // operands.
       writer->AddOperator(kTfLiteAdd, {input, input}, {output},
                           TfLiteArithmeticOptions{});
     },
     "Node is already a consumer of the value"},
    {"ShortCustomOptions",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int indices = writer->AddTensor("indices", {1, 4, 4, 2});
       // A single int32_t takes the place of the options and is too short to hold a
       // TfLitePool2DOptions.
       writer->AddCustomOperator(kMaxPoolingWithArgmax2D, {input},
                                 {output, indices}, int32_t{1});
     },
     "tf_options"},
    {"WindowThatNothingFills",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int indices = writer->AddTensor("indices", {1, 4, 4, 2});
       // Without padding, a window of 5 by 5 has 4 - 5 + 1 = 0 places in an input of 4 by 4.
       writer->AddCustomOperator(
           kMaxPoolingWithArgmax2D, {input}, {output, indices},
           TfLitePool2DOptions{kTfLitePaddingValid, 1, 1, 5, 5});
     },
     "Pooling leaves nothing of its input."},
    {"StrideOfZero",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int weights =
           writer->AddConstant("weights", {2, 1, 1, 2}, {1, 2, 3, 4});
       writer->AddCustomOperator(
           kConvolution2DTransposeBias, {input, weights}, {output},
           TfLiteTransposeConvOptions{kTfLitePaddingSame, 0, 0});
     },
     "Strides must be positive."},
    {"WeightsForOtherChannels",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The weights have one input channel, but the tensor has 2.
       const int weights = writer->AddConstant("weights", {2, 1, 1, 1}, {1, 2});
       writer->AddCustomOperator(kConvolution2DTransposeBias, {input, weights},
                                 {output});
     },
     "Weights do not match the channels of input and output."},
    {"SeveralOutputsPerChannel",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int weights =
           writer->AddConstant("weights", {1, 1, 1, 4}, {1, 2, 3, 4});
       TfLiteDepthwiseConv2DOptions options;
       // The 2 input channels times 2 make the 4 channels of the weights, so the model is
       // consistent in itself, but the parser does not take several outputs for a channel.
       options.depth_multiplier = 2;
       writer->AddOperator(kTfLiteDepthwiseConv2D, {input, weights}, {output},
                           options);
     },
     "depth_multiplier 2 != weights output channels 1"},
    {"SeveralOutputsPerChannelThatOptionsHide",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int weights =
           writer->AddConstant("weights", {1, 1, 1, 4}, {1, 2, 3, 4});
       // The default options do not give the mismatch away, so it takes a comparison of the 4
       // channels of the weights with the 2 of the input.
       writer->AddOperator(kTfLiteDepthwiseConv2D, {input, weights}, {output},
                           TfLiteDepthwiseConv2DOptions{});
     },
     "Every input channel needs weights of its own."},
    {"KernelThatReachesBackwards",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The span would be (5 - 1) * -1 + 1 = -3 columns.
       AddDilatedConvolution(-1, writer, input, output);
     },
     "Unsupported dilations: {hw, {1, -1}}"},
    {"KernelThatReachesBeyondAllTensors",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The span would be 4 * 2^30 + 1 columns, which 32 bits do not hold.
       AddDilatedConvolution(1 << 30, writer, input, output);
     },
     "Unsupported dilations: {hw, {1, 1073741824}}"},
    {"TensorThatNoBufferHolds",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int large = writer->AddIntegers("large", {2}, {8192, 16384});
       const int small = writer->AddIntegers("small", {2}, {4, 4});
       // This tensor alone is large, with 2^13 * 2^14 * 2 = 2^28 elements; the next operator
       // shrinks it to 4 by 4 again.
       const int middle = writer->AddTensor("middle", {1, 8192, 16384, 2});
       writer->AddOperator(kTfLiteResizeBilinear, {input, large}, {middle},
                           TfLiteResizeBilinearOptions{});
       writer->AddOperator(kTfLiteResizeBilinear, {middle, small}, {output},
                           TfLiteResizeBilinearOptions{});
     },
     "Tensor is too large: {bhwc, {1, 8192, 16384, 2}}"},
    {"SecondResultThatNobodyGives",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int first = writer->AddTensor("first", {1, 4, 4, 2});
       const int weights =
           writer->AddConstant("weights", {2, 1, 1, 2}, {1, 2, 3, 4});
       // The second result is the output of the model, and no parser gives a value for it, so
       // BuildModel finds its slot empty when it collects the outputs.
       writer->AddCustomOperator(kConvolution2DTransposeBias, {input, weights},
                                 {first, output});
     },
     "An operator has more results than the graph gives."},
    {"SecondResultThatOthersRead",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int first = writer->AddTensor("first", {1, 4, 4, 2});
       const int second = writer->AddTensor("second", {1, 4, 4, 2});
       const int weights =
           writer->AddConstant("weights", {2, 1, 1, 2}, {1, 2, 3, 4});
       writer->AddCustomOperator(kConvolution2DTransposeBias, {input, weights},
                                 {first, second});
       // Reading the second result creates a value that no node produces. It counts as another
       // input of the graph, while the model has just one, and BuildModel notices the difference.
       writer->AddOperator(kTfLiteAdd, {first, second}, {output},
                           TfLiteArithmeticOptions{});
     },
     "An operator has more results than the graph gives."},
    {"TransposedWeightsForOtherChannels",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The shape asks for 9 output channels, whereas the weights have 2. Their 2 input channels
       // do fit.
       const int shape = writer->AddIntegers("shape", {4}, {1, 4, 4, 9});
       const int weights =
           writer->AddConstant("weights", {2, 1, 1, 2}, {1, 2, 3, 4});
       writer->AddOperator(kTfLiteTransposeConv, {shape, weights, input},
                           {output}, TfLiteTransposeConvOptions{});
     },
     "Weights do not match the channels of input and output."},
    {"WindowWithMorePlacesThanFloatsCount",
     [](TfLiteModelWriter* writer, int input, int output) {
       // The window has 2^23 * 3 places, more than the 2^24 up to which a float can represent
       // every whole number.
       writer->AddOperator(
           kTfLiteMaxPool2D, {input}, {output},
           TfLitePool2DOptions{kTfLitePaddingSame, 1, 1, 1 << 23, 3});
     },
     "Pooling window is too large."},
    {"UnpoolingThatNoBufferHolds",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int indices = writer->AddTensor("indices", {1, 4, 4, 2});
       // Gives the indices a producer within the model; their contents do not matter here.
       writer->AddOperator(kTfLiteReLU, {input}, {indices});
       // At a stride of 65536, four places span at least 3 * 65536 + 1 = 196609 in each direction,
       // which makes more than 2^36 elements with both channels.
       writer->AddCustomOperator(
           kMaxUnpooling2D, {input, indices}, {output},
           TfLitePool2DOptions{kTfLitePaddingValid, 65536, 65536, 1, 1});
     },
     "Unpooling gives too large a tensor."},
    {"UnpoolingBeyondAllNumbers",
     [](TfLiteModelWriter* writer, int input, int output) {
       const int indices = writer->AddTensor("indices", {1, 4, 4, 2});
       writer->AddOperator(kTfLiteReLU, {input}, {indices});
       // Four times this stride is 2^32 + 4, which would wrap around to 4 in 32 bits and look like
       // the declared size, so the check has to calculate with wider numbers.
       constexpr int32_t kStride = (1 << 30) + 1;
       writer->AddCustomOperator(
           kMaxUnpooling2D, {input, indices}, {output},
           TfLitePool2DOptions{kTfLitePaddingValid, kStride, kStride, 1, 1});
     },
     "Unpooling gives too large a tensor."},
};

INSTANTIATE_TEST_SUITE_P(Tfl2Model, RefusedModelTest,
                         testing::ValuesIn(kRefusedCases),
                         [](const auto& info) {
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace research::ombrin
