/*
 * Checks a TensorFlow Lite delegate that runs models on the GPU through OpenGL ES. The tests write
 * small models in memory, run them in the plain interpreter for reference numbers, then run the
 * same bytes with the delegate applied and compare within a tolerance. Operators that the
 * interpreter cannot run get their reference from an equivalent model or from a loop in the test.
 * Further tests look at models that the GPU takes in part or refuses, and at interpreters that
 * share a thread with other OpenGL contexts. Delegates are declared before the interpreters that
 * use them, so they are destroyed after them, as TensorFlow Lite demands.
 */
#include "research/ombrin/tflite/flow_delegates.h"

#include <GLES3/gl31.h>

#include <algorithm>
#include <iterator>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <thread>
#include <tuple>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "pellux/gl/egl_context.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/workgroup_table_generated.h"
#include "research/ombrin/tool/tflite_operators.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace research::ombrin {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::FloatNear;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::Pointwise;

using Tensors = std::vector<std::vector<float>>;

using DelegatePtr = std::unique_ptr<TfLiteDelegate, void (*)(TfLiteDelegate*)>;

// Ties the delegate to the function that must free it, so callers cannot leak it or use plain
// delete. Keep the returned pointer in a variable that outlives the interpreter.
DelegatePtr NewDelegate(const FlowDelegateOptions& options = {}) {
  return {NewFlowDelegate(options), &DeleteFlowDelegate};
}

// Writes a model and makes up the numbers that go into it. Its tensors share
// one name: only their index tells them apart.
class TestModel {
 public:
  // Calls must come in the order in which the model takes its inputs: the index and the numbers go
  // to the same position of two lists, and Run() receives the second list as it is. The numbers
  // lie between -1 and 1.
  int Input(const std::vector<int32_t>& shape) {
    inputs_.push_back(writer_.AddTensor("tensor", shape));
    input_data_.push_back(Numbers(shape, 1));
    return inputs_.back();
  }
  // TensorFlow Lite knows the shapes that its own operators give.
  int Result(const std::vector<int32_t>& shape = {1, 1, 1, 1}) {
    // The default shape is a placeholder that the interpreter replaces when it prepares a built-in
    // operator. Results of custom operators need their true shape here. Draws no random numbers,
    // so it does not shift the data of later tensors.
    return writer_.AddTensor("tensor", shape);
  }
  // The limit bounds the absolute value. Like Input(), this advances the generator, so the order
  // of calls decides which numbers a tensor gets.
  int Constant(const std::vector<int32_t>& shape, float limit = 0.3f) {
    return writer_.AddConstant("tensor", shape, Numbers(shape, limit));
  }

  // Lets a test add operators and integer tensors straight through the writer, which are not
  // recorded here.
  TfLiteModelWriter* operator->() { return &writer_; }
  // Takes the outputs by tensor index, and results come back from Run() in this order.
  std::vector<uint8_t> Finish(const std::vector<int32_t>& outputs) {
    return writer_.Finish(inputs_, outputs);
  }
  const Tensors& input_data() const { return input_data_; }

 private:
  std::vector<float> Numbers(const std::vector<int32_t>& shape, float limit) {
    // Starts at 1, so that an empty shape stands for one number.
    int64_t count = 1;
    for (const int32_t size : shape) count *= size;
    std::vector<float> numbers(count);
    for (float& number : numbers) {
      // The remainder is 0 to 2000, which becomes -1 to 1 in steps of 0.001 and is then scaled.
      // With a limit of 0.3, a remainder of 500 gives (0.5 - 1) * 0.3 = -0.15.
      number = (random_() % 2001 / 1000.0f - 1) * limit;
    }
    return numbers;
  }

  TfLiteModelWriter writer_;
  // Starts from the default seed in each model. Two models that ask for the same shapes and limits
  // in the same order therefore hold the same numbers, which the tests with a known and an own
  // model rely on.
  std::minstd_rand random_;
  // Position i here belongs to position i of input_data_.
  std::vector<int32_t> inputs_;
  Tensors input_data_;
};

// The base constructor runs before the members of derived fixtures are set up, so a delegate held
// by such a fixture is created after this call.
class FlowDelegateTest : public testing::Test {
 protected:
  FlowDelegateTest() { platform::KeepEglDriverLoaded(); }
};

// The tolerance is absolute and holds for single numbers, so cases with large values are harder to
// pass than cases with small ones.
struct Precision {
  FlowDelegateOptions options;
  float tolerance;
};

// A model has to pass with both entries. The one with textures may be off by 0.01, a hundred times
// more than the one with buffers.
constexpr Precision kPrecisions[] = {
    {{nullptr, false, flow::opengl::ObjectType::kBuffer}, 1e-4f},
    {{nullptr, true, flow::opengl::ObjectType::kTexture}, 1e-2f}};

// The whole model runs on the GPU.
void ExpectOnGpu(const std::vector<uint8_t>& model, const Tensors& inputs,
                 const Tensors& outputs) {
  for (const Precision& precision : kPrecisions) {
    // A fresh delegate and interpreter for both settings, so nothing prepared for one can help the
    // other.
    const DelegatePtr delegate = NewDelegate(precision.options);
    TfLiteTestInterpreter interpreter(model);
    // Has to exist before Apply(), whose warnings tell why a model was refused.
    const base::LogCapture log;
    // A failure returns from this function at once, so the remaining precision is not tried.
    ASSERT_TRUE(interpreter.Apply(delegate.get()))
        << testing::PrintToString(log.Warnings());
    const Tensors results = interpreter.Run(inputs);
    // Apply() also succeeds if just the first operators go to the GPU, but then a warning is
    // logged. The empty log is what shows that nothing stayed on the CPU.
    EXPECT_THAT(log.Warnings(), IsEmpty());
    // Results can be empty after a failed run, so the sizes must agree before the loop reads
    // results[i].
    ASSERT_EQ(results.size(), outputs.size());
    for (size_t i = 0; i < outputs.size(); ++i) {
      EXPECT_THAT(results[i],
                  Pointwise(FloatNear(precision.tolerance), outputs[i]));
    }
  }
}

