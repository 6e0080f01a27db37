/*
 * Runs LinearizePipeline on small pipelines given as program text and looks at the buffers and
 * programs it leaves: distances between writers and readers, the copy instructions, and an image
 * that must keep its long connection.
 */
#include "korvane/compiler/mapping/pipeline_linearizer.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using testing::HasSubstr;

TEST(LinearizePipelineTest, StagesOnTheWayPassTheImageOn) {
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("p", {{"__in"}}, "__img") + SumStage("p2", {{"__img"}}, "__x") +
          SumStage("q", {{"__x"}}, "__y") +
          SumStage("t", {{"__y"}, {"__img", -1, 1}}, "__out"),
      48, 64);
  LinearizePipeline({}, {}, pipeline.get());
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    // Built from the pipeline as it is now, because LinearizePipeline has changed the connections.
    base::Graph<PipelineStage*> graph = pipeline->BuildStageGraph();
    graph.ComputeDistances();
    for (PipelineStage* reader : buffer->readers()) {
      EXPECT_EQ(graph.Distance(buffer->GetUniqueWriter(), reader), 1)
          << *buffer << " to " << *reader;
      if (reader->IsDmaStage()) continue;
      EXPECT_TRUE(
          reader->program()->ReadsBuffer(buffer->program_buffer_name()));
    }
  }
  // p2 already reads __img and writes bypass.0, so the copy that reaches t, the stage at index 3,
  // is q's bypass.1.
  const PipelineBuffer* const bypass =
      pipeline->stages()[3]->FindInputBufferByName("__img.bypass.1");
  ASSERT_NE(bypass, nullptr);
  // The input still begins at row y-1 after the renaming.
  EXPECT_EQ(bypass->GetProgramBuffer(pipeline->stages()[3]).y.min_offset, -1);
}

// q itself reads only the even columns, but its scale of 2 makes it copy both elements of each
// position, so t finds its odd ones.
TEST(LinearizePipelineTest, CopiesWholePixels) {
  const TestPipeline pipeline = MakeImagePipeline(
      "[p]\n!visa\ninput t0 <- __in[x][y][0];\n"
      "output.b32 __img[x*2][y][0] <- t0; output.b32 __img[x*2+1][y][0] <- t0;"
      "\noutput __x[x][y][0] <- t0;\nterminate;\n" +
          std::string("[q]\n!visa\ninput.b32 t0 <- __img[x*2][y][0];\n"
                      "input t1 <- __x[x][y][0]; add t2 <- t0, t1;\n"
                      "output __y[x][y][0] <- t2;\nterminate;\n"
                      "[t]\n!visa\ninput.b32 t0 <- __img[x*2+1][y][0];\n"
                      "input t1 <- __y[x][y][0]; add t2 <- t0, t1;\n"
                      "output __out[x][y][0] <- t2;\nterminate;\n"),
      48, 64);
  LinearizePipeline({}, {}, pipeline.get());
  const std::string middle = pipeline->stages()[1]->program()->ToString();
  for (const char* offset : {"0", "1"}) {
    EXPECT_THAT(middle,
                HasSubstr("output.b32 __img.bypass.0, x, 2, " +
                          std::string(offset) + ", 1, y, 1, 0, 1, 0 <-"));
  }
}

// q reads __img[x/2], whose divisor gives no scale, so the long connection remains and both q and
// t are still counted as readers.
TEST(LinearizePipelineTest, StagesWithPartOfAnImageDoNotPassItOn) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("p", {{"__in"}}, "__img") +
                            "[q]\n!visa\ninput t0 <- __img[x/2][y][0];\n"
                            "output __y[x][y][0] <- t0;\nterminate;\n" +
                            SumStage("t", {{"__y"}, {"__img", -1, 1}}, "__out"),
                        48, 64);
  LinearizePipeline({}, {}, pipeline.get());
  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__img")->readers().size(),
            2u);
}

}  // namespace
}  // namespace korvane::mapping
