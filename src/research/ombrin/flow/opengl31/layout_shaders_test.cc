/*
 * Runs the layout operations through RunOperation and compares the flat output with values
 * computed on the CPU. The expected lists are built in the order height, width, channels, the same
 * in which At reads the input. Channel counts such as 5, 6, 9 and 11 are no multiples of four, so
 * the last slice of a tensor is only partly used.
 */
#include "research/ombrin/flow/opengl31/layout_shaders.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"

namespace research::ombrin::flow::opengl {
namespace {

class LayoutShadersTest : public testing::Test {
 protected:
  // GoogleTest builds a new fixture for each test, so the host exists before the body runs and is
  // gone before the next test.
  const platform::EglTestHost host_;
};

// Leaves out the batch, so it fits inputs with a batch of one. In a shape of {1, 2, 3, 5}, y = 1,
// x = 2, c = 4 gives (1 * 3 + 2) * 5 + 4 = 29, the last of 30 numbers.
float At(const InputTensor& input, int y, int x, int c) {
  const BHWC& shape = input.shape;
  return input.data[(y * shape.w + x) * shape.c + c];
}

TEST_F(LayoutShadersTest, PadSurroundsWithZeros) {
  const InputTensor input = MakeInput({1, 2, 3, 5});
  const BHWC output = {1, 5, 6, 9};
  std::vector<float> expected;
  // The loops count in coordinates of the input, from minus the padding in front to the size plus
  // the padding behind. Height runs from -1 to 3, which makes 1 + 2 + 2 = 5 rows.
  for (int y = -1; y < 4; ++y) {
    for (int x = -2; x < 4; ++x) {
      for (int c = -3; c < 6; ++c) {
        const bool inside =
            y >= 0 && y < 2 && x >= 0 && x < 3 && c >= 0 && c < 5;
        expected.push_back(inside ? At(input, y, x, c) : 0);
      }
    }
  }
  const PadAttributes attr = {PaddingContentType::kZeros, {1, 2, 3}, {2, 1, 1}};
  EXPECT_EQ(RunOperation(OperationType::kPad, attr, {input}, output), expected);
}

TEST_F(LayoutShadersTest, ReshapeKeepsTheOrder) {
  // Both shapes hold 60 numbers, but their slices are filled up at different places, so copying
  // whole elements of four would not give this result.
  const InputTensor input = MakeInput({1, 2, 5, 6});
  const BHWC output = {1, 4, 3, 5};
  EXPECT_EQ(RunOperation(OperationType::kReshape, ReshapeAttributes{output},
                         {input}, output),
            input.data);
}

TEST_F(LayoutShadersTest, SliceTakesEveryFewElements) {
  const InputTensor input = MakeInput({1, 5, 6, 11});
  std::vector<float> expected;
  // The ends are exclusive, also for a negative step: channels 10, 8, 6, 4 and 2 are taken, and 1
  // is not reached. With rows 1 and 3 and columns 0 and 3 this gives {1, 2, 2, 5}.
  for (int y = 1; y < 5; y += 2) {
    for (int x = 0; x < 6; x += 3) {
      for (int c = 10; c > 1; c -= 2) expected.push_back(At(input, y, x, c));
    }
  }
  const SliceAttributes attr = {{1, 0, 10}, {5, 6, 1}, {2, 3, -2}};
  EXPECT_EQ(RunOperation(OperationType::kSlice, attr, {input}, {1, 2, 2, 5}),
            expected);
}

// Numbers that grow evenly show where each pixel comes from.
TEST_F(LayoutShadersTest, UpsamplingKeepsRampsEven) {
  constexpr int kInput = 200, kOutput = 800;
  InputTensor ramp = {{1, 1, kInput, 1}, {}};
  for (int x = 0; x < kInput; ++x) ramp.data.push_back(x / 100.0f);
  for (const bool align_corners : {false, true}) {
    // With aligned corners the last output pixel falls on the last input pixel, 799 * 199 / 799 =
    // 199. Otherwise the step is the plain ratio 200 / 800.
    const float step = align_corners ? (kInput - 1.0f) / (kOutput - 1) : 0.25f;
    std::vector<float> expected;
    for (int x = 0; x < kOutput; ++x) {
      // Without aligned corners pixel 799 would lie at 199.75, beyond the last input pixel, so the
      // position stops at 199.
      expected.push_back(std::min(x * step, kInput - 1.0f) / 100);
    }
    EXPECT_THAT(RunOperation(
                    OperationType::kUpsample2D,
                    Upsample2DAttributes{
                        {1, kOutput}, UpsamplingType::kBilinear, align_corners},
                    {ramp}, {1, 1, kOutput, 1}),
                testing::Pointwise(testing::FloatNear(1e-5f), expected));
  }
}

// The height stays at one, where the step for aligned corners, (input - 1) / (output - 1), would
// be zero divided by zero. Both output pixels must repeat the single input pixel, with all five
// channels.
TEST_F(LayoutShadersTest, OnePixelFillsTheImage) {
  EXPECT_EQ(RunOperation(
                OperationType::kUpsample2D,
                Upsample2DAttributes{{1, 2}, UpsamplingType::kBilinear, true},
                {{{1, 1, 1, 5}, {1, 2, 3, 4, 5}}}, {1, 1, 2, 5}),
            std::vector<float>({1, 2, 3, 4, 5, 1, 2, 3, 4, 5}));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
