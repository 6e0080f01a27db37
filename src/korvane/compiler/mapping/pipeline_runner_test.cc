#include "korvane/compiler/mapping/pipeline_runner.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using Candidates = std::set<const PipelineBuffer*>;

const PipelineBuffer& Buffer(const TestPipeline& pipeline,
                             const std::string& name) {
  return *pipeline->FindBufferByProgramBufferName(name);
}

struct LinesCase {
  const char* name;
  std::string text;
  int32_t height;
  const char* buffer;
  int32_t min_required_lines;
};

class RequiredLinesTest : public testing::TestWithParam<LinesCase> {};

TEST_P(RequiredLinesTest, AreWhatStagesNeedAtOnce) {
  const TestPipeline pipeline =
      MakeImagePipeline(GetParam().text, 48, GetParam().height);
  PipelineRunner runner(Dimension::kRows, *pipeline, {});
  runner.Run();
  EXPECT_EQ(runner.GetBufferStats(Buffer(pipeline, GetParam().buffer))
                .min_required_lines,
            GetParam().min_required_lines);
}

std::string AheadText(int32_t rows) {
  return SumStage("a", {{"__in"}}, "__x") +
         SumStage("b", {{"__x", 0, rows}}, "__y") +
         SumStage("c", {{"__x"}, {"__y"}}, "__out");
}

INSTANTIATE_TEST_SUITE_P(
    PipelineRunner, RequiredLinesTest,
    testing::Values(LinesCase{"SameRow", SumStage("a", {{"__in"}}, "__out"), 64,
                              "__in", 16},
                    LinesCase{"OneRowAround",
                              SumStage("a", {{"__in", -1, 1}}, "__out"), 64,
                              "__in", 33},
                    LinesCase{"TwoRowsAround",
                              SumStage("a", {{"__in", -2, 2}}, "__out"), 64,
                              "__in", 34},
                    // c waits for b, which looks further ahead.
                    LinesCase{"HalfASheetAhead", AheadText(8), 128, "__x", 32},
                    LinesCase{"ManyRowsAhead", AheadText(40), 128, "__x", 64}),
    [](const auto& info) { return std::string(info.param.name); });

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

TEST(PipelineRunnerTest, GivesUpSlidingWhereAReaderMustWaitForAnother) {
  const TestPipeline pipeline = MakeImagePipeline(AheadText(8), 48, 128);
  const PipelineBuffer& x = Buffer(pipeline, "__x");
  PipelineRunner runner(Dimension::kRows, *pipeline, {&x});
  runner.Run();
  EXPECT_TRUE(runner.GetBufferStats(x).sliding_buffer_candidate);
  EXPECT_TRUE(runner.GetBufferStats(x).sliding_buffer_disabled);
}

TEST(PipelineRunnerDeathTest, RefusesStagesThatNeverGoOn) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 48, 64);
  pipeline->dma_stages().front()->dma_operation()->stride = {16, 0};
  EXPECT_DEATH(PipelineRunner(Dimension::kRows, *pipeline, {}),
               "A stage that never goes on: stage");
}

}  // namespace
}  // namespace korvane::mapping
