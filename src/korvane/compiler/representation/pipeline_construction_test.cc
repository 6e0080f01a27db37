/*
 * Builds small pipelines from text, finalizes them and compares the resulting graph or the error
 * message. Connections are written as strings, with the ids of the writers before a buffer's name
 * and those of the readers behind it. Errors are matched by a part of their text, so rewording a
 * message in the construction code can break these tests.
 */
#include "korvane/compiler/representation/pipeline_construction.h"

#include <string>

#include "absl/strings/str_cat.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Puts the ids together without a separator, which is readable as long as they have one digit.
std::string StageIds(const std::vector<PipelineStage*>& stages) {
  std::string text;
  for (const PipelineStage* stage : stages) {
    text += std::to_string(stage->stage_id());
  }
  return text;
}

TEST(PipelineConstructionTest, ConnectsStagesByTheirBuffers) {
  const TestPipeline pipeline = MakeTestPipeline();
  std::string buffers;
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    buffers += StageIds(buffer->writers()) + buffer->program_buffer_name() +
               StageIds(buffer->readers()) + " ";
  }
  // "0__mid1" means that stage 0 writes __mid and stage 1 reads it. Stage 0 names its output __mid
  // before its input __in, hence the order of the buffers.
  EXPECT_EQ(buffers, "0__mid1 2__in0 1__out3 4__k1 ");
  // Transfers 2 and 4 bring __in and __k, then the programs 0 and 1 run, and transfer 3 stores
  // __out.
  EXPECT_EQ(StageIds(pipeline->topological_order()), "24013");
  EXPECT_EQ(pipeline->buffers()[3]->kind(), PipelineBuffer::CONSTANTS);
  // Stage 1 computes __out from two buffers, __mid and __k.
  EXPECT_EQ(pipeline->FindStageById(1)
                ->GetInputBuffersOf(*pipeline->buffers()[2])
                .size(),
            2u);
  EXPECT_THAT(
      pipeline->FindStageById(1)->program()->properties().GetStringProperty(
          kPreloadBufferList),
      ElementsAre("__k"));
}

TEST(PipelineConstructionTest, OnlyPlainImagesBecomeSomethingElse) {
  // Two programs declare the same buffer __b with different types. The first creates it and the
  // second may change its kind.
  const auto kind_of = [](const char* first, const char* second) {
    const auto section = [](const char* name, const char* type) {
      return std::string("[") + name + "]\n!visa\n.buffer __b " + type +
             "[0] 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16\n";
    };
    const TestPipeline pipeline =
        ReadPipeline(section("a", first) + section("b", second));
    FinalizeTestPipeline(pipeline.get());
    return pipeline->buffers()[0]->kind();
  };
  EXPECT_EQ(kind_of("IN", "ACCUM"), PipelineBuffer::ACCUMULATOR);
  EXPECT_EQ(kind_of("ACCUM", "IN"), PipelineBuffer::ACCUMULATOR);
  // The later IN asks for a plain image, which must not turn the table into one.
  EXPECT_EQ(kind_of("LUT", "IN"), PipelineBuffer::LUT);
}

TEST(PipelineConstructionTest, MemoriesBelongToTheirProgram) {
  std::string text;
  char name = 'a';
  // Stages 0 to 3, from sections a to d, all call their buffer __b. Each of the two LOCAL ones
  // gets its own, while OUT and IN meet in a single image.
  for (const char* type : {"LOCAL", "LOCAL", "OUT", "IN"}) {
    text += absl::StrCat(
        "[", std::string(1, name++), "]\n!visa\n.buffer __b ", type,
        "[0] 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16\n");
  }
  const TestPipeline pipeline = ReadPipeline(text);
  FinalizeTestPipeline(pipeline.get());
  std::string buffers;
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    buffers += StageIds(buffer->writers()) + buffer->program_buffer_name() +
               StageIds(buffer->readers()) + " ";
  }
  EXPECT_EQ(buffers, "0__b0 1__b1 2__b3 ");
  // The search by name passes over the two memories, although they come first.
  EXPECT_TRUE(pipeline->FindBufferByProgramBufferName("__b")->IsImage());
}

// Empty if all went well, so tests compare with "" to expect success.
std::string FinalizeError(Pipeline* pipeline) {
  return std::string(FinalizePipeline(pipeline).message());
}

