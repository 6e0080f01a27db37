#ifndef KORVANE_COMPILER_MAPPING_ANNEALING_H_
#define KORVANE_COMPILER_MAPPING_ANNEALING_H_

#include <array>
#include <cstdint>
#include <vector>

// Finds places for things that work together, so that they are near each other.
namespace korvane::mapping {

// xoroshiro128+. Every search begins with the same numbers, so that a pipeline
// is mapped alike each time.
class AnnealingRandom {
 public:
  uint64_t Next();

 private:
  uint64_t s0_ = 1;
  uint64_t s1_ = 1;
};

// A slot for each item.
using Assignment = std::vector<int32_t>;

// One kind of items, such as the slices of buffers, that are to be placed into
// slots, such as pools. It has a counterpart with which it exchanges data.
struct AnnealingProblem {
  static constexpr int32_t kMaxSlots = 16;

  // An item of the counterpart and one of this problem.
  struct Edge {
    int32_t from;
    int32_t to;
    int32_t weight;
  };
  // What an item takes, and a slot offers.
  struct Demand {
    int64_t size = 0;
    int64_t count = 0;
  };
  struct Item {
    Demand demand;
    bool is_fixed = false;  // Stays in slot 0.
  };
  using CostTable = std::array<std::array<int32_t, kMaxSlots>, kMaxSlots>;

  bool HasMovableItem() const;

  std::vector<Item> items;
  std::vector<Edge> edges;
  std::vector<Demand> slots;
  // Of one unit of data between a slot of the counterpart and one of this.
  CostTable costs = {};
};

struct AnnealingScore {
  int64_t penalty = 0;  // For what doesn't fit into its slot.
  int64_t cost = 0;
};
bool operator<(const AnnealingScore& a, const AnnealingScore& b);

struct AnnealingOptions {
  double minimum;
  double starting;
  double rate;
  double fast_rate;
  int32_t wait;
  double restart_filter;
};

// Two problems that are each other's counterpart. The search tries random
// moves; while it is hot it accepts worse places, too.
class Annealing {
 public:
  Annealing(const AnnealingProblem& writes, const AnnealingProblem& reads)
      : problems_{&writes, &reads} {}

  // The best places found, in the order of the constructor.
  struct Solution {
    std::array<Assignment, 2> assignments;
    AnnealingScore score;
  };
  Solution Search(const AnnealingOptions& options, AnnealingRandom* random);

 private:
  // A solution, and for each problem the slot that is most overfull; -1 if none
  // is.
  struct State {
    Solution solution;
    std::array<int32_t, 2> worst_slots;
  };

  void Evaluate(State* state) const;
  bool Step(int64_t temperature, int64_t penalty_weight,
            AnnealingRandom* random, State* state) const;

  const std::array<const AnnealingProblem*, 2> problems_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_ANNEALING_H_