// Finishes the model, so the caller must have added its operators before. The reference comes from
// a temporary interpreter that never sees a delegate.
void ExpectSameOnGpu(TestModel* model, int result) {
  const std::vector<uint8_t> bytes = model->Finish({result});
  const Tensors outputs = TfLiteTestInterpreter(bytes).Run(model->input_data());
  // If the reference run failed, there would be nothing to compare, and a GPU run that failed too
  // would pass.
  ASSERT_THAT(outputs, Not(IsEmpty()));
  ExpectOnGpu(bytes, model->input_data(), outputs);
}

// An operator that sees its input through a window.
struct WindowCase {
  // The table below fills these fields by position, with height before width. The options of
  // TensorFlow Lite want width first, so the writers swap the two.
  const char* name;
  int height, width, channels;
  int kernel_height, kernel_width;
  int stride_height, stride_width;
  int32_t padding;
};

// Holds a plain function pointer, which lambdas without captures convert to. That is why the table
// can be constexpr.
struct WindowOperator {
  const char* name;
  // Returns the result.
  int (*write)(const WindowCase& window, TestModel* model);
};

// Combines 5 operators with 9 windows, which makes 45 tests.
class WindowOperatorTest : public FlowDelegateTest,
                           public testing::WithParamInterface<
                               std::tuple<WindowOperator, WindowCase>> {};

TEST_P(WindowOperatorTest, GivesTheSameOnGpu) {
  const auto& [operation, window] = GetParam();
  TestModel model;
  ExpectSameOnGpu(&model, operation.write(window, &model));
}

TfLitePool2DOptions PoolingOptions(const WindowCase& window) {
  // Strides and window sizes go in as width, then height, the reverse of WindowCase.
  return {window.padding, window.stride_width, window.stride_height,
          window.kernel_width, window.kernel_height};
}

// Average and maximum pooling differ in the operator code alone, so they share this writer. The
// result keeps the channels of the input.
int WritePooling(int32_t code, const WindowCase& window, TestModel* model) {
  const int input =
      model->Input({1, window.height, window.width, window.channels});
  const int result = model->Result();
  (*model)->AddOperator(code, {input}, {result}, PoolingOptions(window));
  return result;
}

constexpr WindowOperator kWindowOperators[] = {
    {"Conv2D",
     [](const WindowCase& window, TestModel* model) {
       const int input =
           model->Input({1, window.height, window.width, window.channels});
       // Output channels come first and input channels last, so the last size must follow the
       // window. The 5 filters need a bias of 5 numbers.
       const int weights = model->Constant(
           {5, window.kernel_height, window.kernel_width, window.channels});
       const int bias = model->Constant({5});
       const int result = model->Result();
       (*model)->AddOperator(
           kTfLiteConv2D, {input, weights, bias}, {result},
           TfLiteConv2DOptions{window.padding, window.stride_width,
                               window.stride_height});
       return result;
     }},
    {"DepthwiseConv2D",
     [](const WindowCase& window, TestModel* model) {
       const int input =
           model->Input({1, window.height, window.width, window.channels});
       // Here the first size is 1 and the last one counts the filters: one for each input channel,
       // hence a bias as long as the input has channels.
       const int weights = model->Constant(
           {1, window.kernel_height, window.kernel_width, window.channels});
       const int bias = model->Constant({window.channels});
       const int result = model->Result();
       (*model)->AddOperator(
           kTfLiteDepthwiseConv2D, {input, weights, bias}, {result},
           TfLiteDepthwiseConv2DOptions{window.padding, window.stride_width,
                                        window.stride_height});
       return result;
     }},
    {"TransposeConv",
     [](const WindowCase& window, TestModel* model) {
       // The shape of a convolution's input, which the padding depends on.
       const bool same = window.padding == kTfLitePaddingSame;
       // Undoes the size rule of a convolution. With SAME, a height of 11 and a stride of 3 give
       // 33, and 33 / 3 is 11 again. With VALID, a height of 8, a kernel of 2 and a stride of 2
       // give 7 * 2 + 2 = 16, and (16 - 2) / 2 + 1 is 8 again.
       const auto output_size = [same](int size, int kernel, int stride) {
         return same ? size * stride : (size - 1) * stride + kernel;
       };
       // The operator takes the size of its result from this tensor. Its 6 channels must match the
       // first size of the weights.
       const int shape = (*model)->AddIntegers(
           "shape", {4},
           {1,
            output_size(window.height, window.kernel_height,
                        window.stride_height),
            output_size(window.width, window.kernel_width, window.stride_width),
            6});
       const int weights = model->Constant(
           {6, window.kernel_height, window.kernel_width, window.channels});
       // The input is the third operand, after the shape and the weights. It is still the model's
       // only input, so it gets the first entry of the data.
       const int input =
           model->Input({1, window.height, window.width, window.channels});
       const int result = model->Result();
       (*model)->AddOperator(
           kTfLiteTransposeConv, {shape, weights, input}, {result},
           TfLiteTransposeConvOptions{window.padding, window.stride_width,
                                      window.stride_height});
       return result;
     }},
    {"AveragePool2D",
     [](const WindowCase& window, TestModel* model) {
       return WritePooling(kTfLiteAveragePool2D, window, model);
     }},
    {"MaxPool2D",
     [](const WindowCase& window, TestModel* model) {
       return WritePooling(kTfLiteMaxPool2D, window, model);
     }},
};

// Heights and widths differ so that mixed-up axes show. SAME padding can also be uneven: in
// EveryOther, 9 rows become 5 and need (5 - 1) * 2 + 3 - 9 = 2 more rows, one on either side,
// while 8 columns become 4 and need (4 - 1) * 2 + 3 - 8 = 1, which goes after the last column.
constexpr WindowCase kWindows[] = {
    {"Single", 5, 7, 13, 1, 1, 1, 1, kTfLitePaddingValid},
    {"SingleWithStrides", 7, 5, 8, 1, 1, 2, 3, kTfLitePaddingSame},
    {"Square", 9, 7, 3, 3, 3, 1, 1, kTfLitePaddingSame},
    {"SquareWithin", 9, 7, 4, 3, 3, 1, 1, kTfLitePaddingValid},
    {"EveryOther", 9, 8, 5, 3, 3, 2, 2, kTfLitePaddingSame},
    {"EveryOtherWithin", 8, 9, 1, 2, 2, 2, 2, kTfLitePaddingValid},
    {"EveryThird", 11, 10, 6, 5, 3, 3, 3, kTfLitePaddingSame},
    {"Different", 10, 13, 7, 2, 5, 3, 1, kTfLitePaddingSame},
    {"DifferentWithin", 13, 10, 2, 4, 1, 1, 2, kTfLitePaddingValid},
};

