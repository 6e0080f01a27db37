/*
 * Runs activation operations as shaders and compares the results with plain C++ functions or with
 * numbers worked out beforehand. The parameterized test takes operations that treat each element
 * by itself. The other tests give softmax and tanh large numbers, and softmax channels that do not
 * fill a slice, with and without allowed precision loss.
 */
#include "research/ombrin/flow/opengl31/activation_shaders.h"

#include <algorithm>
#include <any>
#include <cmath>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

constexpr float kTolerance = 1e-5f;
// For a run that may lose precision.
constexpr float kReducedTolerance = 1e-2f;

CompilationOptions ReducedPrecision() {
  CompilationOptions options;
  options.allow_precision_loss = true;
  return options;
}

// One operation and the C++ function that its output must match. The index lets the function find
// a slope that depends on the position.
struct ElementwiseCase {
  const char* name;
  OperationType type;
  std::any attributes;
  float (*function)(float x, size_t i);  // Element i of the tensor.
};

class ElementwiseActivationTest
    : public testing::TestWithParam<ElementwiseCase> {
 protected:
  const platform::EglTestHost host_;
};

// Six channels fill one slice and half of the next, so both full and partial slices are run.
constexpr BHWC kShape = {1, 2, 3, 6};

TEST_P(ElementwiseActivationTest, ChangesEachElement) {
  const ElementwiseCase& c = GetParam();
  const InputTensor input = MakeInput(kShape, 60);
  std::vector<float> expected;
  for (size_t i = 0; i < input.data.size(); ++i) {
    expected.push_back(c.function(input.data[i], i));
  }
  EXPECT_THAT(RunOperation(c.type, c.attributes, {input}, kShape),
              Pointwise(FloatNear(kTolerance), expected));
}

float Clamp(float x, float low, float high) {
  return std::min(std::max(x, low), high);
}

// 0.0, 0.1, 0.2 ...
template <typename S>
Tensor<S> Slopes(const S& shape) {
  Tensor<S> slopes = {"", shape, std::vector<float>(ElementCount(shape))};
  for (size_t i = 0; i < slopes.data.size(); ++i) slopes.data[i] = i * 0.1f;
  return slopes;
}

INSTANTIATE_TEST_SUITE_P(
    ActivationShaders, ElementwiseActivationTest,
    testing::Values(
        ElementwiseCase{"ReLU", OperationType::kReLU, ReLUAttributes(),
                        [](float x, size_t) { return std::max(x, 0.0f); }},
        ElementwiseCase{"ReLU6", OperationType::kReLU, ReLUAttributes{6},
                        [](float x, size_t) { return Clamp(x, 0, 6); }},
        ElementwiseCase{"ReLUWithFloor", OperationType::kReLU,
                        ReLUAttributes{1, 0, -1},
                        [](float x, size_t) { return Clamp(x, -1, 1); }},
        ElementwiseCase{"ReLUWithSlope", OperationType::kReLU,
                        ReLUAttributes{20, 1.5f},
                        [](float x, size_t) {
                          return x < 0 ? 1.5f * x : std::min(x, 20.0f);
                        }},
        ElementwiseCase{
            "PReLUOfChannels", OperationType::kPReLU,
            PReLUAttributes{0, Slopes(Linear{6})},
            [](float x, size_t i) { return x < 0 ? i % 6 * 0.1f * x : x; }},
        ElementwiseCase{"PReLUOfElements", OperationType::kPReLU,
                        PReLUAttributes{20, Slopes(HWC{2, 3, 6})},
                        [](float x, size_t i) {
                          // i is the slope's index too, as the slopes have the shape of the input
                          // without its batch of 1. For i = 7, -2 gives 0.7 * -2 = -1.4.
                          return x < 0 ? i * 0.1f * x : std::min(x, 20.0f);
                        }},
        ElementwiseCase{"Sigmoid",
                        OperationType::kSigmoid,
                        {},
                        [](float x, size_t) { return 1 / (1 + std::exp(-x)); }},
        ElementwiseCase{"Tanh",
                        OperationType::kTanh,
                        {},
                        [](float x, size_t) { return std::tanh(x); }}),
    [](const auto& info) { return std::string(info.param.name); });

class ActivationShadersTest : public testing::Test {
 protected:
  const platform::EglTestHost host_;
};

TEST_F(ActivationShadersTest, LargeNumbersDoNotOverflow) {
  // exp(100) is about 2.7e43, beyond the 3.4e38 that a 32-bit float can hold. With 100 subtracted,
  // the powers are 1, 0.3679 and almost 0, their sum 1.3679, and the results 0.7311, 0.2689 and 0.
  const InputTensor input = {{1, 1, 1, 3}, {100, 99, 0}};
  for (const CompilationOptions& options :
       {CompilationOptions(), ReducedPrecision()}) {
    EXPECT_THAT(RunOperation(OperationType::kSoftMax,
                             SoftMaxAttributes{Axis::kChannels}, {input},
                             input.shape, options),
                Pointwise(FloatNear(1e-3f), {0.7311f, 0.2689f, 0.0f}));
    // Compared exactly: an infinite power leaves 1.0 - 0.0, and 0 gives 1.0 - 2.0 / 2.0.
    EXPECT_THAT(
        RunOperation(OperationType::kTanh, {}, {input}, input.shape, options),
        ElementsAre(1, 1, 0));
  }
}

// What fills up the last slice has no part in the sums, nor harms those who
// read the result.
TEST_F(ActivationShadersTest, SoftMaxKnowsWhereChannelsEnd) {
  constexpr BHWC kPixels = {1, 2, 1, 6};
  Model graph;
  const ValueId probabilities =
      AddOperation(OperationType::kSoftMax, SoftMaxAttributes{Axis::kChannels},
                   {AddInput(kPixels, &graph)}, kPixels, &graph);
  // A 1x1 convolution with all weights 1 adds up the six probabilities of each pixel, which must
  // give 1.
  Convolution2DAttributes sum;
  sum.padding = {{0, 0}, {0, 0}};
  sum.weights = {"", {1, 1, 1, 6}, std::vector<float>(6, 1)};
  AddOperation(OperationType::kConvolution2D, sum, {probabilities},
               {1, 2, 1, 1}, &graph);
  // Zeros counted from the two unused lanes would show in both pixels. In the first, the maximum
  // would be 0 and exp(-200) too small for a float; in the second, 2 * exp(-6) more in the divisor
  // would lower the result to about 0.997.
  const std::vector<float> logits = {-200, -201, -202, -203, -204, -205,
                                     1,    2,    3,    4,    5,    6};
  EXPECT_THAT(RunGraph(graph, {logits})[0],
              Pointwise(FloatNear(kTolerance), {1.0f, 1.0f}));
  EXPECT_THAT(RunGraph(graph, {logits}, ReducedPrecision())[0],
              Pointwise(FloatNear(kReducedTolerance), {1.0f, 1.0f}));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
