/*
 * Checks the text and the drawings of a pipeline against literal fragments, so that a change of
 * format shows here. Each test builds its own small pipeline with MakeTestPipeline and changes a
 * few values whose printed form it then looks for. What goes to a file is written into a temporary
 * folder and read back, and the written programs are parsed again as well.
 */
#include "korvane/compiler/representation/pipeline_text.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// Stands in for a node that holds line buffers. Every buffer gets line buffer 1, which is the 1 in
// the label "__mid(3:1)".
class Pool : public IpuNode {
 public:
  Pool() : IpuNode(common::hardware::LBP_NODE, 3, 3) {}
  int32_t LineBufferOf(const PipelineBuffer&, int32_t) const override {
    return 1;
  }
};

TEST(PipelineTextTest, ListsStagesWithTheirBuffers) {
  const TestPipeline pipeline = MakeTestPipeline();
  // Regions that nobody has set print as (0,-1:0,-1), as those of the buffers below do.
  pipeline->stages()[0]->set_image_region({0, 639, 0, 479});
  pipeline->stages()[0]->program()->set_traversal_method(
      {TraversalMethod::FIXED_RASTER_SCAN, 8, 4});
  const std::string text = PipelineToString(*pipeline);
  EXPECT_THAT(text, HasSubstr(R"(## Pipeline contents:
* Stages:
  stage0(halve)[COMPUTE:(0,639:0,479)], stride 8:4
    input buffers: 
      buffer1(__in)[INOUT:(0,-1:0,-1),(0:-1), buffer_type: MAPPING_UNKNOWN, )"
                              R"(bytes 0][Padding: no_pad(0)(0,-1:0,-1)], )"
                              R"(params: __in IN[0].b16 2/1:2/1 )"));
  EXPECT_THAT(text, HasSubstr("    dma operation: in: __out out:  origin: 0:0 "
                              "gather_mode: 0 buffer: "));
  pipeline->stages()[0]->program()->SetStartAddressAlignment({16, 4, 2, 0});
  EXPECT_THAT(pipeline->stages()[0]->ToString(), HasSubstr(", align 16:4/2:0"));
}

TEST(PipelineTextTest, DrawsThePipeline) {
  const TestPipeline pipeline = MakeTestPipeline();
  Pool pool;
  PipelineBuffer* const mid = pipeline->buffers()[0];
  mid->SetMappedIpuNode(&pool);
  const base::TempFolder folder;
  const std::string name = folder.PathOf("pipeline.dot");
  ASSERT_TRUE(WritePipelineDot(*pipeline, /*is_simple=*/false, name));
  std::string dot = base::ReadFile(name);
  EXPECT_THAT(dot, HasSubstr("  stage0 [label=\"0:halve\\n(0,-1:0,-1)\" "
                             "shape=ellipse, color=black];\n"));
  EXPECT_THAT(dot, HasSubstr("  buffer0 [label=\"0:__mid(3:1) "
                             "\\n(0,-1:0,-1)(0:-1)[UNKNOWN:0K]\" "
                             "shape=plaintext, fontcolor=black];\n"));
  EXPECT_THAT(dot, HasSubstr("  buffer1 -> stage0[label=\"2/1:2/1\"];\n"));
  EXPECT_THAT(dot, HasSubstr("  stage0 -> buffer0;\n"));
  EXPECT_THAT(dot, HasSubstr("__k"));

  // Slices add two more numbers to the label, so (3:1) becomes (3:1:2:1).
  mid->SetSlices(2, 1);
  ASSERT_TRUE(WritePipelineDot(*pipeline, /*is_simple=*/true, name));
  dot = base::ReadFile(name);
  EXPECT_THAT(dot, HasSubstr("__mid(3:1:2:1) "));
  EXPECT_THAT(dot, Not(HasSubstr("__k")));
  // A file that can't be opened gives false and doesn't end the process.
  EXPECT_FALSE(WritePipelineDot(*pipeline, true, "/no/such/folder/file"));
}

TEST(PipelineTextTest, WritesAllPrograms) {
  const TestPipeline pipeline = MakeTestPipeline();
  pipeline->comments().push_back("Made by hand");
  const base::TempFolder folder;
  const std::string name = folder.PathOf("pipeline");
  ASSERT_TRUE(WritePrograms(*pipeline, name));
  const std::string text = base::ReadFile(name + ".visa");
  // With position 0, rfind looks for a match at the very start, so the pipeline's comment has to
  // come before the first program.
  EXPECT_EQ(text.rfind("// Made by hand\n[halve]\n!visa\n", 0), 0u);
  EXPECT_THAT(text, HasSubstr("\n[add]\n!visa\n"));
  // Transfers are not programs, so just the two compute stages come back.
  EXPECT_EQ(ReadPipeline(text)->stages().size(), 2u);
}

}  // namespace
}  // namespace korvane
