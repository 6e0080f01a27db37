/*
 * Fills shapes with running numbers, so that each value tells which place it came from, and
 * compares the converted data with lists written in the order of the destination. The expected
 * lists are built the other way round from the code under test: they walk the destination and look
 * up the source through At(), so a mistake in an index formula is not simply repeated.
 */
#include "research/ombrin/flow/opengl31/weight_layout.h"

#include <numeric>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::ElementsAre;

// 1, 2, 3 ...
template <typename S>
Tensor<S> Count(const S& shape) {
  Tensor<S> tensor = {"", shape, std::vector<float>(ElementCount(shape))};
  std::iota(tensor.data.begin(), tensor.data.end(), 1.0f);
  return tensor;
}

// The value at one place, 0 outside.
float At(const Tensor<OHWI>& tensor, int o, int h, int w, int i) {
  const OHWI& shape = tensor.shape;
  // Only channels are rounded up to fours, so only they can run past the shape; h and w must lie
  // inside.
  if (o >= shape.o || i >= shape.i) return 0.0f;
  return tensor.data[((o * shape.h + h) * shape.w + w) * shape.i + i];
}

TEST(WeightLayoutTest, ConvolutionWeightsFormMatrices) {
  // Neither 5 nor 6 is a multiple of 4, so the last matrices are padded in both directions.
  const Tensor<OHWI> tensor = Count(OHWI{5, 2, 3, 6});
  std::vector<float> expected;
  for (int d = 0; d < 2; ++d) {
    for (int h = 0; h < 2; ++h) {
      for (int w = 0; w < 3; ++w) {
        for (int s = 0; s < 2; ++s) {
          for (int k = 0; k < 4; ++k) {
            for (int j = 0; j < 4; ++j) {
              expected.push_back(At(tensor, 4 * d + k, h, w, 4 * s + j));
            }
          }
        }
      }
    }
  }
  std::vector<float> weights;
  ASSERT_TRUE(ConvertToPHWO4I4(tensor, &weights).ok());
  EXPECT_EQ(weights, expected);
  // Two input slices of 4 texels, 2 * 3 kernel elements, two output slices.
  EXPECT_EQ(PHWO4I4TextureSize(tensor.shape), (uint3{8, 6, 2}));
}

TEST(WeightLayoutTest, DepthwiseWeightsFollowTheOutputChannels) {
  const Tensor<OHWI> tensor = Count(OHWI{2, 2, 1, 3});
  std::vector<float> expected;
  for (int p = 0; p < 2; ++p) {
    for (int h = 0; h < 2; ++h) {
      for (int k = 0; k < 4; ++k) {
        // Splits an output channel into its kernel and its input channel. For q = 6 and 7 the
        // input channel is 3, outside the shape, so zeros are expected.
        const int q = 4 * p + k;
        expected.push_back(At(tensor, q % 2, h, 0, q / 2));
      }
    }
  }
  std::vector<float> weights;
  ASSERT_TRUE(ConvertToPIOHW4(tensor, &weights).ok());
  EXPECT_EQ(weights, expected);
}

TEST(WeightLayoutTest, TensorsBecomePlanesOfFourChannels) {
  std::vector<float> planes;
  ASSERT_TRUE(ConvertToPHWC4(Count(BHWC{1, 1, 1, 3}), &planes).ok());
  EXPECT_THAT(planes, ElementsAre(1, 2, 3, 0));
  ASSERT_TRUE(ConvertToPHWC4(Count(HWC{1, 2, 4}), &planes).ok());
  EXPECT_THAT(planes, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
  // The fifth channel opens a second plane, after the first four channels of both pixels: 5 stands
  // at index 8 and 10 at index 12.
  ASSERT_TRUE(ConvertToPHWC4(Count(HWC{2, 1, 5}), &planes).ok());
  EXPECT_THAT(planes,
              ElementsAre(1, 2, 3, 4, 6, 7, 8, 9, 5, 0, 0, 0, 10, 0, 0, 0));
}

TEST(WeightLayoutTest, WrongSizesAreErrors) {
  std::vector<float> one(1), result(16);
  const absl::Span<float> out = absl::MakeSpan(result);
  EXPECT_EQ(TransposeToPHWO4I4(one, {1, 1, 1, 2}, out).message(),
            "TransposeToPHWO4I4: Input data size does not match expected size: "
            "1 != 2");
  // A destination that is too large is refused as well.
  EXPECT_EQ(TransposeToPIOHW4(one, {1, 1, 1, 1}, out).message(),
            "TransposeToPIOHW4: Output data size does not match expected size: "
            "16 != 4");
  // The input is too short here too, but the batch is looked at first.
  const util::Status batch = TransposeToPHWC4(one, {2, 1, 1, 4}, out);
  EXPECT_EQ(batch.error_code(), util::error::UNIMPLEMENTED);
  EXPECT_EQ(batch.message(), "TransposeToPHWC4: Batch size is not equal to 1.");
  // Claims 2^60 weights but has one; the conversion has to fail before it asks for that much
  // memory.
  const Tensor<OHWI> broken = {"", {1 << 30, 1, 1, 1 << 30}, {1.0f}};
  EXPECT_FALSE(ConvertToPHWO4I4(broken, &result).ok());
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
