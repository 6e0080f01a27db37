/*
 * Tests the pipeline as the owner of stages and buffers: how ids are given out, how nodes are
 * found and cloned, and when a cycle is accepted. Further tests cover what programs share through
 * the pipeline, such as buffer indices, symbols, their type and the places of dumped results. Most
 * start from the common test pipeline, whose stages 0 and 1 are the programs halve and add and
 * whose stages 2 to 4 are transfers.
 */
#include "korvane/compiler/representation/pipeline.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/program_pass.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;

TEST(PipelineTest, IdsAreNeverUsedAgain) {
  Pipeline pipeline;
  PipelineStage* const fifth =
      pipeline.AddDmaStage(MakeInputOperation("__a"), 5);
  EXPECT_EQ(fifth->name(), "stage5");
  // Without an id given, the stage gets one more than the highest so far, 5 + 1.
  EXPECT_EQ(pipeline.AddDmaStage(MakeInputOperation("__b"))->stage_id(), 6);
  // A lower id that is still free may be asked for, and doesn't set the counter back.
  pipeline.AddDmaStage(MakeInputOperation("__c"), 2);
  pipeline.RemoveNode(pipeline.FindStageById(6));
  EXPECT_EQ(pipeline.FindStageById(6), nullptr);
  // Id 6 is free again after the removal, but the counter has moved on to 7.
  EXPECT_EQ(pipeline.AddDmaStage(MakeInputOperation("__d"))->stage_id(), 7);
  // Death tests run the statement in a child process, so the pipeline here stays as it was.
  EXPECT_DEATH(pipeline.AddDmaStage(MakeInputOperation("__e"), 5), "stage_id");

  // Buffers are counted apart from stages: after 3 comes 4, although stage ids have reached 7.
  pipeline.AddBuffer("__a", PipelineBuffer::LUT, 3);
  EXPECT_EQ(pipeline.AddBuffer("__b", PipelineBuffer::LUT)->name(), "buffer4");
  EXPECT_DEATH(pipeline.AddBuffer("__c", PipelineBuffer::LUT, 3), "buffer_id");
}

TEST(PipelineTest, FindsItsNodes) {
  const TestPipeline pipeline = MakeTestPipeline();
  const PipelineStage* const halve = pipeline->FindStageById(0);
  EXPECT_EQ(pipeline->FindStageByProgram(halve->program()), halve);
  EXPECT_EQ(pipeline->FindInputDmaStage("__in")->stage_id(), 2);
  // There is a transfer for __out, but it leads out of the pipeline, so the search for inputs must
  // not return it.
  EXPECT_EQ(pipeline->FindInputDmaStage("__out"), nullptr);
  EXPECT_EQ(pipeline->FindOutputDmaStage("__out")->stage_id(), 3);
  EXPECT_EQ(pipeline->FindDmaStage("__k")->stage_id(), 4);
  EXPECT_EQ(pipeline->FindBufferByProgramBufferName("__in")->buffer_id(), 1);
  // Adding a second input transfer of the same name is allowed; only the search by that name,
  // which would be ambiguous, ends the process.
  pipeline->AddDmaStage(MakeInputOperation("__in"));
  EXPECT_DEATH(pipeline->FindInputDmaStage("__in"), "Second DMA stage");
}

TEST(PipelineTest, ClonesRunTheSameProgram) {
  const TestPipeline pipeline = MakeTestPipeline();
  PipelineStage* const halve = pipeline->FindStageById(0);
  PipelineStage* const clone = pipeline->CloneComputeStage(halve, 3);
  // The test pipeline uses the ids 0 to 4.
  EXPECT_EQ(clone->stage_id(), 5);
  EXPECT_TRUE(halve->is_cloned() && clone->is_cloned());
  EXPECT_EQ(clone->program()->ToString(), halve->program()->ToString());
  // Dependencies are kept by buffer name, so the clone can have them although no buffer is
  // connected to it yet.
  EXPECT_TRUE(clone->buffer_dependencies().HasDependencies("__mid"));
  EXPECT_THAT(clone->input_buffers(), ElementsAre());

  PipelineBuffer* const mid = pipeline->FindBufferById(0);
  // Slices and padding are set before cloning, so that the copy has something other than defaults
  // to take over.
  mid->SetSlices(2, 1);
  mid->set_padding({common::hardware::PaddingMethod::CONSTANT, 7, {}});
  const PipelineBuffer* const other = pipeline->CloneBuffer(mid);
  EXPECT_EQ(other->padding(), mid->padding());
  EXPECT_EQ(other->num_mapped_slices(), 4);
}