INSTANTIATE_TEST_SUITE_P(FlowDelegate, WindowOperatorTest,
                         testing::Combine(testing::ValuesIn(kWindowOperators),
                                          testing::ValuesIn(kWindows)),
                         [](const auto& info) {
                           // Joins both names, as in Conv2DSquare. Test names have to be unique
                           // and may not hold spaces or punctuation, so new entries need names
                           // made of letters and digits.
                           return std::string(std::get<0>(info.param).name) +
                                  std::get<1>(info.param).name;
                         });

// The function adds inputs, constants and operators to an empty model. The index it returns
// becomes the model's single output.
struct OperatorCase {
  const char* name;
  int (*write)(TestModel* model);  // Returns the result.
};

class OperatorTest : public FlowDelegateTest,
                     public testing::WithParamInterface<OperatorCase> {};

TEST_P(OperatorTest, GivesTheSameOnGpu) {
  TestModel model;
  ExpectSameOnGpu(&model, GetParam().write(&model));
}

// One operator without options.
template <int32_t code>
int WriteSimple(TestModel* model) {
  // With 7 channels, the input does not fill groups of four evenly.
  const int input = model->Input({1, 5, 3, 7});
  const int result = model->Result();
  (*model)->AddOperator(code, {input}, {result});
  return result;
}

// One whose options only say what happens to the result.
template <int32_t code>
int WriteArithmetic(TestModel* model, const std::vector<int32_t>& operands,
                    int32_t activation = kTfLiteNoActivation) {
  // Operands keep the order given, which matters for subtraction. The shapes may differ where
  // TensorFlow Lite can broadcast them.
  const int result = model->Result();
  (*model)->AddOperator(code, operands, {result},
                        TfLiteArithmeticOptions{activation});
  return result;
}

// The axis counts in the order batch, height, width, channels: 1 joins rows, 2 columns and 3
// channels. The other sizes of the inputs must agree.
int WriteConcatenation(TestModel* model, const std::vector<int32_t>& inputs,
                       int32_t axis) {
  const int result = model->Result();
  (*model)->AddOperator(kTfLiteConcatenation, inputs, {result},
                        TfLiteConcatenationOptions{axis});
  return result;
}

int WriteConvolution(TestModel* model, const TfLiteConv2DOptions& options) {
  const int input = model->Input({1, 9, 8, 3});
  // The limit of 2 lets the 27 products of one output number add up to well beyond 6, so that
  // ReLU6 has something to cut off.
  const int weights = model->Constant({6, 3, 3, 3}, 2);
  const int bias = model->Constant({6});
  const int result = model->Result();
  (*model)->AddOperator(kTfLiteConv2D, {input, weights, bias}, {result},
                        options);
  return result;
}

int WriteResize(TestModel* model, int32_t height, int32_t width,
                bool align_corners) {
  // Neither target size is a common multiple of 5 by 7. With align_corners the corners of both
  // images meet, so for 10 rows the step is (5 - 1) / (10 - 1) = 4/9 of a row instead of 5/10.
  const int input = model->Input({1, 5, 7, 5});
  const int size = (*model)->AddIntegers("size", {2}, {height, width});
  const int result = model->Result();
  (*model)->AddOperator(kTfLiteResizeBilinear, {input, size}, {result},
                        TfLiteResizeBilinearOptions{align_corners});
  return result;
}

