/*
 * Gives operation types their names and works out the sizes and padding of pooling and
 * convolution. The CalculateSamePadding() functions treat height and width alike: SamePadding()
 * finds how much is missing in total, and Halve() splits it between the two sides.
 */
#include "research/ombrin/flow/operations.h"

#include <algorithm>
#include <iterator>

namespace research::ombrin::flow {
namespace {

// Rows or columns missing from an input whose output has ceil(size / stride).
int32_t SamePadding(int32_t size, int64_t window, int32_t stride) {
  // Pooling strides are -1 until set, and 0 would divide by zero below.
  CHECK_GT(stride, 0);
  // The last window starts at the greatest multiple of the stride below `size`. For 10 rows, a
  // window of 3 and a stride of 2 that is row 8, so 3 - 1 - 9 % 2 = 1 row is missing. Strides
  // wider than the window can make this negative, hence the 0.
  return std::max<int64_t>(0, window - 1 - (size - 1) % stride);
}

// What a kernel covers when its elements lie apart.
int64_t Window(int32_t kernel_size, int32_t dilation) {
  // Three elements with a dilation of 2 touch rows 0, 2 and 4 and so cover 5.
  return int64_t{kernel_size - 1} * dilation + 1;
}

Padding2D Halve(const HW& total) {
  Padding2D padding;
  // An odd total puts the extra row or column at the end: 5 becomes 2 and 3.
  padding.prepended = {total.h / 2, total.w / 2};
  padding.appended = {total.h - padding.prepended.h,
                      total.w - padding.prepended.w};
  return padding;
}

int32_t PooledSize(int32_t size, int32_t window, int32_t padding,
                   int32_t stride) {
  // A stride of 0 gives -1 instead of a division by zero. Rows that fill no further window are
  // dropped: 6 rows, a window of 3 and a stride of 2 give 3 / 2 + 1 = 2.
  return stride == 0 ? -1 : (size - window + padding) / stride + 1;
}

// The greatest number if there are more.
int32_t UnpooledSize(int32_t size, int32_t padding, int32_t stride) {
  // 4 rows with a stride of 2 and a padding of 1 become 7. The product needs 64 bits to reach the
  // cap intact.
  return std::min<int64_t>(int64_t{stride} * size - padding, INT32_MAX);
}

}  // namespace

std::string ToString(OperationType type) {
  // The position is the value of the enumerator, so both lists must keep the same order.
  constexpr const char* kNames[] = {
      "unknown_operation",
      "add",
      "apply_mask",
      "batch_normalization",
      "concat",
      "const",
      "convolution_2d",
      "convolution_transposed",
      "depthwise_convolution",
      "fully_connected",
      "max_pooling_indices",
      "max_unpooling_indices",
      "mul",
      "multiply_scalar",
      "pooling_2d",
      "pad",
      "prelu",
      "relu",
      "reshape",
      "resize",
      "sigmoid",
      "slice",
      "soft_max",
      "subtract",
      "tanh",
      "upsample_2d",
  };
  // Negative values become large ones here, so one comparison catches both ends.
  const auto index = static_cast<uint32_t>(type);
  return kNames[index < std::size(kNames) ? index : 0];
}

BHWC CalculateOutputShape(const BHWC& input, const Pooling2DAttributes& attr) {
  const HW padding = {attr.padding.prepended.h + attr.padding.appended.h,
                      attr.padding.prepended.w + attr.padding.appended.w};
  // The kernel plays no part in the unpooled size.
  if (attr.type == PoolingType::kMaxBackward) {
    return {input.b, UnpooledSize(input.h, padding.h, attr.strides.h),
            UnpooledSize(input.w, padding.w, attr.strides.w), input.c};
  }
  return {
      input.b, PooledSize(input.h, attr.kernel.h, padding.h, attr.strides.h),
      PooledSize(input.w, attr.kernel.w, padding.w, attr.strides.w), input.c};
}

Padding2D CalculateSamePadding(const BHWC& input,
                               const Pooling2DAttributes& attr) {
  return Halve({SamePadding(input.h, attr.kernel.h, attr.strides.h),
                SamePadding(input.w, attr.kernel.w, attr.strides.w)});
}

Padding2D CalculateSamePadding(const BHWC& input,
                               const Convolution2DAttributes& attr) {
  const OHWI& kernel = attr.weights.shape;
  return Halve(
      {SamePadding(input.h, Window(kernel.h, attr.dilations.h), attr.strides.h),
       SamePadding(input.w, Window(kernel.w, attr.dilations.w),
                   attr.strides.w)});
}

Padding2D CalculateSamePadding(const BHWC& output,
                               const ConvolutionTransposedAttributes& attr) {
  // `adjacent` does not enter the result.
  const OHWI& kernel = attr.weights.shape;
  return Halve({SamePadding(output.h, kernel.h, attr.stride.h),
                SamePadding(output.w, kernel.w, attr.stride.w)});
}

}  // namespace research::ombrin::flow
