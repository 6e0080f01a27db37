#ifndef RESEARCH_OMBRIN_TOOL_TFLITE_TEST_MODEL_H_
#define RESEARCH_OMBRIN_TOOL_TFLITE_TEST_MODEL_H_

#include <cstdint>
#include <string>
#include <vector>

#include "flatbuffers/flatbuffers.h"
#include "research/ombrin/tool/tflite_c_api.h"
#include "research/ombrin/tool/tflite_model_generated.h"
#include "research/ombrin/tool/tflite_operators.h"

// Real models of TensorFlow Lite, and a way to run them, for tests.
namespace research::ombrin {

// Writes a model. Tensors go by their index:
//
//   TfLiteModelWriter writer;
//   const int image = writer.AddTensor("image", {1, 8, 8, 1});
//   const int kernel = writer.AddConstant("kernel", {1, 1, 1, 1}, {2.0f});
//   const int result = writer.AddTensor("result", {1, 8, 8, 1});
//   writer.AddOperator(kTfLiteConv2D, {image, kernel}, {result},
//                      TfLiteConv2DOptions{kTfLitePaddingSame, 1, 1});
//   const std::vector<uint8_t> model = writer.Finish({image}, {result});
//
// TensorFlow Lite finds out itself what shapes its operators give; those of
// custom operators count.
class TfLiteModelWriter {
 public:
  using Type = schema::TensorType;

  int AddTensor(const std::string& name, const std::vector<int32_t>& shape,
                Type type = Type::FLOAT32);
  int AddConstant(const std::string& name, const std::vector<int32_t>& shape,
                  const std::vector<float>& data);
  int AddIntegers(const std::string& name, const std::vector<int32_t>& shape,
                  const std::vector<int32_t>& data);

  // Of the operators that follow. 1 at first.
  void set_operator_version(int32_t version) { operator_version_ = version; }

  // With options only where the operator has some. An input of -1 is left out.
  void AddOperator(int32_t builtin_code, const std::vector<int32_t>& inputs,
                   const std::vector<int32_t>& outputs);
  template <typename Options>
  void AddOperator(int32_t builtin_code, const std::vector<int32_t>& inputs,
                   const std::vector<int32_t>& outputs,
                   const Options& options) {
    AddOperator(builtin_code, "", inputs, outputs, Write(builtin_code, options),
                {});
  }

  // The options may be any record of plain data.
  void AddCustomOperator(const std::string& name,
                         const std::vector<int32_t>& inputs,
                         const std::vector<int32_t>& outputs);
  template <typename Options>
  void AddCustomOperator(const std::string& name,
                         const std::vector<int32_t>& inputs,
                         const std::vector<int32_t>& outputs,
                         const Options& options) {
    const auto* const bytes = reinterpret_cast<const uint8_t*>(&options);
    AddOperator(kTfLiteCustom, name, inputs, outputs, {},
                {bytes, bytes + sizeof(options)});
  }

  // Once, at the end.
  std::vector<uint8_t> Finish(const std::vector<int32_t>& inputs,
                              const std::vector<int32_t>& outputs);

 private:
  struct WrittenOptions {
    schema::OperatorOptions type = schema::OperatorOptions::NONE;
    flatbuffers::Offset<void> offset;
  };

  template <typename Element>
  int AddConstantOfType(const std::string& name,
                        const std::vector<int32_t>& shape,
                        const std::vector<Element>& data, Type type);
  void AddOperator(int32_t builtin_code, const std::string& custom_name,
                   const std::vector<int32_t>& inputs,
                   const std::vector<int32_t>& outputs,
                   const WrittenOptions& options,
                   const std::vector<uint8_t>& custom_options);

  WrittenOptions Write(int32_t, const TfLiteConv2DOptions& options);
  WrittenOptions Write(int32_t, const TfLiteDepthwiseConv2DOptions& options);
  WrittenOptions Write(int32_t, const TfLitePool2DOptions& options);
  WrittenOptions Write(int32_t, const TfLiteTransposeConvOptions& options);
  WrittenOptions Write(int32_t code, const TfLiteArithmeticOptions& options);
  WrittenOptions Write(int32_t, const TfLiteFullyConnectedOptions& options);
  WrittenOptions Write(int32_t, const TfLiteConcatenationOptions& options);
  WrittenOptions Write(int32_t, const TfLiteSoftmaxOptions& options);
  WrittenOptions Write(int32_t, const TfLiteResizeBilinearOptions& options);
  WrittenOptions Write(int32_t, const TfLiteStridedSliceOptions& options);

  int32_t operator_version_ = 1;
  flatbuffers::FlatBufferBuilder builder_;
  // The first buffer is the empty one of all tensors without data.
  std::vector<flatbuffers::Offset<schema::Buffer>> buffers_ = {
      schema::CreateBuffer(builder_)};
  std::vector<flatbuffers::Offset<schema::Tensor>> tensors_;
  std::vector<flatbuffers::Offset<schema::OperatorCode>> codes_;
  std::vector<flatbuffers::Offset<schema::Operator>> operators_;
};

// An interpreter for such a model. It logs what TensorFlow Lite reports. Broken
// models end the test program.
class TfLiteTestInterpreter {
 public:
  explicit TfLiteTestInterpreter(std::vector<uint8_t> model);

  // False if the delegate cannot be applied. It must outlive this object.
  [[nodiscard]] bool Apply(TfLiteDelegate* delegate);

  // All outputs, or nothing if the model cannot run.
  std::vector<std::vector<float>> Run(
      const std::vector<std::vector<float>>& inputs);

  const TfLiteModel& model() const { return *model_; }
  TfLiteInterpreter* interpreter() const { return interpreter_.get(); }

 private:
  const std::vector<uint8_t> bytes_;
  const TfLiteModelPtr model_;
  const TfLiteInterpreterPtr interpreter_;
};

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_TFLITE_TEST_MODEL_H_