TEST(PipelineTest, ProgramsKnowTheirBuffersInThePipeline) {
  const TestPipeline pipeline = MakeTestPipeline();
  PipelineBuffer* const mid = pipeline->FindBufferById(0);
  mid->set_padding({common::hardware::PaddingMethod::MIRROR_IMAGE, 0, {}});
  const Program& add = *pipeline->FindStageById(1)->program();
  EXPECT_EQ(PipelineBufferOf(add, "__mid"), mid);
  EXPECT_EQ(GetBufferPadding(add, "__mid"), mid->padding());
  // Within a pipeline an unknown name ends the process, whereas a program outside any pipeline
  // gets null and the default padding, as checked next.
  EXPECT_DEATH(PipelineBufferOf(add, "__unknown"), "__unknown of add");

  const Program alone;
  EXPECT_EQ(PipelineBufferOf(alone, "__mid"), nullptr);
  EXPECT_EQ(GetBufferPadding(alone, "__mid"),
            common::hardware::BufferPadding());
}

TEST(PipelineTest, CyclesNeedAMappingByHand) {
  // Builds a cycle of two programs: a reads __a and writes __b, b reads __b and writes __a. The
  // text in `place` goes into both programs.
  const auto make = [](const std::string& place) {
    const std::string access = "[x][y][0]";
    TestPipeline pipeline = ReadPipeline(
        "[a]\n!visa\n" + place + "input t0 <- __a" + access + ";\noutput __b" +
        access + " <- t0;\n[b]\n!visa\n" + place + "input t0 <- __b" + access +
        ";\noutput __a" + access + " <- t0;\n");
    for (const char* name : {"__a", "__b"}) {
      PipelineBuffer* const buffer =
          pipeline->AddBuffer(name, PipelineBuffer::INPUT_OUTPUT);
      // Buffer 0 is __a, which stage 1 writes and stage 0 reads. Buffer 1 is __b, with the roles
      // exchanged.
      const bool is_first = buffer->buffer_id() == 0;
      buffer->ConnectWriter(pipeline->stages()[is_first ? 1 : 0]);
      buffer->ConnectReader(pipeline->stages()[is_first ? 0 : 1]);
    }
    return pipeline;
  };
  EXPECT_EQ(
      make("")->ComputeTopologicalOrder().message(),
      "Pipeline shouldn't have cycles except in HISA path. Each waits for "
      "another one: b, a");

  // A processor named in each program isn't enough. The cycle is accepted only once the buffers
  // have a preferred mapping with a pool as well.
  const TestPipeline mapped = make(".property __mapped_stp_id=1\n");
  EXPECT_FALSE(mapped->ComputeTopologicalOrder().ok()) << "No line buffers";
  for (PipelineBuffer* buffer : mapped->buffers()) {
    LineBufferMapping mapping;
    mapping.address.pool_id = 0;
    buffer->set_preferred_mapping(mapping);
  }
  EXPECT_TRUE(mapped->ComputeTopologicalOrder().ok());
  // In this cycle, the order of the stages themselves is the expected result.
  EXPECT_EQ(mapped->topological_order(), mapped->stages());
  // Also shows that the search through producers comes to an end in a cycle.
  EXPECT_TRUE(mapped->stages()[0]->DependsOn(mapped->stages()[1]));

  // The value -1 counts as no processor, so now only one of the two programs names one.
  mapped->stages()[1]->program()->properties().SetIntegerProperty(kMappedStpId,
                                                                  -1);
  EXPECT_EQ(mapped->CheckManualMapping().message(),
            "partial mapping is not yet supported: only some programs name a "
            "processor");
}

