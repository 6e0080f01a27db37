/*
 * Searches for two assignments at once, one for each problem, by simulated annealing. Search
 * begins with a random solution and cools down in cycles, each of which starts from the best
 * solution so far. Step copies the state, changes one of the two assignments, rates the copy by
 * Evaluate and keeps or drops it. Evaluate also notes the most overfull slot of each problem,
 * which steers the next move. The result depends on the order in which random numbers are drawn,
 * so an additional draw changes what follows.
 */
#include "korvane/compiler/mapping/annealing.h"

#include <algorithm>
#include <cstddef>
#include <tuple>
#include <utility>

namespace korvane::mapping {
namespace {

constexpr int32_t kNone = -1;

// Bits must be from 1 to 63, since a shift by the full 64 is undefined.
uint64_t RotateLeft(uint64_t value, int bits) {
  return value << bits | value >> (64 - bits);
}

int32_t Pick(uint64_t number, size_t count) {
  return static_cast<int32_t>(number % count);
}

// Deals out the slots, and shuffles those of movable items.
Assignment RandomAssignment(const AnnealingProblem& problem,
                            AnnealingRandom* random) {
  const std::vector<AnnealingProblem::Item>& items = problem.items;
  Assignment assignment(items.size());
  // Pick would divide by zero without slots. Everything then stays at 0.
  if (problem.slots.empty()) return assignment;
  // Deals in turn: with 3 slots, items 0 to 4 get 0, 1, 2, 0, 1. Fixed ones keep their initial 0.
  for (size_t i = 0; i < items.size(); ++i) {
    if (!items[i].is_fixed) assignment[i] = Pick(i, problem.slots.size());
  }
  for (size_t i = 0; i + 1 < items.size(); ++i) {
    if (items[i].is_fixed) continue;
    const size_t j = i + random->Next() % (items.size() - 1 - i);
    if (!items[j].is_fixed) std::swap(assignment[i], assignment[j]);
  }
  return assignment;
}

// Takes something out of an overfull slot.
void MoveOut(const AnnealingProblem& problem, int32_t slot,
             AnnealingRandom* random, Assignment* assignment) {
  const size_t num_items = problem.items.size();
  // Goes round from a random item, so that it isn't always the first one in the slot that has to
  // leave. If the slot holds only fixed items, nothing moves.
  const size_t first = random->Next() % num_items;
  for (size_t k = 0; k < num_items; ++k) {
    const size_t item = (first + k) % num_items;
    if ((*assignment)[item] != slot || problem.items[item].is_fixed) continue;
    // Draws among the other slots only. With 4 slots and slot 2 overfull, the draws 0, 1, 2 mean
    // slots 0, 1, 3.
    const int32_t other = Pick(random->Next(), problem.slots.size() - 1);
    (*assignment)[item] = other < slot ? other : other + 1;
    return;
  }
}

// Moves one item, or exchanges two.
void MoveAny(const AnnealingProblem& problem, AnnealingRandom* random,
             Assignment* assignment) {
  const std::vector<AnnealingProblem::Item>& items = problem.items;
  int32_t i, j;
  // This ends only because Move has made sure that something can move. The lower half of the
  // number chooses i, the upper half j.
  do {
    const uint64_t number = random->Next();
    i = Pick(number & 0xFFFFFFFF, items.size());
    j = Pick(number >> 32, items.size());
  } while (items[i].is_fixed);
  int32_t& slot = (*assignment)[i];
  int32_t& other_slot = (*assignment)[j];
  // Also true if both are the same item. The draw may hit the present slot, and then nothing
  // changes.
  if (slot == other_slot || items[j].is_fixed) {
    slot = Pick(random->Next(), problem.slots.size());
  } else if (items[i].demand.size <= items[j].demand.size) {
    std::swap(slot, other_slot);
  } else {
    // Item i is the larger one here. It stays, and the smaller one joins it.
    other_slot = slot;
  }
}

void Move(const AnnealingProblem& problem, int32_t worst_slot,
          AnnealingRandom* random, Assignment* assignment) {
  // With a single slot MoveOut would divide by zero, and with nothing movable MoveAny would never
  // end.
  if (problem.slots.size() < 2 || !problem.HasMovableItem()) return;
  if (worst_slot != kNone) {
    MoveOut(problem, worst_slot, random, assignment);
  } else {
    MoveAny(problem, random, assignment);
  }
}

// By how much the slots are overfull, and which of them most.
std::pair<int64_t, int32_t> Overflow(const AnnealingProblem& problem,
                                     const Assignment& assignment) {
  std::vector<AnnealingProblem::Demand> used(problem.slots.size());
  for (size_t i = 0; i < assignment.size(); ++i) {
    if (used.empty()) break;
    used[assignment[i]].size += problem.items[i].demand.size;
    used[assignment[i]].count += problem.items[i].demand.count;
  }
  int64_t sum = 0, most = 0;
  int32_t worst_slot = kNone;
  for (size_t slot = 0; slot < used.size(); ++slot) {
    // Size and count are simply added: 904 bytes and 1 line buffer too many make 905. Room left in
    // one doesn't make up for the other.
    const int64_t overflow =
        std::max<int64_t>(0, used[slot].size - problem.slots[slot].size) +
        std::max<int64_t>(0, used[slot].count - problem.slots[slot].count);
    sum += overflow;
    if (overflow > most) {
      most = overflow;
      worst_slot = static_cast<int32_t>(slot);
    }
  }
  return {sum, worst_slot};
}

}  // namespace

uint64_t AnnealingRandom::Next() {
  // Taken before the state moves on, so a new generator gives 1 + 1 = 2 first.
  const uint64_t result = s0_ + s1_;
  const uint64_t mixed = s0_ ^ s1_;
  s0_ = RotateLeft(s0_, 55) ^ mixed ^ (mixed << 14);
  s1_ = RotateLeft(mixed, 36);
  return result;
}

bool AnnealingProblem::HasMovableItem() const {
  return std::any_of(items.begin(), items.end(),
                     [](const Item& item) { return !item.is_fixed; });
}

bool operator<(const AnnealingScore& a, const AnnealingScore& b) {
  // The penalty decides first, so a solution that fits beats one that doesn't, whatever they cost.
  return std::tie(a.penalty, a.cost) < std::tie(b.penalty, b.cost);
}

void Annealing::Evaluate(State* state) const {
  const std::array<Assignment, 2>& assignments = state->solution.assignments;
  AnnealingScore& score = state->solution.score;
  score = {};
  for (size_t k = 0; k < problems_.size(); ++k) {
    const auto [overflow, worst_slot] = Overflow(*problems_[k], assignments[k]);
    score.penalty += overflow;
    state->worst_slots[k] = worst_slot;
    // An edge begins at an item of the counterpart, so its first slot is looked up in the other
    // assignment.
    for (const AnnealingProblem::Edge& edge : problems_[k]->edges) {
      score.cost +=
          int64_t{edge.weight} *
          problems_[k]
              ->costs[assignments[1 - k][edge.from]][assignments[k][edge.to]];
    }
  }
}

bool Annealing::Step(int64_t temperature, int64_t penalty_weight,
                     AnnealingRandom* random, State* state) const {
  // A rejected move leaves the old state as it was; only the random numbers are used up.
  State next = *state;
  const size_t k = random->Next() % 2;
  Move(*problems_[k], state->worst_slots[k], random,
       &next.solution.assignments[k]);
  Evaluate(&next);
  const AnnealingScore& before = state->solution.score;
  const AnnealingScore& after = next.solution.score;
  const int64_t rise = after.cost - before.cost +
                       (after.penalty - before.penalty) * penalty_weight;
  // What is no worse is kept. Otherwise the chance is (temperature - rise) / temperature, so a
  // rise of 30 at 100 is kept about 70 times in 100. The temperature is at least 1 when it
  // divides, as it is no less than the rise.
  if (rise >= 1) {
    if (rise > temperature) return false;
    const uint64_t chance = static_cast<uint64_t>(temperature - rise);
    if (random->Next() % static_cast<uint64_t>(temperature) >= chance) {
      return false;
    }
  }
  *state = std::move(next);
  return true;
}

Annealing::Solution Annealing::Search(const AnnealingOptions& options,
                                      AnnealingRandom* random) {
  State best;
  for (size_t k = 0; k < problems_.size(); ++k) {
    best.solution.assignments[k] = RandomAssignment(*problems_[k], random);
  }
  Evaluate(&best);
  const double start_temperature =
      5.0 * static_cast<double>(best.solution.score.cost +
                                best.solution.score.penalty);
  double restart_temperature = start_temperature;
  double cooling_rate = options.starting;
  int32_t countdown = options.wait;
  while (cooling_rate >= options.minimum && countdown >= 1) {
    State state = best;
    double temperature = restart_temperature;
    // The weight of the penalty grows as it cools. From a start of 1000 it is 1 at first and 100
    // at a temperature of 10, so overfull slots are tolerated early and hardly at all later.
    while (temperature >= 1) {
      if (Step(static_cast<int64_t>(temperature),
               static_cast<int64_t>(start_temperature / temperature), random,
               &state) &&
          state.solution.score < best.solution.score) {
        best = state;
        countdown = options.wait;
        // Draws the next start towards the temperature of this success: with a filter of 0.5, 1000
        // and 200 give 600.
        restart_temperature =
            temperature * options.restart_filter +
            (1 - options.restart_filter) * restart_temperature;
      }
      temperature -= cooling_rate * temperature;
    }
    // A full countdown means that this cycle found something better, or was the first. Otherwise
    // the much smaller fast_rate soon takes the cooling rate below the minimum: 0.19 times 0.0001
    // is 0.000019.
    cooling_rate *=
        countdown == options.wait ? options.rate : options.fast_rate;
    --countdown;
  }
  return best.solution;
}

}  // namespace korvane::mapping
