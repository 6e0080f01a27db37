/*
 * Builds pipelines from program text, marks the sums as an accumulator and lets the pass run. One
 * test simulates the result to see how many lines the buffers need, the other expects no new
 * buffers.
 */
#include "korvane/compiler/mapping/repeated_transfers.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

// Sums of a page of 48 x 512 pixels, and a stage that reads both.
std::string SumsOf(const std::string& image) {
  // Dividing by 512 maps the whole page to a single sum. It is complete only after the last row,
  // yet the second stage needs it for its first pixel.
  return "[sums]\n!visa\ninput t0 <- " + image +
         "[x][y][0];\naadd __sums[x/512][y/512][0] <- t0;\nterminate;\n"
         "[use]\n!visa\ninput t0 <- " +
         image +
         "[x][y][0];\ninput t1 <- __sums[x/512][y/512][0];\n"
         "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\nterminate;\n";
}

void Repeat(const TestPipeline& pipeline) {
  // As after their translation.
  PipelineBuffer* const sums =
      pipeline->FindBufferByProgramBufferName("__sums");
  // One of the texts below has no sums, so the buffer may be missing.
  if (sums != nullptr) sums->set_kind(PipelineBuffer::ACCUMULATOR);
  RepeatTransfersAfterSums(pipeline.get());
}

TEST(RepeatTransfersAfterSumsTest, BringsThePageAgainWhenItsSumsAreThere) {
  const TestPipeline pipeline = MakeImagePipeline(SumsOf("__in"), 48, 512);
  Repeat(pipeline);
  const PipelineStage& transfer =
      *pipeline->FindBufferByProgramBufferName("__in")->GetUniqueWriter();
  // The image and its copy leave the same transfer, each for one reader.
  ASSERT_EQ(transfer.output_buffers().size(), 2u);
  for (PipelineBuffer* image : transfer.output_buffers()) {
    EXPECT_TRUE(image->HasUniqueReader()) << *image;
    image->set_image_region({0, 47, 0, 511});
  }
  PipelineRunner runner(analysis::Dimension::kRows, *pipeline, {});
  runner.Run();
  for (const PipelineBuffer* image : transfer.output_buffers()) {
    // With a shared image the lines would have to stay until the page of 512 is summed up. Now 16
    // lines are enough for each.
    EXPECT_EQ(runner.GetBufferStats(*image).min_required_lines, 16) << *image;
  }
}

TEST(RepeatTransfersAfterSumsTest, LeavesOtherImagesAlone) {
  // In the first text the sums come from an image that a compute stage writes, not from memory. In
  // the second, one reader of the input waits for the other, but through an ordinary image without
  // sums.
  for (const std::string& text :
       {SumStage("a", {{"__in"}}, "__x") + SumsOf("__x"),
        SumStage("a", {{"__in"}}, "__x") +
            SumStage("b", {{"__in"}, {"__x"}}, "__out")}) {
    const TestPipeline pipeline = MakeImagePipeline(text, 48, 512);
    const size_t num_buffers = pipeline->buffers().size();
    Repeat(pipeline);
    EXPECT_EQ(pipeline->buffers().size(), num_buffers) << text;
  }
}

}  // namespace
}  // namespace korvane::mapping