constexpr OperatorCase kOperators[] = {
    {"AddTensors",
     [](TestModel* model) {
       // Elements of a braced list are evaluated from left to right, so the first operand is also
       // the model's first input.
       return WriteArithmetic<kTfLiteAdd>(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 5, 5})});
     }},
    {"AddChannels",
     [](TestModel* model) {
       return WriteArithmetic<kTfLiteAdd>(
           model, {model->Input({1, 3, 5, 5}), model->Constant({5})});
     }},
    {"AddOneNumber",
     [](TestModel* model) {
       // The constant stands on the left here, so the engine has to find the computed operand in
       // second place.
       return WriteArithmetic<kTfLiteAdd>(
           model, {model->Constant({1}), model->Input({1, 3, 5, 6})});
     }},
    {"AddWithReLU",
     [](TestModel* model) {
       return WriteArithmetic<kTfLiteAdd>(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 5, 5})},
           kTfLiteActivationReLU);
     }},
    {"AddWithLimits",
     [](TestModel* model) {
       // Both inputs lie between -1 and 1, so their sums reach from -2 to 2 and can cross either
       // limit.
       return WriteArithmetic<kTfLiteAdd>(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 5, 5})},
           kTfLiteActivationReLUN1To1);
     }},
    {"Subtract",
     [](TestModel* model) {
       return WriteArithmetic<kTfLiteSub>(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 5, 5})});
     }},
    {"MultiplyByMask",
     [](TestModel* model) {
       // The second input has one channel, which is applied to the 5 channels of the first.
       return WriteArithmetic<kTfLiteMul>(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 5, 1})});
     }},
    {"MultiplyChannels",
     [](TestModel* model) {
       return WriteArithmetic<kTfLiteMul>(
           model, {model->Input({1, 3, 5, 5}), model->Constant({5}, 2)},
           kTfLiteActivationReLU);
     }},
    {"MultiplyByOneNumber",
     [](TestModel* model) {
       return WriteArithmetic<kTfLiteMul>(
           model, {model->Input({1, 3, 5, 6}), model->Constant({1}, 2)});
     }},
    {"ConcatenateChannels",
     [](TestModel* model) {
       return WriteConcatenation(
           model, {model->Input({1, 3, 5, 3}), model->Input({1, 3, 5, 6})}, 3);
     }},
    {"ConcatenateSlices",
     [](TestModel* model) {
       // The first two inputs have multiples of four channels, so the parts begin at channels 4
       // and 12 and the result has 13.
       return WriteConcatenation(
           model,
           {model->Input({1, 3, 5, 4}), model->Input({1, 3, 5, 8}),
            model->Input({1, 3, 5, 1})},
           3);
     }},
    {"ConcatenateRows",
     [](TestModel* model) {
       return WriteConcatenation(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 2, 5, 5})}, 1);
     }},
    {"ConcatenateColumns",
     [](TestModel* model) {
       return WriteConcatenation(
           model, {model->Input({1, 3, 5, 5}), model->Input({1, 3, 1, 5})}, 2);
     }},
    {"DilatedConvolution",
     [](TestModel* model) {
       // The last two numbers are the dilations. They stretch the 3 taps of the kernel over 7 and
       // 5 pixels, which still fits into the 9 by 8 input.
       return WriteConvolution(
           model, {kTfLitePaddingSame, 1, 1, kTfLiteNoActivation, 3, 2});
     }},
    {"ConvolutionWithReLU6",
     [](TestModel* model) {
       return WriteConvolution(
           model, {kTfLitePaddingValid, 1, 1, kTfLiteActivationReLU6});
     }},
    {"FullyConnected",
     [](TestModel* model) {
       const int input = model->Input({1, 3, 2, 5});
       // The operator flattens its input, so a filter needs 3 * 2 * 5 = 30 weights.
       const int weights = model->Constant({7, 30});
       const int bias = model->Constant({7});
       const int result = model->Result();
       (*model)->AddOperator(kTfLiteFullyConnected, {input, weights, bias},
                             {result}, TfLiteFullyConnectedOptions{});
       return result;
     }},
    {"TransposedConvolutionWithBias",
     [](TestModel* model) {
       // With SAME padding and a stride of 2, the 3 by 4 input grows to 6 by 8. The 5 channels
       // match the first size of the weights and the length of the bias.
       const int shape = (*model)->AddIntegers("shape", {4}, {1, 6, 8, 5});
       const int weights = model->Constant({5, 3, 3, 3});
       const int input = model->Input({1, 3, 4, 3});
       const int bias = model->Constant({5});
       const int result = model->Result();
       (*model)->AddOperator(
           kTfLiteTransposeConv, {shape, weights, input, bias}, {result},
           TfLiteTransposeConvOptions{kTfLitePaddingSame, 2, 2});
       return result;
     }},
    {"Logistic", &WriteSimple<kTfLiteLogistic>},
    {"ReLU", &WriteSimple<kTfLiteReLU>},
    {"ReLU6", &WriteSimple<kTfLiteReLU6>},
    {"Reshape",
     [](TestModel* model) {
       const int input = model->Input({1, 3, 4, 5});
       // Both shapes hold 60 numbers, as 3 * 4 * 5 = 2 * 5 * 6, but height, width and channels all
       // change, so numbers move to other pixels and channels.
       const int shape = (*model)->AddIntegers("shape", {4}, {1, 2, 5, 6});
       const int result = model->Result();
       (*model)->AddOperator(kTfLiteReshape, {input, shape}, {result});
       return result;
     }},
    {"Enlarge",
     [](TestModel* model) { return WriteResize(model, 11, 13, false); }},
    {"EnlargeBetweenCorners",
     [](TestModel* model) { return WriteResize(model, 10, 14, true); }},
    {"Softmax",
     [](TestModel* model) {
       // The empty options must leave beta at 1, because the delegate refuses any other value.
       const int input = model->Input({1, 3, 5, 7});
       const int result = model->Result();
       (*model)->AddOperator(kTfLiteSoftmax, {input}, {result},
                             TfLiteSoftmaxOptions{});
       return result;
     }},
    {"SoftmaxOfOnePixel",
     [](TestModel* model) {
       // With one pixel, the sum runs over 10 channels and there are no neighbours to confuse it
       // with.
       const int input = model->Input({1, 1, 1, 10});
       const int result = model->Result();
       (*model)->AddOperator(kTfLiteSoftmax, {input}, {result},
                             TfLiteSoftmaxOptions{});
       return result;
     }},
    {"Pad",
     [](TestModel* model) {
       const int input = model->Input({1, 3, 5, 5});
       // Pairs of before and after, for batch, height, width and channels. Here 3 by 5 by 5 grows
       // to 6 by 8 by 8. The pairs are uneven, so a swap of before and after would show.
       const int sizes =
           (*model)->AddIntegers("sizes", {4, 2}, {0, 0, 1, 2, 3, 0, 2, 1});
       const int result = model->Result();
       (*model)->AddOperator(kTfLitePad, {input, sizes}, {result});
       return result;
     }},
    {"StridedSlice",
     [](TestModel* model) {
       const int input = model->Input({1, 5, 6, 9});
       const int begin = (*model)->AddIntegers("begin", {4}, {0, 1, 2, 3});
       // The end is exclusive, and a negative one counts from the back: -1 means column 5 of 6.
       // The result has rows 1 to 3, columns 2 to 4 and channels 3 to 7, which is 3 by 3 by 5.
       const int end = (*model)->AddIntegers("end", {4}, {1, 4, -1, 8});
       const int strides = (*model)->AddIntegers("strides", {4}, {1, 1, 1, 1});
       const int result = model->Result();
       (*model)->AddOperator(kTfLiteStridedSlice, {input, begin, end, strides},
                             {result}, TfLiteStridedSliceOptions{});
       return result;
     }},
    {"PReLUOfChannels",
     [](TestModel* model) {
       const int input = model->Input({1, 3, 5, 6});
       // One slope per channel, used for all 15 pixels.
       const int alpha = model->Constant({1, 1, 6});
       const int result = model->Result();
       (*model)->AddOperator(kTfLitePReLU, {input, alpha}, {result});
       return result;
     }},
    {"PReLUOfElements",
     [](TestModel* model) {
       const int input = model->Input({1, 3, 5, 6});
       // One slope for each number of the input, so the slopes need as much room as the input
       // itself.
       const int alpha = model->Constant({1, 3, 5, 6});
       const int result = model->Result();
       (*model)->AddOperator(kTfLitePReLU, {input, alpha}, {result});
       return result;
     }},
    {"MoreConstantsThanAShaderHas",
     [](TestModel* model) {
       int result = model->Input({1, 3, 5, 5});
       for (int i = 0; i < 100; ++i) {
         // Adds a new constant to the previous sum, which makes a chain of 100 operators with 100
         // constants. The limit of 0.1 keeps the values within 1 + 100 * 0.1 = 11, which matters
         // as the tolerance is absolute.
         result = WriteArithmetic<kTfLiteAdd>(
             model, {result, model->Constant({5}, 0.1f)});
       }
       return result;
     }},
};

INSTANTIATE_TEST_SUITE_P(FlowDelegate, OperatorTest,
                         testing::ValuesIn(kOperators), [](const auto& info) {
                           return std::string(info.param.name);
                         });

