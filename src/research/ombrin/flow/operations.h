#ifndef RESEARCH_OMBRIN_FLOW_OPERATIONS_H_
#define RESEARCH_OMBRIN_FLOW_OPERATIONS_H_

#include <any>
#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "base/check.h"
#include "research/ombrin/flow/shape.h"

// What a node of the graph can do. An operation has a type and, for most types,
// one attribute record:
//
//   node->operation = {ToString(OperationType::kReLU), ReLUAttributes{6.0f}};
//   ...
//   const auto& relu = node->operation.As<ReLUAttributes>();
//
// Every tensor holds 32-bit floats.
namespace research::ombrin::flow {

enum class OperationType : int32_t {
  kUnknown = 0,
  kAdd = 1,
  kApplyMask = 2,
  kBatchNormalization = 3,
  kConcat = 4,
  kConst = 5,
  kConvolution2D = 6,
  kConvolutionTransposed = 7,
  kDepthwiseConvolution = 8,
  kFullyConnected = 9,
  kMaxPoolingIndices = 10,
  kMaxUnpoolingIndices = 11,
  kMul = 12,
  kMultiplyScalar = 13,
  kPooling2D = 14,
  kPad = 15,
  kPReLU = 16,
  kReLU = 17,
  kReshape = 18,
  kResize = 19,
  kSigmoid = 20,
  kSlice = 21,
  kSoftMax = 22,
  kSubtract = 23,
  kTanh = 24,
  kUpsample2D = 25,
};

// The type as graphs store it, such as "convolution_2d".
std::string ToString(OperationType type);

struct Operation {
  // Asking for another record than the type's own ends the process.
  template <typename Attributes>
  const Attributes& As() const {
    return *CHECK_NOTNULL(std::any_cast<Attributes>(&attributes));
  }
  template <typename Attributes>
  Attributes& As() {
    return *CHECK_NOTNULL(std::any_cast<Attributes>(&attributes));
  }

  std::string type;
  std::any attributes;
};

// A constant.
template <typename S>
struct Tensor {
  std::string name;
  S shape;
  std::vector<float> data;  // The last dimension varies fastest.
};

// Rows and columns around a tensor. -1 until known.
struct Padding2D {
  HW prepended = {-1, -1};
  HW appended = {-1, -1};
};

// kAdd
struct AddAttributes {
  // A constant for each channel of the only input, or nothing: the sum of the
  // inputs.
  std::variant<std::monostate, Tensor<Linear>> param;
};

// kConcat
struct ConcatAttributes {
  Axis axis = Axis::kUnknown;
};

// kConst
struct ConstTensorAttributes {
  Tensor<BHWC> tensor;
};

// kConvolution2D
struct Convolution2DAttributes {
  HW strides = {1, 1};
  HW dilations = {1, 1};
  Padding2D padding;
  Tensor<OHWI> weights;
  Tensor<Linear> bias;  // Empty if there is none.
};

// kDepthwiseConvolution. Every input channel has o kernels of its own: output
// channel n comes from input channel n / o.
struct DepthwiseConvolution2DAttributes : Convolution2DAttributes {};

// kConvolutionTransposed
struct ConvolutionTransposedAttributes {
  HW stride = {1, 1};
  HW adjacent = {0, 0};  // Added to the size of the output.
  Padding2D padding;     // Cut off the output.
  Tensor<OHWI> weights;
  Tensor<Linear> bias;  // Empty if there is none.
};

// kFullyConnected
struct FullyConnectedAttributes {
  Tensor<OHWI> weights;  // Of height and width 1.
  Tensor<Linear> bias;   // Empty if there is none.
};

// kMultiplyScalar
struct MultiplyScalarAttributes {
  // One factor for each channel, or one for all.
  std::variant<Tensor<Linear>, float> param;
};

enum class PaddingContentType : int32_t { kZeros = 0 };

// kPad
struct PadAttributes {
  PaddingContentType type = PaddingContentType::kZeros;
  HWC prepended;
  HWC appended;
};

enum class PoolingType : int32_t {
  kUndefined = 0,
  kAverageForward = 1,
  kMaxForward = 2,
  kMaxIndices = 3,   // Where in its window each maximum is.
  kMaxBackward = 4,  // Unpooling.
};

// kPooling2D, kMaxPoolingIndices, kMaxUnpoolingIndices
struct Pooling2DAttributes {
  PoolingType type = PoolingType::kUndefined;
  HW strides = {-1, -1};
  HW kernel = {-1, -1};
  Padding2D padding;
  // An average is taken over the part of the window that lies in the input.
  // True if the padding belongs to the input: then it counts as zeros.
  bool average_padding = false;
};

// kPReLU
struct PReLUAttributes {
  float clip = 0.0f;  // Upper bound; 0 if there is none.
  // The slope below zero, for each channel or for each element.
  std::variant<Tensor<Linear>, Tensor<HWC>> alpha;
};

// kReLU
struct ReLUAttributes {
  float clip = 0.0f;   // Upper bound; 0 if there is none.
  float alpha = 0.0f;  // Slope below zero.
  float floor = 0.0f;  // Lower bound, at most 0. Only where alpha is 0.
};

// kReshape
struct ReshapeAttributes {
  BHWC new_shape;
};

// kSlice
struct SliceAttributes {
  HWC starts;
  HWC ends;  // Exclusive.
  HWC strides;
};

// kSoftMax
struct SoftMaxAttributes {
  Axis axis = Axis::kUnknown;
};

enum class UpsamplingType : int32_t { kUndefined = 0, kBilinear = 1 };

// kUpsample2D
struct Upsample2DAttributes {
  HW new_shape;
  UpsamplingType type = UpsamplingType::kUndefined;
  bool align_corners = false;
};

// kApplyMask, kSigmoid, kSubtract and kTanh have no record.

// The shape that pooling or unpooling gives.
BHWC CalculateOutputShape(const BHWC& input, const Pooling2DAttributes& attr);

// The padding with which an output has ceil(input / stride) rows and columns.
Padding2D CalculateSamePadding(const BHWC& input,
                               const Pooling2DAttributes& attr);
Padding2D CalculateSamePadding(const BHWC& input,
                               const Convolution2DAttributes& attr);
// Wants the shape of the output: it is the input of the convolution that this
// one transposes.
Padding2D CalculateSamePadding(const BHWC& output,
                               const ConvolutionTransposedAttributes& attr);

}  // namespace research::ombrin::flow

#endif  // RESEARCH_OMBRIN_FLOW_OPERATIONS_H_
