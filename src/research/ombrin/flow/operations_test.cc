/*
 * Checks the names of operations, access to their attributes, and the size arithmetic of pooling
 * and padding. The padding tests share one scheme: ForSizes() runs a claim over small sizes, the
 * claim calls CalculateSamePadding(), and ExpectTight() compares the result, one axis at a time,
 * with a formula worked out here from the width of the window.
 */
#include "research/ombrin/flow/operations.h"

#include <algorithm>

#include "gtest/gtest.h"

namespace research::ombrin::flow {
namespace {

TEST(OperationTest, NamesFollowTheCodes) {
  EXPECT_EQ(ToString(OperationType::kAdd), "add");
  EXPECT_EQ(ToString(OperationType::kMultiplyScalar), "multiply_scalar");
  EXPECT_EQ(ToString(OperationType::kUpsample2D), "upsample_2d");
  EXPECT_EQ(ToString(OperationType::kUnknown), "unknown_operation");
  EXPECT_EQ(ToString(OperationType{26}), "unknown_operation");
}

TEST(OperationDeathTest, HoldsOneKindOfRecord) {
  const Operation relu = {"relu", ReLUAttributes{6.0f}};
  EXPECT_EQ(relu.As<ReLUAttributes>().clip, 6.0f);
  EXPECT_DEATH((void)relu.As<PadAttributes>(), "Check failed");
}

TEST(OperationTest, PoolingShrinksAndUnpoolingGrows) {
  Pooling2DAttributes attr;
  attr.type = PoolingType::kMaxForward;
  attr.kernel = {3, 2};
  attr.strides = {2, 1};
  attr.padding = {{1, 0}, {0, 0}};
  // Forward, a size is (input + padding - kernel) / stride + 1: (8 + 1 - 3) / 2 + 1 = 4 and (8 + 0
  // - 2) / 1 + 1 = 7.
  EXPECT_EQ(CalculateOutputShape({1, 8, 8, 5}, attr), (BHWC{1, 4, 7, 5}));

  attr.type = PoolingType::kMaxBackward;
  attr.strides = {2, 2};
  attr.padding = {{0, 0}, {0, 1}};
  // Backward, it is input * stride - padding: 4 * 2 - 0 = 8 and 4 * 2 - 1 = 7. The kernel does not
  // enter.
  EXPECT_EQ(CalculateOutputShape({1, 4, 4, 5}, attr), (BHWC{1, 8, 7, 5}));

  attr.type = PoolingType::kMaxForward;
  // Strides of zero must give -1 instead of a division by zero.
  attr.strides = {0, 0};
  EXPECT_EQ(CalculateOutputShape({1, 4, 4, 5}, attr), (BHWC{1, -1, -1, 5}));
}

int32_t RoundedUp(int32_t size, int32_t stride) {
  return (size + stride - 1) / stride;
}

// Runs a claim for all small sizes, with different ones along the two axes.
template <typename Claim>
void ForSizes(const Claim& claim) {
  for (int32_t size = 1; size <= 9; ++size) {
    for (int32_t kernel = 1; kernel <= 5; ++kernel) {
      for (int32_t stride = 1; stride <= 3; ++stride) {
        SCOPED_TRACE(testing::Message() << "size " << size << ", kernel "
                                        << kernel << ", stride " << stride);
        // The width gets one more of everything than the height, so swapped axes show.
        claim(BHWC{1, size, size + 1, 1}, HW{kernel, kernel + 1},
              HW{stride, stride + 1});
      }
    }
  }
}

// The windows just cover the input: without the last appended element, one
// would be missing.
void ExpectTight(int32_t size, int32_t window, int32_t stride,
                 int32_t prepended, int32_t appended) {
  // Size 4, window 3 and stride 2 give 2 outputs, which span (2 - 1) * 2 + 3 = 5 elements. The one
  // that is missing gets appended, as 1 / 2 = 0. With window 1 they span only 3, and max() keeps
  // the padding at 0.
  const int32_t covered = (RoundedUp(size, stride) - 1) * stride + window;
  EXPECT_EQ(prepended + appended, std::max(0, covered - size));
  EXPECT_EQ(prepended, (prepended + appended) / 2);
}

TEST(SamePaddingTest, PoolingGivesOneOutputPerStride) {
  ForSizes([](const BHWC& input, const HW& kernel, const HW& strides) {
    Pooling2DAttributes attr;
    attr.kernel = kernel;
    attr.strides = strides;
    const Padding2D padding = CalculateSamePadding(input, attr);
    ExpectTight(input.h, kernel.h, strides.h, padding.prepended.h,
                padding.appended.h);
    ExpectTight(input.w, kernel.w, strides.w, padding.prepended.w,
                padding.appended.w);
  });
}

TEST(SamePaddingTest, DilationWidensConvolutions) {
  ForSizes([](const BHWC& input, const HW& kernel, const HW& strides) {
    Convolution2DAttributes attr;
    attr.weights.shape = {1, kernel.h, kernel.w, 1};
    attr.dilations = {2, 3};
    attr.strides = strides;
    const Padding2D padding = CalculateSamePadding(input, attr);
    // A kernel of k with dilation d spans d * (k - 1) + 1 elements, so 3 by 4 counts as 5 by 10
    // here.
    ExpectTight(input.h, 2 * kernel.h - 1, strides.h, padding.prepended.h,
                padding.appended.h);
    ExpectTight(input.w, 3 * kernel.w - 2, strides.w, padding.prepended.w,
                padding.appended.w);
  });
}

TEST(SamePaddingTest, TransposedConvolutionUndoesOneOfItsOutput) {
  ForSizes([](const BHWC& output, const HW& kernel, const HW& strides) {
    ConvolutionTransposedAttributes attr;
    attr.weights.shape = {1, kernel.h, kernel.w, 1};
    attr.stride = strides;
    // The shape passed is that of the output, the larger side, which takes the place of a
    // convolution's input.
    const Padding2D padding = CalculateSamePadding(output, attr);
    ExpectTight(output.h, kernel.h, strides.h, padding.prepended.h,
                padding.appended.h);
    ExpectTight(output.w, kernel.w, strides.w, padding.prepended.w,
                padding.appended.w);
  });
}

}  // namespace
}  // namespace research::ombrin::flow