// Appends operators to a model, each to the result of the one before.
class RandomChain {
 public:
  // Both pointers must outlive the chain. The random generator picks the operators and sizes,
  // while the numbers in the tensors come from the model's own generator.
  RandomChain(std::minstd_rand* random, TestModel* model)
      : random_(*random),
        model_(*model),
        height_(Pick(1, 9)),
        width_(Pick(1, 9)),
        channels_(Pick(1, 9)),
        result_(model_.Input(Shape())) {}

  // Adds one to three operators, depending on the choice. Afterwards the height, width and
  // channels kept here must again be those of the current result, since the next operator derives
  // its constants from them.
  void Grow() {
    switch (Pick(0, 8)) {
      case 0:
        return Convolve();
      case 1:
        return Pool(kTfLiteMaxPool2D);
      case 2:
        return Pool(kTfLiteAveragePool2D);
      case 3:
        return Append(kTfLiteAdd, {result_, model_.Constant({channels_}, 1)},
                      TfLiteArithmeticOptions{kTfLiteActivationReLU});
      case 4:
        // Constant first, unlike in the addition above, so that chains cover both orders of
        // operands.
        return Append(kTfLiteMul, {model_.Constant({channels_}, 1), result_},
                      TfLiteArithmeticOptions{});
      case 5:
        return Append(kTfLitePReLU,
                      {result_, model_.Constant({1, 1, channels_}, 1)});
      case 6:
        return Append(kTfLiteLogistic, {result_});
      case 7:
        // Padding is followed at once by an operator with a window, which gives the engine the
        // chance to merge the two.
        Pad();
        return Pick(0, 1) == 0 ? Convolve() : Pool(kTfLiteAveragePool2D);
      default:
        return JoinBranch();
    }
  }

  int result() const { return result_; }

 private:
  // Both ends are included: Pick(1, 9) adds a remainder of 0 to 8 to 1. The calls share one
  // generator, so adding or moving one changes the chains that come after it.
  int Pick(int first, int last) {
    return first + random_() % (last - first + 1);
  }
  std::vector<int32_t> Shape() const { return {1, height_, width_, channels_}; }

  // Moves on to the new result but leaves the sizes alone. Callers whose operator changes the
  // shape must update the sizes themselves, after this call.
  template <typename... Options>
  void Append(int32_t code, const std::vector<int32_t>& inputs,
              const Options&... options) {
    const int result = model_.Result();
    model_->AddOperator(code, inputs, {result}, options...);
    result_ = result;
  }
  void Convolve() {
    int size = Pick(1, 3);
    // TensorFlow Lite would compute one pixel only.
    if (size == height_ && size == width_) size = 1;
    // Declarations in one line are evaluated from left to right, so the picks happen in a fixed
    // order and chains can be repeated.
    const int stride = Pick(1, 2), channels = Pick(1, 9);
    // Uses the channels of the current result, so channels_ may change only after this. Larger
    // kernels add up more products and get smaller weights: up to 1 for size 1, up to 1/3 for size
    // 3. ReLU6 then holds the values between 0 and 6, however long the chain is.
    const int weights =
        model_.Constant({channels, size, size, channels_}, 1.0f / size);
    Append(kTfLiteConv2D, {result_, weights, model_.Constant({channels})},
           TfLiteConv2DOptions{kTfLitePaddingSame, stride, stride,
                               kTfLiteActivationReLU6});
    channels_ = channels;
    Shrink(stride);
  }
  void Pool(int32_t code) {
    const int size = Pick(1, 3), stride = Pick(1, 2);
    // SAME padding makes the new size depend on the stride alone. The window may therefore be
    // larger than the image.
    Append(code, {result_},
           TfLitePool2DOptions{kTfLitePaddingSame, stride, stride, size, size});
    Shrink(stride);
  }
  // Becomes part of what follows.
  void Pad() {
    const int top = Pick(0, 2), bottom = Pick(0, 2), left = Pick(0, 2);
    // Rows stand for batch, height, width and channels. Columns are added on the left only. If the
    // three picks are 0, the operator remains in the model but changes nothing.
    const int sizes = model_->AddIntegers("sizes", {4, 2},
                                          {0, 0, top, bottom, left, 0, 0, 0});
    Append(kTfLitePad, {result_, sizes});
    height_ += top + bottom;
    width_ += left;
  }
  // Keeps a value alive while others are computed.
  void JoinBranch() {
    // Append() replaces result_, so the start of the branch has to be remembered. It is needed
    // again by the third operator, and its memory must not be reused by the two in between.
    const int trunk = result_;
    Append(kTfLiteReLU, {trunk});
    Append(kTfLiteLogistic, {result_});
    Append(kTfLiteConcatenation, {trunk, result_},
           TfLiteConcatenationOptions{3});
    // Both halves have the shape of the trunk. Repeated branches can take the channels far beyond
    // 9, until a convolution picks a new number.
    channels_ *= 2;
  }
  void Shrink(int stride) {
    // Rounds up, as SAME padding does: 5 rows with a stride of 2 become (5 + 1) / 2 = 3. A size of
    // 1 stays 1, so sizes never reach zero.
    height_ = (height_ + stride - 1) / stride;
    width_ = (width_ + stride - 1) / stride;
  }

  std::minstd_rand& random_;
  TestModel& model_;
  // Members are initialized in the order of their declaration. The sizes need random_, and result_
  // needs the model and the sizes, so this order must stay.
  int height_, width_, channels_;
  int result_;
};

// Here shaders do the work of several operators, and buffers are used again.
TEST_F(FlowDelegateTest, ChainsOfOperatorsGiveTheSameOnGpu) {
  // Lives outside the loops, so the 21 chains differ from each other, yet they are the same in
  // each run of the test.
  std::minstd_rand random;
  for (int length = 2; length <= 8; ++length) {
    for (int i = 0; i < 3; ++i) {
      // Names the chain in failure messages, as the operators themselves are not printed.
      SCOPED_TRACE(testing::Message()
                   << "Length " << length << ", chain " << i);
      TestModel model;
      RandomChain chain(&random, &model);
      for (int j = 0; j < length; ++j) chain.Grow();
      ExpectSameOnGpu(&model, chain.result());
    }
  }
}

