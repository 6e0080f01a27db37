/*
 * Runs the convolutions through RunOperation() and compares them with sums made on the CPU or
 * written out by hand. A ConvolutionCase yields both the attributes and the size of the output, so
 * the two cannot disagree. Convolve() is the reference for plain and depthwise convolutions; they
 * differ in the callback that finds a weight. The fixtures hold an EglTestHost, which therefore
 * exists before a test's body begins and until it has ended.
 */
#include "research/ombrin/flow/opengl31/convolution_shaders.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::FloatNear;
using testing::Pointwise;

template <typename S>
Tensor<S> MakeTensor(const S& shape) {
  return {"", shape, MakeNumbers(ElementCount(shape))};
}

struct ConvolutionCase {
  const char* name;
  BHWC input;
  OHWI kernel;
  int32_t stride;
  int32_t dilation;
  int32_t padding;

  // The dilated kernel covers (kernel_size - 1) * dilation + 1 pixels, and the division drops a
  // last step that would not fit. For the height of "Padding" this is (6 + 2 - 2 - 1) / 2 + 1 = 3.
  int32_t OutputSize(int32_t input_size, int32_t kernel_size) const {
    return (input_size + 2 * padding - (kernel_size - 1) * dilation - 1) /
               stride +
           1;
  }
  // The number of output channels is passed in because it sets the length of the bias, and for
  // depthwise convolutions kernel.o is just the multiplier.
  template <typename Attributes>
  Attributes MakeAttributes(int32_t output_channels) const {
    Attributes attr;
    attr.strides = {stride, stride};
    attr.dilations = {dilation, dilation};
    attr.padding = {{padding, padding}, {padding, padding}};
    attr.weights = MakeTensor(kernel);
    attr.bias = MakeTensor(Linear{output_channels});
    return attr;
  }
};

// Adds up weight(output channel, kernel element, input channel) times input for
// every output.
template <typename Weight>
std::vector<float> Convolve(const ConvolutionCase& c, const InputTensor& input,
                            const Tensor<Linear>& bias, const BHWC& output,
                            const Weight& weight) {
  std::vector<float> sums;
  // Channels run fastest, then x, then y. In "Padding" the output is 4 wide with 6 channels: i =
  // 31 is channel 1 of pixel 5, at x = 1 and y = 1, and with stride 2 and padding 1 its kernel
  // starts at input pixel (1, 1).
  for (int i = 0; i < ElementCount(output); ++i) {
    const int channel = i % output.c;
    const int first_x = i / output.c % output.w * c.stride - c.padding;
    const int first_y = i / output.c / output.w * c.stride - c.padding;
    float sum = bias.data[channel];
    for (int element = 0; element < c.kernel.h * c.kernel.w; ++element) {
      const int x = first_x + element % c.kernel.w * c.dilation;
      const int y = first_y + element / c.kernel.w * c.dilation;
      // Elements over the padding add nothing, as in the shader.
      if (x < 0 || y < 0 || x >= input.shape.w || y >= input.shape.h) continue;
      for (int k = 0; k < input.shape.c; ++k) {
        sum += weight(channel, element, k) *
               input.data[(y * input.shape.w + x) * input.shape.c + k];
      }
    }
    sums.push_back(sum);
  }
  return sums;
}

class ConvolutionTest : public testing::TestWithParam<ConvolutionCase> {
 protected:
  const platform::EglTestHost host_;
};

TEST_P(ConvolutionTest, AddsUpWeightedNeighbours) {
  const ConvolutionCase& c = GetParam();
  const auto attr = c.MakeAttributes<Convolution2DAttributes>(c.kernel.o);
  const InputTensor input = MakeInput(c.input);
  const BHWC output = {1, c.OutputSize(c.input.h, c.kernel.h),
                       c.OutputSize(c.input.w, c.kernel.w), c.kernel.o};
  const std::vector<float> expected =
      Convolve(c, input, attr.bias, output, [&](int o, int element, int i) {
        // The weights are stored by output channel, row, column and input channel, the last
        // running fastest.
        const int row = o * c.kernel.h * c.kernel.w + element;
        return attr.weights.data[row * c.kernel.i + i];
      });

  // Buffers and textures are indexed differently in shaders, so each case runs with both.
  for (const ObjectType type : {ObjectType::kBuffer, ObjectType::kTexture}) {
    CompilationOptions options;
    options.preferred_obj_type = type;
    EXPECT_THAT(RunOperation(OperationType::kConvolution2D, attr, {input},
                             output, options),
                Pointwise(FloatNear(1e-4f), expected));
    // The object type stays as set; just the precision changes, and the tolerance becomes 200
    // times wider.
    options.allow_precision_loss = true;
    EXPECT_THAT(RunOperation(OperationType::kConvolution2D, attr, {input},
                             output, options),
                Pointwise(FloatNear(2e-2f), expected));
  }
}