TEST(PipelineTest, AllProgramsChooseImageRegionsOrNone) {
  const TestPipeline pipeline = MakeTestPipeline();
  EXPECT_FALSE(pipeline->HasManualImageRegionOverrides());
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    stage->program()->AddManualBufferImageRegion("__mid", {0, 9, 0, 9});
    // In the first round only halve has a region, which is the partial state that both checks
    // reject. In the second round add gets one too and the loop stops before those checks, so that
    // the lines after it see a complete choice.
    if (stage->stage_id() > 0) break;
    EXPECT_FALSE(pipeline->CheckManualMapping().ok());
    EXPECT_DEATH(pipeline->HasManualImageRegionOverrides(), "partial manual");
  }
  EXPECT_TRUE(pipeline->HasManualImageRegionOverrides());
  EXPECT_TRUE(pipeline->CheckManualMapping().ok());
}

TEST(PipelineTest, BuffersOfOneNameShareAnIndex) {
  // The added __out lets a program whose text is just a header share a buffer name with add.
  RegisterProgramPass(ProgramPass::kPreprocess, [](Program* program) {
    ProgramBuffer buffer;
    buffer.name = "__out";
    program->AddBuffer(buffer);
  });
  const TestPipeline pipeline =
      ReadPipeline(std::string(kPipelineText) + "[empty]\n");
  pipeline->AssignBufferIndices();
  // The registration isn't tied to this pipeline, so it is taken back here to keep it from later
  // tests.
  RegisterProgramPass(ProgramPass::kPreprocess, nullptr);
  std::string text;
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    for (const ProgramBuffer& buffer : stage->program()->buffers()) {
      text += buffer.name + std::to_string(buffer.line_buffer.address.lb_id);
    }
  }
  // A name gets the next number when it is first met and keeps it: __mid is 1 in halve and in add,
  // and __out is 2 in add and in the program without instructions.
  EXPECT_EQ(text, "__in0__mid1__mid1__out2__k3__out2");
}

TEST(PipelineTest, SymbolsAndTypesAreSharedByPrograms) {
  const TestPipeline pipeline = MakeTestPipeline();
  pipeline->DefineSymbolInAllPrograms("__a", 3);
  EXPECT_EQ(pipeline->stages()[1]->program()->SymbolValue("__a"), 3);
  EXPECT_EQ(pipeline->GetProgramType(), PROGRAM_VISA);
  // Changing the type of one program is enough to make the pipeline mixed. A pipeline without
  // programs has PROGRAM_NONE instead of an error.
  pipeline->stages()[1]->program()->set_type(PROGRAM_PISA);
  EXPECT_DEATH(pipeline->GetProgramType(), "Mixed program type detected");
  EXPECT_EQ(Pipeline().GetProgramType(), PROGRAM_NONE);
}

TEST(PipelineTest, ResultsAreFoundAgainWherePassesHavePutThem) {
  const TestPipeline pipeline = MakeTestPipeline();
  const PipelineStage& halve = *pipeline->stages()[0];
  const Instruction& input = *halve.program()->FirstInstruction();
  // Stands in for a pass that moves the result from t0 to t9. The key of the lookup keeps the old
  // operand, and only the translated location has the new one.
  input.Output(0)->SetIndex(9);
  auto locations = pipeline->TranslateDumpLocations();
  EXPECT_EQ(locations[(DumpLocation{"halve", input.id(), "t0"})].operand_text,
            "t9");

  IpuNode processor(common::hardware::STP_NODE, 1, 12);
  // Once the stage is mapped, the location names the processor, 12, in place of the program, while
  // the key still says halve.
  pipeline->stages()[0]->SetMappedIpuNode(&processor);
  locations = pipeline->TranslateDumpLocations();
  EXPECT_EQ(locations[(DumpLocation{"halve", input.id(), "t0"})].program_name,
            "12");
}

}  // namespace
}  // namespace korvane