// The engine's own operators, which TensorFlow Lite cannot run.
class CustomOperatorTest : public FlowDelegateTest {
 protected:
  // SAME padding, strides of 2 and a window of 3 by 3.
  static constexpr TfLitePool2DOptions kPooling = {kTfLitePaddingSame, 2, 2, 3,
                                                   3};
};

TEST_F(CustomOperatorTest, MaxPoolingWithArgmaxPoolsLikeMaxPool) {
  // Both models start from the same seed and draw numbers for one input of the same shape. Their
  // inputs are therefore equal, and the outputs can be compared.
  TestModel known, own;
  int result = known.Result();
  known->AddOperator(kTfLiteMaxPool2D, {known.Input({1, 7, 9, 5})}, {result},
                     kPooling);
  const Tensors outputs =
      TfLiteTestInterpreter(known.Finish({result})).Run(known.input_data());

  // The interpreter cannot work out this shape, so it is given: 7 and 9 halved and rounded up are
  // 4 and 5.
  result = own.Result({1, 4, 5, 5});
  const int indices = own.Result({1, 4, 5, 5});
  own->AddCustomOperator(kMaxPoolingWithArgmax2D, {own.Input({1, 7, 9, 5})},
                         {result, indices}, kPooling);
  // Only the maxima are an output. The indices stay inside the model, and nobody reads them.
  ExpectOnGpu(own.Finish({result}), own.input_data(), outputs);
}

// Nobody would fill the rest of the result.
TEST_F(CustomOperatorTest, ResultMustHaveTheShapeThatItGets) {
  TestModel model;
  // Pooling gives 4 by 5 pixels, as the tensor of indices says. This one claims 9 by 9, and the
  // delegate must refuse the model instead of leaving numbers unset.
  const int result = model.Result({1, 9, 9, 5});
  const int indices = model.Result({1, 4, 5, 5});
  model->AddCustomOperator(kMaxPoolingWithArgmax2D, {model.Input({1, 7, 9, 5})},
                           {result, indices}, kPooling);
  const DelegatePtr delegate = NewDelegate();
  TfLiteTestInterpreter interpreter(model.Finish({result}));
  const base::LogCapture log;
  EXPECT_FALSE(interpreter.Apply(delegate.get()));
  EXPECT_THAT(log.Warnings(),
              Contains(EndsWith("Tensor has another size than {bhwc, {1, 4, 5, "
                                "5}}")));
}

TEST_F(CustomOperatorTest, MaxUnpoolingPutsMaximaBackToTheirPlaces) {
  constexpr int kHeight = 6, kWidth = 8, kChannels = 5;
  // Windows of 2 by 2 that move by 2 do not overlap, so a pixel belongs to exactly one window.
  constexpr TfLitePool2DOptions kQuarter = {kTfLitePaddingValid, 2, 2, 2, 2};
  TestModel model;
  const int input = model.Input({1, kHeight, kWidth, kChannels});
  const int maxima = model.Result({1, kHeight / 2, kWidth / 2, kChannels});
  // Carries the places of the maxima from the pooling to the unpooling. Both operators must use
  // the same window for these places to make sense.
  const int indices = model.Result({1, kHeight / 2, kWidth / 2, kChannels});
  const int result = model.Result({1, kHeight, kWidth, kChannels});
  model->AddCustomOperator(kMaxPoolingWithArgmax2D, {input}, {maxima, indices},
                           kQuarter);
  model->AddCustomOperator(kMaxUnpooling2D, {maxima, indices}, {result},
                           kQuarter);

  const std::vector<float>& image = model.input_data()[0];
  // Starts with zeros, which is what unpooling leaves where there was no maximum.
  std::vector<float> expected(image.size());
  const auto index = [](int y, int x, int c) {
    return (y * kWidth + x) * kChannels + c;
  };
  for (int y = 0; y < kHeight; ++y) {
    for (int x = 0; x < kWidth; ++x) {
      for (int c = 0; c < kChannels; ++c) {
        const float value = image[index(y, x, c)];
        // Flipping the lowest bit gives the other member of a pair: 2 and 3 belong together, as do
        // 4 and 5. Pixel (3, 4) is compared with (2, 4), (3, 5) and (2, 5), the rest of its
        // window. Height and width are even, so the partner is always inside the image.
        const bool is_maximum = value >= image[index(y ^ 1, x, c)] &&
                                value >= image[index(y, x ^ 1, c)] &&
                                value >= image[index(y ^ 1, x ^ 1, c)];
        if (is_maximum) expected[index(y, x, c)] = value;
      }
    }
  }
  ExpectOnGpu(model.Finish({result}), model.input_data(), {expected});
}

TEST_F(CustomOperatorTest, TransposedConvolutionAddsItsBias) {
  constexpr TfLiteTransposeConvOptions kOptions = {kTfLitePaddingSame, 2, 3};
  TestModel known, own;
  // Weights, bias and input must be drawn in this order in both models, or their numbers would
  // differ. The shape and the results in between draw none.
  int weights = known.Constant({6, 3, 4, 5});
  int bias = known.Constant({6});
  // The options name the stride of the width first, so 4 rows times 3 make 12 and 7 columns times
  // 2 make 14.
  const int shape = known->AddIntegers("shape", {4}, {1, 12, 14, 6});
  const int sums = known.Result();
  int result = known.Result();
  known->AddOperator(kTfLiteTransposeConv,
                     {shape, weights, known.Input({1, 4, 7, 5})}, {sums},
                     kOptions);
  // The reference adds the bias in a separate step, whereas the custom operator does it by itself.
  known->AddOperator(kTfLiteAdd, {sums, bias}, {result},
                     TfLiteArithmeticOptions{});
  const Tensors outputs =
      TfLiteTestInterpreter(known.Finish({result})).Run(known.input_data());

  weights = own.Constant({6, 3, 4, 5});
  bias = own.Constant({6});
  // Takes the place of the shape operand, which the custom operator does not have. Its operands
  // also come in another order: input, weights, bias.
  result = own.Result({1, 12, 14, 6});
  own->AddCustomOperator(kConvolution2DTransposeBias,
                         {own.Input({1, 4, 7, 5}), weights, bias}, {result},
                         kOptions);
  ExpectOnGpu(own.Finish({result}), own.input_data(), outputs);
}

// The number shows up in the warning that a test below expects.
constexpr int32_t kFloor = 8;  // An operator that the engine does not know.

