/*
 * Tests the deadlock check on a ring of six nodes. The fixture maps the stages and buffers of a
 * small pipeline onto chosen places of the ring, and the test varies how far apart neighbours lie.
 */
#include "korvane/compiler/mapping/deadlock_check.h"

#include <memory>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::BidirRingNocDescription;

class DeadlockCheckTest : public testing::Test {
 protected:
  DeadlockCheckTest() {
    ipu_.noc_desc = std::make_unique<BidirRingNocDescription>(6);
    // Turns a place, counted clockwise, into the hardware number of the node there.
    ring_ = BidirRingNocDescription(6).GetClockwiseIds();
  }

  // Puts stages and buffers, as they follow each other, at places of the ring.
  bool IsPossible(const std::vector<int>& places) {
    // The pipeline is handed bare pointers to these, so they have to live until the check has
    // returned.
    std::vector<std::unique_ptr<IpuNode>> nodes;
    const auto put = [&](PipelineNode* node) {
      // The count of nodes made so far picks the next place. Places may run past the ring's end: 8
      // is place 2 on the second round.
      const int32_t number = ring_[places[nodes.size()] % 6];
      nodes.push_back(std::make_unique<IpuNode>(common::hardware::STP_NODE,
                                                number, number));
      node->SetMappedIpuNode(nodes.back().get());
    };
    for (PipelineStage* stage : pipeline_->topological_order()) {
      put(stage);
      for (PipelineBuffer* output : stage->output_buffers()) put(output);
    }
    return IsMappingDeadlockPossible(*pipeline_, ipu_);
  }

  // transfer, a, b, transfer, with three buffers.
  const TestPipeline pipeline_ = MakeImagePipeline(TwoStages(), 48, 48);
  common::hardware::IpuDescription ipu_;
  std::vector<int32_t> ring_;
};

TEST_F(DeadlockCheckTest, TransfersMayWaitForEachOtherRoundTheRing) {
  EXPECT_FALSE(IsPossible({0, 1, 2, 3, 4, 5, 6}));  // None needs two links.
  // Taken clockwise, these paths chain the links from 0 to 3 and those from 3 back to 0, but no
  // transfer passes through place 3 or 0, so the chains stay apart.
  EXPECT_FALSE(IsPossible({0, 3, 6, 8, 9, 10, 11}));
  // Here 8 to 10 passes through place 3 and 10 to 13 through place 0, which joins both chains into
  // a circle.
  const std::vector<int> all_the_way = {0, 3, 6, 8, 10, 13, 14};
  EXPECT_TRUE(IsPossible(all_the_way));
  ipu_.isa_version = common::hardware::IsaVersion::PELMAR;
  EXPECT_FALSE(IsPossible(all_the_way));
}

}  // namespace
}  // namespace korvane::mapping
