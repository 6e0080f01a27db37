/*
 * Maps generated pipelines with the affinity, annealing, simple and manual mappers and checks the
 * nodes, addresses and messages that result. Most tests build a chain of summing stages with fixed
 * buffer sizes, so that the bytes each buffer needs are known in advance. The MapperTest fixture
 * runs the same expectations for several option sets. Nodes keep pointers to stages and buffers,
 * so a target that serves several pipelines is cleared between them.
 */
#include "korvane/compiler/mapping/pipeline_mapper.h"

#include <memory>
#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/annealing_mapper.h"
#include "korvane/compiler/mapping/mapper_selection.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuDescription;
using testing::HasSubstr;

// Stages in a row. Every buffer holds so many rows of 512 pixels, of 1 KiB
// each.
TestPipeline MakeChain(int num_stages, int32_t rows) {
  std::string text, input = "__in";
  for (int i = 0; i < num_stages; ++i) {
    const std::string output =
        i + 1 < num_stages ? "__b" + std::to_string(i) : "__out";
    text += SumStage("s" + std::to_string(i), {{input, -1, 1}}, output);
    input = output;
  }
  TestPipeline pipeline = MakeImagePipeline(text, 512, 64);
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    // Takes the place of a size calculation and covers __in and __out as well. 33 rows make 33
    // KiB, which fits in a pool of 128 KiB; 200 rows don't.
    buffer->set_preferred_size(
        {common::hardware::MAPPING_FULLWIDTH, rows, /*reuse_rows=*/0});
  }
  return pipeline;
}

struct MapperCase {
  const char* name;
  bool use_affinity;
  bool use_annealing;
};

class MapperTest : public testing::TestWithParam<MapperCase> {
 protected:
  MapperTest() {
    options_.use_affinity_mapper = GetParam().use_affinity;
    options_.use_simulated_annealing_mapper = GetParam().use_annealing;
  }

  // Describes where a new chain ends up on the shared target, so that two calls can be compared.
  // The target is cleared before the chain goes away on return.
  std::string MapChain() {
    target_->ClearMapping();
    const TestPipeline pipeline = MakeChain(3, 33);
    const auto mapper =
        CreatePipelineMapper(pipeline.get(), target_.get(), options_);
    EXPECT_TRUE(mapper->Map().ok());
    // Finish does not deal with DMA channels, so they are allocated here before the whole
    // allocation is verified.
    EXPECT_TRUE(target_->dma_node()->AllocateChannels().ok());
    EXPECT_TRUE(target_->VerifyAllocation().ok());
    for (const PipelineStage* stage : pipeline->compute_stages()) {
      EXPECT_EQ(stage->program()->properties().GetIntegerProperty(kMappedStpId),
                stage->GetMappedIpuNode()->id());
      const PipelineBuffer& output = *stage->output_buffers().front();
      const auto& address =
          output.GetWriterProgramBuffer(stage).line_buffer.address;
      EXPECT_EQ(address.pool_id, output.GetMappedIpuNode()->id());
      // Columns count from 0 and the bound is inclusive, so 512 pixels end at 511.
      EXPECT_EQ(address.x_abstract_max, 511);
    }
    // Has to be read before the clearing, since unmapped stages are left out of the listing.
    std::string listing = mapper->MappingResultToString() + target_->ToString();
    target_->ClearMapping();
    return listing;
  }

  const std::unique_ptr<IpuTarget> target_ =
      MakeWholeTarget(DescribeIpu(kTavik));
  translation::TranslatorOptions options_;
};

TEST_P(MapperTest, FindsAPlaceForEverythingAndTheSameOneAgain) {
  const std::string listing = MapChain();
  // The chain's three programs come first among the stages; stage3 and stage4 are the transfers
  // for __in and __out.
  for (const char* node : {"stage0: stp", "stage1: stp", "stage2: stp",
                           "stage3: dma0", "stage4: dma0", "[output] buffer"}) {
    EXPECT_THAT(listing, HasSubstr(node));
  }
  EXPECT_EQ(MapChain(), listing);
}

