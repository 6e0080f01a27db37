/*
 * Plays small pipelines with the line counts that PipelineRunner finds, and checks that these are
 * enough and that one row less is not. A first play with plenty of rows gives the expected output,
 * and a second with the minimum must match it. Then each buffer in turn loses a row, after which
 * Play has to report that stages wait for each other.
 */
#include "korvane/compiler/mapping/pipeline_player.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/mapping/test_stages.h"

// Whether line buffers with as many rows as somebody found out are enough.
namespace korvane::mapping {
namespace {

void SetRows(int32_t rows, PipelineBuffer* buffer) {
  buffer->set_preferred_size(
      {common::hardware::MAPPING_FULLWIDTH, rows, /*reuse_rows=*/0});
}

std::map<std::string, PipelinePlayer::Elements> PlayWholePictures(
    const TestPipeline& pipeline) {
  // More than the 48 or 128 that the images measure, so no row is overwritten and no writer has to
  // wait.
  for (PipelineBuffer* buffer : pipeline->buffers()) SetRows(1000, buffer);
  PipelinePlayer player(*pipeline, Gradient);
  EXPECT_TRUE(player.Play());
  return player.results();
}

struct PlayCase {
  const char* name;
  std::string text;
};

class LineBufferPlayTest : public testing::TestWithParam<PlayCase> {};

TEST_P(LineBufferPlayTest, EveryRowIsNeededAndNoneIsMissing) {
  const TestPipeline pipeline = MakeImagePipeline(GetParam().text, 48, 128);
  const auto expected = PlayWholePictures(pipeline);
  // One element per pixel, 6144 in all. Otherwise two incomplete results could still be equal.
  ASSERT_EQ(expected.at("__out").size(), 48u * 128u);

  PipelineRunner runner(analysis::Dimension::kRows, *pipeline, {});
  runner.Run();
  const auto rows = [&runner](const PipelineBuffer& buffer) {
    return runner.GetBufferStats(buffer).min_required_lines;
  };
  // The sizes must be set before the player is made, as its rings take them once, in their
  // constructor.
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    SetRows(rows(*buffer), buffer);
  }
  PipelinePlayer player(*pipeline, Gradient);
  EXPECT_TRUE(player.Play());
  EXPECT_EQ(player.results(), expected);

  // Only one buffer is short at a time, so a failure names the one whose minimum was too high. A
  // minimum has to be above 1, since a ring without rows fails its check.
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    SetRows(rows(*buffer) - 1, buffer);
    EXPECT_FALSE(PipelinePlayer(*pipeline, Gradient).Play()) << *buffer;
    SetRows(rows(*buffer), buffer);
  }
}

// c waits for b, which looks further ahead.
std::string LookAhead(int32_t rows) {
  // Row 0 of __x must stay until c has read it, but c needs __y, and the first step of b already
  // reads down to the given row: with 40, __x has to hold rows 0 to 40, at least 41.
  return SumStage("a", {{"__in"}}, "__x") +
         SumStage("b", {{"__x", 0, rows}}, "__y") +
         SumStage("c", {{"__x"}, {"__y"}}, "__out");
}

INSTANTIATE_TEST_SUITE_P(
    PipelineRunner, LineBufferPlayTest,
    testing::Values(PlayCase{"SameRow", SumStage("a", {{"__in"}}, "__out")},
                    PlayCase{"TwoRowsAround",
                             SumStage("a", {{"__in", -2, 2}}, "__out")},
                    PlayCase{"OneRowAroundTwice",
                             SumStage("a", {{"__in", -1, 1}}, "__x") +
                                 SumStage("b", {{"__x", -1, 1}}, "__out")},
                    PlayCase{"HalfASheetAhead", LookAhead(8)},
                    PlayCase{"ManyRowsAhead", LookAhead(40)}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::mapping
