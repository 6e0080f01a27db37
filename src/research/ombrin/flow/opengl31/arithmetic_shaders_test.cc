/*
 * Checks the arithmetic operations against a reference computed on the CPU. Each ArithmeticCase
 * brings an operation, its attributes, its input shapes and a function for one output element. The
 * single test body makes the inputs, walks the output shape with that function and hands the same
 * inputs to RunOperation, so a new operation needs only a new case.
 */
#include "research/ombrin/flow/opengl31/arithmetic_shaders.h"

#include <any>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"

namespace research::ombrin::flow::opengl {
namespace {

// Six pixels of five channels. Five is no multiple of four, so in PHWC4 order the fifth channel
// lies in a second slice that is only partly used.
constexpr BHWC kShape = {1, 2, 3, 5};

// What becomes of an element of kShape, whose numbers the inputs hold too.
struct ArithmeticCase {
  const char* name;
  OperationType type;
  std::any attributes;
  // The first is kShape in each case; a second one may have a single pixel or a single channel
  // instead.
  std::vector<BHWC> inputs;
  // A plain function pointer accepts only lambdas that capture nothing, so what a case computes
  // with must come from the arguments or be written out.
  float (*result)(const std::vector<InputTensor>& in, int pixel, int channel);
};

class ArithmeticShadersTest : public testing::TestWithParam<ArithmeticCase> {
 protected:
  const platform::EglTestHost host_;
};

TEST_P(ArithmeticShadersTest, ComputesEachElement) {
  const ArithmeticCase& c = GetParam();
  std::vector<InputTensor> inputs;
  for (const BHWC& shape : c.inputs) {
    inputs.push_back(MakeInput(shape, inputs.size() + 1));
  }
  std::vector<float> expected;
  // Splits the flat index, in which the channel runs fastest: element 17 is channel 2 of pixel 3,
  // as 17 / 5 = 3 and 17 % 5 = 2.
  for (int i = 0; i < ElementCount(kShape); ++i) {
    expected.push_back(c.result(inputs, i / kShape.c, i % kShape.c));
  }
  // Pointwise also fails if the lengths differ. The tolerance is absolute, whatever the size of
  // the value.
  EXPECT_THAT(RunOperation(c.type, c.attributes, inputs, kShape),
              testing::Pointwise(testing::FloatNear(1e-6f), expected));
}

// Goes by the input's own channel count: pixel 4 of a mask with one channel is element 4, while
// pixel 4 of kShape starts at element 20.
float At(const InputTensor& input, int pixel, int channel) {
  return input.data[pixel * input.shape.c + channel];
}

// Channel c holds c + 1, which the expected results write out as a formula.
const Tensor<Linear> kPerChannel = {"", {5}, {1, 2, 3, 4, 5}};

INSTANTIATE_TEST_SUITE_P(
    ArithmeticShaders, ArithmeticShadersTest,
    testing::Values(
        ArithmeticCase{"AddTensors",
                       OperationType::kAdd,
                       AddAttributes(),
                       {kShape, kShape, kShape},
                       [](const auto& in, int pixel, int c) {
                         return At(in[0], pixel, c) + At(in[1], pixel, c) +
                                At(in[2], pixel, c);
                       }},
        ArithmeticCase{"AddPixel",
                       OperationType::kAdd,
                       AddAttributes(),
                       {kShape, {1, 1, 1, 5}},
                       [](const auto& in, int pixel, int c) {
                         // The second input has only pixel 0, which is added to each pixel of the
                         // first.
                         return At(in[0], pixel, c) + At(in[1], 0, c);
                       }},
        ArithmeticCase{"AddConstant",
                       OperationType::kAdd,
                       AddAttributes{kPerChannel},
                       {kShape},
                       [](const auto& in, int pixel, int c) {
                         return At(in[0], pixel, c) + c + 1;
                       }},
        ArithmeticCase{"Subtract",
                       OperationType::kSubtract,
                       {},
                       {kShape, kShape},
                       [](const auto& in, int pixel, int c) {
                         return At(in[0], pixel, c) - At(in[1], pixel, c);
                       }},
        ArithmeticCase{"MultiplyByChannel",
                       OperationType::kMultiplyScalar,
                       MultiplyScalarAttributes{kPerChannel},
                       {kShape},
                       [](const auto& in, int pixel, int c) {
                         return At(in[0], pixel, c) * (c + 1);
                       }},
        ArithmeticCase{"MultiplyByNumber",
                       OperationType::kMultiplyScalar,
                       MultiplyScalarAttributes{-3.0f},
                       {kShape},
                       [](const auto& in, int pixel, int c) {
                         return At(in[0], pixel, c) * -3;
                       }},
        ArithmeticCase{"ApplyMask",
                       OperationType::kApplyMask,
                       {},
                       {kShape, {1, 2, 3, 1}},
                       [](const auto& in, int pixel, int c) {
                         // The mask has only channel 0, which scales the five channels of its
                         // pixel.
                         return At(in[0], pixel, c) * At(in[1], pixel, 0);
                       }}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace research::ombrin::flow::opengl
