/*
 * Splits the image of a three-stage pipeline and checks the new buffers, their connections and the
 * rewritten programs. MakePipeline lets a test choose one component that the last stage reads,
 * which decides between a split and an error. A pipeline of two neighbouring stages shows when a
 * buffer is left alone.
 */
#include "korvane/compiler/mapping/buffer_splitter.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using testing::HasSubstr;

// The writer has components 0 to 3. One stage reads the upper two at once, the
// next stage the others.
TestPipeline MakePipeline(const std::string& late_component) {
  return MakeImagePipeline(
      "[writer]\n!visa\ninput t0 <- __in[x][y][0];\n"
      "output __img[x][y][0] <- t0; output __img[x][y][1] <- t0;\n"
      "output __img[x][y][2] <- t0; output __img[x][y][3] <- t0;\nterminate;\n"
      "[near]\n!visa\ninput t0 <- __img[x][y][2]; input t1 <- __img[x][y][3];\n"
      "add t2 <- t0, t1; output __sum[x][y][0] <- t2;\nterminate;\n"
      "[far]\n!visa\ninput t0 <- __img[x][y][0]; input t1 <- __img[x][y][" +
          late_component +
          "];\ninput t2 <- __sum[x][y][0]; add t3 <- t0, t1; add t4 <- t2, t3;"
          "\noutput __out[x][y][0] <- t4;\nterminate;\n",
      48, 64);
}

// Stage far reads 0 and 1, which go to the second part; 2 and 3 remain for the first, and near is
// its only reader.
TEST(SplitBuffersTest, ComponentsThatAreNeededLaterGetTheirOwnBuffer) {
  const TestPipeline pipeline = MakePipeline("1");
  ASSERT_TRUE(SplitBuffers({}, {}, pipeline.get()).ok());
  const PipelineBuffer* const one =
      pipeline->FindBufferByProgramBufferName("__img.splitted_one");
  const PipelineBuffer* const two =
      pipeline->FindBufferByProgramBufferName("__img.splitted_two");
  ASSERT_NE(one, nullptr);
  ASSERT_NE(two, nullptr);
  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__img"), nullptr);
  EXPECT_EQ(one->GetUniqueReader()->program()->name(), "near");
  EXPECT_EQ(two->GetUniqueReader()->program()->name(), "far");
  const std::string near = one->GetUniqueReader()->program()->ToString();
  // The last number of an access is the component. The old 2 and 3 are now 0 and 1, as each part
  // counts from 0.
  EXPECT_THAT(near,
              HasSubstr("__img.splitted_one, x, 1, 0, 1, y, 1, 0, 1, 0;"));
  EXPECT_THAT(near,
              HasSubstr("__img.splitted_one, x, 1, 0, 1, y, 1, 0, 1, 1;"));
  // The highest component was 3 before. It is 1 only if the writer's program was analyzed again
  // after the change.
  EXPECT_EQ(one->GetWriterProgramBuffer(one->GetUniqueWriter()).max_z, 1);
}

TEST(SplitBuffersTest, NobodyReadsWhatIsNotWritten) {
  // Stage far now reads 0 and 5. The 5 is not among the written 0 to 3, so the call fails and
  // names both sets.
  const TestPipeline pipeline = MakePipeline("5");
  EXPECT_THAT(
      std::string(SplitBuffers({}, {}, pipeline.get()).message()),
      HasSubstr("Buffer __img: write indexes not a superset of read indexes. "
                "write indexes [0 1 2 3 ], read indexes [0 5 ]"));
}

TEST(SplitBuffersTest, NeighboursShareTheirBuffer) {
  const TestPipeline pipeline = MakeImagePipeline(TwoStages(), 48, 64);
  // A split puts two buffers in place of one, so an unchanged count shows that none took place.
  const size_t num_buffers = pipeline->buffers().size();
  ASSERT_TRUE(SplitBuffers({}, {}, pipeline.get()).ok());
  EXPECT_EQ(pipeline->buffers().size(), num_buffers);
}

}  // namespace
}  // namespace korvane::mapping
