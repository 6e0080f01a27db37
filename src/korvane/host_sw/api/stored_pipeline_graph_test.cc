/*
 * Stores small pipelines and loads them again, either untouched or after a change to the message.
 * Untouched ones must give the same message when stored a second time, which covers both
 * directions at once. Changed ones show what the loader tolerates and what it refuses, from
 * missing optional fields to ids, ranges and splits that don't fit. The last test replaces random
 * bytes and only asks that loading gets to its end.
 */
#include "korvane/host_sw/api/stored_pipeline_graph.h"

#include <algorithm>
#include <random>
#include <string>
#include <utility>

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/spatial_load_balancer.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace imx_internal {
namespace {

namespace mapping = korvane::mapping;
namespace proto = precompiled_graph_proto;

// Gives two programs and two transfers, joined by three buffers. Stage b reads both the result of
// a and the input, so the input has two readers. The alignment has a base of 4 by 2 and an offset
// of (1, 0), to have this optional part in the message too.
proto::PipelineGraph StorePipeline() {
  const korvane::TestPipeline pipeline = mapping::MakeImagePipeline(
      mapping::SumStage("a", {{"__in", -1, 1}}, "__x") +
          mapping::SumStage("b", {{"__x"}, {"__in"}}, "__out"),
      48, 64);
  pipeline->FindStageById(0)->program()->SetStartAddressAlignment({4, 2, 1, 0});
  return PipelineToProto(*pipeline);
}

TEST(StoredPipelineGraphTest, ComesBack) {
  const proto::PipelineGraph stored = StorePipeline();
  EXPECT_EQ(stored.stage_size(), 4);
  EXPECT_EQ(stored.buffer_size(), 3);
  const auto bundle = ProtoToPipeline(stored);
  ASSERT_TRUE(bundle.ok()) << bundle.status();
  const korvane::Pipeline& pipeline = (*bundle)->pipeline;
  EXPECT_EQ(pipeline.topological_order().size(), 4u);
  const korvane::Program& program = *pipeline.FindStageById(0)->program();
  EXPECT_EQ(program.FindBuffer("__in")->y.min_offset, -1);
  EXPECT_EQ(program.GetStartAddressAlignment().x_offset, 1);
  // Comparing the whole text also finds fields that loading drops, and lists that come back in
  // another order.
  EXPECT_EQ(PipelineToProto(pipeline).DebugString(), stored.DebugString());
}

// Where a stage reads back what it writes, it has an edge for both.
TEST(StoredPipelineGraphTest, EdgesComeInAnyOrder) {
  const korvane::TestPipeline pipeline = mapping::MakeImagePipeline(
      mapping::SumStage("a", {{"__in"}, {"__out", -1, -1}}, "__out"), 48, 64);
  const proto::PipelineGraph stored = PipelineToProto(*pipeline);
  proto::PipelineGraph reversed = stored;
  // Writers' edges are stored before readers' edges, so turning them round makes the read of the
  // buffer arrive first. The other order is what an unchanged message has.
  std::reverse(reversed.mutable_edge()->begin(),
               reversed.mutable_edge()->end());
  const auto bundle = ProtoToPipeline(reversed);
  ASSERT_TRUE(bundle.ok()) << bundle.status();
  EXPECT_EQ(PipelineToProto((*bundle)->pipeline).DebugString(),
            stored.DebugString());
}

// Only readers must tell what they use.
TEST(StoredPipelineGraphTest, WritersNeedNoRegion) {
  const proto::PipelineGraph stored = StorePipeline();
  int num_needed = 0;
  for (int i = 0; i < stored.edge_size(); ++i) {
    proto::PipelineGraph changed = stored;
    changed.mutable_edge(i)->clear_access_region();
    changed.mutable_edge(i)->clear_min_iteration();
    if (!ProtoToPipeline(changed).ok()) ++num_needed;
  }
  // The three are the reads by programs: a reads the input, and b reads the input and the result
  // of a. The output transfer reads as well, but needs no region.
  EXPECT_EQ(num_needed, 3);
}

TEST(StoredPipelineGraphTest, AcceptsWhatOthersMayStore) {
  const std::pair<const char*, void (*)(proto::PipelineGraph*)> changes[] = {
      {"no components",
       [](auto* stored) {
         for (auto& edge : *stored->mutable_edge()) {
           // An end of -1 after a start of 0 makes a range of length 0, which is allowed for
           // components alone.
           edge.mutable_offset_z()->set_end(-1);
         }
       }},
      {"no steps",
       [](auto* stored) {
         for (auto& stage : *stored->mutable_stage()) stage.clear_stride();
       }},
      // The edges of both mean the first.
      {"a name for two outputs", [](auto* stored) {
         // The output is the transfer that writes no buffer.
         const auto output = std::find_if(
             stored->mutable_stage()->begin(), stored->mutable_stage()->end(),
             [](const auto& stage) {
               return stage.has_dma_buffer_name() &&
                      stage.output_buffer_id().empty();
             });
         const int32_t buffer_id = output->input_buffer_id(0);
         auto second = *output;
         // The copy keeps its name but needs an id of its own, as two stages with one id are
         // refused.
         second.set_stage_id(77);
         *stored->add_stage() = second;
         for (auto& buffer : *stored->mutable_buffer()) {
           // The buffer must list the new reader too, or the two sides would disagree and the
           // graph would be refused for that.
           if (buffer.buffer_id() == buffer_id) buffer.add_reader_stage_id(77);
         }
       }}};
  for (const auto& [name, change] : changes) {
    proto::PipelineGraph stored = StorePipeline();
    change(&stored);
    EXPECT_TRUE(ProtoToPipeline(stored).ok())
        << name << ": " << ProtoToPipeline(stored).status();
  }
}

// One way to spoil a message. The name becomes part of the test's name, so it must be unique and
// consist of letters and digits.
struct Damage {
  const char* name;
  void (*harm)(proto::PipelineGraph* stored);
};

class DamagedPipelineGraphTest : public testing::TestWithParam<Damage> {};

// Starts from a message that loads when untouched, as ComesBack shows, so a refusal is due to the
// damage.
TEST_P(DamagedPipelineGraphTest, IsRefused) {
  proto::PipelineGraph stored = StorePipeline();
  GetParam().harm(&stored);
  EXPECT_FALSE(ProtoToPipeline(stored).ok());
}

INSTANTIATE_TEST_SUITE_P(
    Graphs, DamagedPipelineGraphTest,
    testing::Values(
        Damage{"SameStageTwice",
               [](auto* stored) { *stored->add_stage() = stored->stage(0); }},
        Damage{"UnknownBuffer",
               [](auto* stored) {
                 // The edges still name the old buffer, but Connect comes before them and finds no
                 // buffer with this id.
                 stored->mutable_stage(0)->set_input_buffer_id(0, 77);
               }},
        Damage{"UnknownWriter",
               [](auto* stored) {
                 // The stage still lists the buffer as its output, so the two sides no longer have
                 // the same pairs.
                 stored->mutable_buffer(0)->set_writer_stage_id(0, 77);
               }},
        Damage{"MissingAccess",
               [](auto* stored) { stored->mutable_edge()->RemoveLast(); }},
        Damage{"NoSteps",
               [](auto* stored) {
                 for (auto& edge : *stored->mutable_edge()) {
                   edge.mutable_divisor()->set_x(0);
                 }
               }},
        Damage{"TooManyComponents",
               [](auto* stored) {
                 // The length is then 2147483648, which exceeds the limit for transfers and would
                 // not fit into 32 bits.
                 for (auto& edge : *stored->mutable_edge()) {
                   edge.mutable_offset_z()->set_end(0x7FFFFFFF);
                 }
               }},
        Damage{"HalfAnAlignment",
               [](auto* stored) {
                 stored->mutable_stage(0)->clear_alignment_offset();
               }},
        Damage{"AlignedTransfer",
               [](auto* stored) {
                 // Each stage gets a complete and valid alignment. What remains wrong is that the
                 // transfers have one.
                 for (auto& stage : *stored->mutable_stage()) {
                   *stage.mutable_alignment_base() =
                       stored->stage(0).alignment_base();
                   *stage.mutable_alignment_offset() =
                       stored->stage(0).alignment_offset();
                 }
               }},
        Damage{"TooManySlices",
               [](auto* stored) {
                 stored->mutable_buffer(0)->set_slice_id_width(31);
               }}),
    [](const auto& info) { return std::string(info.param.name); });

// Each copy of a stage writes its own columns of the output.
TEST(StoredPipelineGraphTest, PartsOfAnOutputMustFitTogether) {
  const korvane::TestPipeline pipeline = mapping::MakeImagePipeline(
      mapping::SumStage("a", {{"__in"}}, "__out"), 48, 64);
  // With two copies of the stage, the output transfer collects two parts. With a single part, the
  // loader wouldn't look at the split at all, and none of the damages below would matter.
  ASSERT_TRUE(mapping::BalanceSpatialLoad(*mapping::MakeRingTarget(8, 16),
                                          /*clone_factor=*/2,
                                          /*clone_dma_inputs=*/false,
                                          pipeline.get())
                  .ok());
  mapping::ImageRegionCalculator({}, pipeline.get()).Calculate();
  const proto::PipelineGraph stored = PipelineToProto(*pipeline);
  const auto bundle = ProtoToPipeline(stored);
  // The untouched graph must load first, or the refusals below would prove nothing.
  ASSERT_TRUE(bundle.ok()) << bundle.status();

  const std::pair<const char*, void (*)(proto::PipelineGraph*)> damages[] = {
      {"no copies",
       [](auto* graph) {
         for (auto& buffer : *graph->mutable_buffer()) {
           buffer.set_is_cloned(false);
         }
       }},
      {"no width",
       [](auto* graph) {
         for (auto& stage : *graph->mutable_stage()) {
           stage.set_dma_split_width(0);
         }
       }},
      {"half blocks", [](auto* graph) {
         for (auto& stage : *graph->mutable_stage()) {
           // At least 1, as required, but not a whole number of data blocks.
           stage.set_dma_split_boundary(2);
         }
       }}};
  for (const auto& [name, harm] : damages) {
    proto::PipelineGraph damaged = stored;
    harm(&damaged);
    EXPECT_FALSE(ProtoToPipeline(damaged).ok()) << name;
  }
}

// What can still be read may be wrong, but harms nobody.
TEST(StoredPipelineGraphTest, SurvivesDamagedFiles) {
  const std::string whole = StorePipeline().SerializeAsString();
  // The fixed seed gives the same damages in every run, so a failure can be repeated.
  std::mt19937 random(19);
  for (int i = 0; i < 2000; ++i) {
    std::string damaged = whole;
    damaged[random() % damaged.size()] = static_cast<char>(random());
    proto::PipelineGraph stored;
    // Many damaged messages still parse, and some may even load, so neither result is an error.
    // The test fails only if loading crashes or throws.
    if (stored.ParseFromString(damaged)) (void)ProtoToPipeline(stored).ok();
  }
}

}  // namespace
}  // namespace imx_internal
