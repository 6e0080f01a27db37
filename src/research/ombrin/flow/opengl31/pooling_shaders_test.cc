/*
 * Runs pooling graphs on small inputs and compares the numbers with ones worked out by hand.
 * Averages need a single operation. Maxima need a graph, which MaximumTest::Run builds: one node
 * finds the places, a second reads the maxima there, and an optional third puts them back. Most
 * rows have a height and a depth of 1, so that windows can be followed along one line.
 */
#include "research/ombrin/flow/opengl31/pooling_shaders.h"

#include <limits>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"
#include "research/ombrin/flow/test_util.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::FloatEq;

class PoolingShadersTest : public testing::Test {
 protected:
  static Pooling2DAttributes Pooling(PoolingType type, int32_t stride,
                                     int32_t kernel, const Padding2D& padding) {
    return {type, {stride, stride}, {kernel, kernel}, padding};
  }

  const platform::EglTestHost host_;
};

TEST_F(PoolingShadersTest, AverageCountsOnlyPaddingThatBelongsToTheInput) {
  const InputTensor ones = {{1, 2, 3, 5}, std::vector<float>(30, 1)};
  // With one pixel of padding on each side and stride 1, the output is as large as the input, and
  // every window reaches beyond it.
  Pooling2DAttributes attr =
      Pooling(PoolingType::kAverageForward, 1, 3, {{1, 1}, {1, 1}});
  EXPECT_THAT(RunOperation(OperationType::kPooling2D, attr, {ones}, ones.shape),
              Each(FloatEq(1)));
  attr.average_padding = true;
  const std::vector<float> result =
      RunOperation(OperationType::kPooling2D, attr, {ones}, ones.shape);
  // Two rows and two columns of the corner's window are inside, so 4 ones are divided by 9.
  EXPECT_FLOAT_EQ(result[0], 4 / 9.0f);
  // Five channels make up a pixel, so index 5 is the next pixel in the row. Its window has all
  // three columns and both rows inside: 6 ones.
  EXPECT_FLOAT_EQ(result[5], 6 / 9.0f);
}

// The graph of a maximum and what becomes of it.
class MaximumTest : public PoolingShadersTest {
 protected:
  // Returns the maxima, or what unpooling makes of them.
  std::vector<float> Run(const std::vector<float>& row, int32_t stride,
                         int32_t kernel, int32_t padding, bool unpool,
                         const CompilationOptions& options = {}) {
    const BHWC shape = {1, 1, static_cast<int32_t>(row.size()), 1};
    Pooling2DAttributes attr;
    attr.strides = {1, stride};
    attr.kernel = {1, kernel};
    attr.padding = {{0, padding}, {0, padding}};
    attr.type = PoolingType::kMaxIndices;
    const BHWC pooled = CalculateOutputShape(shape, attr);

    Model graph;
    const ValueId input = AddInput(shape, &graph);
    const ValueId places = AddOperation(OperationType::kMaxPoolingIndices, attr,
                                        {input}, pooled, &graph);
    // Only the type changes from node to node. Stride, kernel and padding stay the same, as the
    // places are relative to the windows they describe.
    attr.type = PoolingType::kMaxForward;
    const ValueId maxima = AddOperation(OperationType::kPooling2D, attr,
                                        {input, places}, pooled, &graph);
    // Without unpooling, the maxima are the result that no other node takes in; with it, the
    // restored row is.
    if (unpool) {
      attr.type = PoolingType::kMaxBackward;
      AddOperation(OperationType::kMaxUnpoolingIndices, attr, {maxima, places},
                   shape, &graph);
    }
    return RunGraph(graph, {row}, options)[0];
  }
};

TEST_F(MaximumTest, ComesFromInsideTheImage) {
  // The windows start at -1, 1 and 3 and see {-5}, {-4, -3} and {-9}. If padding took part as
  // zeros, it would win in the first and the last.
  EXPECT_THAT(Run({-5, -4, -3, -9}, 2, 2, 1, false), ElementsAre(-5, -3, -9));
  constexpr float kNone = -std::numeric_limits<float>::infinity();
  // Negative infinity exceeds nothing, so it is found only because the first pixel is taken
  // without a comparison.
  EXPECT_THAT(Run({kNone, 1, 2}, 3, 2, 1, false), ElementsAre(kNone, 2));
}

// Places from 2048 on are the ones that half floats round.
TEST_F(MaximumTest, OfALargeWindowIsFoundWithHalfPrecision) {
  CompilationOptions options;
  options.allow_precision_loss = true;
  // One window spans all 9216 pixels, so place 9215 is the last one.
  std::vector<float> row(96 * 96);
  // Half floats go in steps of 2 from 2048 on, of 4 from 4096 and of 8 from 8192, so none of these
  // three can be held exactly.
  for (const size_t place : {2049, 4099, 9215}) {
    row[place] = 7;
    EXPECT_THAT(Run(row, row.size(), row.size(), 0, false, options),
                ElementsAre(7));
    // The 7 is the only pixel that is not zero, so unpooling must give back the input itself.
    EXPECT_EQ(Run(row, row.size(), row.size(), 0, true, options), row);
    row[place] = 0;
  }
}

TEST_F(MaximumTest, GoesBackToItsPlace) {
  // The windows {1, 2} and {4, 3} have their maxima at places 1 and 0, which are pixels 1 and 2.
  EXPECT_THAT(Run({1, 2, 4, 3}, 2, 2, 0, true), ElementsAre(0, 2, 4, 0));
  // Pixels that no window saw stay empty.
  EXPECT_THAT(Run({1, 2, 4, 3, 9}, 2, 2, 0, true), ElementsAre(0, 2, 4, 0, 0));
  // Windows overlap.
  EXPECT_THAT(Run({1, 2, 5, 3, 4}, 2, 3, 0, true), ElementsAre(0, 0, 5, 0, 0));
  // Both windows contain pixel 2, but only the first has its maximum there; the second one's 9 is
  // at pixel 3.
  EXPECT_THAT(Run({1, 2, 5, 9, 4}, 2, 3, 0, true), ElementsAre(0, 0, 5, 9, 0));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
