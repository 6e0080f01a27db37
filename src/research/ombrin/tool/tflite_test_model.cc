/*
 * Builds TensorFlow Lite models as flatbuffers in memory and runs them through the C API. The
 * writer creates tensors, buffers, operator codes and operators in one shared builder and keeps
 * their offsets in vectors; the position in such a vector is the index by which other records
 * refer to the item. Finish joins the vectors into one graph and one model and copies the bytes
 * out. The interpreter takes over such bytes, and each run allocates tensors, copies the inputs
 * in, invokes and copies the outputs out.
 */
#include "research/ombrin/tool/tflite_test_model.h"

#include <algorithm>
#include <utility>

#include "base/check.h"
#include "research/ombrin/tool/custom_operators.h"

namespace research::ombrin {
namespace {

schema::Padding PaddingOf(int32_t padding_code) {
  return padding_code == kTfLitePaddingSame ? schema::Padding::SAME
                                            : schema::Padding::VALID;
}

// The model is checked here because this runs in an initializer list, before the constructor's
// body could look at it. Custom operators have to be registered before the interpreter is created,
// which is when TensorFlow Lite looks up the operators of the model.
TfLiteInterpreterPtr NewInterpreter(const TfLiteModel* model) {
  CHECK(model != nullptr);
  const TfLiteInterpreterOptionsPtr options(TfLiteInterpreterOptionsCreate());
  AddCustomOperators(options.get());
  TfLiteInterpreterOptionsSetErrorReporter(options.get(), LogTfLiteMessage,
                                           nullptr);
  return TfLiteInterpreterPtr(TfLiteInterpreterCreate(model, options.get()));
}

}  // namespace

int TfLiteModelWriter::AddTensor(const std::string& name,
                                 const std::vector<int32_t>& shape, Type type) {
  tensors_.push_back(schema::CreateTensorDirect(builder_, &shape, type,
                                                /*buffer=*/0, name.c_str()));
  return tensors_.size() - 1;
}

// Stores the elements as raw bytes in a buffer of their own. Two floats, for example, become 8
// bytes.
template <typename Element>
int TfLiteModelWriter::AddConstantOfType(const std::string& name,
                                         const std::vector<int32_t>& shape,
                                         const std::vector<Element>& data,
                                         Type type) {
  const auto* const first = reinterpret_cast<const uint8_t*>(data.data());
  const std::vector<uint8_t> bytes(first,
                                   first + data.size() * sizeof(Element));
  // The buffer is added right after the tensor, so the present count is already its index: 1 for
  // the first constant, as buffers_ starts with the empty one.
  tensors_.push_back(schema::CreateTensorDirect(builder_, &shape, type,
                                                buffers_.size(), name.c_str()));
  buffers_.push_back(schema::CreateBufferDirect(builder_, &bytes));
  return tensors_.size() - 1;
}

int TfLiteModelWriter::AddConstant(const std::string& name,
                                   const std::vector<int32_t>& shape,
                                   const std::vector<float>& data) {
  return AddConstantOfType(name, shape, data, Type::FLOAT32);
}

int TfLiteModelWriter::AddIntegers(const std::string& name,
                                   const std::vector<int32_t>& shape,
                                   const std::vector<int32_t>& data) {
  return AddConstantOfType(name, shape, data, Type::INT32);
}

void TfLiteModelWriter::AddOperator(int32_t builtin_code,
                                    const std::vector<int32_t>& inputs,
                                    const std::vector<int32_t>& outputs) {
  // The empty name and the empty options leave their fields out of the flatbuffer.
  AddOperator(builtin_code, "", inputs, outputs, {}, {});
}

void TfLiteModelWriter::AddCustomOperator(const std::string& name,
                                          const std::vector<int32_t>& inputs,
                                          const std::vector<int32_t>& outputs) {
  AddOperator(kTfLiteCustom, name, inputs, outputs, {}, {});
}

// The other ways to add an operator end here. Each call adds a code record of its own, even if the
// builtin code was used before, so the version can differ from one operator to the next.
void TfLiteModelWriter::AddOperator(
    int32_t builtin_code, const std::string& custom_name,
    const std::vector<int32_t>& inputs, const std::vector<int32_t>& outputs,
    const WrittenOptions& options, const std::vector<uint8_t>& custom_options) {
  const auto code_index = static_cast<uint32_t>(codes_.size());
  // The code is stored twice. The first field is a signed byte, so it is capped at 127, and the
  // last one holds the full code: 150 is stored as 127 and 150, but 3 as 3 in both.
  codes_.push_back(schema::CreateOperatorCodeDirect(
      builder_, std::min(builtin_code, 127),
      custom_name.empty() ? nullptr : custom_name.c_str(), operator_version_,
      builtin_code));
  operators_.push_back(schema::CreateOperatorDirect(
      builder_, code_index, &inputs, &outputs, options.type, options.offset,
      custom_options.empty() ? nullptr : &custom_options));
}

std::vector<uint8_t> TfLiteModelWriter::Finish(
    const std::vector<int32_t>& inputs, const std::vector<int32_t>& outputs) {
  // The graph must be complete before the model table is begun, since a flatbuffer builder cannot
  // start one table while it writes another.
  const std::vector<flatbuffers::Offset<schema::Graph>> graphs = {
      schema::CreateGraphDirect(builder_, &tensors_, &inputs, &outputs,
                                &operators_)};
  schema::FinishModelBuffer(
      builder_,
      schema::CreateModelDirect(builder_, /*version=*/3, &codes_, &graphs,
                                /*description=*/nullptr, &buffers_));
  // The builder owns its buffer, so the bytes are copied to stay valid after the writer is gone.
  return {builder_.GetBufferPointer(),
          builder_.GetBufferPointer() + builder_.GetSize()};
}

// The type of the options picks the overload and so the table to write. Fields are passed by
// position and several are plain integers, so a swapped width and height would still compile.
TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteConv2DOptions& options) {
  // Union drops the table's type from the offset; the tag beside it is all that tells a reader
  // which table it is.
  return {schema::OperatorOptions::Conv2DOptions,
          schema::CreateConv2DOptions(
              builder_, PaddingOf(options.padding), options.stride_width,
              options.stride_height, options.activation,
              options.dilation_width_factor, options.dilation_height_factor)
              .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteDepthwiseConv2DOptions& options) {
  return {
      schema::OperatorOptions::DepthwiseConv2DOptions,
      schema::CreateDepthwiseConv2DOptions(
          builder_, PaddingOf(options.padding), options.stride_width,
          options.stride_height, options.depth_multiplier, options.activation,
          options.dilation_width_factor, options.dilation_height_factor)
          .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLitePool2DOptions& options) {
  return {schema::OperatorOptions::Pool2DOptions,
          schema::CreatePool2DOptions(
              builder_, PaddingOf(options.padding), options.stride_width,
              options.stride_height, options.filter_width,
              options.filter_height, options.activation)
              .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteTransposeConvOptions& options) {
  return {schema::OperatorOptions::TransposeConvOptions,
          schema::CreateTransposeConvOptions(
              builder_, PaddingOf(options.padding), options.stride_width,
              options.stride_height)
              .Union()};
}

// Addition, multiplication and subtraction share one record of options but have a table each, so
// this overload needs the operator's code to choose.
TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t code, const TfLiteArithmeticOptions& options) {
  switch (code) {
    case kTfLiteAdd:
      return {schema::OperatorOptions::AddOptions,
              schema::CreateAddOptions(builder_, options.activation).Union()};
    case kTfLiteMul:
      return {schema::OperatorOptions::MulOptions,
              schema::CreateMulOptions(builder_, options.activation).Union()};
    default:
      // Any further code given with these options ends the program instead of being written with
      // the wrong table.
      CHECK_EQ(code, kTfLiteSub);
      return {schema::OperatorOptions::SubOptions,
              schema::CreateSubOptions(builder_, options.activation).Union()};
  }
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteFullyConnectedOptions& options) {
  return {schema::OperatorOptions::FullyConnectedOptions,
          schema::CreateFullyConnectedOptions(builder_, options.activation,
                                              options.weights_format)
              .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteConcatenationOptions& options) {
  return {schema::OperatorOptions::ConcatenationOptions,
          schema::CreateConcatenationOptions(builder_, options.axis,
                                             options.activation)
              .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteSoftmaxOptions& options) {
  return {schema::OperatorOptions::SoftmaxOptions,
          schema::CreateSoftmaxOptions(builder_, options.beta).Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteResizeBilinearOptions& options) {
  return {schema::OperatorOptions::ResizeBilinearOptions,
          schema::CreateResizeBilinearOptions(
              builder_, 0, 0, options.align_corners, options.half_pixel_centers)
              .Union()};
}

TfLiteModelWriter::WrittenOptions TfLiteModelWriter::Write(
    int32_t, const TfLiteStridedSliceOptions& options) {
  return {
      schema::OperatorOptions::StridedSliceOptions,
      schema::CreateStridedSliceOptions(
          builder_, options.begin_mask, options.end_mask, options.ellipsis_mask,
          options.new_axis_mask, options.shrink_axis_mask)
          .Union()};
}

// The order of the members matters: the model refers to bytes_ without copying them, and the
// interpreter is made from the model. They are destroyed in reverse, so each outlasts what depends
// on it.
TfLiteTestInterpreter::TfLiteTestInterpreter(std::vector<uint8_t> model)
    : bytes_(std::move(model)),
      model_(TfLiteModelCreate(bytes_.data(), bytes_.size())),
      interpreter_(NewInterpreter(model_.get())) {
  CHECK(interpreter_ != nullptr);
}

bool TfLiteTestInterpreter::Apply(TfLiteDelegate* delegate) {
  return TfLiteInterpreterModifyGraphWithDelegate(interpreter_.get(),
                                                  delegate) == kTfLiteOk;
}

std::vector<std::vector<float>> TfLiteTestInterpreter::Run(
    const std::vector<std::vector<float>>& inputs) {
  // Input tensors have no memory to copy into before this. It also prepares the operators, so a
  // model can already fail here.
  if (TfLiteInterpreterAllocateTensors(interpreter_.get()) != kTfLiteOk) {
    return {};
  }
  for (size_t i = 0; i < inputs.size(); ++i) {
    TfLiteTensor* const tensor =
        TfLiteInterpreterGetInputTensor(interpreter_.get(), i);
    // The sizes must match to the byte: an input of shape {1, 1, 3, 1} needs exactly 3 floats, or
    // 12 bytes. A wrong length ends the program, while a model that cannot run gives an empty
    // result.
    CHECK_EQ(TfLiteTensorCopyFromBuffer(tensor, inputs[i].data(),
                                        inputs[i].size() * sizeof(float)),
             kTfLiteOk);
  }
  if (TfLiteInterpreterInvoke(interpreter_.get()) != kTfLiteOk) return {};
  std::vector<std::vector<float>> outputs(
      TfLiteInterpreterGetOutputTensorCount(interpreter_.get()));
  for (size_t i = 0; i < outputs.size(); ++i) {
    const TfLiteTensor* const tensor =
        TfLiteInterpreterGetOutputTensor(interpreter_.get(), i);
    // The size is asked for after the run, when it is settled even for outputs whose shape depends
    // on the data. 12 bytes make 3 floats.
    outputs[i].resize(TfLiteTensorByteSize(tensor) / sizeof(float));
    CHECK_EQ(TfLiteTensorCopyToBuffer(tensor, outputs[i].data(),
                                      TfLiteTensorByteSize(tensor)),
             kTfLiteOk);
  }
  return outputs;
}

}  // namespace research::ombrin
