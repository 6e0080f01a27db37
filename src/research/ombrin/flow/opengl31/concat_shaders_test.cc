/*
 * Runs one concatenation at a time through RunOperation() and compares the result with rows put
 * together on the CPU. The sizes of a case become separate inputs, while the size of the output
 * grows with them along the same axis. The expected numbers then take one block from each input in
 * turn, in the order of the inputs, until the blocks are used up.
 */
#include "research/ombrin/flow/opengl31/concat_shaders.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/graph_runner.h"

namespace research::ombrin::flow::opengl {
namespace {

struct ConcatCase {
  const char* name;
  Axis axis;
  std::vector<int32_t> sizes;  // Along the axis.
  // The size along the axis is 0 here and is overwritten for each input.
  BHWC shape;                  // The other sizes.
};

class ConcatShadersTest : public testing::TestWithParam<ConcatCase> {
 protected:
  const platform::EglTestHost host_;
};

// A concatenation lines up blocks of each input: all of it, its rows or its
// pixels.
TEST_P(ConcatShadersTest, PutsInputsInALine) {
  const ConcatCase& c = GetParam();
  const auto dimension = BHWC::Dimensions()[PositionOf<BHWC>(c.axis)];
  BHWC output = c.shape;
  output.*dimension.size = 0;
  std::vector<InputTensor> inputs;
  for (const int32_t size : c.sizes) {
    BHWC shape = c.shape;
    shape.*dimension.size = size;
    inputs.push_back(MakeInput(shape, inputs.size() + 1));
    output.*dimension.size += size;
  }
  // Every axis after the concatenated one stays within a block. For "Columns" there are 3 blocks;
  // the first input has 3 * 2 * 5 = 30 numbers and gives 10 to each.
  const int block_count = c.axis == Axis::kHeight  ? 1
                          : c.axis == Axis::kWidth ? output.h
                                                   : output.h * output.w;
  std::vector<float> expected;
  for (int block = 0; block < block_count; ++block) {
    for (const InputTensor& input : inputs) {
      const size_t size = input.data.size() / block_count;
      const auto first = input.data.begin() + block * size;
      expected.insert(expected.end(), first, first + size);
    }
  }
  EXPECT_EQ(RunOperation(OperationType::kConcat, ConcatAttributes{c.axis},
                         inputs, output),
            expected);
}

// "AnyChannels" lets inputs begin at channels 3, 5 and 14, none of them a multiple of four, so
// slices mix channels of several inputs.
INSTANTIATE_TEST_SUITE_P(
    ConcatShaders, ConcatShadersTest,
    testing::Values(
        ConcatCase{"ThreeOneOne", Axis::kChannels, {3, 1, 1}, {1, 3, 2, 0}},
        ConcatCase{"ElevenFive", Axis::kChannels, {11, 5}, {1, 3, 2, 0}},
        ConcatCase{"WholeSlices", Axis::kChannels, {8, 4}, {1, 3, 2, 0}},
        ConcatCase{"AnyChannels", Axis::kChannels, {3, 2, 9, 4}, {1, 3, 2, 0}},
        ConcatCase{
            "ManyChannels", Axis::kChannels, {2001, 3, 4002}, {1, 1, 2, 0}},
        ConcatCase{"Rows", Axis::kHeight, {2, 3, 4}, {1, 0, 3, 5}},
        ConcatCase{"Columns", Axis::kWidth, {2, 3, 4}, {1, 3, 0, 5}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace research::ombrin::flow::opengl
