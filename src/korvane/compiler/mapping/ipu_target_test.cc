/*
 * Builds a target for a ring of nine stops with four processors, five pools and a DMA unit, and
 * checks its graph of nodes, its distances and its record of what is mapped. Each test makes a
 * target of its own, so mappings do not carry over from one to the next.
 */
#include "korvane/compiler/mapping/ipu_target.h"

#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Processor 3 has no pool 3 at its side, and the DMA channels come as 9, 3: tests below rely on
// both.
std::unique_ptr<IpuTarget> MakeTarget() {
  common::hardware::IpuDescription ipu;
  ipu.noc_desc = std::make_unique<common::hardware::BidirRingNocDescription>(9);
  return IpuTarget::Create(ipu, {{1, 2, 3, 8}, {0, 1, 2, 4, 5}, {9, 3}, {1}});
}

TEST(IpuTargetTest, ConnectsPoolsWithAllOthers) {
  const std::unique_ptr<IpuTarget> target = MakeTarget();
  EXPECT_EQ(target->nodes().size(), 10u);
  // Five pools, each with four processors and the DMA node, both ways: 5 * 5 * 2 = 50.
  ASSERT_EQ(target->connections().size(), 50u);
  const IpuConnection& first = *target->connections()[0];
  EXPECT_EQ(first.producer, target->FindComputeNode(1));
  EXPECT_EQ(first.consumer, target->FindStorageNode(0));
  EXPECT_EQ(first.distance, 2);
  EXPECT_EQ(target->FindStorageNode(4)->inputs().size(), 5u);
  EXPECT_EQ(target->dma_node()->outputs().size(), 5u);
  // The node gives its channels in ascending order, not in that of the resources.
  EXPECT_THAT(target->dma_node()->general_channels(), ElementsAre(3, 9));
}

TEST(IpuTargetTest, FindsNeighbours) {
  const std::unique_ptr<IpuTarget> target = MakeTarget();
  const ComputeNode& stp1 = *target->FindComputeNode(1);
  const ComputeNode& stp3 = *target->FindComputeNode(3);
  EXPECT_EQ(target->GetPairedStorageNode(stp1), target->FindStorageNode(1));
  EXPECT_EQ(target->GetPairedStorageNode(stp3), nullptr);
  EXPECT_EQ(target->GetPairedStorageNode(*target->dma_node()),
            target->FindStorageNode(0));
  EXPECT_EQ(target->Distance(stp1, stp1), 0);
  EXPECT_EQ(target->Distance(stp1, stp3), 2);
  EXPECT_EQ(target->Distance(stp1, *target->FindStorageNode(1)), 1);
}

TEST(IpuTargetTest, KnowsWhatIsMapped) {
  const std::unique_ptr<IpuTarget> target = MakeTarget();
  PipelineStage stage(7, std::make_unique<DmaOperation>());
  PipelineBuffer buffer(4, "in", PipelineBuffer::INPUT_OUTPUT);
  // A mapping is kept on both sides, in the stage or buffer and in the node, so both have to be
  // set here.
  stage.SetMappedIpuNode(target->FindComputeNode(2));
  target->FindComputeNode(2)->AddMappedStage(&stage);
  buffer.SetMappedIpuNode(target->FindStorageNode(5));
  target->FindStorageNode(5)->AddMappedSlice(&buffer, 0);
  // The heading is followed by stp2 at once: stp1 has nothing mapped and is left out, while the
  // DMA node is listed even so.
  EXPECT_THAT(target->ToString(),
              testing::AllOf(
                  HasSubstr("** Compute Nodes\nstp2\n  Mapped Stages: ( 1 ent"),
                  HasSubstr("** Storage Nodes \nlbp5\n  Mapped Buffers: ( 1 e"),
                  HasSubstr("** DMA Nodes\ndma0\n")));

  target->ClearMapping();
  EXPECT_FALSE(stage.HasMappedIpuNode());
  EXPECT_FALSE(buffer.HasMappedIpuNode());
  EXPECT_THAT(target->ToString(), Not(HasSubstr("stp2")));
}

}  // namespace
}  // namespace korvane::mapping
