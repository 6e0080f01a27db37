/*
 * Checks both directions of LayoutConverter against the conversion on the processor, and the
 * messages for buffers and batches that it refuses. The fixture holds one converter per direction,
 * on a shared context and queue. Destinations of successful conversions start out as -1, so that
 * elements left unwritten can't pass for results.
 */
#include "research/ombrin/flow/opengl31/layout_converter.h"

#include <numeric>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "platform/egl_test_host.h"
#include "research/ombrin/flow/opengl31/test_util.h"
#include "research/ombrin/flow/opengl31/weight_layout.h"

namespace research::ombrin::flow::opengl {
namespace {

using testing::Each;
using testing::ElementsAre;

class LayoutConverterTest : public testing::Test {
 protected:
  LayoutConverterTest() : queue_(MakeCommandQueue({})) {
    // EXPECT rather than ASSERT, since ASSERT returns from the function, which a constructor
    // doesn't allow.
    EXPECT_TRUE(
        LayoutConverter::Create(LayoutConverter::kBhwcToPhwc4, &to_phwc4_)
            .ok());
    EXPECT_TRUE(
        LayoutConverter::Create(LayoutConverter::kPhwc4ToBhwc, &to_bhwc_).ok());
  }

  // Must stay the first member: the context has to exist before the queue and the programs, and
  // outlive them.
  const platform::EglTestHost host_;
  const std::unique_ptr<CommandQueue> queue_;
  LayoutConverter to_phwc4_, to_bhwc_;
};

TEST_F(LayoutConverterTest, LastSliceIsFilledUpWithZeros) {
  const GlBuffer phwc4 = MakeBuffer(std::vector<float>(8, -1));
  // Five channels need two slices, and the three places left over must be written as 0.
  ASSERT_TRUE(to_phwc4_
                  .Convert({1, 1, 1, 5}, MakeBuffer({1, 2, 3, 4, 5}),
                           queue_.get(), phwc4)
                  .ok());
  EXPECT_THAT(ContentsOf(phwc4), ElementsAre(1, 2, 3, 4, 5, 0, 0, 0));
}

class LayoutConverterShapeTest : public LayoutConverterTest,
                                 public testing::WithParamInterface<BHWC> {};

TEST_P(LayoutConverterShapeTest, ConvertsLikeTheProcessorAndBack) {
  const BHWC shape = GetParam();
  Tensor<BHWC> tensor = {"", shape, std::vector<float>(ElementCount(shape))};
  // Counting from 1 makes every element different from its neighbours, from the padding's 0 and
  // from the -1 in the buffers, so a misplaced one is noticed.
  std::iota(tensor.data.begin(), tensor.data.end(), 1.0f);
  std::vector<float> expected;
  ASSERT_TRUE(ConvertToPHWC4(tensor, &expected).ok());

  const GlBuffer phwc4 = MakeBuffer(std::vector<float>(expected.size(), -1));
  ASSERT_TRUE(
      to_phwc4_.Convert(shape, MakeBuffer(tensor.data), queue_.get(), phwc4)
          .ok());
  EXPECT_EQ(ContentsOf(phwc4), expected);

  const GlBuffer bhwc = MakeBuffer(std::vector<float>(tensor.data.size(), -1));
  // Reads the buffer that the GPU has just written, so the first conversion must be visible to the
  // second.
  ASSERT_TRUE(to_bhwc_.Convert(shape, phwc4, queue_.get(), bhwc).ok());
  EXPECT_EQ(ContentsOf(bhwc), tensor.data);
}

// Heights and widths such as 5, 9 and 7 are no multiples of the workgroup's 4. Four channels fill
// a slice exactly, while 18 take five slices with two channels in the last.
INSTANTIATE_TEST_SUITE_P(LayoutConverter, LayoutConverterShapeTest,
                         testing::Values(BHWC{1, 2, 2, 3}, BHWC{1, 5, 9, 1},
                                         BHWC{1, 3, 4, 4}, BHWC{1, 7, 3, 18}),
                         [](const auto& info) {
                           // Gives names such as 7x3x18, as a test's name may not contain signs
                           // like commas or dashes.
                           const BHWC& shape = info.param;
                           return std::to_string(shape.h) + "x" +
                                  std::to_string(shape.w) + "x" +
                                  std::to_string(shape.c);
                         });

TEST_F(LayoutConverterTest, RefusesWhatDoesNotFit) {
  const GlBuffer three = MakeBuffer({0, 0, 0});
  const GlBuffer four = MakeBuffer({0, 0, 0, 0});
  const BHWC shape = {1, 1, 1, 4};
  const auto error = [this](const LayoutConverter& converter, const BHWC& shape,
                            const GlBuffer& from, const GlBuffer& to) {
    return converter.Convert(shape, from, queue_.get(), to).message();
  };
  EXPECT_EQ(error(to_phwc4_, shape, three, four),
            "BhwcToPhwc4: Input data size does not match expected size.");
  // Three floats are enough for the source, but even three channels take a full slice of four in
  // the destination.
  EXPECT_EQ(error(to_phwc4_, {1, 1, 1, 3}, three, three),
            "BhwcToPhwc4: output data size does not match expected size.");
  // Both buffers are large enough here, so that the check of the batch, which comes last, is
  // reached.
  EXPECT_EQ(error(to_phwc4_, {2, 1, 1, 1}, four,
                  MakeBuffer({8, 0, 0, 0, 0, 0, 0, 0})),
            "BhwcToPhwc4: Batch size is not equal to 1.");
  EXPECT_EQ(error(to_bhwc_, {1, 1, 1, 3}, three, four),
            "Phwc4ToBhwc: Input data size does not match expected size.");
  EXPECT_EQ(error(to_bhwc_, shape, four, three),
            "Phwc4ToBhwc: output data size does not match expected size.");
  // This buffer was the destination of two refused conversions and must not have changed.
  EXPECT_THAT(ContentsOf(four), Each(0));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
