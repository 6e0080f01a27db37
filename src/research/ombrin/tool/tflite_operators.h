#ifndef RESEARCH_OMBRIN_TOOL_TFLITE_OPERATORS_H_
#define RESEARCH_OMBRIN_TOOL_TFLITE_OPERATORS_H_

#include <cstdint>

// Codes, names and options of TensorFlow Lite's operators, which its C library
// hands to delegates without a header for them.
namespace research::ombrin {

// The operators that the GPU engine knows.
enum TfLiteOperatorCode : int32_t {
  kTfLiteAdd = 0,
  kTfLiteAveragePool2D = 1,
  kTfLiteConcatenation = 2,
  kTfLiteConv2D = 3,
  kTfLiteDepthwiseConv2D = 4,
  kTfLiteFullyConnected = 9,
  kTfLiteLogistic = 14,
  kTfLiteMaxPool2D = 17,
  kTfLiteMul = 18,
  kTfLiteReLU = 19,
  kTfLiteReLU6 = 21,
  kTfLiteReshape = 22,
  kTfLiteResizeBilinear = 23,
  kTfLiteSoftmax = 25,
  kTfLiteCustom = 32,  // Has a name of its own.
  kTfLitePad = 34,
  kTfLiteSub = 41,
  kTfLiteStridedSlice = 45,
  kTfLitePReLU = 54,
  kTfLiteTransposeConv = 67,
};

// Of every builtin operator, such as "SPACE_TO_DEPTH"; "" for unknown codes.
const char* TfLiteOperatorName(int32_t builtin_code);

// Operators of the GPU engine's own.
inline constexpr char kMaxPoolingWithArgmax2D[] = "MaxPoolingWithArgmax2D";
inline constexpr char kMaxUnpooling2D[] = "MaxUnpooling2D";
inline constexpr char kConvolution2DTransposeBias[] =
    "Convolution2DTransposeBias";

enum TfLitePaddingCode : int32_t {
  kTfLitePaddingSame = 1,   // Outputs are as many as inputs per stride.
  kTfLitePaddingValid = 2,  // None.
};

// What an operator does to its result before it stores it.
enum TfLiteActivationCode : int32_t {
  kTfLiteNoActivation = 0,
  kTfLiteActivationReLU = 1,
  kTfLiteActivationReLUN1To1 = 2,  // Limits to -1 ... 1.
  kTfLiteActivationReLU6 = 3,
  kTfLiteActivationTanh = 4,
};

// The options have the layout that the library gives them; it may add members
// behind them. The custom operators store theirs in the model.

struct TfLiteConv2DOptions {
  int32_t padding = kTfLitePaddingValid;
  int32_t stride_width = 1;
  int32_t stride_height = 1;
  int32_t activation = kTfLiteNoActivation;
  int32_t dilation_width_factor = 1;
  int32_t dilation_height_factor = 1;
};

struct TfLiteDepthwiseConv2DOptions {
  int32_t padding = kTfLitePaddingValid;
  int32_t stride_width = 1;
  int32_t stride_height = 1;
  int32_t depth_multiplier = 1;
  int32_t activation = kTfLiteNoActivation;
  int32_t dilation_width_factor = 1;
  int32_t dilation_height_factor = 1;
};

// Also of MaxPoolingWithArgmax2D and MaxUnpooling2D.
struct TfLitePool2DOptions {
  int32_t padding = kTfLitePaddingValid;
  int32_t stride_width = 1;
  int32_t stride_height = 1;
  int32_t filter_width = 1;
  int32_t filter_height = 1;
  int32_t activation = kTfLiteNoActivation;
};

// Also of Convolution2DTransposeBias.
struct TfLiteTransposeConvOptions {
  int32_t padding = kTfLitePaddingValid;
  int32_t stride_width = 1;
  int32_t stride_height = 1;
};

// Of ADD, MUL and SUB.
struct TfLiteArithmeticOptions {
  int32_t activation = kTfLiteNoActivation;
};

struct TfLiteFullyConnectedOptions {
  int32_t activation = kTfLiteNoActivation;
  int32_t weights_format = 0;  // As they are.
};

struct TfLiteConcatenationOptions {
  int32_t axis = 0;
  int32_t activation = kTfLiteNoActivation;
};

struct TfLiteSoftmaxOptions {
  float beta = 1.0f;
};

struct TfLiteResizeBilinearOptions {
  bool align_corners = false;
  bool half_pixel_centers = false;
};

// Bits count the dimensions from the first one.
struct TfLiteStridedSliceOptions {
  int32_t begin_mask = 0;
  int32_t end_mask = 0;
  int32_t ellipsis_mask = 0;
  int32_t new_axis_mask = 0;
  int32_t shrink_axis_mask = 0;
};

}  // namespace research::ombrin

#endif  // RESEARCH_OMBRIN_TOOL_TFLITE_OPERATORS_H_