// 200 KiB for each buffer, but no pool has more than 128 KiB.
TEST_P(MapperTest, RefusesWhatFitsNowhere) {
  const TestPipeline pipeline = MakeChain(1, 200);
  util::Status status =
      CreatePipelineMapper(pipeline.get(), target_.get(), options_)->Map();
  // A mapper may return without noticing the lack of space; then the check of the target has to
  // fail.
  if (status.ok()) status = target_->VerifyAllocation();
  EXPECT_FALSE(status.ok());
  target_->ClearMapping();
}

TEST_P(MapperTest, GivesEachStageAProcessorOfItsOwn) {
  const auto map = [this](int num_stages) {
    target_->ClearMapping();
    const TestPipeline pipeline = MakeChain(num_stages, 5);
    const util::Status status =
        CreatePipelineMapper(pipeline.get(), target_.get(), options_)->Map();
    target_->ClearMapping();
    return status;
  };
  EXPECT_TRUE(map(8).ok());
  // The wording depends on the mapper, and either message will do.
  EXPECT_THAT(map(9).message(),
              testing::AnyOf(HasSubstr("num stages 9, num STPs 8"),
                             HasSubstr("greater than the number of compute")));
}

INSTANTIATE_TEST_SUITE_P(PipelineMapper, MapperTest,
                         testing::Values(MapperCase{"Affinity", true, true},
                                         MapperCase{"Annealing", false, true},
                                         MapperCase{"Simple", false, false}),
                         [](const auto& info) {
                           // GoogleTest makes this part of the test's name, so it must be unique
                           // and use only letters, digits and underscores.
                           return std::string(info.param.name);
                         });

// The ways between four processors and five pools, in units of 512 bytes.
TEST(SimulatedAnnealingPipelineMapperTest, FindsTheBestOfAllPlacements) {
  IpuDescription ipu = DescribeIpu(kTavik);
  ipu.num_stencil_processors = 4;
  ipu.num_line_buffer_pools = 5;
  ipu.noc_desc = std::make_unique<common::hardware::BidirRingNocDescription>(5);
  const std::unique_ptr<IpuTarget> target = MakeWholeTarget(ipu);
  const TestPipeline pipeline = MakeChain(3, 20);
  ASSERT_TRUE(SimulatedAnnealingPipelineMapper(pipeline.get(), target.get(), {})
                  .Map()
                  .ok());
  int64_t cost = 0;
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    const IpuNode& pool = *buffer->GetMappedIpuNode();
    // 20 rows of 1 KiB are 40 units, and the way from the writer counts twice, that to the reader
    // once. A buffer one step from its writer and two from its reader adds 2*40*1 + 40*2 = 160.
    cost +=
        2 * 40 *
        target->Distance(*buffer->GetUniqueWriter()->GetMappedIpuNode(), pool);
    cost += 40 * target->Distance(
                     *buffer->GetUniqueReader()->GetMappedIpuNode(), pool);
  }
  // 680 is 40 times 17: the doubled writer distances and the reader distances of the four buffers
  // add up to 17.
  EXPECT_EQ(cost, 680);
}

