/*
 * Compares the search with an exhaustive one on small random tables, then checks that it still
 * delivers on a table too large to exhaust, and that it respects taken processors and the limit on
 * tries. Processors lie in a row, which keeps the distances easy to work out by hand.
 */
#include "korvane/compiler/mapping/stage_placement_search.h"

#include <algorithm>
#include <cstdlib>
#include <random>
#include <set>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::mapping {
namespace {

using Table = StagePlacementSearch::Table;
using Placement = StagePlacementSearch::Placement;
using testing::ElementsAre;

// Processors in a row.
Table RowDistances(int64_t count) {
  Table distances(count, std::vector<int64_t>(count));
  for (int64_t a = 0; a < count; ++a) {
    for (int64_t b = 0; b < count; ++b) {
      // Neighbours are 2 apart, and a processor is 0 from itself.
      if (a != b) distances[a][b] = std::abs(a - b) + 1;
    }
  }
  return distances;
}

Placement Seeds(size_t count) {
  Placement seeds(count);
  for (size_t i = 0; i < count; ++i) seeds[i] = i;
  return seeds;
}

// The costs of all placements of four stages, the cheapest first.
std::vector<int64_t> AllCosts(const Table& affinities, const Table& distances) {
  std::vector<int64_t> costs;
  Placement nodes = Seeds(distances.size());
  std::set<Placement> seen;
  do {
    const Placement placement(nodes.begin(), nodes.begin() + affinities.size());
    // Permutations that differ only in the unused processors give the same placement: with four
    // stages on six processors each comes up twice. In a do loop, continue still evaluates the
    // condition, so the next permutation follows.
    if (!seen.insert(placement).second) continue;
    int64_t cost = 0;
    for (size_t a = 0; a < placement.size(); ++a) {
      for (size_t b = 0; b < a; ++b) {
        cost += affinities[a][b] * distances[placement[a]][placement[b]];
      }
    }
    costs.push_back(cost);
  } while (std::next_permutation(nodes.begin(), nodes.end()));
  std::sort(costs.begin(), costs.end());
  return costs;
}

TEST(StagePlacementSearchTest, KeepsTheBestOfAllPlacements) {
  std::mt19937 random(1);
  for (int i = 0; i < 20; ++i) {
    Table affinities(4, std::vector<int64_t>(4));
    for (size_t a = 0; a < 4; ++a) {
      for (size_t b = 0; b < a; ++b) {
        affinities[a][b] = affinities[b][a] = random() % 20;
      }
    }
    // The 0 lifts the limit on processors to try, without which the results could not be compared
    // with all placements.
    StagePlacementSearch search(affinities, RowDistances(6),
                                std::vector<bool>(6), 0);
    search.Run(Seeds(6));
    std::vector<int64_t> expected = AllCosts(affinities, RowDistances(6));
    // Leaves the cheapest 30 of 360 costs. Costs are compared rather than placements, since
    // several placements may cost the same.
    expected.resize(StagePlacementSearch::kMaxPlacements);
    std::vector<int64_t> costs;
    for (const auto& [cost, placement] : search.placements()) {
      costs.push_back(cost);
    }
    EXPECT_EQ(costs, expected) << i;
  }
}

// There are too many ways to try them all.
TEST(StagePlacementSearchTest, EndsWithAllStagesOfALargeProcessorPlaced) {
  // 14! is about 87 billion, far beyond the steps of a run. The first descent already gives a full
  // placement.
  constexpr size_t kCount = 14;
  const Table affinities(kCount, std::vector<int64_t>(kCount, 1));
  StagePlacementSearch search(affinities, RowDistances(kCount),
                              std::vector<bool>(kCount), 0);
  search.Run(Seeds(kCount));
  ASSERT_FALSE(search.placements().empty());
  EXPECT_THAT(search.placements().begin()->second,
              testing::UnorderedElementsAreArray(Seeds(kCount)));
}

TEST(StagePlacementSearchTest, LeavesOutTakenProcessors) {
  const Table affinities = {{0, 1}, {1, 0}};
  StagePlacementSearch search(affinities, RowDistances(4),
                              {false, true, false, false}, 1);
  search.Run({0, 1, 2, 3});
  ASSERT_EQ(search.placements().size(), 1u);
  // Stage 0 gets its seed, 0. From seed 1, stage 1 passes over 1, which is taken, and 0, which
  // stage 0 has, and gets 2. With a limit of one try there is no second placement.
  EXPECT_THAT(search.placements().begin()->second, ElementsAre(0, 2));
}

}  // namespace
}  // namespace korvane::mapping
