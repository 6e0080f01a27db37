/*
 * Tests that program texts, plain or stored in a pipeline proto, become stages in the right order,
 * and that an error in one program keeps all of its companions out. AddError returns the message
 * of the status, so an empty string means success.
 */
#include "korvane/compiler/representation/pipeline_parser.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

class PipelineParserTest : public testing::Test {
 protected:
  ~PipelineParserTest() override { pipeline_.ReleasePrograms(); }

  std::string AddError(const pipeline_ir::PipelineIr& ir) {
    return std::string(AddProgramsFromPipelineIr(ir, &pipeline_).message());
  }

  Pipeline pipeline_;
};

TEST_F(PipelineParserTest, EveryProgramBecomesAStage) {
  EXPECT_TRUE(ParsePipelineFromString("[a]\n[b]\n", &pipeline_).ok());
  // The failing text holds two programs, yet the count below stays at 2, so neither was added.
  EXPECT_FALSE(ParsePipelineFromString("[c]\n[d]\n!visa\n", &pipeline_).ok());
  ASSERT_EQ(pipeline_.stages().size(), 2u);
  EXPECT_EQ(pipeline_.stages()[1]->program()->name(), "b");
}

TEST_F(PipelineParserTest, StoredProgramsComeInTheOrderOfTheirIds) {
  pipeline_ir::PipelineIr ir;
  auto& stages = *ir.mutable_pipeline_graph()->mutable_stage_map();
  stages[7].mutable_program()->set_pisa_text(kJumpProgram);
  stages[-3].mutable_program()->set_visa_text(kSumProgram);
  EXPECT_EQ(AddError(ir), "");
  ASSERT_EQ(pipeline_.stages().size(), 2u);
  EXPECT_EQ(pipeline_.stages()[0]->program()->name(), "sum");
  // The stored id 7 is not kept; the second stage in sorted order gets the next free id, 1.
  EXPECT_EQ(pipeline_.stages()[1]->name(), "stage1");
  EXPECT_EQ(AddError({}), "") << "No graph is an empty one";
}

TEST_F(PipelineParserTest, WrongStoredProgramsAddNothing) {
  pipeline_ir::PipelineIr ir;
  auto& stages = *ir.mutable_pipeline_graph()->mutable_stage_map();
  stages[1].mutable_program()->set_visa_text(kSumProgram);
  pipeline_ir::KernelProgram& program = *stages[2].mutable_program();
  program.set_visa_text("[p]\n!visa\nstore;\n");
  EXPECT_EQ(AddError(ir), "Stage 2: Line 3: Too few operands for store");
  program.set_visa_text(kJumpProgram);
  EXPECT_EQ(AddError(ir),
            "Stage 2: Mismatch between PIR and program text types");
  // Setting the binary must also clear the text for this error to appear, because
  // ParseStoredProgram looks for text first.
  program.set_pisa_binary("code");
  EXPECT_EQ(AddError(ir), "Stage 2: No program as text");
  EXPECT_EQ(AddError(pipeline_ir::HalvingPipeline()),
            "Stage 0: No program as text");
  EXPECT_TRUE(pipeline_.stages().empty());
}

TEST_F(PipelineParserTest, OurOwnTextsMustBeRight) {
  EXPECT_EQ(ParseStageProgram(kSumProgram)->name(), "sum");
  EXPECT_DEATH(ParseStageProgram("[a]\n[b]\n"), "Line 2: syntax error");
}

}  // namespace
}  // namespace korvane