// An image with more than eight readers takes two of a pool's line buffers.
TEST(PipelineMapperTest, LeavesRoomForImagesWithManyReaders) {
  constexpr int kNumImages = 8;
  std::string text = "[a]\n!visa\ninput t0 <- __in[x][y][0];\n";
  std::vector<TestInput> images;
  // The first stage writes all eight images, and each of the ten stages after it reads all of
  // them, so each image has ten readers, more than the eight that one line buffer serves.
  for (int i = 0; i < kNumImages; ++i) {
    images.push_back({"__x" + std::to_string(i)});
    text += "output " + images.back().buffer + "[x][y][0] <- t0;\n";
  }
  text += "terminate;\n";
  for (int i = 0; i < 10; ++i) {
    const std::string output = i < 9 ? "__y" + std::to_string(i) : "__out";
    text += SumStage("b" + std::to_string(i), images, output);
    // The ninth input appears after b0 and is replaced in every round by the latest output. b1
    // reads __y0 besides the eight images, b2 reads __y1, and so the stages form a chain.
    if (i == 0) images.emplace_back();
    images.back() = {output};
  }
  const auto target = MakeWholeTarget(DescribeIpu(kBorvell));
  for (const bool use_affinity : {true, false}) {
    SCOPED_TRACE(use_affinity);
    const TestPipeline pipeline = MakeImagePipeline(text, 64, 64);
    for (PipelineBuffer* buffer : pipeline->buffers()) {
      buffer->set_preferred_size({common::hardware::MAPPING_FULLWIDTH, 16, 0});
    }
    translation::TranslatorOptions options;
    options.use_affinity_mapper = use_affinity;
    options.use_simulated_annealing_mapper = !use_affinity;
    ASSERT_TRUE(CreatePipelineMapper(pipeline.get(), target.get(), options)
                    ->Map()
                    .ok());
    for (const PipelineBuffer* buffer : pipeline->buffers()) {
      // Ten readers need lb_id and the one after it, so such an image may start at 6 at the latest
      // for the pair to stay below 8.
      const int last = buffer->preferred_mapping().address.lb_id +
                       (buffer->readers().size() > 8 ? 1 : 0);
      EXPECT_LT(last, 8) << *buffer;
    }
    target->ClearMapping();
  }
}

TEST(AffinityPipelineMapperTest, PutsAChainBesideTheDmaUnit) {
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kTavik));
  const TestPipeline pipeline = MakeChain(3, 5);
  ASSERT_TRUE(
      CreatePipelineMapper(pipeline.get(), target.get(), {})->Map().ok());
  std::vector<int32_t> ids;
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    ids.push_back(stage->GetMappedIpuNode()->id());
  }
  EXPECT_THAT(ids, testing::ElementsAre(1, 3, 5));
}

TEST(AffinityPipelineMapperTest, ProgramsChooseTheirProcessor) {
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kTavik));
  const TestPipeline pipeline = MakeChain(2, 5);
  constexpr char kOption[] = "__translator_option_force_stp_mapping";
  const auto& stages = pipeline->compute_stages();
  // The option is taken as an integer as well as a list of strings.
  stages[0]->program()->properties().SetIntegerProperty(kOption, 7);
  stages[1]->program()->properties().SetStringProperty(kOption, {"4"});
  ASSERT_TRUE(
      CreatePipelineMapper(pipeline.get(), target.get(), {})->Map().ok());
  EXPECT_EQ(stages[0]->GetMappedIpuNode()->id(), 7);
  EXPECT_EQ(stages[1]->GetMappedIpuNode()->id(), 4);
  target->ClearMapping();
}

// Each reads all before it, so that there are 2^30 ways through the pipeline.
TEST(AffinityPipelineMapperTest, RefusesTooManyStagesAtOnce) {
  std::string text;
  std::vector<TestInput> inputs = {{"__in"}};
  // Stage i reads __in and all i outputs before its own, since an output joins the list only after
  // its stage is written. s31 thus has 32 inputs.
  for (int i = 0; i < 32; ++i) {
    const std::string output = i < 31 ? "__b" + std::to_string(i) : "__out";
    text += SumStage("s" + std::to_string(i), inputs, output);
    inputs.push_back({output});
  }
  const TestPipeline pipeline = MakeImagePipeline(text, 2048, 2048);
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kTavik));
  // The message is that of CheckEnoughProcessors, which compares counts and needs no path through
  // the stages.
  EXPECT_THAT(
      CreatePipelineMapper(pipeline.get(), target.get(), {})->Map().message(),
      HasSubstr("num stages 32, num STPs 8"));
  target->ClearMapping();
}

