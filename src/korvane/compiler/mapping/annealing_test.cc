/*
 * Runs the annealing search on small problems whose best answer can be worked out by hand, after a
 * check of its random numbers. MakeProblem builds one side at a time, edges on the writing side
 * tie it to the other, and each search starts from a fresh AnnealingRandom, so that a test gives
 * the same result in every run.
 */
#include "korvane/compiler/mapping/annealing.h"

#include <cstdlib>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::mapping {
namespace {

using testing::ElementsAre;

constexpr AnnealingOptions kOptions = {2e-06, 0.2, 0.95, 0.0001, 8, 0.5};

TEST(AnnealingRandomTest, BeginsAlikeEveryTime) {
  AnnealingRandom random;
  EXPECT_EQ(random.Next(), 2u);
  EXPECT_EQ(random.Next(), 36028797018963968u);
  EXPECT_EQ(random.Next(), 36099165897359360u);
}

// Slots in a row, as far apart as their numbers.
AnnealingProblem MakeProblem(int num_items, int num_slots, int64_t slot_size) {
  AnnealingProblem problem;
  problem.items.assign(num_items, {{1, 1}});
  problem.slots.assign(num_slots, {slot_size, 8});
  for (int i = 0; i < AnnealingProblem::kMaxSlots; ++i) {
    for (int j = 0; j < AnnealingProblem::kMaxSlots; ++j) {
      problem.costs[i][j] = std::abs(i - j);
    }
  }
  return problem;
}

TEST(AnnealingTest, BringsNeighboursTogether) {
  // Each item of one side belongs to the same one of the other.
  AnnealingProblem writes = MakeProblem(6, 6, 1);
  const AnnealingProblem reads = MakeProblem(6, 6, 1);
  // Six items and six slots of size 1 leave one slot per item, so a cost of 0 means that both
  // sides chose the same order.
  for (int i = 0; i < 6; ++i) writes.edges.push_back({i, i, 10});
  AnnealingRandom random;
  const Annealing::Solution solution =
      Annealing(writes, reads).Search(kOptions, &random);
  EXPECT_EQ(solution.score.penalty, 0);
  EXPECT_EQ(solution.score.cost, 0);
  EXPECT_EQ(solution.assignments[0], solution.assignments[1]);
}

TEST(AnnealingTest, PrefersRoomToNearness) {
  AnnealingProblem writes = MakeProblem(2, 3, 100000);
  for (auto& item : writes.items) item.demand.size = 60000;
  AnnealingProblem reads = MakeProblem(1, 1, 1);
  reads.items[0].is_fixed = true;
  // An edge names the item of reads first, then that of writes. Both in slot 0 would cost nothing
  // but need 120000 of 100000. Slots 0 and 1 cost 0 * 1000 + 1 * 1000 = 1000.
  writes.edges = {{0, 0, 1000}, {0, 1, 1000}};
  AnnealingRandom random;
  const Annealing::Solution solution =
      Annealing(writes, reads).Search(kOptions, &random);
  EXPECT_EQ(solution.score.penalty, 0);
  EXPECT_EQ(solution.score.cost, 1000);
  EXPECT_THAT(solution.assignments[0], testing::UnorderedElementsAre(0, 1));
}

TEST(AnnealingTest, LeavesASingleSlotAsItIs) {
  const AnnealingProblem problem = MakeProblem(2, 1, 1);
  AnnealingRandom random;
  const Annealing::Solution solution =
      Annealing(problem, problem).Search(kOptions, &random);
  EXPECT_THAT(solution.assignments[0], ElementsAre(0, 0));
  EXPECT_EQ(solution.score.penalty, 2);
}

}  // namespace
}  // namespace korvane::mapping
