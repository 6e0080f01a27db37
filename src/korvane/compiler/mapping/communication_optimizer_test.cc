/*
 * Runs the optimizer on short pipelines and compares the printed programs and the analyzed buffers
 * with what packing and removal should leave. Two cases share the text of a writer with four
 * pixels for each position and an extra output that nobody reads; they differ in the ratio at
 * which the reader follows.
 */
#include "korvane/compiler/mapping/communication_optimizer.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using testing::HasSubstr;
using testing::Not;

// The four pixels get different values, so a test can tell from the value which pixel ended up in
// which component.
constexpr char kWriter[] =
    "[writer]\n!visa\ninput t0 <- __in[x][y][0];\n"
    "output __big[x*2][y*2][0] <- t0; output __big[x*2+1][y*2][0] <- x;\n"
    "output __big[x*2][y*2+1][0] <- y; output __big[x*2+1][y*2+1][0] <- 7;\n"
    "output __unread[x][y][0] <- t0;\nterminate;\n";

TEST(OptimizeCommunicationTest, PixelsOfOnePositionBecomeComponents) {
  const TestPipeline pipeline = MakeImagePipeline(
      kWriter + std::string("[reader]\n!visa\n"
                            "input t0 <- __big[x*2+-1][y*2+1][0];\n"
                            "output __out[x][y][0] <- t0;\nterminate;\n"),
      48, 64);
  OptimizeCommunication({}, {}, pipeline.get());
  const PipelineBuffer* const big =
      pipeline->FindBufferByProgramBufferName("__big");
  const Program& writer = *big->GetUniqueWriter()->program();
  // The pixel at x*2, y*2+1 has x = 0 and y = 1 within its position, so its component is 1 * 2 + 0
  // = 2.
  EXPECT_THAT(writer.ToString(),
              HasSubstr("__big, x, 1, 0, 1, y, 1, 0, 1, 2 <- y;"));
  EXPECT_EQ(writer.FindBuffer("__big")->max_z, 3);
  // Column offset -1 rounds down to position -1 and leaves 1, row offset 1 gives position 0 and
  // leaves 1. The component is 1 * 2 + 1 = 3.
  EXPECT_THAT(big->GetUniqueReader()->program()->ToString(),
              HasSubstr("<- __big, x, 1, -1, 1, y, 1, 0, 1, 3;"));

  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__unread"), nullptr);
  // Not just the buffer has to go, but also the instruction that writes it.
  EXPECT_THAT(writer.ToString(), Not(HasSubstr("output.b16 __unread")));
}

// The accumulation connects the writer as a reader of its own histogram, which must not keep the
// image alive. The stage stays for its other output.
TEST(OptimizeCommunicationTest, HistogramsThatNobodyReadsGo) {
  const TestPipeline pipeline = MakeImagePipeline(
      "[writer]\n!visa\ninput t0 <- __in[x][y][0];\nand t1 <- t0, 7;\n"
      "aadd __unread[x/256][y/256][t1] <- 1;\n"
      "output __out[x][y][0] <- t0;\nterminate;\n",
      48, 64);
  OptimizeCommunication({}, {}, pipeline.get());
  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__unread"), nullptr);
  const std::string writer =
      pipeline->compute_stages()[0]->program()->ToString();
  EXPECT_THAT(writer, Not(HasSubstr("aadd")));
  EXPECT_THAT(writer, HasSubstr("output"));
}

TEST(OptimizeCommunicationTest, ImagesReadAtAnotherRatioStayAsTheyAre) {
  const TestPipeline pipeline = MakeImagePipeline(
      kWriter + std::string("[reader]\n!visa\ninput t0 <- __big[x][y][0];\n"
                            "output __out[x][y][0] <- t0;\nterminate;\n"),
      48, 64);
  OptimizeCommunication({}, {}, pipeline.get());
  const PipelineBuffer* const big =
      pipeline->FindBufferByProgramBufferName("__big");
  // A scale that is still 2 shows that the writer was not packed either; both sides change
  // together or not at all.
  EXPECT_EQ(big->GetWriterProgramBuffer(big->GetUniqueWriter()).x.scale, 2);
}

}  // namespace
}  // namespace korvane::mapping