TEST(AffinityPipelineMapperTest, SaysWhatFitsNowhere) {
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kTavik));
  const TestPipeline pipeline = MakeChain(1, 200);
  const base::LogCapture log;
  // 200 rows of 1024 bytes are 204800, and a pool has 128 times 1024, or 131072.
  EXPECT_THAT(
      CreatePipelineMapper(pipeline.get(), target.get(), {})->Map().message(),
      HasSubstr("Image __out needs 204800 bytes of line buffer, and there are "
                "131072: 200 rows lie between"));
  // ElementsAre wants exactly these five messages in this order, __out ahead of __in.
  EXPECT_THAT(log.Errors(),
              testing::ElementsAre(
                  HasSubstr("Buffer not mapped: buffer"),
                  HasSubstr("Buffer not mapped: buffer"),
                  "## Buffers requiring too much space: lbp size 131072 bytes",
                  HasSubstr("(__out): slice id 0 requires 204800 bytes"),
                  HasSubstr("(__in): slice id 0 requires 204800 bytes")));
  target->ClearMapping();
}

TEST(ManualPipelineMapperTest, FollowsTheAuthor) {
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kTavik));
  const TestPipeline pipeline = MakeChain(2, 33);
  ProgramProperties* const properties[] = {
      &pipeline->compute_stages()[0]->program()->properties(),
      &pipeline->compute_stages()[1]->program()->properties()};
  properties[0]->SetIntegerProperty(kMappedStpId, 7);
  properties[1]->SetIntegerProperty(kMappedStpId, 2);
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    LineBufferMapping mapping = buffer->preferred_mapping();
    // The buffers with ids 0, 1 and 2 go to pools 4, 5 and 6.
    mapping.address.pool_id = 4 + buffer->buffer_id();
    buffer->set_preferred_mapping(mapping);
  }
  // Maps the same pipeline again after each change, on a cleared target and with a new mapper. It
  // returns the message, empty on success.
  const auto map = [&] {
    target->ClearMapping();
    return CreatePipelineMapper(pipeline.get(), target.get(), {})
        ->Map()
        .message();
  };
  EXPECT_EQ(map(), "");
  EXPECT_EQ(pipeline->compute_stages()[0]->GetMappedIpuNode()->id(), 7);
  EXPECT_EQ(pipeline->buffers()[1]->GetMappedIpuNode()->id(), 5);

  properties[1]->SetIntegerProperty(kMappedStpId, 7);
  EXPECT_THAT(map(), HasSubstr("Multiple kernels were mapped to the same stp"));
  properties[1]->SetIntegerProperty(kMappedStpId, 9);
  EXPECT_THAT(map(), HasSubstr("An invalid stp id was given"));
  // Back to a valid processor, so that only the pool can cause the next failure.
  properties[1]->SetIntegerProperty(kMappedStpId, 2);
  LineBufferMapping mapping = pipeline->buffers()[0]->preferred_mapping();
  // No pool has this id, so slice 0 of the buffer ends up without a node and Finish reports it.
  mapping.address.pool_id = 30;
  pipeline->buffers()[0]->set_preferred_mapping(mapping);
  EXPECT_THAT(map(), HasSubstr("No line buffer pool for slice 0 of buffer0"));
}

// Neighbouring pools of the wide mesh lie in two rows.
TEST(SimplePipelineMapperTest, SpreadsABufferOverNeighbouringPools) {
  const std::unique_ptr<IpuTarget> target =
      MakeWholeTarget(DescribeIpu(kMirlox));
  const TestPipeline pipeline = MakeChain(6, 33);
  PipelineBuffer* const output =
      pipeline->FindBufferByProgramBufferName("__out");
  // One id bit makes two slices, which land in pools 5 and 6: MapBufferToStorageNode adds the
  // slice number to the first pool.
  output->SetSlices(/*id_width=*/1, /*id_lsb=*/5);
  translation::TranslatorOptions options;
  options.use_affinity_mapper = options.use_simulated_annealing_mapper = false;
  ASSERT_TRUE(
      CreatePipelineMapper(pipeline.get(), target.get(), options)->Map().ok());
  EXPECT_EQ(output->GetUniqueWriter()->GetMappedIpuNode()->id(), 6);
  EXPECT_EQ(output->GetMappedIpuNode(0)->id(), 5);
  EXPECT_EQ(output->GetMappedIpuNode(1)->id(), 6);
}

}  // namespace
}  // namespace korvane::mapping