// Runs a model with and without the delegate.
class PartlyOnGpuTest : public FlowDelegateTest {
 protected:
  // Does not look at the log, because a warning is expected when operators stay on the CPU. Tests
  // that care capture the log around this call.
  void ExpectSame(const std::vector<int32_t>& results) {
    const std::vector<uint8_t> bytes = model_.Finish(results);
    const Tensors expected =
        TfLiteTestInterpreter(bytes).Run(model_.input_data());
    const DelegatePtr delegate = NewDelegate();
    TfLiteTestInterpreter interpreter(bytes);
    // Must succeed even if few or none of the operators go to the GPU. Only a model that the GPU
    // refuses makes it fail.
    ASSERT_TRUE(interpreter.Apply(delegate.get()));
    const Tensors outputs = interpreter.Run(model_.input_data());
    ASSERT_EQ(outputs.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
      EXPECT_THAT(outputs[i], Pointwise(FloatNear(1e-4f), expected[i]));
    }
  }

  // Gives as many channels as it takes, so the input must have that many, and calls can be nested.
  int Convolve(int input, int channels) {
    const int weights = model_.Constant({channels, 3, 3, channels});
    const int bias = model_.Constant({channels}, 2);
    const int result = model_.Result();
    model_->AddOperator(kTfLiteConv2D, {input, weights, bias}, {result},
                        TfLiteConv2DOptions{});
    return result;
  }
  int Floor(int input) {
    const int result = model_.Result();
    model_->AddOperator(kFloor, {input}, {result});
    return result;
  }

  TestModel model_;
};

TEST_F(PartlyOnGpuTest, UnknownOperatorAndWhatFollowsStayBehind) {
  const base::LogCapture log;
  // Reads from the inside out: two convolutions, the unknown operator, one more convolution. The
  // last one stays on the CPU too, although the engine knows it, which makes 2 and 2.
  ExpectSame({Convolve(
      Floor(Convolve(Convolve(model_.Input({1, 9, 8, 5}), 5), 5)), 5)});
  EXPECT_THAT(
      log.Warnings(),
      ElementsAre(EndsWith(
          "WARNING: op code #8 cannot be handled by this delegate.  Only the "
          "first 2 ops will run on the GPU, and the remaining 2 on the CPU.")));
}

TEST_F(PartlyOnGpuTest, UnknownFirstOperatorLeavesNothingForTheGpu) {
  const base::LogCapture log;
  // With the unknown operator in front, the GPU gets nothing, yet Apply() still succeeds and the
  // results must be right.
  ExpectSame({Convolve(Floor(model_.Input({1, 9, 8, 5})), 5)});
  EXPECT_THAT(log.Warnings(), ElementsAre(HasSubstr("first 0 ops")));
}

// The convolutions keep the GPU from handing out the value itself.
TEST_F(PartlyOnGpuTest, BothSidesUseAValue) {
  const int shared = Convolve(model_.Input({1, 9, 8, 5}), 5);
  const int on_gpu = Convolve(shared, 5);
  // The shared value is needed by a convolution on the GPU, by the operator on the CPU and as an
  // output of the model, so it has to leave the GPU as well as stay there.
  ExpectSame({on_gpu, Floor(shared), shared});
}

TEST_F(FlowDelegateTest, ModelThatTheGpuRefusesRunsOnTheCpu) {
  TestModel model;
  const int input = model.Input({1, 1, 1, 5});
  const int result = model.Result();
  // The engine knows this operator but not with a beta of 0.5. Unlike an unknown operator, this
  // makes Apply() fail.
  model->AddOperator(kTfLiteSoftmax, {input}, {result},
                     TfLiteSoftmaxOptions{0.5f});
  const std::vector<uint8_t> bytes = model.Finish({result});
  const DelegatePtr delegate = NewDelegate();
  TfLiteTestInterpreter interpreter(bytes);
  const base::LogCapture log;
  EXPECT_FALSE(interpreter.Apply(delegate.get()));
  EXPECT_THAT(
      log.Warnings(),
      Contains(EndsWith("FlowDelegate: Softmax.beta != 1 is not supported.")));
  // The interpreter must stay usable after the failure. Both sides now compute on the CPU, so the
  // numbers have to be equal without a tolerance.
  EXPECT_EQ(interpreter.Run(model.input_data()),
            TfLiteTestInterpreter(bytes).Run(model.input_data()));
}

TEST_F(FlowDelegateTest, ModelWithTooLongAResultRunsOnTheCpu) {
  TestModel model;
  const int input = model.Input({1, 640, 640, 1});
  // The result is one row of 409600 numbers, while the input with equally many is spread over 640
  // by 640 pixels.
  const int shape = model->AddIntegers("shape", {2}, {1, 640 * 640});
  const int result = model.Result();
  model->AddOperator(kTfLiteReshape, {input, shape}, {result});
  const std::vector<uint8_t> bytes = model.Finish({result});
  const DelegatePtr delegate = NewDelegate();
  TfLiteTestInterpreter interpreter(bytes);
  const base::LogCapture log;
  EXPECT_FALSE(interpreter.Apply(delegate.get()));
  EXPECT_THAT(log.Warnings(), Contains(HasSubstr("GPU cannot exchange")));
  // Reshaping moves no numbers, so the input itself is the expected output.
  EXPECT_EQ(interpreter.Run(model.input_data()), model.input_data());
}

// x * 2, and an input whose size may change.
class GlContextTest : public FlowDelegateTest {
 protected:
  // The delegate already exists when this body runs. Multiplying by a single number works for any
  // input shape, so the input can be resized later.
  GlContextTest() {
    TfLiteModelWriter writer;
    const int input = writer.AddTensor("input", {1, 1, 1, 3});
    const int two = writer.AddConstant("two", {1}, {2});
    const int result = writer.AddTensor("result", {1, 1, 1, 3});
    writer.AddOperator(kTfLiteMul, {input, two}, {result},
                       TfLiteArithmeticOptions{});
    model_ = writer.Finish({input}, {result});
  }

  // Interpreters from here share one delegate. Being local to a test, they end before the fixture
  // destroys it.
  std::unique_ptr<TfLiteTestInterpreter> NewInterpreter() {
    auto interpreter = std::make_unique<TfLiteTestInterpreter>(model_);
    EXPECT_TRUE(interpreter->Apply(delegate_.get()));
    return interpreter;
  }

