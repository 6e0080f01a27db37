/*
 * Prunes small pipelines and checks which nodes and connections remain. One test adds connections
 * that no program uses, the other has a chain of stages whose result nobody reads.
 */
#include "korvane/compiler/mapping/pipeline_pruner.h"

#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

TEST(PrunePipelineTest, RemovesWhatProgramsNoLongerTouch) {
  const TestPipeline pipeline = MakeImagePipeline(TwoStages(), 48, 64);
  PipelineStage* const a = pipeline->FindStageById(0);
  PipelineStage* const b = pipeline->FindStageById(1);
  PipelineBuffer* const x = pipeline->FindBufferByProgramBufferName("__x");
  PipelineBuffer* const in = pipeline->FindBufferByProgramBufferName("__in");
  // Only the pipeline knows of this reader, not the program of b, so pruning has to undo it while
  // a stays connected.
  in->ConnectReader(b);
  PipelineBuffer* const unused =
      pipeline->AddBuffer("__unused", PipelineBuffer::INPUT_OUTPUT);
  unused->ConnectWriter(a);
  unused->ConnectReader(b);

  PrunePipeline(pipeline.get());
  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__unused"), nullptr);
  EXPECT_FALSE(in->HasReader(b));
  EXPECT_TRUE(in->HasReader(a));
  EXPECT_TRUE(x->HasReader(b));
}

TEST(PrunePipelineTest, RemovesStagesThatWorkForNobody) {
  // Nobody reads __y, so b is idle, and a becomes idle once b has gone. Only c leads to an output.
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("a", {{"__in2"}}, "__x") + SumStage("b", {{"__x"}}, "__y") +
          SumStage("c", {{"__in"}}, "__out"),
      48, 64);
  PrunePipeline(pipeline.get());
  ASSERT_EQ(pipeline->compute_stages().size(), 1u);
  EXPECT_EQ(pipeline->compute_stages().front()->program()->name(), "c");
  std::vector<std::string> images;
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    images.push_back(buffer->program_buffer_name());
  }
  // __in2 has lost its only reader but stays, unlike __x and __y, which went with their writers.
  EXPECT_THAT(images, testing::UnorderedElementsAre("__in", "__in2", "__out"));
}

}  // namespace
}  // namespace korvane::mapping
