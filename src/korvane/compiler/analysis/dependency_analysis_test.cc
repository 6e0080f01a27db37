#include "korvane/compiler/analysis/dependency_analysis.h"

#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(DependencyAnalysisTest, FollowsValuesAndNotPlaces) {
  const auto program = ReadCode(
      "mov t0 <- 1; mov t1 <- 2; add t2 <- t0, 1; add t3 <- t1, 1; mul t4 <- "
      "t2, t3;");
  const std::vector<Instruction*> code(program->instructions().begin(),
                                       program->instructions().end());
  DependencyAnalysis analysis;
  EXPECT_TRUE(analysis.DependsOn(code[4], code[0]));
  EXPECT_TRUE(analysis.DependsOn(code[2], code[0]));
  EXPECT_FALSE(analysis.DependsOn(code[3], code[0]));
  EXPECT_FALSE(analysis.DependsOn(code[0], code[4]));
  EXPECT_TRUE(analysis.DependsOn(code[1], code[1]));
  EXPECT_FALSE(analysis.DependsOn(nullptr, code[1]));
}

// Each sum doubles the paths to the first.
TEST(DependencyAnalysisTest, VisitsEachInstructionOnce) {
  std::string text = "mov t100 <- 1; mov t0 <- 1;";
  for (int i = 0; i < 60; ++i) {
    const std::string from = "t" + std::to_string(i);
    text += "add t" + std::to_string(i + 1) + " <- " + from + ", " + from + ";";
  }
  const auto program = ReadCode(text);
  EXPECT_FALSE(DependencyAnalysis().DependsOn(program->LastInstruction(),
                                              program->FirstInstruction()));
}

}  // namespace
}  // namespace korvane::translation