  const DelegatePtr delegate_ = NewDelegate();
  std::vector<uint8_t> model_;
};

// Buffers of the host, whose names the engine uses in its own context.
class HostBuffers {
 public:
  // Needs a current context. Generating only reserves names; binding is what creates the buffers,
  // and without it glIsBuffer() would deny that they exist.
  HostBuffers() {
    glGenBuffers(std::size(buffers_), buffers_);
    for (const GLuint buffer : buffers_) glBindBuffer(GL_ARRAY_BUFFER, buffer);
  }
  // Asks the context that is current now, so the host's context must be current again when this is
  // called.
  bool Exist() const {
    return std::all_of(std::begin(buffers_), std::end(buffers_), &glIsBuffer);
  }

 private:
  // Contexts that do not share objects hand out names independently. With this many, some are
  // likely to equal names in the engine's context, so a deletion in the wrong context would hit
  // them.
  GLuint buffers_[32];
};

TEST_F(GlContextTest, InterpretersWithoutAContextDoNotDependOnEachOther) {
  auto first = NewInterpreter();
  // Applying the delegate must not leave a context current on the caller's thread.
  EXPECT_EQ(eglGetCurrentContext(), EGL_NO_CONTEXT);
  const auto second = NewInterpreter();
  // Ending the first interpreter must not take away anything that the second one still uses.
  first.reset();
  EXPECT_THAT(second->Run({{1, 2, 3}}), ElementsAre(ElementsAre(2, 4, 6)));
  // A context can be current on one thread at a time. One that the last run had left current here
  // could not be used by the new thread.
  std::thread([&] {
    EXPECT_THAT(second->Run({{4, 5, 6}}), ElementsAre(ElementsAre(8, 10, 12)));
  }).join();
}

TEST_F(GlContextTest, HostMayDrawBetweenTheCalls) {
  auto interpreter = NewInterpreter();
  // Created after the interpreter, so the host's context is new to the engine when Run() is
  // called.
  const platform::EglTestHost host;
  const HostBuffers buffers;
  EXPECT_THAT(interpreter->Run({{1, 2, 3}}), ElementsAre(ElementsAre(2, 4, 6)));
  // From 3 numbers to 4, so what was prepared for the old shape no longer fits the next run.
  const int size[] = {1, 1, 2, 2};
  ASSERT_EQ(TfLiteInterpreterResizeInputTensor(interpreter->interpreter(), 0,
                                               size, std::size(size)),
            kTfLiteOk);
  EXPECT_THAT(interpreter->Run({{1, 2, 3, 4}}),
              ElementsAre(ElementsAre(2, 4, 6, 8)));
  // Must happen before the checks: freeing the engine's objects is the step that could delete the
  // host's buffers or leave another context current.
  interpreter.reset();
  EXPECT_TRUE(buffers.Exist());
  EXPECT_TRUE(host.Works());
}

// Whoever owns the context should end the interpreter first. The host must not
// suffer if not.
TEST_F(GlContextTest, ContextMayEndBeforeTheInterpreter) {
  pellux::EglContextOptions options;
  options.no_config = true;
  options.make_current = true;
  // An optional, so that the context can be ended in the middle of the test. It is current when
  // the interpreter is made, which lets the engine work in it.
  std::optional<pellux::EglContext> context(std::in_place, options);
  auto interpreter = NewInterpreter();
  EXPECT_TRUE(context->IsCurrent());
  const platform::EglTestHost host;
  // The host took over before this, so its context is the one that the engine could disturb from
  // here on.
  context.reset();
  const HostBuffers buffers;
  // Has to fail with no results rather than compute in the host's context.
  EXPECT_THAT(interpreter->Run({{1, 2, 3}}), IsEmpty());
  interpreter.reset();
  EXPECT_TRUE(buffers.Exist());
  EXPECT_TRUE(host.Works());
}

TEST_F(GlContextTest, MeasuredWorkgroupsComeFirst) {
  pellux::EglContextOptions context_options;
  context_options.no_config = true;
  context_options.make_current = true;
  const pellux::EglContext context(context_options);
  // The table is looked up by the name of the GPU, so the entry must carry the name of the one
  // that runs the test. This needs the context made above.
  const auto* const renderer =
      reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  namespace gl = flow::opengl;
  flatbuffers::FlatBufferBuilder builder;
  // The model has a single operator, so its node is number 0.
  const std::vector<uint32_t> nodes = {0};
  const std::vector<flatbuffers::Offset<gl::MeasuredWorkgroup>> workgroups = {
      gl::CreateMeasuredWorkgroupDirect(
          builder, gl::CreateWorkgroupSize(builder, 3, 5, 7), &nodes)};
  // A flatbuffer is written from the inside out: sizes, then workgroups, then GPUs, then the
  // table. The parts must be complete before the table that refers to them.
  const std::vector<flatbuffers::Offset<gl::MeasuredGpu>> gpus = {
      gl::CreateMeasuredGpuDirect(builder, renderer, &workgroups)};
  gl::FinishWorkgroupTableBuffer(
      builder, gl::CreateWorkgroupTableDirect(builder, &gpus));

  FlowDelegateOptions options;
  // Points into the builder's memory. The builder is declared before the delegate and the
  // interpreter, so it outlives both.
  options.workgroups = builder.GetBufferPointer();
  const DelegatePtr delegate = NewDelegate(options);
  TfLiteTestInterpreter interpreter(model_);
  ASSERT_TRUE(interpreter.Apply(delegate.get()));
  // The programs are among the context's first objects.
  std::vector<std::vector<GLint>> sizes;
  // The engine works in the test's context, so its programs can be found here by trying names.
  // Numbers that belong to no program are skipped.
  for (GLuint name = 1; name < 100; ++name) {
    if (!glIsProgram(name)) continue;
    // Makes room for three numbers, as this query writes the sizes in x, y and z.
    sizes.emplace_back(3);
    glGetProgramiv(name, GL_COMPUTE_WORK_GROUP_SIZE, sizes.back().data());
  }
  // One match is enough, since other programs may have sizes of their own.
  EXPECT_THAT(sizes, Contains(ElementsAre(3, 5, 7)));
}

// A unique_ptr does not call its deleter for null, so the other tests would not cover this.
TEST(DeleteFlowDelegateTest, AcceptsNull) { DeleteFlowDelegate(nullptr); }

}  // namespace
}  // namespace research::ombrin