TEST(PipelineConstructionTest, RefusesTransfersThatLeadNowhere) {
  Pipeline output;
  output.AddDmaStage(MakeOutputOperation("__a"));
  EXPECT_THAT(FinalizeError(&output),
              HasSubstr("Ouptut DMA stage has no producer: stage0(__a_transfer)"
                        "[DMA:"));
  Pipeline input;
  input.AddDmaStage(MakeInputOperation("__a"));
  EXPECT_THAT(FinalizeError(&input),
              HasSubstr("Input DMA stage has no consumer: stage0"));
  // With neither name set, the transfer is already refused while connecting, with the same words
  // as an input without a consumer.
  Pipeline neither;
  neither.AddDmaStage(std::make_unique<DmaOperation>());
  EXPECT_THAT(FinalizeError(&neither),
              HasSubstr("Input DMA stage has no consumer: stage0"));
  const TestPipeline second = ReadPipeline(kPipelineText);
  second->AddDmaStage(MakeInputOperation("__k"));
  second->AddDmaStage(MakeInputOperation("__k"));
  // Adds nothing for __k, which the two transfers already bring. They are stages 2 and 3 after the
  // two programs, and the error names the second.
  AddDmaStagesForPrograms(second.get());
  EXPECT_THAT(FinalizeError(second.get()),
              HasSubstr("Second transfer into a buffer: stage3"));
}

TEST(PipelineConstructionTest, RefusesBuffersWithoutOneSource) {
  const auto program = [](const char* name, const char* type) {
    return std::string("[") + name + "]\n!visa\n.buffer __b " + type +
           "[0] 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16\n";
  };
  TestPipeline pipeline =
      ReadPipeline(program("a", "OUT") + program("b", "OUT"));
  EXPECT_THAT(FinalizeError(pipeline.get()), HasSubstr("Multiple writers"));
  // The two types fail in different checks. The LUT is one buffer that is both loaded and stored
  // by transfers. The LOCAL buffer stays apart from the image that the transfer asks for, and is
  // found by its name.
  for (const char* type : {"LUT", "LOCAL"}) {
    pipeline = ReadPipeline(program("a", type));
    pipeline->AddDmaStage(MakeOutputOperation("__b"));
    AddDmaStagesForPrograms(pipeline.get());
    EXPECT_THAT(FinalizeError(pipeline.get()),
                HasSubstr("stays in the processor"));
    pipeline->buffers()[0]->RequiresLineBuffer();  // Doesn't end the process.
  }
}

// A pipeline of two programs that both use the buffer __mid, with more lines.
TestPipeline WithLines(const std::string& first, const std::string& second) {
  std::string text = kPipelineText;
  // The second program reads __mid and the first reads __in, so these lines mark where the
  // additions to each program go.
  text.insert(text.find("input t0 <- __mid"), second);
  text.insert(text.find("input t0 <- __in"), first);
  TestPipeline pipeline = ReadPipeline(text);
  AddDmaStagesForPrograms(pipeline.get());
  return pipeline;
}

TEST(PipelineConstructionTest, ProgramsPlaceTheirBuffers) {
  const auto mapping = [](const std::string& place) {
    return ".buffer_mapping __mid" + place +
           " buffer_type: MAPPING_CONSTANT cb_num_entries: 8 base_address: 0\n";
  };
  // The places differ only in the last number, so both are in the same line buffer and agree. With
  // 6 instead of 5 they don't.
  TestPipeline pipeline = WithLines(mapping("[3:5:0]"), mapping("[3:5:1]"));
  EXPECT_EQ(FinalizeError(pipeline.get()), "");
  EXPECT_EQ(pipeline->buffers()[0]->preferred_mapping().address.lb_id, 5);
  pipeline = WithLines(mapping("[3:5:0]"), mapping("[3:6:0]"));
  EXPECT_THAT(FinalizeError(pipeline.get()),
              HasSubstr("Inconsistent mappings for pipeline buffer: buffer0"));
}

TEST(PipelineConstructionTest, ProgramsSpreadTheirBuffers) {
  const auto option = [](const std::string& entry) {
    return ".property __translator_option_lbp_spanning=\":\",\"" + entry +
           "\"\n";
  };
  // The entry applies to __mid although it has just the start of the name, and blanks around it. A
  // width of 2 gives 4 slices.
  TestPipeline pipeline = WithLines("", option("__mi : 2:1"));
  EXPECT_EQ(FinalizeError(pipeline.get()), "");
  EXPECT_EQ(pipeline->buffers()[0]->num_mapped_slices(), 4);
  EXPECT_EQ(pipeline->buffers()[0]->preferred_mapping().address.slice_id_lsb,
            1);
  // One field too few, a width that is no number, and a width that isn't supported.
  for (const char* entry : {"__mid:2", "__mid:a:1", "__mid:30:1"}) {
    pipeline = WithLines("", option(entry));
    EXPECT_THAT(FinalizeError(pipeline.get()), HasSubstr("no width")) << entry;
  }
}

}  // namespace
}  // namespace korvane
