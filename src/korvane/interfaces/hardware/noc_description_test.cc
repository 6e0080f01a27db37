/*
 * Checks distances, paths and pool choices of both networks. Sums over all pairs of nodes guard
 * the distances as a whole, and single pairs pin down the special cases. Ring paths are followed
 * link by link, and the death tests match the text of the failed checks.
 */
#include "korvane/interfaces/hardware/noc_description.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace common::hardware {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

// Counts each pair in both directions. In a ring of 9 every node has two others at each distance
// from 1 to 4, so the sum is 9 * 20 = 180.
int32_t SumOfDistances(const NocDescription& noc) {
  int32_t sum = 0;
  for (int32_t a = 0; a < noc.num_noc_nodes(); ++a) {
    for (int32_t b = 0; b < noc.num_noc_nodes(); ++b) {
      sum += noc.GetNocDistance(a, b);
    }
  }
  return sum;
}

TEST(NocDescriptionTest, RingGoesTheShorterWay) {
  const BidirRingNocDescription ring(9);
  EXPECT_EQ(SumOfDistances(ring), 180);
  EXPECT_EQ(ring.GetNocDistance(3, 7), 2);
  EXPECT_EQ(ring.GetNocDistance(7, 8), 1);
  // Two hops, from 1 over 0 to 2, and one into the pool.
  EXPECT_EQ(ring.GetStpToLbpDistance(1, 2), 3);
  EXPECT_EQ(ring.GetLbpToDmaDistance(2, 0), 2);
  EXPECT_THAT(ring.GetClockwiseIds(),
              ElementsAre(0, 1, 3, 5, 7, 8, 6, 4, 2, 0));
}

TEST(NocDescriptionTest, RingPathsAreConnectedAndShort) {
  // One node has no links, and with two both ways are as long. The others are even and odd rings.
  for (const int32_t nodes : {1, 2, 3, 8, 9}) {
    const BidirRingNocDescription ring(nodes);
    for (int32_t from = 0; from < nodes; ++from) {
      for (int32_t to = 0; to < nodes; ++to) {
        const auto path = ring.GetNocPath(from, to);
        EXPECT_EQ(path.size(), ring.GetNocDistance(from, to));
        int32_t at = from;
        // Each link must start where the one before ended and join neighbours, so the path has no
        // gaps.
        for (const auto& [start, end] : path) {
          EXPECT_EQ(start, at);
          EXPECT_EQ(ring.GetNocDistance(start, end), 1);
          at = end;
        }
        EXPECT_EQ(at, to) << "from " << from << " of " << nodes;
      }
    }
  }
}

TEST(NocDescriptionTest, RingGoesClockwiseIfBothWaysAreAsLong) {
  const BidirRingNocDescription ring(8);
  EXPECT_THAT(ring.GetNocPath(1, 6),
              ElementsAre(Pair(1, 3), Pair(3, 5), Pair(5, 7), Pair(7, 6)));
  EXPECT_THAT(ring.GetNocPath(6, 1),
              ElementsAre(Pair(6, 4), Pair(4, 2), Pair(2, 0), Pair(0, 1)));
  // Clockwise this would take 6 hops, so it goes back over node 0.
  EXPECT_THAT(ring.GetNocPath(1, 2), ElementsAre(Pair(1, 0), Pair(0, 2)));
  EXPECT_THAT(ring.GetNocPath(5, 5), IsEmpty());
}

TEST(NocDescriptionTest, MeshHasTwoRows) {
  const WideMeshNocDescription mesh(16);
  EXPECT_EQ(SumOfDistances(mesh), 800);
  // Nodes 1 and 2 share a column and differ in row; from node 0 to 2 there is a column to cross
  // but no row to change.
  EXPECT_EQ(mesh.GetNocDistance(1, 2), 1);
  EXPECT_EQ(mesh.GetNocDistance(0, 2), 1);
  EXPECT_EQ(mesh.GetNocDistance(1, 4), 2);
  // The copy must still be a mesh: a ring of 16 would give 4 here.
  EXPECT_EQ(mesh.Clone()->GetNocDistance(3, 4), 1);
}

TEST(NocDescriptionTest, MeshSpreadsLineBuffersFromOddPools) {
  const WideMeshNocDescription mesh(14);
  EXPECT_EQ(mesh.GetBasePoolId(6, 2, 14), 5);
  EXPECT_EQ(mesh.GetBasePoolId(13, 2, 14), 11);
  // Pool 0 is even but may start a spread buffer. Below, a single slice stays at its even pool.
  EXPECT_EQ(mesh.GetBasePoolId(0, 3, 14), 0);
  EXPECT_EQ(mesh.GetBasePoolId(4, 1, 14), 4);
}

TEST(NocDescriptionDeathTest, RefusesUnitsThatAreNotThere) {
  const BidirRingNocDescription ring(9);
  EXPECT_DEATH(ring.GetStpToLbpDistance(0, 1), "stp_id >= kFirstStpId");
  EXPECT_DEATH(ring.GetDmaToLbpDistance(1, 1), "dma_id == 0");
  // Nodes end at 8. The text matches the end of "1 9 of 9", which CheckNodes prints.
  EXPECT_DEATH(ring.GetNocPath(1, 9), "9 of 9");
  EXPECT_DEATH(ring.GetBasePoolId(4, 2, 9), "spanning not supported by NOC");
  // The number of nodes is checked first, so its message appears and not that of the pool id.
  EXPECT_DEATH(BidirRingNocDescription(0).GetDmaToLbpDistance(0, 0),
               "num_noc_nodes_ > 0");
  EXPECT_DEATH(WideMeshNocDescription(9).GetNocPath(0, 1), "not implemented");
}

}  // namespace
}  // namespace common::hardware
