/*
 * Checks on small pipelines how many lines a buffer needs and how much the reads of successive
 * steps have in common. A test builds a pipeline for a given image size, changes strides,
 * traversals or regions where it has to, and only then constructs the runner, runs it and asks for
 * the statistics of a buffer. Two tests offer a sliding candidate: one sees it given up, the other
 * sees it kept while another buffer holds more rows.
 */
#include "korvane/compiler/mapping/pipeline_runner.h"

#include <string>
#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;

// The name is the one that the programs use, such as __in. It must exist, since the result is
// dereferenced at once.
const PipelineBuffer& Buffer(const TestPipeline& pipeline,
                             const std::string& name) {
  return *pipeline->FindBufferByProgramBufferName(name);
}

// Steps of 16 rows that look one row up and down read rows -1 to 16, then 15 to 32. That makes 18
// rows at a time, of which 15 and 16 are common.
TEST(PipelineRunnerTest, KnowsWhatReadsHaveInCommon) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in", -1, 1}}, "__out"), 48, 64);
  PipelineRunner runner(Dimension::kRows, *pipeline, {});
  runner.Run();
  const BufferStats& stats = runner.GetBufferStats(Buffer(pipeline, "__in"));
  EXPECT_EQ(stats.write_lines, 16);
  EXPECT_EQ(stats.read_lines, (base::Range{18, 18}));
  EXPECT_EQ(stats.reuse_lines, (base::Range{2, 2}));
  EXPECT_FALSE(stats.sliding_buffer_candidate);
}

TEST(PipelineRunnerTest, RowsOneAtATimeNeedTheWindowOnly) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in", -1, 1}}, "__out"), 48, 64);
  // Transfers and the program must all go on by single rows. Row y then needs y-1 to y+1, while a
  // transfer of 16 rows would need room for as many.
  for (PipelineStage* stage : pipeline->stages()) {
    if (stage->IsDmaStage()) {
      stage->dma_operation()->stride = {16, 1};
    } else {
      stage->program()->set_traversal_method(
          {TraversalMethod::FIXED_RASTER_SCAN, 16, 1});
    }
  }
  PipelineRunner runner(Dimension::kRows, *pipeline, {});
  runner.Run();
  EXPECT_EQ(runner.GetBufferStats(Buffer(pipeline, "__in")).min_required_lines,
            3);
}

// Rows -4 to 11 share none of their thirds with those below, but 12 to 27 do.
TEST(PipelineRunnerTest, KnowsTheMostThatReadsHaveInCommon) {
  const TestPipeline pipeline = MakeImagePipeline(
      "[a]\n!visa\ninput t0 <- __in[x][y/3][0];\n"
      "output __out[x][y][0] <- t0;\nterminate;\n",
      48, 64);
  // Thirds round down: row 11 reads 3 and row 12 reads 4, but rows 27 and 28 both read 9.
  pipeline->FindStageById(0)->set_image_region({0, 47, -4, 63});
  PipelineRunner runner(Dimension::kRows, *pipeline, {});
  runner.Run();
  EXPECT_EQ(runner.GetBufferStats(Buffer(pipeline, "__in")).reuse_lines,
            (base::Range{0, 1}));
}

TEST(PipelineRunnerTest, GivesUpSlidingWhereAReaderMustWaitForAnother) {
  // c waits for b, which looks further ahead.
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("a", {{"__in"}}, "__x") + SumStage("b", {{"__x", 0, 8}}, "__y") +
          SumStage("c", {{"__x"}, {"__y"}}, "__out"),
      48, 128);
  const PipelineBuffer& x = Buffer(pipeline, "__x");
  PipelineRunner runner(Dimension::kRows, *pipeline, {&x});
  runner.Run();
  // For its first 16 rows b needs rows 0 to 23 of __x, while c can't go on before b has written
  // __y. The buffer still counts as a candidate; the second flag tells that sliding was given up.
  EXPECT_TRUE(runner.GetBufferStats(x).sliding_buffer_candidate);
  EXPECT_TRUE(runner.GetBufferStats(x).sliding_buffer_disabled);
}

// While a is at rows 48 to 63 of __x, b needs row 127 of __in: itself, or since
// it waits for c.
TEST(PipelineRunnerTest, KeepsRowsUntilSlidingOnesAreRead) {
  const auto read_twice_as_fast = [](const std::string& begin,
                                     const std::string& end) {
    return "\n!visa\n" + begin + "input t1 <- __in[x][y*2][0];\n" + end +
           "terminate;\n";
  };
  const std::string add = "add t0 <- t0, t1;\noutput __out[x][y][0] <- t0;\n";
  for (const std::string& readers :
       {"[b]" + read_twice_as_fast("input t0 <- __x[x][y][0];\n", add),
        "[c]" + read_twice_as_fast("", "output __z[x][y][0] <- t1;\n") +
            SumStage("b", {{"__x"}, {"__z"}}, "__out")}) {
    const TestPipeline pipeline =
        MakeImagePipeline(SumStage("a", {{"__in"}}, "__x") + readers, 48, 128);
    const PipelineBuffer& x = Buffer(pipeline, "__x");
    PipelineRunner runner(Dimension::kRows, *pipeline, {&x});
    runner.Run();
    EXPECT_FALSE(runner.GetBufferStats(x).sliding_buffer_disabled) << readers;
    // Row 63 of __x goes with row 126 of __in, which arrives with rows 112 to 127. Since a still
    // reads from row 48, rows 48 to 127 must stay, which are 80.
    EXPECT_EQ(
        runner.GetBufferStats(Buffer(pipeline, "__in")).min_required_lines, 80)
        << readers;
  }
}

TEST(PipelineRunnerDeathTest, RefusesStagesThatNeverGoOn) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 48, 64);
  // With a height of 0 the transfer makes no progress. The constructor has to notice, as Run isn't
  // called.
  pipeline->dma_stages().front()->dma_operation()->stride = {16, 0};
  EXPECT_DEATH(PipelineRunner(Dimension::kRows, *pipeline, {}),
               "A stage that never goes on: stage");
}

}  // namespace
}  // namespace korvane::mapping