// The widths 7 and 8 fit the two branches of GenerateConvolution1x1(), for single pixels and for
// pairs. "Stride" also has a 1x1 kernel, but CheckIs1x1() refuses its stride of 2. "LargeKernel"
// meets the condition for the fixed workgroup in GenerateConvolution().
INSTANTIATE_TEST_SUITE_P(
    ConvolutionShaders, ConvolutionTest,
    testing::Values(
        ConvolutionCase{"OnePixel", {1, 4, 7, 5}, {6, 1, 1, 5}, 1, 1, 0},
        ConvolutionCase{"TwoPixels", {1, 4, 8, 5}, {6, 1, 1, 5}, 1, 1, 0},
        ConvolutionCase{"Stride", {1, 4, 7, 5}, {6, 1, 1, 5}, 2, 1, 0},
        ConvolutionCase{"Padding", {1, 6, 7, 5}, {6, 3, 2, 5}, 2, 1, 1},
        ConvolutionCase{"Dilation", {1, 9, 8, 3}, {5, 3, 3, 3}, 1, 2, 0},
        ConvolutionCase{"LargeKernel", {1, 11, 12, 3}, {5, 7, 7, 3}, 4, 1, 3}),
    [](const auto& info) { return std::string(info.param.name); });

class ConvolutionShadersTest : public testing::Test {
 protected:
  const platform::EglTestHost host_;
};

TEST_F(ConvolutionShadersTest, DepthwiseMakesSeveralChannelsOfOne) {
  // With 3 and 5, the channels made from one input channel straddle slices of four. The 7 input
  // channels leave the last slice partly filled.
  for (const int32_t multiplier : {1, 2, 3, 5}) {
    const ConvolutionCase c = {"", {1, 6, 5, 7}, {multiplier, 3, 2, 7}, 2, 1,
                               1};
    const int32_t channels = multiplier * 7;
    const auto attr =
        c.MakeAttributes<DepthwiseConvolution2DAttributes>(channels);
    const InputTensor input = MakeInput(c.input);
    const BHWC output = {1, c.OutputSize(6, 3), c.OutputSize(5, 2), channels};
    const auto weight = [&](int channel, int element, int i) {
      // An output channel depends on a single input channel, so the weights for the others count
      // as 0. With a multiplier of 3, channel 10 takes input channel 3 and the second set of 3 * 2
      // = 6 elements.
      if (channel / multiplier != i) return 0.0f;
      return attr.weights.data[(channel % multiplier * 6 + element) * 7 + i];
    };
    EXPECT_THAT(RunOperation(OperationType::kDepthwiseConvolution, attr,
                             {input}, output),
                Pointwise(FloatNear(1e-5f),
                          Convolve(c, input, attr.bias, output, weight)))
        << multiplier;
  }
}

TEST_F(ConvolutionShadersTest, TransposedSpreadsEachPixel) {
  // In the second case the stride exceeds the kernel, which leaves zeros between the copies. In
  // the third the copies overlap: output 1 is 3 * 1 + 1 * 10 = 13. In the last, padding cuts one
  // number off each end of 1, 12, 123, 230, 300.
  const struct {
    std::vector<float> input, kernel;
    int32_t stride;
    Padding2D padding;
    std::vector<float> output;
  } cases[] = {{{0, 1, 0, 0, 0},
                {1, 2, 3},
                2,
                {{0, 0}, {0, 1}},
                {0, 0, 1, 2, 3, 0, 0, 0, 0, 0}},
               {{1, 10}, {1, 2}, 3, {{0, 0}, {0, 0}}, {1, 2, 0, 10, 20, 0}},
               {{1, 10}, {1, 2, 3, 4}, 2, {{0, 1}, {0, 1}}, {2, 13, 24, 30}},
               {{1, 10, 100}, {1, 2, 3}, 1, {{0, 1}, {0, 1}}, {12, 123, 230}}};
  for (const auto& c : cases) {
    // Along the other axis, it must not change anything.
    ConvolutionTransposedAttributes attr;
    attr.stride = {1, c.stride};
    attr.padding = c.padding;
    const auto size = [](const std::vector<float>& row) {
      return static_cast<int32_t>(row.size());
    };
    attr.weights = {"", {1, 1, size(c.kernel), 1}, c.kernel};
    EXPECT_EQ(RunOperation(OperationType::kConvolutionTransposed, attr,
                           {{{1, 1, size(c.input), 1}, c.input}},
                           {1, 1, size(c.output), 1}),
              c.output);
  }
}

TEST_F(ConvolutionShadersTest, FullyConnectedAddsUpManyNumbers) {
  constexpr int32_t kInputs = 4096;
  FullyConnectedAttributes attr;
  // Each output is 4096 / 64 = 64 plus its bias, hence 65 and 66. Summed four at a time, the
  // partial sums are multiples of 1/16, which even 16-bit floats hold exactly up to here, so the
  // comparison needs no tolerance.
  attr.weights = {
      "", {2, 1, 1, kInputs}, std::vector<float>(2 * kInputs, 1 / 64.0f)};
  attr.bias = {"", {2}, {1, 2}};
  const InputTensor ones = {{1, 1, 1, kInputs}, std::vector<float>(kInputs, 1)};
  for (const bool allow_precision_loss : {false, true}) {
    CompilationOptions options;
    options.allow_precision_loss = allow_precision_loss;
    EXPECT_THAT(RunOperation(OperationType::kFullyConnected, attr, {ones},
                             {1, 1, 1, 2}, options),
                testing::ElementsAre(65, 66));
  }
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
