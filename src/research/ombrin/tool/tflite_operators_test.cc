/*
 * Compares the operator names with those of the library itself, which it learns from error
 * messages. RefusalOf builds a model with a single operator of version 99 and returns what the
 * library reports while it declines to make an interpreter. The test then looks for the quoted
 * name in that text.
 */
#include "research/ombrin/tool/tflite_operators.h"

#include <cstdio>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "research/ombrin/tool/tflite_c_api.h"
#include "research/ombrin/tool/tflite_test_model.h"

namespace research::ombrin {
namespace {

// What TensorFlow Lite says to an operator of a version that nobody has.
std::string RefusalOf(int32_t builtin_code) {
  TfLiteModelWriter writer;
  writer.set_operator_version(99);
  const int tensor = writer.AddTensor("tensor", {1});
  writer.AddOperator(builtin_code, {tensor}, {tensor});
  const std::vector<uint8_t> bytes = writer.Finish({tensor}, {tensor});
  const TfLiteModelPtr model(TfLiteModelCreate(bytes.data(), bytes.size()));

  // Declared before the options, which keep its address for the reporter.
  std::string refusal;
  const TfLiteInterpreterOptionsPtr options(TfLiteInterpreterOptionsCreate());
  TfLiteInterpreterOptionsSetErrorReporter(
      options.get(),
      [](void* refusal, const char* format, va_list arguments) {
        char message[300];
        vsnprintf(message, sizeof(message), format, arguments);
        static_cast<std::string*>(refusal)->append(message);
      },
      &refusal);
  EXPECT_EQ(TfLiteInterpreterCreate(model.get(), options.get()), nullptr);
  return refusal;
}

TEST(TfLiteOperatorNameTest, IsTheOneThatTheLibraryUses) {
  int32_t code = 0;
  for (; *TfLiteOperatorName(code) != '\0'; ++code) {
    if (code == kTfLiteCustom) continue;
    const std::string name = TfLiteOperatorName(code);
    EXPECT_THAT(RefusalOf(code), testing::HasSubstr("'" + name + "'"));
  }
  // The loop ends at the first empty name, so a gap at or below the highest code in the enum, 67,
  // fails here.
  EXPECT_GT(code, kTfLiteTransposeConv);
  EXPECT_STREQ(TfLiteOperatorName(-1), "");
}

}  // namespace
}  // namespace research::ombrin
