// The page for authors of programs shows some: they must run as they stand
// there.

#include <fstream>
#include <string>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/host_sw/api/pipeline_check.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace imx_internal {
namespace {

// Its indented lines, by program.
std::vector<std::string> ReadExample() {
  std::vector<std::string> programs;
  std::ifstream page(KORVANE_PROGRAMS_PAGE);
  for (std::string line; std::getline(page, line);) {
    // Four spaces mark a line of a program. Other lines are skipped and do not end the program, so
    // it may have text or blank lines in between.
    if (!absl::StartsWith(line, "    ")) continue;
    // A bracket right after the indentation begins the next program, and indented lines before the
    // first bracket are dropped. A line of just four spaces is no problem, as index 4 is then the
    // string's terminating null.
    if (line[4] == '[') programs.emplace_back();
    if (!programs.empty())
      absl::StrAppend(&programs.back(), line.substr(4), "\n");
  }
  return programs;
}

class WritingProgramsTest : public testing::TestWithParam<korvane::Chip> {};

TEST_P(WritingProgramsTest, BeginsWithAnExampleThatRuns) {
  const std::vector<std::string> example = ReadExample();
  // A page that cannot be opened gives no programs and fails here.
  ASSERT_THAT(example, testing::SizeIs(2));
  const PipelineResult result =
      CheckPipeline(example, {}, SummingGraph(GetParam()));
  EXPECT_EQ(result.kind, PipelineResult::kRight) << result.text;
}

INSTANTIATE_TEST_SUITE_P(Processors, WritingProgramsTest,
                         testing::ValuesIn(kCheckedChips),
                         [](const auto& info) {
                           return NameOfChip(info.param);
                         });

}  // namespace
}  // namespace imx_internal
