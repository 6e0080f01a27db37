/*
 * Runs written models through TensorFlow Lite itself: one of builtin operators, whose results can
 * be worked out by hand, and one with a custom operator, which must give no outputs and log a
 * warning.
 */
#include "research/ombrin/tool/tflite_test_model.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

TEST(TfLiteModelWriterTest, TensorFlowLiteRunsTheModel) {
  TfLiteModelWriter writer;
  const int image = writer.AddTensor("image", {1, 1, 3, 1});
  const int kernel = writer.AddConstant("kernel", {1, 1, 2, 1}, {1, 2});
  const int bias = writer.AddConstant("bias", {1}, {-6});
  const int blurred = writer.AddTensor("blurred", {1, 1, 3, 1});
  const int shape = writer.AddIntegers("shape", {2}, {1, 3});
  const int row = writer.AddTensor("row", {1, 3});
  writer.AddOperator(
      kTfLiteConv2D, {image, kernel, bias}, {blurred},
      TfLiteConv2DOptions{kTfLitePaddingSame, 1, 1, kTfLiteActivationReLU});
  writer.AddOperator(kTfLiteReshape, {blurred, shape}, {row});
  TfLiteTestInterpreter interpreter(writer.Finish({image}, {row, blurred}));
  // The kernel of width 2 under SAME padding reads one zero past the right edge: 1 + 2 * 3 - 6 =
  // 1, 3 + 2 * 5 - 6 = 7 and 5 + 2 * 0 - 6 = -1, which ReLU turns into 0.
  EXPECT_THAT(interpreter.Run({{1, 3, 5}}),
              ElementsAre(ElementsAre(1, 7, 0), ElementsAre(1, 7, 0)));
}

TEST(TfLiteModelWriterTest, CustomOperatorsDoNotRunOnTheCpu) {
  TfLiteModelWriter writer;
  const int input = writer.AddTensor("input", {1, 2, 2, 1});
  const int indices = writer.AddTensor("indices", {1, 2, 2, 1});
  const int output = writer.AddTensor("output", {1, 4, 4, 1});
  writer.AddCustomOperator(kMaxUnpooling2D, {input, indices}, {output},
                           TfLitePool2DOptions{kTfLitePaddingSame, 2, 2, 2, 2});
  // Has to exist before the interpreter, so that it catches what is logged while the model is
  // loaded and run.
  const base::LogCapture log;
  TfLiteTestInterpreter interpreter(writer.Finish({input, indices}, {output}));
  EXPECT_THAT(interpreter.Run({{1, 2, 3, 4}, {0, 0, 0, 0}}), IsEmpty());
  EXPECT_THAT(
      log.Warnings(),
      Contains(HasSubstr("MaxUnpooling2D is only available on the GPU.")));
}

}  // namespace
}  // namespace research::ombrin
