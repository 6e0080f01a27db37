/*
 * Places stages one after another by a depth-first search with branch and bound. Run() orders the
 * processors for each stage by their distance from its seed, and Search() then tries them, adding
 * the cost towards the stages that are already placed. Branches that can't beat the worst of a
 * full set of results are cut, with the help of lower bounds that the constructor computes once.
 * Results stay from run to run, so a good earlier run makes later ones cut sooner.
 */
#include "korvane/compiler/mapping/stage_placement_search.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <numeric>
#include <utility>

namespace korvane::mapping {
namespace {

using Table = StagePlacementSearch::Table;

// Of one run. All ways to fill eight processors need fewer.
constexpr int32_t kMaxSteps = 2000000;

int64_t SmallestDistance(const Table& distances) {
  int64_t smallest = std::numeric_limits<int64_t>::max();
  for (size_t a = 0; a < distances.size(); ++a) {
    for (size_t b = 0; b < a; ++b) {
      smallest = std::min(smallest, distances[a][b]);
    }
  }
  // Without a pair the loops leave the largest integer, which would overflow in the bounds.
  return distances.size() < 2 ? 0 : smallest;
}

}  // namespace

StagePlacementSearch::StagePlacementSearch(Table affinities, Table distances,
                                           std::vector<bool> taken,
                                           size_t nodes_to_try)
    : affinities_(std::move(affinities)),
      distances_(std::move(distances)),
      nodes_to_try_(nodes_to_try),
      taken_(std::move(taken)),
      least_cost_from_(affinities_.size() + 1) {
  const int64_t smallest_distance = SmallestDistance(distances_);
  // Goes backwards, as a bound builds on that of the next stage; the additional last entry stays
  // 0. Only affinities to earlier stages count, so that a pair is not counted twice. If stage 2
  // shares 3 and 4 with stages 0 and 1, and the smallest distance is 2, it adds 14.
  for (size_t stage = affinities_.size(); stage-- > 0;) {
    const auto& row = affinities_[stage];
    least_cost_from_[stage] =
        least_cost_from_[stage + 1] +
        smallest_distance *
            std::accumulate(row.begin(), row.begin() + stage, int64_t{0});
  }
}

void StagePlacementSearch::Run(const Placement& seeds) {
  candidates_.clear();
  for (size_t stage = 0; stage < affinities_.size(); ++stage) {
    const std::vector<int64_t>& distances = distances_[seeds[stage]];
    std::vector<size_t> nodes(distances.size());
    std::iota(nodes.begin(), nodes.end(), size_t{0});
    // Stable, so that processors at equal distances keep the order of their numbers and results
    // can be repeated.
    std::stable_sort(nodes.begin(), nodes.end(), [&](size_t a, size_t b) {
      return distances[a] < distances[b];
    });
    candidates_.push_back(std::move(nodes));
  }
  placement_.assign(affinities_.size(), 0);
  steps_left_ = kMaxSteps;
  Search(0, 0);
}

void StagePlacementSearch::Search(size_t stage, int64_t cost) {
  if (steps_left_-- <= 0) return;
  // An equal cost is cut too: it would not improve a full set.
  if (placements_.size() == kMaxPlacements &&
      cost + least_cost_from_[stage] >= placements_.rbegin()->first) {
    return;
  }
  if (stage == placement_.size()) {
    placements_.emplace(cost, placement_);
    if (placements_.size() > kMaxPlacements) {
      placements_.erase(std::prev(placements_.end()));
    }
    return;
  }
  size_t num_tried = 0;
  for (const size_t node : candidates_[stage]) {
    // Taken processors don't count towards the limit.
    if (taken_[node]) continue;
    if (nodes_to_try_ > 0 && num_tried == nodes_to_try_) return;
    ++num_tried;
    taken_[node] = true;
    placement_[stage] = node;
    Search(stage + 1, cost + CostOfAdding(stage, node));
    // Must be undone for the next candidate and for later runs.
    taken_[node] = false;
  }
}

int64_t StagePlacementSearch::CostOfAdding(size_t stage, size_t node) const {
  int64_t cost = 0;
  for (size_t other = 0; other < stage; ++other) {
    cost += affinities_[stage][other] * distances_[node][placement_[other]];
  }
  return cost;
}

}  // namespace korvane::mapping
